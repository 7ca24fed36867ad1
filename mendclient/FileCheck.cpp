/*
 * Decides what is still to be done for the listed files, and leaves the resulting queue in the
 * shared state for the download session. Work() refuses or filters the list, has Classify() choose
 * a stage by comparing hashes in the game, patch and forward folders, and lets ClearTheWay() queue
 * removals for whatever blocks a new file. Names are compared in the form that KeyOf() gives them,
 * and `seen` keeps a name from being queued twice. The cache must be set up before the first hash
 * is asked for.
 */
#include "mendclient/FileCheck.h"

#include <algorithm>

#include "online/TextTools.h"
#include "platform/CodePage.h"
#include "platform/FileExchange.h"

namespace online {

void FileCheck::Work() {
    // One unsafe name refuses the whole list, before the cache is set up or a file is looked at.
    if (const auto bad = std::ranges::find_if_not(files, &PatchFile::IsSafe); bad != files.end()) {
        ReportMend("The server's list is refused, as it names the file <%ls>", bad->Name());
        result = InvalidArgument;
        return;
    }
    state.cache.goesOn = [this] { return !proxy->IsAborted(); };
    state.cache.SetUp(settings.game.Joined(u"patchcache.bin"), CryptProvider::GetShared());
    Names excluded, wanted;
    if (const Result read = ReadExclusions(excluded); Failed(read))
        ReportMend("couldn't get the exclusion list, error 08%08x", read);
    const bool hasToDelete = std::ranges::any_of(files, &PatchFile::IsToDelete);
    for (const PatchFile& file : files)
        if (hasToDelete && !file.IsToDelete()) wanted.insert(KeyOf(file.Name()));
    seen.reserve(files.size());
    for (PatchFile& file : files) {
        if (proxy->IsAborted()) break;
        number++;
        const std::u16string name = KeyOf(file.Name());
        if (excluded.contains(name)) {
            ReportMend("Excluding %ls\n", file.Name());
            continue;
        }
        // A file whose name changes in nothing but its letters' case is listed as a new one and as one that goes.
        if (file.IsToDelete() && wanted.contains(name)) continue;
        // Once: the second time the first one's work would be taken for the player's file.
        if (!seen.insert(name).second) continue;
        const FileStage stage = Classify(file);
        if (stage == FileStage::None) continue;
        if (stage == FileStage::Download) bytes += file.GetSize();
        if (!file.IsToDelete() && !file.HasTextAOnly()) ClearTheWay(PlainPath(file.Name()));
        accepted.push_back({std::move(file), stage});
    }
    // Stable, so that deletions and new files each keep their order among themselves; the download
    // session applies them in the order of this queue.
    std::ranges::stable_partition(accepted, &PatchFile::IsToDelete, &AcceptedFile::file);
    state.cache.Save();
    result = Ok;
}

std::u16string FileCheck::KeyOf(const PSWideString& name) {
    std::u16string key(PlainPath(name).GetView());
    std::ranges::transform(key, key.begin(), [](char16_t c) { return platform::ToLower(c); });
    return key;
}

void FileCheck::Finish() {
    state.accepted = std::move(accepted);
    // Set before the sink is called, so that the host may call ContinuePatchSession() from within
    // its result.
    state.hasBegun = !Failed(result);
    if (!settings.resultSink) return;
    if (Failed(result)) return settings.resultSink->OnBeginPatchSessionResult(result, nullptr, -1, -1);
    settings.resultSink->OnBeginPatchSessionResult(result, settings.serverText.CString(),
                                                   static_cast<int32_t>(state.accepted.size()), bytes);
}

Result FileCheck::ReadExclusions(Names& excluded) const {
    FilePath file(u"exclusionlist.txt");
    // A missing list is normal: NothingDone is a success code, so Work() reports nothing and
    // excludes nothing.
    if (!file.QueryAttributes()) return patch_result::NothingDone;
    PSString text;
    if (const Result read = file.ReadText(text); Failed(read)) return read;
    PSStringArray lines;
    SplitAtChar(text, '\n', lines);
    for (PSString& line : lines) {
        line.Trim(true, true, " \t\r\f");
        if (!line.IsEmpty()) excluded.insert(KeyOf(ToWide(line)));
    }
    return Ok;
}

// A file may come where a folder was, or the other way round. What was there goes as if the list said so, and is kept
// like all that goes.
void FileCheck::ClearTheWay(const PSWideString& name) {
    // For a new file "a/b" where a folder "a/b" holds "c.txt", "a/b/c.txt" is queued for removal.
    // For a new "a/b/c.txt" whose folder is missing, "a/b" and then "a" are tried, and the first
    // that is a file is removed. The search can end there, since nothing lies below a file.
    const FilePath path = settings.game.Joined(name);
    const std::string there = platform::ResolvePath(platform::ToUtf8(path.Path()));
    if (platform::IsThere(there)) {
        if (platform::IsFile(there)) return;  // which the new one replaces
        for (const std::string& each : platform::FilesBelow(there))
            Remove(PSWideString::Format(u"%ls/%ls", name, platform::FromUtf8(each)));
        return;
    }
    if (HasFolder(path)) return;
    for (FilePath folder = FilePath(name).Parent(); !folder.Path().IsEmpty(); folder = folder.Parent())
        if (IsThere(settings.game.Joined(folder.Path()))) return Remove(folder.Path());
}

void FileCheck::Remove(const PSWideString& name) {
    // Several new files may be blocked by the same old one, and the list may name it too; it is
    // queued once.
    if (!seen.insert(KeyOf(name)).second) return;
    PatchFile file;
    file.parts[0] = name;
    accepted.push_back({std::move(file), FileStage::Apply});
}

FileStage FileCheck::Classify(const PatchFile& file) {
    const FilePath game = settings.game.Joined(file.Name());
    if (file.OnlyWhenMissing() && IsThere(game)) return FileStage::None;
    if (file.IsToDelete()) {
        if (!IsThere(game)) return FileStage::None;
        // A leftover of the same name in the patch folder has to go first, and the Download stage
        // leads through the step that cleans it away.
        return IsThere(settings.patch.Joined(file.Name())) ? FileStage::Download : FileStage::Apply;
    }
    // The place nearest to the finish decides: a right file in the game's folder needs nothing,
    // one in the patch folder only has to be applied, and one in the forward folder has to be
    // deciphered first.
    if (HasHash(game, file.FinalHash())) return FileStage::None;
    if (HasHash(settings.patch.Joined(file.Name()), file.FinalHash())) return FileStage::Apply;
    const bool isThereAhead = file.HasTextA() && HasHash(settings.forward.Joined(file.Name()), file.DownloadHash());
    // Such a file is only ever fetched ahead, so it needs nothing when it lies in the forward
    // folder already or when nobody wants it yet.
    if (file.HasTextAOnly()) return ahead && !isThereAhead ? FileStage::Download : FileStage::None;
    return isThereAhead ? FileStage::Decipher : FileStage::Download;
}

// In folders that are missing, of which a new installation has many, no file is looked for.
bool FileCheck::HasFolder(const FilePath& path) {
    // One look serves all files of the same folder. The answers stay valid because the check only
    // plans changes and does not make or remove folders.
    const auto [known, isNew] = folders.try_emplace(std::u16string(DirectoryPart(path.Path())));
    if (isNew) known->second = path.Parent().IsDirectory();
    return known->second;
}

bool FileCheck::HasHash(FilePath path, const PSWideString& wanted) {
    if (!HasFolder(path)) return false;
    const PSWideString hash = state.cache.GetHash(path, [&] {
        proxy->OnItemUpdate(patch_result::NothingDone, path.FileName().CString(), number, 0);
        return !proxy->IsAborted();
    });
    return IsSameHash(hash, wanted);
}

}  // namespace online
