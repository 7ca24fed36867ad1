/*
 * Swaps a file for its prepared successor in such a way that the swap can be undone. ApplyFile
 * claims the target, has it kept in another folder, for which MakeRoom clears the place, and then
 * moves the prepared file in or, when there is none, removes the target. As the old file then lies
 * in the kept folder, the same steps with the two folders exchanged bring it back.
 */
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

void TidyFolder(const FilePath& folder) {
    platform::TidyFolder(Spelled(folder));
}

Result MakeRoom(const PSWideString& name, const FilePath& folder) {
    const std::string end = Spelled(folder);
    std::string path = Spelled(folder.Joined(name));
    if (platform::IsThere(path) && !platform::RemoveTree(path)) return ResultOf(platform::LastError());
    // Where a file now wants folders above it, an older one may lie.
    while (path.size() > end.size() && !platform::IsThere(path))
        path = path.substr(0, path.find_last_of('/'));
    // The climb has stopped at the nearest thing that exists. For "a/b/c" with a file at "a", that
    // file is deleted so that folders can be made; the length check spares `folder` itself.
    if (path.size() > end.size() && !platform::IsFolder(path) && !platform::DeleteFile(path))
        return ResultOf(platform::LastError());
    return folder.Joined(name).CreateParentDirectories();
}

Result ApplyFile(const PSWideString& name, const FilePath& prepared, const FilePath& target, const FilePath& kept,
                 bool mayDelete) {
    const std::string from = Spelled(prepared.Joined(name));
    const bool isPrepared = platform::IsFile(from);
    if (!isPrepared && !mayDelete) return ResultOf(platform::Error::FileNotFound);
    FilePath targetFile = target.Joined(name);
    const std::string to = Spelled(targetFile);
    const bool isThere = platform::IsFile(to);
    const bool hasKept = platform::IsThere(platform::FullPath(platform::ToUtf8(kept.Path())));

    platform::File claim;  // until the new file is there
    if (isThere) {
        // Nobody can have a link open.
        if (!platform::IsFolder(to) && !platform::ClaimFile(to, claim)) return ResultOf(platform::LastError());
        if (const Result made = MakeRoom(name, kept); Failed(made)) return made;
        if (!platform::KeepFile(to, Spelled(kept.Joined(name)))) return ResultOf(platform::LastError());
    } else if (hasKept) {
        // What an earlier patch has left there is nothing to come back.
        const std::string old = Spelled(kept.Joined(name));
        // Left there, it would pass for the prepared file when this change is undone, and would
        // come back where the new file should just be deleted.
        if (platform::IsFile(old) && !platform::DeleteFile(old)) return ResultOf(platform::LastError());
    }
    // Deleting waits until the target has been kept, so that it can be brought back.
    if (!isPrepared) return isThere ? RemoveFromFolder(name, target) : Ok;
    if (const Result made = isThere ? Ok : targetFile.CreateParentDirectories(); Failed(made)) return made;
    // What was in it has gone before, but for what is in use.
    if (!isThere && platform::IsFolder(to)) {
        platform::TidyFolder(to);
        // A folder that outlasts the tidying still holds something, and a file cannot take its
        // place.
        if (platform::IsFolder(to)) return ResultOf(platform::Error::SharingViolation);
    }
    return platform::MoveIntoPlace(from, to) ? Ok : ResultOf(platform::LastError());
}

}  // namespace online
