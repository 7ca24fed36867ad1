#include "platform/FileUpdate.h"

#include <atomic>
#include <climits>
#include <fcntl.h>
#include <sys/stat.h>

#include "platform/Error.h"
#include "platform/File.h"

namespace platform {

namespace {

// A new file in the same folder, with a name that nobody else has.
int CreateBeside(const std::string& file, unsigned permissions, std::string& name) {
    static std::atomic<unsigned> count{0};
    for (;;) {
        name = FolderPart(file) + ".new-" + std::to_string(getpid()) + "-" + std::to_string(count++);
        const int descriptor = open(name.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, permissions);
        if (descriptor >= 0 || errno != EEXIST) return descriptor;
    }
}

bool WriteAll(int descriptor, std::string_view contents) {
    while (!contents.empty()) {
        const ssize_t written = Uninterrupted([&] { return write(descriptor, contents.data(), contents.size()); });
        if (written < 0) return false;
        contents.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

// Only a privileged program may give a file away; for any other the owner is the same already.
bool TakeOver(int descriptor, const struct stat& old) {
    const bool isSameOwner = old.st_uid == geteuid() && old.st_gid == getegid();
    if (!isSameOwner && fchown(descriptor, old.st_uid, old.st_gid) != 0 && errno != EPERM) return false;
    return fchmod(descriptor, old.st_mode & 0777) == 0;
}

}  // namespace

std::string RealFile(const std::string& path) {
    std::string file = ResolvePath(path);
    char target[PATH_MAX];
    constexpr int LongestChain = 40;
    for (int links = 0; links < LongestChain; links++) {
        const ssize_t length = readlink(file.c_str(), target, sizeof(target));
        if (length <= 0) break;
        const std::string next(target, static_cast<size_t>(length));
        file = next.starts_with('/') ? next : FolderPart(file) + next;
    }
    return file;
}

bool ReplaceFile(const std::string& path, std::string_view contents, unsigned permissions) {
    const std::string file = RealFile(path);
    struct stat old;
    const bool exists = stat(file.c_str(), &old) == 0;
    // A rename would replace what can only be written to, and what its owner made read-only.
    if (exists && !S_ISREG(old.st_mode)) return Fail(Error::AccessDenied);
    if (exists && access(file.c_str(), W_OK) != 0) return FailWithErrno();

    std::string temporary;
    const Descriptor descriptor(CreateBeside(file, exists ? old.st_mode & 0777 : permissions, temporary));
    if (!descriptor.IsOpen()) return FailWithErrno();
    if ((!exists || TakeOver(descriptor, old)) && WriteAll(descriptor, contents) && fsync(descriptor) == 0 &&
        rename(temporary.c_str(), file.c_str()) == 0) {
        return true;
    }
    FailWithErrno();
    unlink(temporary.c_str());
    return false;
}

void FlushFolder(const std::string& path) {
    const Descriptor descriptor(open(ResolvePath(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (descriptor.IsOpen()) Uninterrupted([&] { return fsync(descriptor); });
}

Descriptor LockFolderOf(const std::string& file) {
    const std::string folder = FolderPart(file);
    Descriptor descriptor(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!descriptor.IsOpen()) {
        FailWithErrno();
        if (errno == ENOENT) SetLastError(Error::PathNotFound);
    } else {
        Uninterrupted([&] { return flock(descriptor, LOCK_EX); });
    }
    return descriptor;
}

}  // namespace platform
