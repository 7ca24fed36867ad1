#pragma once

// Compares the game's folder with the server's list: which files are to be fetched, and which lie ready. Files are read
// for that, so it is a session's work. What goes comes first, since new files may need its place.

#include <unordered_map>
#include <unordered_set>

#include "mendclient/PatchSession.h"
#include "mendclient/PatchState.h"
#include "platform/Text.h"

namespace online {

class FileCheck final : public PatchSession {
public:
    // `ahead`: files are wanted before their day.
    FileCheck(const PatchSettings& sessionSettings, PatchState& componentsState, std::vector<PatchFile> serversFiles,
              bool wantsAhead)
        : PatchSession(sessionSettings), state(componentsState), files(std::move(serversFiles)), ahead(wantsAhead) {}

    void Finish() override;

private:
    // Plain paths in small letters: the system finds files whatever the case of theirs.
    using Names = std::unordered_set<std::u16string>;
    static std::u16string KeyOf(const PSWideString& name);

    void Work() override;
    Result ReadExclusions(Names& excluded) const;
    FileStage Classify(const PatchFile& file);
    void ClearTheWay(const PSWideString& name);
    void Remove(const PSWideString& name);
    bool HasFolder(const FilePath& path);
    bool IsThere(FilePath path) { return HasFolder(path) && path.QueryAttributes() && !path.IsDirectory(); }
    bool HasHash(FilePath path, const PSWideString& wanted);

    PatchState& state;
    std::vector<PatchFile> files;
    const bool ahead;
    int32_t number = 0;  // of the file that is looked at
    int64_t bytes = 0;   // to be fetched
    std::deque<AcceptedFile> accepted;
    Names seen;
    std::unordered_map<std::u16string, bool> folders;  // that were looked for, and whether they are there
};

}  // namespace online
