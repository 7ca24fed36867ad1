#pragma once

// What a file's folder tells of it, and what is done to files as a whole, in the values that callers compare and store.

#include <cstdint>
#include <string>

namespace platform {

struct FileAttributes {
    static constexpr uint32_t ReadOnly = 0x1;
    static constexpr uint32_t Folder = 0x10;
    static constexpr uint32_t Normal = 0x80;  // none of the others

    uint32_t flags;
    // In steps of 100 nanoseconds since 1601.
    uint64_t created;
    uint64_t accessed;
    uint64_t written;
    uint64_t size;
};

[[nodiscard]] bool ReadFileAttributes(const std::string& path, FileAttributes& out);
// Of the flags only ReadOnly can be changed.
[[nodiscard]] bool WriteFileFlags(const std::string& path, uint32_t flags);

// The copy has the original's time of writing. One that fails leaves an existing file as it was.
[[nodiscard]] bool CopyFile(const std::string& from, const std::string& to, bool failIfExists);
[[nodiscard]] bool RemoveFolder(const std::string& path);  // an empty one, or a link to one

}  // namespace platform
