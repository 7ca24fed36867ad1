#include "platform/FileAttributes.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/Error.h"
#include "platform/File.h"

namespace platform {

namespace {

constexpr mode_t WriteBits = S_IWUSR | S_IWGRP | S_IWOTH;

uint64_t TimeOf(const statx_timestamp& time) {
    constexpr int64_t SecondsFrom1601To1970 = 11'644'473'600;
    return static_cast<uint64_t>(time.tv_sec + SecondsFrom1601To1970) * 10'000'000 + time.tv_nsec / 100;
}

bool ReadExtendedStatus(const std::string& path, struct statx& status) {
    const auto ask = [&status](const std::string& spelled) {
        return statx(AT_FDCWD, spelled.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) == 0;
    };
    // Nearly all paths are spelled as on the disk.
    std::string written = path;
    std::replace(written.begin(), written.end(), '\\', '/');
    return ask(written) || (errno == ENOENT && ask(ResolvePath(written))) || FailWithErrno();
}

}  // namespace

bool ReadFileAttributes(const std::string& path, FileAttributes& out) {
    struct statx status;
    if (!ReadExtendedStatus(path, status)) return false;
    const uint32_t flags = (S_ISDIR(status.stx_mode) ? FileAttributes::Folder : 0) |
                           (status.stx_mode & WriteBits ? 0 : FileAttributes::ReadOnly);
    // Not every file system knows when a file was made.
    const statx_timestamp& created = status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime;
    out = {flags ? flags : FileAttributes::Normal, TimeOf(created), TimeOf(status.stx_atime), TimeOf(status.stx_mtime),
           status.stx_size};
    return true;
}

bool WriteFileFlags(const std::string& path, uint32_t flags) {
    struct statx status;
    if (!ReadExtendedStatus(path, status)) return false;
    const mode_t permissions = status.stx_mode & 07777;
    const bool isReadOnly = !(permissions & WriteBits);
    const bool shallBeReadOnly = flags & FileAttributes::ReadOnly;
    if (isReadOnly == shallBeReadOnly) return true;
    const mode_t changed = shallBeReadOnly ? permissions & ~WriteBits : permissions | S_IWUSR;
    return chmod(ResolvePath(path).c_str(), changed) == 0 || FailWithErrno();
}

bool CopyFile(const std::string& from, const std::string& to, bool failIfExists) {
    const std::string source = ResolvePath(from), target = ResolvePath(to), copy = target + ".copy";
    if (access(target.c_str(), F_OK) == 0) {
        if (failIfExists) return Fail(Error::FileExists);
        if (access(target.c_str(), W_OK) != 0) return FailWithErrno();
    }
    std::error_code error;
    std::filesystem::copy_file(source, copy, std::filesystem::copy_options::overwrite_existing, error);
    if (!error) std::filesystem::last_write_time(copy, std::filesystem::last_write_time(source, error), error);
    if (!error) std::filesystem::rename(copy, target, error);
    if (!error) return true;
    // When a part has found room, the library does not say why the rest has not.
    std::error_code ignored;
    const bool isFull = std::filesystem::space(copy, ignored).available < std::filesystem::file_size(source, ignored);
    if (error == std::errc::io_error && isFull) error = std::make_error_code(std::errc::no_space_on_device);
    unlink(copy.c_str());
    errno = error.value();
    return FailWithErrno();
}

bool RemoveFolder(const std::string& path) {
    const std::string folder = ResolvePath(path);
    std::error_code error;
    const bool isLink = std::filesystem::is_symlink(folder, error);
    return (isLink ? unlink(folder.c_str()) : rmdir(folder.c_str())) == 0 || FailWithErrno();
}

}  // namespace platform
