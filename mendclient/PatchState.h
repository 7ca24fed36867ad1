#pragma once

// What the component and its sessions hand to each other. While a session runs, its thread alone uses the cache; all
// else belongs to the host's thread.

#include <deque>

#include "mendclient/PatchMessages.h"
#include "mendclient/files/PatchCache.h"

namespace online {

// With which step a file begins. All begin anew with the next file after the last one.
enum class FileStage : uint8_t { None = 0, Download = 20, Decipher = 30, Apply = 40 };

struct AcceptedFile {
    PatchFile file;
    FileStage stage;
};

struct PatchState {
    PatchCache cache;
    std::deque<AcceptedFile> accepted;  // that are not as the server has them
    std::vector<PatchFile> applied;     // by the last download session
    std::vector<PSWideString> pending;  // names of files that were in use
    bool hasBegun = false;              // there is a list to go on with
    bool hasChecked = false;            // there is a plan for the data files
};

}  // namespace online
