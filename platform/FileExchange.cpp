#include "platform/FileExchange.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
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

// What a program runs stands in the map of its memory, by whole paths at the ends of lines; what it has open are links.
bool IsUsedByOthers(const std::string& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    const fs::path wanted = fs::canonical(path, error);
    if (error) return false;
    const auto runs = [ending = " " + wanted.string()](const fs::path& process) {
        std::ifstream map(process / "maps");
        for (std::string line; std::getline(map, line);)
            if (line.ends_with(ending)) return true;
        return false;
    };
    const auto hasOpen = [&wanted](const fs::path& process) {
        std::error_code stop, ignored;
        for (fs::directory_iterator at(process / "fd", stop), end; !stop && at != end; at.increment(stop))
            if (fs::read_symlink(at->path(), ignored) == wanted) return true;
        return false;
    };
    const std::string own = std::to_string(getpid());
    for (fs::directory_iterator at("/proc", error), end; !error && at != end; at.increment(error)) {
        const std::string name = at->path().filename();
        const bool isOther = name.find_first_not_of("0123456789") == name.npos && name != own;
        if (isOther && (runs(at->path()) || hasOpen(at->path()))) return true;
    }
    return false;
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
