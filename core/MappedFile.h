#pragma once

// A file in memory, to read or to change.

#include <cstdint>

#include "core/MemoryReader.h"
#include "core/PString.h"
#include "platform/File.h"

class MappedFile : public MemoryReader {
public:
    struct Mode {
        bool readOnly = false;
        bool mustExist = false;  // otherwise a missing file is made
        bool truncate = false;
        uint64_t initialSize = 0;  // a shorter file that may be written grows to this and four bytes more
        uint64_t offset = 0;       // where the view begins
    };

    // The view, whose size Bytes() tells; null on failure, and nothing stays open then. A file without bytes cannot be
    // mapped.
    [[nodiscard]] uint8_t* Open(const PString& path, const Mode& mode);
    void Close();

private:
    platform::File file;
    platform::FileMapping mapping;
};
