#pragma once

// A file or folder by its path, with what was last learnt of it and the result of the last operation. Paths have "\"
// between their parts and none at the end; a root keeps its one.

#include <cstdint>

#include "online/PSString.h"
#include "online/Result.h"
#include "online/SmartBuffer.h"
#include "platform/FileAttributes.h"

namespace online {

class FilePath {
public:
    static constexpr uint32_t UnknownAttributes = 0xFFFFFFFF;
    static constexpr uint64_t Unknown = ~uint64_t{0};

    FilePath() : FilePath(u".") {}
    explicit FilePath(const PSWideString& text) { Assign(text); }
    void Assign(const PSWideString& text);

    const PSWideString& Path() const { return path; }
    PSWideString FullPath() const;  // absolute, without "." and ".."
    PSWideString FileName() const;
    PSWideString Directory() const;  // the folder above: empty for a drive or a mere name, and a root's own
    FilePath Parent() const { return FilePath(Directory()); }

    // With a separator between, unless there is one; behind an empty path the current folder.
    void Append(const PSWideString& name);
    FilePath Joined(const PSWideString& name) const;

    // Asks the system. False when there is no such file.
    bool QueryAttributes();
    bool IsDirectory() { return QueryAttributes() && attributes.flags & platform::FileAttributes::Folder; }
    uint32_t GetAttributes() { return QueryAttributes() ? attributes.flags : UnknownAttributes; }
    Result SetAttributes(uint32_t flags);

    // As last learnt; times in steps of 100 nanoseconds since 1601.
    uint64_t Size() const { return isKnown ? attributes.size : Unknown; }
    uint64_t CreationTime() const { return isKnown ? attributes.created : Unknown; }
    uint64_t LastWriteTime() const { return isKnown ? attributes.written : Unknown; }
    Result LastResult() const { return lastResult; }

    // Make what is missing, the outermost first.
    Result CreateDirectories();
    Result CreateParentDirectories();

    // A target that is a folder stands for the file of this name in it. The folders of any other target are made.
    Result PrepareTarget(FilePath& target);
    Result CopyTo(FilePath target, bool failIfExists);
    Result Delete();  // a file, or an empty folder
    // Deletes, and then the folders above that are empty, as far as the root, which stays.
    Result DeleteUpTo(const FilePath& root);

    // The whole file. Two zeros stand behind what was read.
    Result ReadAll(SmartBuffer& buffer);
    Result ReadText(PSString& text);  // up to the first zero, with "\n" for line ends
    Result WriteAll(const SmartBuffer& buffer);

private:
    Result Conclude(bool isDone);
    std::string SystemPath() const;

    PSWideString path;
    platform::FileAttributes attributes{};
    bool isKnown = false;
    Result lastResult = Ok;
};

// Makes all folders of a path. The first that cannot be made is reported.
bool MakeDirectories(const PSWideString& path);

}  // namespace online
