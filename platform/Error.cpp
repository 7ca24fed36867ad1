/*
 * Keeps the last failure of each thread as an Error and translates errno into it. Success does not
 * reset it, so it means something only after a call has failed.
 */
#include "platform/Error.h"

#include <cerrno>

namespace platform {

namespace {

thread_local Error lastError = Error::None;

Error FromErrno(int number) {
    switch (number) {
        case 0: return Error::None;
        case ENOENT: return Error::FileNotFound;
        case ENOTDIR:
        case ELOOP: return Error::PathNotFound;
        case EMFILE:
        case ENFILE: return Error::TooManyOpenFiles;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR: return Error::AccessDenied;
        case EBADF: return Error::InvalidHandle;
        case ENOMEM: return Error::OutOfMemory;
        // flock with LOCK_NB reports a lock held elsewhere as EWOULDBLOCK, which on Linux is
        // EAGAIN, so a claimed file ends up here.
        case EAGAIN:
        case EBUSY:
        case ETXTBSY: return Error::SharingViolation;
        case EINVAL: return Error::InvalidParameter;
        case ENOSPC:
        case EDQUOT:
        case EFBIG: return Error::DiskFull;
        case ENAMETOOLONG: return Error::InvalidName;
        case ENOTEMPTY: return Error::FolderNotEmpty;
        case EEXIST: return Error::AlreadyExists;
        case EILSEQ: return Error::NoUnicodeTranslation;
        default: return Error::GeneralFailure;
    }
}

}  // namespace

Error LastError() {
    return lastError;
}

void SetLastError(Error error) {
    lastError = error;
}

// Must follow the failed call directly, as whatever runs between may change errno.
bool FailWithErrno() {
    return Fail(FromErrno(errno));
}

bool Fail(Error error) {
    lastError = error;
    return false;
}

}  // namespace platform
