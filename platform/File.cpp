#include "platform/File.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <strings.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include "platform/Descriptor.h"
#include "platform/Error.h"
#include "platform/FileUpdate.h"
#include "platform/IniFile.h"
#include "platform/Shortcut.h"

namespace platform {

namespace {

std::string TurnSlashes(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

bool Exists(const std::string& path) {
    return faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0;
}

// The entry that `name` means: itself, or one that differs in case alone. Of several the first by value is taken, as
// the order of a folder's entries means nothing. Without any the name stays.
std::string FindEntry(const std::string& folder, const std::string& name) {
    std::string found;
    if (DIR* entries = opendir(folder.empty() ? "." : folder.c_str())) {
        const dirent* entry;
        while (found != name && (entry = readdir(entries))) {
            if (strcasecmp(entry->d_name, name.c_str()) != 0) continue;
            if (found.empty() || entry->d_name == name || entry->d_name < found) found = entry->d_name;
        }
        closedir(entries);
    }
    return found.empty() ? name : found;
}

// Looks for the deepest part that exists as written and spells only what lies behind it anew.
std::string Respell(const std::string& path) {
    if (path.empty() || path.size() >= PATH_MAX || Exists(path)) return path;
    const size_t nameStart = path.rfind('/') + 1;
    const std::string folder = nameStart < 2 ? path.substr(0, nameStart) : Respell(path.substr(0, nameStart - 1)) + "/";
    const std::string name = path.substr(nameStart);
    return folder + (name.empty() ? name : FindEntry(folder, name));
}

// Runs a system call on the path as it is written and, only when nothing is there, on the path as the disk spells it.
template <class Call>
auto AsSpelled(const std::string& path, Call call) {
    const std::string written = TurnSlashes(path);
    const auto result = call(written.c_str());
    if (result != -1 || errno != ENOENT) return result;
    const std::string spelled = Respell(written);
    errno = ENOENT;
    return spelled == written ? result : call(spelled.c_str());
}

// Tells a missing file from a missing folder, as callers' messages do.
bool FailWith(const std::string& path) {
    FailWithErrno();
    if (errno != ENOENT) return false;
    const std::string file = TurnSlashes(path);
    const size_t slash = file.rfind('/');
    if (slash != std::string::npos && slash > 0 && !IsFolder(file.substr(0, slash))) return Fail(Error::PathNotFound);
    return Fail(Error::FileNotFound);
}

bool ReadStatus(const std::string& path, struct stat& status) {
    return AsSpelled(path, [&](const char* spelled) { return stat(spelled, &status); }) == 0;
}

// Moves all bytes, however few the system takes at a time, and answers how many went.
template <class Call>
size_t MoveAll(size_t size, Call call) {
    size_t done = 0;
    while (done < size) {
        const ssize_t moved = Uninterrupted([&] { return call(done); });
        if (moved < 0) FailWithErrno();
        if (moved == 0) Fail(Error::HandleEof);
        if (moved <= 0) break;
        done += static_cast<size_t>(moved);
    }
    return done;
}

// Many readers, or one writer alone. Where the file system knows no locks there are no claims.
bool Claim(int descriptor, FileMode mode) {
    if (mode.sharing == Sharing::All) return true;
    const bool alone = mode.sharing == Sharing::None || mode.access == Access::ReadWrite;
    const int operation = (alone ? LOCK_EX : LOCK_SH) | LOCK_NB;
    return Uninterrupted([&] { return flock(descriptor, operation); }) == 0 || errno != EWOULDBLOCK;
}

// Only under the claim: the contents may be another's. So they are when the last holder has renamed the file before
// letting go of it.
bool Empty(int descriptor, const std::string& path) {
    struct stat opened, there;
    if (fstat(descriptor, &opened) != 0) return false;
    if (!ReadStatus(path, there) || opened.st_ino != there.st_ino || opened.st_dev != there.st_dev) {
        errno = EWOULDBLOCK;
        return false;
    }
    // The system hurries to bring a file to the disk that was emptied, were it empty before.
    return opened.st_size == 0 || ftruncate(descriptor, 0) == 0;
}

bool IsFolderOpen(int descriptor) {
    struct stat status;
    if (fstat(descriptor, &status) != 0 || !S_ISDIR(status.st_mode)) return false;
    errno = EISDIR;
    return true;
}

std::string MadeFolder(const std::string& path) {
    std::error_code ignored;
    std::filesystem::create_directories(path, ignored);
    return path;
}

// The folder that an environment variable names. Like every program of the desktop, this one ignores relative ones.
std::string EnvironmentFolder(const char* name) {
    std::string path;
    return ReadEnvironment(name, path) && path.starts_with('/') ? path : std::string();
}

// Where the user's programs keep their settings; empty when there is no home.
std::string SettingsFolder() {
    const std::string folder = EnvironmentFolder("XDG_CONFIG_HOME");
    const std::string home = EnvironmentFolder("HOME");
    return !folder.empty() || home.empty() ? folder : home + "/.config";
}

}  // namespace

File& File::operator=(File&& other) noexcept {
    std::swap(descriptor, other.descriptor);
    other.Close();
    return *this;
}

bool File::Open(const std::string& path, FileMode mode) {
    Close();
    int flags = O_CLOEXEC | O_NOCTTY | (mode.access == Access::Read ? O_RDONLY : O_RDWR);
    const auto openFile = [&flags](const char* spelled) {
        return Uninterrupted([&] { return open(spelled, flags, CommonFile); });
    };
    if (mode.creation == Creation::OpenExisting) {
        descriptor = AsSpelled(path, openFile);
    } else {
        flags |= mode.creation == Creation::CreateNew ? O_CREAT | O_EXCL : O_CREAT;
        descriptor = openFile(ResolvePath(path).c_str());
    }
    if (descriptor < 0) return FailWith(path);
    if (!IsFolderOpen(descriptor) && Claim(descriptor, mode) &&
        (mode.creation != Creation::CreateAlways || Empty(descriptor, path))) {
        return true;
    }
    FailWithErrno();
    Close();
    return false;
}

void File::Close() {
    CloseLocked(std::exchange(descriptor, -1));
}

size_t File::Read(void* out, size_t size) {
    return MoveAll(size, [&](size_t done) { return read(descriptor, static_cast<char*>(out) + done, size - done); });
}

size_t File::Write(const void* data, size_t size) {
    return MoveAll(size,
                   [&](size_t done) { return write(descriptor, static_cast<const char*>(data) + done, size - done); });
}

size_t File::ReadAt(uint64_t offset, void* out, size_t size) const {
    return MoveAll(size, [&](size_t done) {
        return pread(descriptor, static_cast<char*>(out) + done, size - done, static_cast<off_t>(offset + done));
    });
}

size_t File::WriteAt(uint64_t offset, const void* data, size_t size) {
    return MoveAll(size, [&](size_t done) {
        return pwrite(descriptor, static_cast<const char*>(data) + done, size - done,
                      static_cast<off_t>(offset + done));
    });
}

bool File::Seek(uint64_t position) {
    return lseek(descriptor, static_cast<off_t>(position), SEEK_SET) >= 0 || FailWithErrno();
}

uint64_t File::Position() const {
    const off_t position = lseek(descriptor, 0, SEEK_CUR);
    return position < 0 ? 0 : static_cast<uint64_t>(position);
}

uint64_t File::Size() const {
    struct stat status;
    return fstat(descriptor, &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
}

bool File::Resize(uint64_t size) {
    return Uninterrupted([&] { return ftruncate(descriptor, static_cast<off_t>(size)); }) == 0 || FailWithErrno();
}

bool File::Reserve(uint64_t size) {
    const uint64_t oldSize = Size();
    int error = 0;
    while (size && (error = posix_fallocate(descriptor, 0, static_cast<off_t>(size))) == EINTR) {
    }
    if (error == 0) return true;
    if (Size() != oldSize) (void)Resize(oldSize);
    errno = error;
    return FailWithErrno();
}

bool File::Flush() {
    return Uninterrupted([&] { return fsync(descriptor); }) == 0 || FailWithErrno();
}

bool ReadWholeFile(const std::string& path, std::string& out) {
    File file;
    if (!file.Open(path, {.sharing = Sharing::All})) return false;
    // The size is a hint: it may grow meanwhile, and the files of the system itself tell none.
    constexpr uint64_t Largest = INT_MAX, Unknown = 4096;
    const uint64_t size = file.Size();
    std::string contents;
    size_t length = 0;
    for (uint64_t room = size ? size + 1 : Unknown; length == contents.size(); room = 2 * length) {
        if (room > Largest) return Fail(Error::OutOfMemory);
        contents.resize(room);
        length += file.Read(contents.data() + length, contents.size() - length);
    }
    if (LastError() != Error::HandleEof) return false;
    contents.resize(length);
    out = std::move(contents);
    return true;
}

bool WriteWholeFile(const std::string& path, std::string_view contents) {
    return ReplaceFile(path, contents, CommonFile);
}

bool FileExists(const std::string& path) {
    return AsSpelled(path, [](const char* spelled) { return access(spelled, F_OK); }) == 0;
}

bool IsFolder(const std::string& path) {
    struct stat status;
    return ReadStatus(path, status) && S_ISDIR(status.st_mode);
}

bool DeleteFile(const std::string& path) {
    return AsSpelled(path, unlink) == 0 || FailWith(path);
}

bool RenameFile(const std::string& from, const std::string& to) {
    const std::string target = ResolvePath(to);
    if (AsSpelled(from, [&](const char* spelled) { return rename(spelled, target.c_str()); }) == 0) return true;
    return FailWith(FileExists(from) ? to : from);
}

bool CreateFolder(const std::string& path) {
    return mkdir(ResolvePath(path).c_str(), 0777) == 0 || FailWith(path);
}

std::string ResolvePath(const std::string& path) {
    return Respell(TurnSlashes(path));
}

std::string FullPath(const std::string& path) {
    const std::string turned = TurnSlashes(path);
    const std::string absolute = turned.starts_with('/') ? turned : CurrentFolder() + "/" + turned;
    std::string full = std::filesystem::path(absolute).lexically_normal().string();
    // A path that ended in dots ends in a slash now, which its author did not write.
    if (full.size() > 1 && full.ends_with('/') && !turned.ends_with('/')) full.pop_back();
    return full;
}

bool ListFolder(const std::string& path, std::vector<FolderEntry>& out) {
    out.clear();
    const std::string folder = ResolvePath(path);
    DIR* entries = opendir(folder.empty() ? "." : folder.c_str());
    if (!entries) return FailWith(path);
    while (const dirent* entry = readdir(entries)) {
        const std::string_view name = entry->d_name;
        struct stat status;
        // An entry may vanish before it is looked at, and a link may lead nowhere.
        if (name == "." || name == ".." || fstatat(dirfd(entries), entry->d_name, &status, 0) != 0) continue;
        const double modified = static_cast<double>(status.st_mtim.tv_sec) + status.st_mtim.tv_nsec * 1e-9;
        out.push_back({std::string(name), S_ISDIR(status.st_mode), static_cast<uint64_t>(status.st_size), modified});
    }
    closedir(entries);
    std::sort(out.begin(), out.end(), [](const FolderEntry& a, const FolderEntry& b) { return a.name < b.name; });
    return true;
}

std::string CurrentFolder() {
    char path[PATH_MAX];
    return getcwd(path, sizeof(path)) ? path : std::string();
}

bool SetCurrentFolder(const std::string& path) {
    return AsSpelled(path, chdir) == 0 || FailWith(path);
}

std::string ProgramPath() {
    char target[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", target, sizeof(target));
    std::string path(target, length < 0 ? 0 : static_cast<size_t>(length));
    // The system's mark on a file that was replaced while its program runs; the new one lies under the old name.
    constexpr std::string_view Replaced = " (deleted)";
    if (path.ends_with(Replaced) && !Exists(path)) path.resize(path.size() - Replaced.size());
    return path;
}

namespace {

// As the user's desktop names it, else that one in the home folder.
std::string UserFolder(const char* variable, const char* usualName) {
    const std::string home = EnvironmentFolder("HOME");
    std::string folder = EnvironmentFolder(variable);
    if (folder.empty() && !home.empty()) {
        constexpr std::string_view Home = "$HOME";
        folder = ReadIniValue(SettingsFolder() + "/user-dirs.dirs", "", variable);
        if (folder.starts_with(Home)) folder.replace(0, Home.size(), home);
        if (!folder.starts_with('/')) folder = home + usualName;
    }
    return folder.empty() ? folder : MadeFolder(folder);
}

}  // namespace

std::string DocumentsFolder() {
    return UserFolder("XDG_DOCUMENTS_DIR", "/Documents");
}

std::string DesktopFolder() {
    return UserFolder("XDG_DESKTOP_DIR", "/Desktop");
}

std::string ConfigFolder() {
    const std::string folder = SettingsFolder();
    return folder.empty() ? folder : MadeFolder(folder + "/brasken");
}

std::string TemporaryFolder() {
    const std::string folder = EnvironmentFolder("TMPDIR");
    return folder.empty() ? "/tmp" : folder;
}

bool ReadEnvironment(const char* name, std::string& out) {
    const char* value = getenv(name);
    if (value) out = value;
    return value != nullptr;
}

void WriteEnvironment(const char* name, const char* value) {
    if (value) {
        setenv(name, value, 1);
    } else {
        unsetenv(name);
    }
}

FileMapping& FileMapping::operator=(FileMapping&& other) noexcept {
    std::swap(base, other.base);
    std::swap(mappedSize, other.mappedSize);
    std::swap(view, other.view);
    other.Close();
    return *this;
}

bool FileMapping::Map(const File& file, Access access, uint64_t offset) {
    Close();
    const uint64_t size = file.Size();
    if (offset >= size) return Fail(file.IsOpen() ? Error::FileInvalid : Error::InvalidHandle);
    // The system maps from whole pages on.
    const uint64_t lead = offset % static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    const size_t length = size - offset + lead;
    const int protection = access == Access::Read ? PROT_READ : PROT_READ | PROT_WRITE;
    void* memory = mmap(nullptr, length, protection, MAP_SHARED, file.Descriptor(), static_cast<off_t>(offset - lead));
    if (memory == MAP_FAILED) return FailWithErrno();
    base = memory;
    mappedSize = length;
    view = {static_cast<std::byte*>(memory) + lead, length - lead};
    return true;
}

void FileMapping::Close() {
    if (base) munmap(base, mappedSize);
    base = nullptr;
    mappedSize = 0;
    view = {};
}

}  // namespace platform
