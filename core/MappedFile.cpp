/*
 * Opens a file, brings it to the wanted size and maps it, then hands the view to the reader's
 * buffer. Any step that fails undoes the earlier ones through Close.
 */
#include "core/MappedFile.h"

uint8_t* MappedFile::Open(const PString& path, const Mode& mode) {
    Close();
    const platform::Access access = mode.readOnly ? platform::Access::Read : platform::Access::ReadWrite;
    const platform::Creation creation =
        mode.mustExist ? platform::Creation::OpenExisting : platform::Creation::OpenAlways;
    if (!file.Open(path.Text(), {.access = access, .creation = creation})) return nullptr;

    constexpr uint64_t Tail = 4;
    const uint64_t smallest = mode.initialSize && !mode.readOnly ? mode.initialSize + Tail : 0;
    // The order matters: truncating comes before the size is compared, and mapping comes last,
    // when the size is settled.
    if ((mode.truncate && !file.Resize(0)) || (file.Size() < smallest && !file.Resize(smallest)) ||
        !mapping.Map(file, access, mode.offset)) {
        Close();
        return nullptr;
    }
    uint8_t* const view = reinterpret_cast<uint8_t*>(mapping.View().data());
    SetBuffer({view, mapping.View().size()});
    return view;
}

void MappedFile::Close() {
    // The reader lets go of the view before it is unmapped.
    SetBuffer({});
    mapping.Close();
    file.Close();
}
