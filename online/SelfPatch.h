#pragma once

// Replacing files that cannot be replaced while this program runs, its own among them: another program waits for the
// end of this one, puts them into place and starts a command line again.
//
// The work is that of a library, SelfPatch, which a small program loads and calls. Both lie beside this program or, the
// library, in the current folder.

#include <string>
#include <vector>

#include "online/FilePath.h"
#include "platform/CodePage.h"

namespace online {

struct SelfPatchJob {
    FilePath prepared;  // folders, in which files have the same names
    FilePath game;
    FilePath backup;
    std::vector<PSWideString> files;
    PSWideString commandLine;
};

// While a program runs that has started a self-patch, it holds this file alone.
inline std::string SignOf(const FilePath& prepared, uint32_t process) {
    return platform::ToUtf8(prepared.Joined(ToWide(std::to_string(process))).Path());
}

// In the environment of what it starts again, when files were still in use by others and have stayed as they were.
inline constexpr const char* SomeStayed = "BRASKEN_FILES_STAYED";

// FileNotFound as a result when there is no such library. The work begins when this program has ended.
Result StartSelfPatch(const SelfPatchJob& job);

}  // namespace online
