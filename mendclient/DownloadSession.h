#pragma once

// Brings the accepted files into the game's folder. Each goes through the stages that it still needs: it is fetched and
// checked, deciphered, and applied. While one file comes, the hash of the one before is computed; that one is then
// finished before the new one. So files are applied in their order, and the first failure ends the session. An abort
// also undoes what the session has applied.

#include <memory>

#include "mendclient/PatchSession.h"
#include "mendclient/PatchState.h"
#include "mendclient/files/FileHash.h"

namespace online {

// Puts back what was there before these files were applied, from the last one to the first: a new file may stand where
// a folder was. The new ones lie ready again. The first failure ends it.
Result UndoFiles(const std::vector<PatchFile>& files, const PatchSettings& settings, PatchCache& cache);

class DownloadSession final : public PatchSession {
public:
    DownloadSession(const PatchSettings& sessionSettings, PatchState& componentsState)
        : PatchSession(sessionSettings), state(componentsState), queue(std::move(componentsState.accepted)) {}

    void Finish() override;

private:
    // What is done with a file, as hosts are told of failures.
    enum class Status : uint8_t { Downloading = 1, Deciphering = 2, Deleting = 3, Applying = 4 };

    struct Item {
        PatchFile file;
        FileStage stage = FileStage::None;
        int32_t number = 0;
        Result result = Ok;
        uint64_t bytes = 0;  // that came
        PSWideString url{};
        FilePath path{};  // where it came to
        std::unique_ptr<FollowedFile> contents{};
    };

    void Work() override;
    Result Undo() override;

    Item Begin();
    void Fetch(Item& item);
    Result DownloadToFile(Item& item, const FilePath& folder);
    // The rest of the stages. False when the next item is not to follow.
    bool Complete(Item& item);
    // False when the next stage is not to follow.
    bool Check(Item& item);
    bool CleanPatchPath(Item& item);
    bool Decipher(Item& item);
    bool Apply(Item& item);
    bool Fail(Item& item, Result failure, Status status, const PSWideString& source, const PSWideString& target = {});
    void SaveNowAndThen();

    PatchState& state;
    HashFollower follower{proxy->AbortFlag()};
    std::deque<AcceptedFile> queue;
    std::vector<PatchFile> applied;
    std::vector<PSWideString> inUse;
    int32_t number = 0;  // of files that were begun
    uint32_t lastSave = 0;
};

}  // namespace online
