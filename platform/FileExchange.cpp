#include "platform/FileExchange.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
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

bool TakeOverFrom(const std::string& file, const std::string& replaced) {
    struct stat old, mine;
    if (lstat(file.c_str(), &mine) != 0) return false;
    if (S_ISLNK(mine.st_mode)) return true;  // what it leads to is not ours
    const bool isNew = stat(replaced.c_str(), &old) != 0 || S_ISDIR(old.st_mode);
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

bool IsFile(const std::string& path) {
    std::error_code error;
    return IsThere(path) && !std::filesystem::is_directory(std::filesystem::symlink_status(path, error));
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

// What this program itself runs or holds is free when it ends.
bool IsUsedByOthers(const std::string& path) {
    namespace fs = std::filesystem;
    File claim;
    if (ClaimFile(path, claim) || LastError() != Error::SharingViolation) return false;
    std::error_code error;
    const fs::path wanted = fs::canonical(path, error);
    const auto isWanted = [&](const fs::path& link) { return fs::read_symlink(link, error) == wanted; };
    if (isWanted("/proc/self/exe")) return false;
    const fs::directory_iterator held("/proc/self/fd", error);
    return std::none_of(begin(held), end(held), isWanted);
}

void TidyFolder(const std::string& path) {
    using std::filesystem::file_type;
    std::error_code error, ignored;
    for (std::filesystem::directory_iterator at(path, error), end; !error && at != end; at.increment(error)) {
        const file_type type = at->symlink_status(ignored).type();
        if (type == file_type::symlink) unlink(at->path().c_str());
        if (type == file_type::directory) TidyFolder(at->path());
    }
    rmdir(path.c_str());
}

std::vector<std::string> FilesBelow(const std::string& folder) {
    using Walk = std::filesystem::recursive_directory_iterator;
    std::vector<std::string> files;
    std::error_code error, ignored;
    for (Walk at(folder, error), end; !error && at != end; at.increment(error))
        if (at->symlink_status(ignored).type() != std::filesystem::file_type::directory)
            files.push_back(at->path().string().substr(folder.size() + 1));
    return files;
}

bool RemoveTree(const std::string& path) {
    std::error_code error;
    std::filesystem::remove_all(path, error);
    errno = error.value();
    return !error || FailWithErrno();
}

bool MoveIntoPlace(const std::string& from, const std::string& to) {
    if (!TakeOverFrom(from, to)) return FailWithErrno();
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
