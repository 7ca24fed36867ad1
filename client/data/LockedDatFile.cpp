/*
 * Opens the file and reads its history under one lock, which Close takes again on the same thread.
 */
#include "client/data/LockedDatFile.h"

#include "client/services/ResourceStrings.h"

bool LockedDatFile::Open(DatFileOpenDesc& desc) {
    const std::lock_guard guard(lock);
    if (!DatFile::Open(desc)) return false;
    if (ReadHistory(history)) return true;
    Close();
    (void)Fail(DatResult::ReadFailed, desc);
    ShowErrorMessage(206, desc.name.ToWide());
    return false;
}
