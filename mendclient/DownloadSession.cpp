/*
 * Works through the queue that the check left in the shared state, with one item always
 * overlapping the next: Work() fetches an item while the hash of the one before may still be
 * computed, and then lets Complete() take that earlier one through its remaining stages.
 * DownloadToFile() feeds the arriving bytes to the follower, from which Check() collects the hash.
 * Outcomes travel in the item's result, while the boolean returns say only whether to go on.
 * Applied files and those in use gather in two lists, which Undo() empties and Finish() hands to
 * the shared state.
 */
#include "mendclient/DownloadSession.h"

#include <optional>
#include <ranges>

#include "mendclient/files/ApplyFile.h"
#include "mendclient/files/DecipherFile.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"

namespace online {

using namespace patch_result;

void DownloadSession::Work() {
    lastSave = platform::Ticks();
    for (const FilePath& each : {settings.patch, settings.forward, settings.backup})
        TidyFolder(each);
    state.cache.goesOn = [this] { return !proxy->IsAborted(); };
    std::optional<Item> last;  // that came, and is not finished
    while (!queue.empty() && !proxy->IsAborted()) {
        Item item = Begin();
        if (item.stage == FileStage::Download && !item.file.IsToDelete()) Fetch(item);
        // With files A, B and C to fetch, the order is: fetch A, fetch B, complete A, fetch C,
        // complete B, and C is completed after the loop. On the first pass there is no earlier
        // item, so the loop goes on.
        const bool goesOn = !last || Complete(*last);
        last = std::move(item);
        if (!goesOn) break;
        SaveNowAndThen();
    }
    // When the session ends early, the newest fetched file is not applied, but its hash goes into
    // the cache so that a later check can recognise it. After a failed fetch, or for a file to be
    // deleted, there are no contents and nothing is stored.
    if (last && GoesOn()) {
        Complete(*last);
    } else if (last && last->contents) {
        // It stays where it is, for the next time.
        state.cache.Store(last->path, follower.Finish(*last->contents));
    }
    TidyFolder(settings.patch);
    TidyFolder(settings.forward);
    state.cache.Save();
}

DownloadSession::Item DownloadSession::Begin() {
    Item item{.file = std::move(queue.front().file), .stage = queue.front().stage, .number = ++number};
    queue.pop_front();
    proxy->BeginItem(item.file.Name(), number);
    proxy->OnItemStarted(item.file.Name().CString(), number, item.file.GetSize());
    return item;
}

// A program that is killed leaves files whose hashes nobody knows, and which are read once more.
void DownloadSession::SaveNowAndThen() {
    constexpr uint32_t Pause = 10'000;
    if (platform::Ticks() - lastSave < Pause) return;
    state.cache.Save();
    lastSave = platform::Ticks();
}

// Runs the stages from the item's own onward. The chain skips the earlier ones and stops at the
// first that returns false: an item at Decipher passes by Check() and goes through Decipher() and
// Apply(). The chain's value is dropped, because the outcome is in item.result, which the host is
// told either way.
bool DownloadSession::Complete(Item& item) {
    const FileStage stage = item.stage;
    (void)((stage > FileStage::Download || Check(item)) && (stage > FileStage::Decipher || Decipher(item)) &&
           Apply(item));
    proxy->OnPatchDone(item.result, item.file.Name().CString(), item.number, item.bytes);
    result = item.result;
    return GoesOn();
}

bool DownloadSession::Fail(Item& item, Result failure, Status status, const PSWideString& source,
                           const PSWideString& target) {
    item.result = failure;
    proxy->OnPatchStatus(failure, static_cast<int32_t>(status), item.file.Name().CString(), source.CString(),
                         target.CString());
    return false;
}

// --- fetching ---

void DownloadSession::Fetch(Item& item) {
    // What is enciphered, or comes before its day, goes to the forward folder.
    item.url = item.file.Url(settings.serverText);
    const FilePath& folder = item.file.HasTextA() ? settings.forward : settings.patch;
    item.path = folder.Joined(item.file.Name());
    constexpr int32_t UsualPause = 20;
    const Result got = Retry(UsualPause, 1000, [&] { return DownloadToFile(item, folder); });
    // Other success codes are levelled to Ok. A failure is kept for Check() to find, since the
    // item is completed only after the next one was fetched.
    item.result = Failed(got) ? got : Ok;
    item.bytes = proxy->CurrentBytes();
    proxy->OnItemUpdate(item.result, item.url.CString(), item.number, item.bytes);
}

Result DownloadSession::DownloadToFile(Item& item, const FilePath& folder) {
    proxy->BeginDownload(item.url, item.path.Path());
    platform::File file;
    const auto open = [&] {
        return file.Open(platform::ToUtf8(item.path.Path()),
                         {platform::Access::ReadWrite, platform::Sharing::Readers, platform::Creation::CreateAlways});
    };
    // What is left of an earlier try may be read-only, or a folder.
    if (Failed(item.path.CreateParentDirectories()) || !open()) {
        if (const Result made = MakeRoom(item.file.Name(), folder); Failed(made)) {
            ReportMend("Could not create directory %ls, error 0x%08x.", item.path.Directory(), made);
            return made;
        }
        if (!open()) {
            const Result failure = ResultOf(platform::LastError());
            ReportSystem("Trying to CreateFile()", item.path.Path(), failure);
            return failure;
        }
    }
    // The contents live on the heap, so their address stays the same when Work() moves the item
    // into `last` and the follower has yet to finish their hash.
    item.contents = std::make_unique<FollowedFile>(std::move(file), CryptProvider::GetShared());
    FollowedFile& contents = *item.contents;
    follower.Begin(contents);
    bool isTooLong = false;
    // The callback refers to local variables, so it is taken away right after the transfer. With a
    // listed size of 100, a count of 100 goes on and 101 returns false. A file that is too short
    // passes here and is left to the hash comparison in Check().
    proxy->follow = [&](uint64_t bytes) {
        follower.Advance(contents, bytes);
        isTooLong = bytes > item.file.GetSize();
        return !isTooLong;
    };
    Result got = http.GetToFile(item.url, contents.file);
    proxy->follow = nullptr;
    if (isTooLong) proxy->OnError(got = HashMismatch);
    follower.End(contents);
    if (!Failed(got)) return got;
    // No room is left to what is of no use.
    follower.Finish(contents);
    // The follower was given a reference to these contents, so it is finished before they go. They
    // own the open file, so they go before the path is deleted.
    item.contents.reset();
    item.path.Delete();
    ReportMend("Trying to download %ls. error 0x%08x", item.url, got);
    return got;
}

// --- the other stages ---

bool DownloadSession::Check(Item& item) {
    if (item.file.IsToDelete()) return CleanPatchPath(item);
    if (Failed(item.result)) {
        ReportMend("Could not download url <%ls> to file <%ls>: error 0x%08x", item.url, item.path.Path(), item.result);
        return false;
    }
    const PSWideString& wanted = item.file.HasTextA() ? item.file.DownloadHash() : item.file.FinalHash();
    const PSWideString hash = follower.Finish(*item.contents);
    // Hashing may have been cut short by the abort, so a mismatch proves nothing here: the file is
    // kept and no failure is told. A match is remembered for a later session.
    if (proxy->IsAborted()) {
        if (IsSameHash(hash, wanted)) state.cache.Store(item.path, hash);
        return false;
    }
    if (!IsSameHash(hash, wanted)) {
        ReportMend("Hash of %ls did not match the patch list.", item.path.Path());
        item.path.Delete();
        return Fail(item, HashMismatch, Status::Downloading, item.url, item.path.Path());
    }
    // Other files do not stay there long enough.
    if (item.file.HasTextAOnly()) state.cache.Store(item.path, hash);
    return true;
}

bool DownloadSession::CleanPatchPath(Item& item) {
    // The check gives a file to be deleted the Download stage when one of the same name lies in
    // the patch folder. That one goes here, before Apply() turns to the game's own.
    const Result removed = RemoveFromFolder(item.file.Name(), settings.patch);
    if (!Failed(removed)) return true;
    ReportMend("Failed to clean the patch path for a file to be deleted. Error is %d", removed);
    return Fail(item, removed, Status::Deleting, settings.patch.Path());
}

bool DownloadSession::Decipher(Item& item) {
    if (item.file.Key().IsEmpty() || !item.file.HasTextA()) return true;
    FilePath source = settings.forward.Joined(item.file.Name()), target = settings.patch.Joined(item.file.Name());
    if (const Result made = MakeRoom(item.file.Name(), settings.patch); Failed(made)) {
        ReportSystem("Trying to create a directory", target.Directory(), made);
        return Fail(item, made, Status::Deciphering, source.Path(), target.Path());
    }
    const Ref<CryptKey> key = ReadFileKey(item.file.Key());
    // It starts as a failure, so that a key that cannot be read ends like a wrong one.
    Result deciphered = BadDecryption;
    if (key) deciphered = DecipherFile(source, target, *key, [this] { return !proxy->IsAborted(); });
    // A wrong key may well give a file, but not this one.
    if (!Failed(deciphered) && !IsSameHash(state.cache.ComputeHash(target), item.file.FinalHash()))
        deciphered = BadDecryption;
    if (Failed(deciphered)) {
        target.Delete();
        if (proxy->IsAborted()) return false;
        ReportSystem("Trying to decrypt file", target.Path(), deciphered);
        const bool isBadKey = deciphered == CryptProvider::BadData;
        return Fail(item, isBadKey ? BadDecryption : deciphered, Status::Deciphering, source.Path(), target.Path());
    }
    // The enciphered source goes only once the target's hash has matched. If an abort is noticed
    // now, the target stays in the patch folder, where the next check finds it ready to apply.
    state.cache.Forget(source);
    source.Delete();
    return !proxy->IsAborted();
}

bool DownloadSession::Apply(Item& item) {
    const PatchFile& file = item.file;
    if (file.HasTextAOnly()) return true;  // it lies ready for its day
    FilePath target = settings.game.Joined(file.Name());
    const Result done = ApplyFile(file.Name(), settings.patch, settings.game, settings.backup, file.IsToDelete());
    // A file in use does not count as a failure: its name is kept for SelfPatch(), and the result
    // becomes NothingDone, which is a success code.
    if (done == ResultOf(platform::Error::SharingViolation)) {
        inUse.push_back(file.Name());
        proxy->OnFileDeferred(done, file.Name().CString(), target.Path().CString());
        item.result = NothingDone;
        return false;
    }
    if (Failed(done)) {
        ReportSystem("Trying to apply patch", file.Name(), done);
        return Fail(item, done, Status::Applying, settings.patch.Path(), settings.game.Path());
    }
    state.cache.Forget(settings.patch.Joined(file.Name()));
    state.cache.Store(target, file.FinalHash());
    applied.push_back(file);
    return true;
}

Result DownloadSession::Undo() {
    // With both lists emptied, Finish() counts nothing as applied and leaves nothing pending for
    // SelfPatch().
    inUse.clear();
    return UndoFiles(std::exchange(applied, {}), settings, state.cache);
}

Result UndoFiles(const std::vector<PatchFile>& files, const PatchSettings& settings, PatchCache& cache) {
    // An empty list gives Ok. After a failure the backup folder is still tidied and the cache
    // saved, so that what was put back until then is on record.
    Result undone = Ok;
    for (const PatchFile& each : files | std::views::reverse) {
        undone = UndoApplyFile(each.Name(), settings.patch, settings.game, settings.backup);
        if (Failed(undone)) {
            ReportSystem("Trying to undo a patch", each.Name(), undone);
            break;
        }
        FilePath prepared = settings.patch.Joined(each.Name());
        cache.Store(prepared, each.FinalHash());
    }
    TidyFolder(settings.backup);
    cache.Save();
    return undone;
}

void DownloadSession::Finish() {
    // Counted before the list is moved away. RestoreAppliedFiles() and SelfPatch() later work from
    // what is stored here.
    const auto count = static_cast<int32_t>(applied.size());
    state.applied = std::move(applied);
    state.pending = std::move(inUse);
    if (settings.resultSink) settings.resultSink->OnContinuePatchSessionResult(result, count, proxy->TotalBytes());
}

}  // namespace online
