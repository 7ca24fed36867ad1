#pragma once

// Puts a prepared file into the place of another, which is kept, and back again. The target is whole at any time: the
// old file or the new one.
//
// Folders name where the files lie, `name` the file in each of them.

#include "online/FilePath.h"

namespace online {

// Where there is no prepared file the target is deleted, if that may be, and the folders above it that become empty.
// SharingViolation as a result when the target is in use.
Result ApplyFile(const PSWideString& name, const FilePath& prepared, const FilePath& target, const FilePath& kept,
                 bool mayDelete = true);

// Brings the kept file back, and the other one to where it was prepared.
inline Result UndoApplyFile(const PSWideString& name, const FilePath& prepared, const FilePath& target,
                            const FilePath& kept) {
    return ApplyFile(name, kept, target, prepared);
}

// Also when there is no such file. The folders above it that are empty go too.
Result RemoveFromFolder(const PSWideString& name, const FilePath& folder);

// For a new file in a folder of the patch client's own: what lies in its place or in that of its folders goes, and the
// folders are made.
Result MakeRoom(const PSWideString& name, const FilePath& folder);

// What applying files leaves of the folder in which they were prepared, and links, which lead out of it. When nothing
// else is in it the folder itself goes too.
void TidyFolder(const FilePath& folder);

}  // namespace online
