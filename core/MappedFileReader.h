#pragma once

// A whole file to read, without copying it.

#include "core/MappedFile.h"
#include "platform/Error.h"

class MappedFileReader final : public MappedFile {
public:
    // An empty file is no error: there are just no bytes.
    platform::Error Open(const PString& path) {
        if (MappedFile::Open(path, {.readOnly = true, .mustExist = true})) return platform::Error::None;
        const platform::Error error = platform::LastError();
        return error == platform::Error::FileInvalid ? platform::Error::None : error;
    }
};
