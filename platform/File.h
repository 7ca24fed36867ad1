#pragma once

// Files. Paths may use both slashes, and a component that does not exist as written is looked up without regard to
// case, because the data's authors never had to care.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

enum class Access : uint8_t { Read, ReadWrite };
// What others may do with the file while it is open. Held to among programs of this system.
enum class Sharing : uint8_t {
    All,      // no claim is made, and nobody's is asked for
    Readers,  // others may read: many readers, or one writer alone
    None,     // nobody else
};
enum class Creation : uint8_t {
    OpenExisting,
    CreateAlways,  // an existing file is emptied
    CreateNew,     // an existing file is an error
    OpenAlways,
};

struct FileMode {
    Access access = Access::Read;
    Sharing sharing = Sharing::Readers;
    Creation creation = Creation::OpenExisting;
};

// An open file. Reads and writes at an offset do not touch the position and may run on several threads at once.
class File {
public:
    File() = default;
    File(File&& other) noexcept : descriptor(std::exchange(other.descriptor, -1)) {}
    File& operator=(File&& other) noexcept;
    ~File() { Close(); }

    // Fails with SharingViolation when another holder's claim forbids it.
    [[nodiscard]] bool Open(const std::string& path, FileMode mode = {});
    void Close();
    bool IsOpen() const { return descriptor >= 0; }

    // The number of bytes moved. When it is fewer than asked, LastError tells why: HandleEof at the end of the file.
    size_t Read(void* out, size_t size);
    size_t Write(const void* data, size_t size);
    size_t ReadAt(uint64_t offset, void* out, size_t size) const;
    size_t WriteAt(uint64_t offset, const void* data, size_t size);

    [[nodiscard]] bool Seek(uint64_t position);
    uint64_t Position() const;
    uint64_t Size() const;
    [[nodiscard]] bool Resize(uint64_t size);  // grown, it has holes, for which the disk may have no room
    // Takes room on the disk for so many bytes, and grows to them. False, and as it was, when there is none.
    [[nodiscard]] bool Reserve(uint64_t size);
    // Waits until the data are on the disk.
    [[nodiscard]] bool Flush();

    int Descriptor() const { return descriptor; }

private:
    int descriptor = -1;
};

// Whole files. WriteWholeFile writes beside the old file and renames: on any failure the old one stays as it was.
// ReadWholeFile takes files below 2 GB; larger ones are to be mapped.
[[nodiscard]] bool ReadWholeFile(const std::string& path, std::string& out);
[[nodiscard]] bool WriteWholeFile(const std::string& path, std::string_view contents);

bool FileExists(const std::string& path);
bool IsFolder(const std::string& path);
[[nodiscard]] bool DeleteFile(const std::string& path);
[[nodiscard]] bool RenameFile(const std::string& from, const std::string& to);  // replaces `to`
[[nodiscard]] bool CreateFolder(const std::string& path);                       // one level; AlreadyExists is an error

// The real path behind a stored one: slashes turned, each component as it is spelled on the disk. What does not exist
// is kept as written.
std::string ResolvePath(const std::string& path);
// Absolute, without "." and ".."; nothing needs to exist.
std::string FullPath(const std::string& path);

struct FolderEntry {
    std::string name;
    bool isFolder;
    uint64_t size;
    double modified;  // seconds since 1970
};
// The entries of a folder by name, "." and ".." left out. False when it cannot be read.
[[nodiscard]] bool ListFolder(const std::string& path, std::vector<FolderEntry>& out);

std::string CurrentFolder();
[[nodiscard]] bool SetCurrentFolder(const std::string& path);
std::string ProgramPath();  // the running program's file
// The user's own folders, without an ending slash. The first two are made when missing, and empty when there is no
// home.
std::string DocumentsFolder();
std::string ConfigFolder();  // for what this system keeps and is no document
std::string TemporaryFolder();

// An environment variable; false when it is not set.
[[nodiscard]] bool ReadEnvironment(const char* name, std::string& out);
void WriteEnvironment(const char* name, const char* value);  // null removes it

// A file's contents in memory. The view begins at `offset`, which may be any.
class FileMapping {
public:
    FileMapping() = default;
    FileMapping(FileMapping&& other) noexcept { *this = std::move(other); }
    FileMapping& operator=(FileMapping&& other) noexcept;
    ~FileMapping() { Close(); }

    // Fails with FileInvalid for an empty file or an offset at or past the end.
    [[nodiscard]] bool Map(const File& file, Access access, uint64_t offset = 0);
    void Close();

    std::span<std::byte> View() const { return view; }

private:
    void* base = nullptr;
    size_t mappedSize = 0;
    std::span<std::byte> view;
};

}  // namespace platform
