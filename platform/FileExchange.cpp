#include "platform/FileExchange.h"

#include <cerrno>
#include <cstdio>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/Error.h"
#include "platform/FileAttributes.h"

namespace platform {

namespace {

constexpr mode_t Permissions = 07777, MayRun = S_IXUSR | S_IXGRP | S_IXOTH;

bool IsProgram(const std::string& path) {
    File file;
    char start[4] = {};
    if (!file.Open(path, {.sharing = Sharing::All})) return false;
    const std::string_view read(start, file.Read(start, sizeof(start)));
    return read ==
               "\x7F"
               "ELF" ||
           read.starts_with("#!");
}

bool TakeOver(const std::string& file, const std::string& replaced) {
    struct stat old, mine;
    if (stat(file.c_str(), &mine) != 0) return false;
    const bool isNew = stat(replaced.c_str(), &old) != 0;
    if (isNew && !IsProgram(file)) return true;
    // Where everybody may read, everybody may run.
    const mode_t wanted = isNew ? mine.st_mode | (mine.st_mode >> 2 & MayRun) : old.st_mode;
    const bool isGivenAway = !isNew && (old.st_uid != mine.st_uid || old.st_gid != mine.st_gid);
    if (isGivenAway && chown(file.c_str(), old.st_uid, old.st_gid) != 0 && errno != EPERM) return false;
    return (mine.st_mode & Permissions) == (wanted & Permissions) || chmod(file.c_str(), wanted & Permissions) == 0;
}

}  // namespace

bool IsThere(const std::string& path) {
    return access(path.c_str(), F_OK) == 0;
}

bool ClaimFile(const std::string& path, File& claim) {
    if (claim.Open(path, {Access::ReadWrite, Sharing::None})) return true;
    // What may not be written may still be replaced.
    return LastError() == Error::AccessDenied && claim.Open(path, {Access::Read, Sharing::None});
}

bool KeepFile(const std::string& path, const std::string& as) {
    if (link(path.c_str(), as.c_str()) == 0) return true;
    return errno == EEXIST ? FailWithErrno() : CopyFile(path, as, true);
}

bool MoveIntoPlace(const std::string& from, const std::string& to) {
    if (!TakeOver(from, to)) return FailWithErrno();
    if (rename(from.c_str(), to.c_str()) == 0) return true;
    if (errno != EXDEV) return FailWithErrno();
    const std::string beside = to + ".new";
    unlink(beside.c_str());
    if (!CopyFile(from, beside, true)) return false;
    if (rename(beside.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0 || FailWithErrno();
    FailWithErrno();
    unlink(beside.c_str());
    return false;
}

}  // namespace platform
