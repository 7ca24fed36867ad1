#pragma once

// A log of bounded size. It begins with a header, and an end marker follows the newest line. When the lines outgrow the
// limit the file is cut there and writing goes on from the start: behind the marker then stand the older lines of the
// pass before.
//
// A line and its marker go to the system in one piece. That waits for no disk, and what has been written stays readable
// however the program ends.

#include <cstdint>
#include <string_view>

#include "online/CriticalSection.h"
#include "online/LogSink.h"
#include "online/PSString.h"
#include "platform/File.h"

namespace online {

class LogFile : public LogSink {
public:
    // The path is the name up to its last dot, "_" and the suffix where there is one, and ".log". A negative limit is
    // none.
    LogFile(const PSString& name, const PSString& suffix, const PSString& description, TimeStamps timeStamps,
            int32_t sizeLimit);

    // False when there is no file, or it takes no more.
    bool WriteLine(std::string_view text);
    int Write(uint32_t, uint32_t, const char* text) override { return WriteLine(text); }
    void Flush() override;

    bool IsNamed(const PSString& other) const { return name == other; }
    const PSString& GetName() const { return name; }
    PSString GetPath() const override { return path; }
    void SetDescription(const PSString& text);  // for the headers to come

private:
    bool Open();
    void WriteHeader();
    bool Append(std::string_view text);
    void Wrap();
    void StampTime();

    const PSString name;
    PSString path;
    PSString description;
    const PSString creationTime;
    const TimeStamps timeStamps;
    uint32_t sizeLimit;

    CriticalSection lock;  // guards what follows
    platform::File file;
    uint32_t writes = 0;
    uint32_t bytesWritten = 0;
    uint32_t timesWrapped = 0;
    uint32_t writeOffset = 0;
    double nextStamp;
};

}  // namespace online
