#pragma once

// Changes to files that several programs share, for the stores of this folder.
//
// A file is never changed in place. Its new contents are written beside it and renamed over it, so a reader sees the
// old file or the new one, and so does whoever comes after a crash. A program that reads, changes and writes back holds
// the lock of the file's folder meanwhile. That lock ends with its holder, however that ends, and leaves no file
// behind.

#include <string>
#include <string_view>

#include "platform/Descriptor.h"
#include "platform/IniFile.h"

namespace platform {

constexpr unsigned PrivateFile = 0600;  // read and written by the user alone
constexpr unsigned CommonFile = 0666;   // as the user's mask allows

// A path up to its last slash, of either kind; empty when it has none.
inline std::string FolderPart(const std::string& path) {
    return path.substr(0, path.find_last_of("/\\") + 1);
}

// Where a file really lies: its name as spelled on the disk, behind any symbolic links, whether it exists or not.
std::string RealFile(const std::string& path);

// `permissions` are those of a new file; an old one keeps its own.
[[nodiscard]] bool ReplaceFile(const std::string& path, std::string_view contents, unsigned permissions);

// Waits until the disk has the folder's entries as they are now, where its file system can tell.
void FlushFolder(const std::string& path);

// Waits for the lock of a file's folder. Not open when there is no such folder.
Descriptor LockFolderOf(const std::string& file);

// Applies `change` to the file as it is now. `change` answers false, having told the error, to leave it so.
template <class Change>
[[nodiscard]] bool UpdateIniFile(const std::string& path, unsigned permissions, Change change) {
    const std::string file = RealFile(path);
    const Descriptor lock = LockFolderOf(file);
    IniFile contents;
    if (!lock.IsOpen() || !contents.Load(file)) return false;
    const std::string before = contents.Text();
    if (!change(contents)) return false;
    const std::string after = contents.Text();
    return after == before || ReplaceFile(file, after, permissions);
}

}  // namespace platform
