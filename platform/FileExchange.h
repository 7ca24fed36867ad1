#pragma once

// One file in the place of another. Whoever looks there sees the old file or the new one, whole, at any time, and so
// does whoever comes after a crash.
//
// Names are taken as they are written here; ResolvePath gives them.

#include <string>
#include <vector>

#include "platform/File.h"

namespace platform {

[[nodiscard]] bool IsThere(const std::string& path);
// Anything but a folder. A link to one is a thing of its own.
[[nodiscard]] bool IsFile(const std::string& path);

// Nobody else may open the file meanwhile. Fails with SharingViolation while somebody has it open, or runs it.
[[nodiscard]] bool ClaimFile(const std::string& path, File& claim);

// Gives a file's contents a second name, under which they stay when the first one gets others; a copy where the disk
// knows no second names.
[[nodiscard]] bool KeepFile(const std::string& path, const std::string& as);

// Whether another program, of whichever user, keeps the file from being claimed.
bool IsUsedByOthers(const std::string& path);

// For a folder that is a program's own: links, which would lead out of it, and empty folders go. So does the folder
// itself when nothing is left.
void TidyFolder(const std::string& path);
// The files in a folder and in those below it, by their paths from there. A link is one, wherever it leads.
std::vector<std::string> FilesBelow(const std::string& folder);
[[nodiscard]] bool RemoveTree(const std::string& path);  // follows no links

// Moves a file, which takes over the permissions of the one that it replaces. A new program may be run.
[[nodiscard]] bool MoveIntoPlace(const std::string& from, const std::string& to);

}  // namespace platform
