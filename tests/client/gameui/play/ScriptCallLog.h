/*
 * Turns the report of script calls into short strings that a test can compare. While the object
 * lives, the script machine logs its calls into a file of this process, and each Take reads the
 * whole file but returns only what was added since the Take before. The script host must be
 * running before the object is made.
 */
#pragma once

// What windows ask of the player's script, in order: "00d0(item 7, 2, 0)".

#include <sstream>
#include <string>
#include <vector>

#include "client/script/ScriptHost.h"
#include "client/services/ReportFile.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"

class ScriptCallLog {
public:
    ScriptCallLog() {
        ReportFile::SetPath(path.c_str());
        ScriptHost::Machine()->logsCalls = true;
    }
    ~ScriptCallLog() {
        ReportFile::SetPath("");
        (void)platform::DeleteFile(path);
    }

    // Since the last time.
    std::vector<std::string> Take() {
        std::string text;
        (void)platform::ReadWholeFile(path, text);
        std::istringstream lines(text.substr(std::min(read, text.size())));
        read = text.size();
        std::vector<std::string> calls;
        for (std::string line; std::getline(lines, line);) {
            // The six characters of the mark are skipped and the next four are the function, so
            // "0x00b400d0(item 7)" becomes "00d0(item 7)". A search that starts from npos gives
            // npos again, so a line without the mark or its brackets is passed over.
            const size_t start = line.find("0x00b4"), arguments = line.find('(', start),
                         end = line.find(')', arguments);
            if (start != line.npos && end != line.npos)
                calls.push_back(line.substr(start + 6, 4) + line.substr(arguments, end + 1 - arguments));
        }
        return calls;
    }

private:
    const std::string path =
        platform::Format("%s/calls-%u.log", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
    size_t read = 0;
};
