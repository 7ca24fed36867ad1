#include "mendclient/FileCheck.h"

#include <algorithm>

#include "online/TextTools.h"

namespace online {

void FileCheck::Work() {
    if (const auto bad = std::ranges::find_if_not(files, &PatchFile::IsSafe); bad != files.end()) {
        ReportMend("The server's list is refused, as it names the file <%ls>", bad->Name());
        result = InvalidArgument;
        return;
    }
    state.cache.goesOn = [this] { return !proxy->IsAborted(); };
    state.cache.SetUp(settings.game.Joined(u"patchcache.bin"), CryptProvider::GetShared());
    Names excluded, seen;
    if (const Result read = ReadExclusions(excluded); Failed(read))
        ReportMend("couldn't get the exclusion list, error 08%08x", read);
    for (PatchFile& file : files) {
        if (proxy->IsAborted()) break;
        number++;
        if (!excluded.empty() && excluded.contains(FilePath(file.Name()).Path())) {
            ReportMend("Excluding %ls\n", file.Name());
            continue;
        }
        const FileStage stage = Classify(file);
        // Once: the second time the first one's work would be taken for the player's file.
        if (stage == FileStage::None || !seen.insert(FilePath(file.Name()).Path()).second) continue;
        if (stage == FileStage::Download) bytes += file.GetSize();
        accepted.push_back({std::move(file), stage});
    }
    state.cache.Save();
    result = Ok;
}

void FileCheck::Finish() {
    state.accepted = std::move(accepted);
    state.hasBegun = !Failed(result);
    if (!settings.resultSink) return;
    if (Failed(result)) return settings.resultSink->OnBeginPatchSessionResult(result, nullptr, -1, -1);
    settings.resultSink->OnBeginPatchSessionResult(result, settings.serverText.CString(),
                                                   static_cast<int32_t>(state.accepted.size()), bytes);
}

Result FileCheck::ReadExclusions(Names& excluded) const {
    FilePath file(u"exclusionlist.txt");
    if (!file.QueryAttributes()) return patch_result::NothingDone;
    PSString text;
    if (const Result read = file.ReadText(text); Failed(read)) return read;
    PSStringArray lines;
    SplitAtChar(text, '\n', lines);
    for (PSString& line : lines) {
        line.Trim(true, true, " \t\r\f");
        if (!line.IsEmpty()) excluded.insert(FilePath(ToWide(line)).Path());
    }
    return Ok;
}

FileStage FileCheck::Classify(const PatchFile& file) {
    const FilePath game = settings.game.Joined(file.Name());
    if (file.IsToDelete()) {
        if (!IsThere(game)) return FileStage::None;
        return IsThere(settings.patch.Joined(file.Name())) ? FileStage::Download : FileStage::Apply;
    }
    if (file.OnlyWhenMissing() && IsThere(game)) return FileStage::None;
    if (HasHash(game, file.FinalHash())) return FileStage::None;
    if (HasHash(settings.patch.Joined(file.Name()), file.FinalHash())) return FileStage::Apply;
    const bool isThereAhead = file.HasTextA() && HasHash(settings.forward.Joined(file.Name()), file.DownloadHash());
    if (file.HasTextAOnly()) return ahead && !isThereAhead ? FileStage::Download : FileStage::None;
    return isThereAhead ? FileStage::Decipher : FileStage::Download;
}

// In folders that are missing, of which a new installation has many, no file is looked for.
bool FileCheck::HasFolder(const FilePath& path) {
    const auto [known, isNew] = folders.try_emplace(path.Directory());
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
