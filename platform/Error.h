#pragma once

// Error numbers of the system layer. Callers show them in messages and peers compare them, so they keep their
// published values whatever the system below calls them.

#include <cstdint>

namespace platform {

enum class Error : uint32_t {
    None = 0,
    FileNotFound = 2,
    PathNotFound = 3,
    TooManyOpenFiles = 4,
    AccessDenied = 5,
    InvalidHandle = 6,
    OutOfMemory = 14,
    SharingViolation = 32,
    HandleEof = 38,
    FileExists = 80,
    InvalidParameter = 87,
    DiskFull = 112,
    InsufficientBuffer = 122,
    InvalidName = 123,
    FolderNotEmpty = 145,
    AlreadyExists = 183,
    MoreData = 234,
    FileInvalid = 1006,
    NoUnicodeTranslation = 1113,
    GeneralFailure = 31,

    Cancelled = 1223,  // by whoever asked for the work
    // Of requests to servers; see Http.h
    ServerSilent = 12002,
    BadAddress = 12005,
    UnknownProtocol = 12006,
    UnknownHost = 12007,
    CannotConnect = 12029,
    ConnectionLost = 12030,
    BadAnswer = 12152,
    TooManyRedirections = 12156,
    NoSecureConnection = 12157,
};

// The error of the last operation of this layer that failed on this thread.
Error LastError();
void SetLastError(Error error);

// Turns the system's errno into an error of this layer and remembers it; answers false, so that a failing operation
// can end with `return FailWithErrno();`.
bool FailWithErrno();
bool Fail(Error error);

}  // namespace platform
