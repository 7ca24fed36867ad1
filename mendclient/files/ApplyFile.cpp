#include "mendclient/files/ApplyFile.h"

#include "platform/CodePage.h"
#include "platform/FileAttributes.h"
#include "platform/FileExchange.h"

namespace online {

namespace {

std::string Spelled(const FilePath& path) {
    return platform::ResolvePath(platform::ToUtf8(path.Path()));
}

}  // namespace

Result RemoveFromFolder(const PSWideString& name, const FilePath& folder) {
    FilePath file = folder.Joined(name);
    return file.QueryAttributes() ? file.DeleteUpTo(folder) : Ok;
}

void RemoveEmptyFolders(const FilePath& folder) {
    const std::string path = Spelled(folder);
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(path, entries)) return;
    for (const platform::FolderEntry& each : entries)
        if (each.isFolder)
            RemoveEmptyFolders(folder.Joined(PSWideString(std::u16string_view(platform::FromUtf8(each.name)))));
    (void)platform::RemoveFolder(path);
}

Result ApplyFile(const PSWideString& name, const FilePath& prepared, const FilePath& target, const FilePath& kept,
                 bool mayDelete) {
    const std::string from = Spelled(prepared.Joined(name));
    const bool isPrepared = platform::IsThere(from);
    if (!isPrepared && !mayDelete) return ResultOf(platform::Error::FileNotFound);
    FilePath targetFile = target.Joined(name), keptFile = kept.Joined(name);
    const std::string to = Spelled(targetFile);
    const bool isThere = platform::IsThere(to);
    const bool hasKept = platform::IsThere(platform::FullPath(platform::ToUtf8(kept.Path())));
    const std::string as = isThere || hasKept ? Spelled(keptFile) : std::string();
    if (platform::IsThere(as) && !platform::DeleteFile(as)) return ResultOf(platform::LastError());

    platform::File claim;  // until the new file is there
    if (isThere) {
        if (!platform::ClaimFile(to, claim)) return ResultOf(platform::LastError());
        if (const Result made = keptFile.CreateParentDirectories(); Failed(made)) return made;
        if (!platform::KeepFile(to, as)) return ResultOf(platform::LastError());
    }
    if (!isPrepared) return isThere ? RemoveFromFolder(name, target) : Ok;
    if (const Result made = isThere ? Ok : targetFile.CreateParentDirectories(); Failed(made)) return made;
    return platform::MoveIntoPlace(from, to) ? Ok : ResultOf(platform::LastError());
}

}  // namespace online
