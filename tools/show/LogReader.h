/*
 * Sends the report to a file of this process's own and prints it piece by piece, until the
 * destructor deletes the file.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <string>

#include "client/services/ReportFile.h"
#include "platform/File.h"
#include "platform/Process.h"

// Prints what has come to the log since the last time.
class LogReader {
public:
    LogReader() { ReportFile::SetPath(path.c_str()); }
    ~LogReader() {
        // The last lines have to be printed before the file goes.
        Show();
        ReportFile::SetPath("");
        (void)platform::DeleteFile(path);
    }
    void Show() {
        std::string log;
        if (!platform::ReadWholeFile(path, log)) return;
        // Should the log have become shorter, this prints nothing.
        std::fputs(log.c_str() + std::min(shown, log.size()), stdout);
        std::fflush(stdout);
        shown = log.size();
    }

private:
    const std::string path =
        platform::Format("%s/show-%u.log", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
    size_t shown = 0;
};
