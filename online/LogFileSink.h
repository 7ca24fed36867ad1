#pragma once

// The program's plain log: a text file, made anew by every run and only when there is something to write. Copies of the
// program that run at the same time write to files with their numbers.

#include "online/InstanceNumber.h"
#include "online/LogSink.h"
#include "platform/File.h"

namespace online {

class LogFileSink : public LogSink {
public:
    // The file lies in the current directory or beside the program.
    LogFileSink(bool inCurrentDirectory, TimeStamps timeStamps);

    int Write(uint32_t severity, uint32_t channel, const char* text) override;
    void Flush() override;
    // Once the file is open this goes on with another. Empty when that cannot be opened.
    bool SetPath(const PSString& newPath) override;
    PSString GetPath() const override { return path; }

private:
    bool Open(const PSString& newPath);

    PSString path;
    bool isOpenPending = true;
    const TimeStamps timeStamps;
    platform::File file;
    InstanceNumber instance;  // kept as long as the file that bears it
};

}  // namespace online
