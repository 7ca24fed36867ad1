/*
 * Keeps a path in one normal form and runs file operations on it. Paths are held as UTF-16 and
 * turned into UTF-8 for the platform layer, whose outcome Conclude stores as lastResult. Asking
 * for attributes is such an operation too, so IsDirectory and GetAttributes overwrite the last
 * result and what is known of the file.
 */
#include "online/FilePath.h"

#include <algorithm>
#include <cstring>

#include "online/OrvelleLog.h"
#include "online/TextTools.h"
#include "platform/CodePage.h"
#include "platform/Error.h"
#include "platform/File.h"

namespace online {

namespace {

constexpr char16_t Separator = u'\\';

bool IsSeparator(char16_t c) {
    return c == u'\\' || c == u'/';
}

PSWideString Normalised(std::u16string text) {
    std::replace(text.begin(), text.end(), u'/', Separator);
    // A lone "\" keeps its separator, while "C:/" becomes "C:".
    while (text.size() > 1 && text.back() == Separator)
        text.pop_back();
    return PSWideString(std::u16string_view(text));
}

// Whether a full path lies in a folder. Whole parts count: "\a\bc" does not lie in "\a\b".
bool LiesIn(std::u16string_view path, std::u16string_view folder) {
    return !folder.empty() && path.starts_with(folder) &&
           (path.size() == folder.size() || folder.back() == Separator || path[folder.size()] == Separator);
}

}  // namespace

void FilePath::Assign(const PSWideString& text) {
    path = Normalised(std::u16string(text.GetView()));
    // The attributes belong to the former path. Size and the times answer Unknown until the next
    // query.
    isKnown = false;
}

std::string FilePath::SystemPath() const {
    return platform::ToUtf8(path);
}

Result FilePath::Conclude(bool isDone) {
    // Reads the system's last error, so it must follow the operation before another call can
    // replace that error.
    return lastResult = isDone ? Ok : ResultOf(platform::LastError());
}

PSWideString FilePath::FullPath() const {
    return path.IsEmpty() ? PSWideString() : Normalised(platform::FromUtf8(platform::FullPath(SystemPath())));
}

PSWideString FilePath::FileName() const {
    return PSWideString(FileNamePart(path));
}

PSWideString FilePath::Directory() const {
    const std::u16string_view folder = DirectoryPart(path);
    // A path that is nothing but "C:" has no parent. If it were its own, CreateDirectories would
    // recurse without end on a missing drive.
    const bool isDrive = folder.ends_with(u':') && folder.size() == path.Length();
    return isDrive ? PSWideString() : Normalised(std::u16string(folder));
}

void FilePath::Append(const PSWideString& name) {
    if (name.IsEmpty()) return;
    PSWideString joined = path.IsEmpty() ? PSWideString(u"./") : path;
    if (!IsSeparator(joined.GetView().back()) && !IsSeparator(name.GetView().front())) joined.Append(u"/");
    joined.Append(name);
    Assign(joined);
}

FilePath FilePath::Joined(const PSWideString& name) const {
    FilePath joined = *this;
    joined.Append(name);
    return joined;
}

bool FilePath::QueryAttributes() {
    isKnown = platform::ReadFileAttributes(SystemPath(), attributes);
    Conclude(isKnown);
    return isKnown;
}

Result FilePath::SetAttributes(uint32_t flags) {
    return Conclude(platform::WriteFileFlags(SystemPath(), flags));
}

Result FilePath::CreateDirectories() {
    if (IsDirectory()) return lastResult = Ok;
    FilePath parent = Parent();
    // The recursion climbs to the nearest folder that exists and creates on the way back: with
    // only "a" present, "a\b\c" makes "a\b" and then "a\b\c". An empty parent ends the climb for
    // relative paths.
    if (!parent.path.IsEmpty() && !parent.IsDirectory()) {
        lastResult = parent.CreateDirectories();
        if (Failed(lastResult)) return lastResult;
    }
    return Conclude(platform::CreateFolder(SystemPath()));
}

Result FilePath::CreateParentDirectories() {
    return lastResult = Parent().CreateDirectories();
}

Result FilePath::PrepareTarget(FilePath& target) {
    if (!QueryAttributes()) return lastResult;
    if (target.IsDirectory()) {
        target.Append(FileName());
    } else if (!target.isKnown) {
        return lastResult = target.CreateParentDirectories();
    }
    return lastResult = Ok;
}

// The target is a copy, because PrepareTarget may append the file name to it.
Result FilePath::CopyTo(FilePath target, bool failIfExists) {
    if (Failed(PrepareTarget(target))) return lastResult;
    return Conclude(platform::CopyFile(SystemPath(), target.SystemPath(), failIfExists));
}

Result FilePath::Delete() {
    return Conclude(IsDirectory() ? platform::RemoveFolder(SystemPath()) : platform::DeleteFile(SystemPath()));
}

// With root "C:\a", the path "C:\a\b\c.txt" loses the file, then "b" if it is empty. Parents of a
// path inside the root only get shorter, so comparing lengths is enough to stop there. A path
// outside the root gets a plain Delete.
Result FilePath::DeleteUpTo(const FilePath& root) {
    const PSWideString end = root.FullPath();
    FilePath current(FullPath());
    if (!LiesIn(current.path, end)) return Delete();
    for (; current.path.Length() > end.Length(); current = current.Parent()) {
        if (!current.QueryAttributes()) continue;
        const Result deleted = current.Delete();
        // A folder that can't be deleted, usually because it still has contents, ends the climb as
        // a success. Failing to delete a file is an error.
        if (Failed(deleted)) return lastResult = current.IsDirectory() ? Ok : deleted;
    }
    return lastResult = Ok;
}

Result FilePath::ReadAll(SmartBuffer& buffer) {
    constexpr uint32_t EndingZeros = 2;
    buffer.Release();
    const uint64_t size = QueryAttributes() ? attributes.size : 0;
    // The bound keeps the size plus two zeros from wrapping in 32 bits. A missing file counts as
    // size 0 here, and the failed Open below gives the result.
    if (size > UINT32_MAX - EndingZeros || !buffer.Resize(static_cast<uint32_t>(size) + EndingZeros)) {
        return lastResult = OutOfMemory;
    }
    platform::File file;
    uint32_t length = 0;
    bool isRead = file.Open(SystemPath(), {.sharing = platform::Sharing::All});
    if (isRead) {
        length = static_cast<uint32_t>(file.Read(buffer.Data(), size));
        // A short read still succeeds at the end of the file, as when the file shrank after its
        // size was queried.
        isRead = length == size || platform::LastError() == platform::Error::HandleEof;
    }
    memset(buffer.Data() + length, 0, EndingZeros);
    buffer = buffer.Slice(0, length);
    return Conclude(isRead);
}

Result FilePath::ReadText(PSString& text) {
    SmartBuffer buffer;
    ReadAll(buffer);
    // Stops at the zeros that ReadAll puts behind the contents.
    text.Assign(reinterpret_cast<const char*>(buffer.Data()));
    text.ReplaceAll("\r\n", "\n");
    return lastResult;
}

Result FilePath::WriteAll(const SmartBuffer& buffer) {
    const std::string_view contents(reinterpret_cast<const char*>(buffer.Data()), buffer.Size());
    return Conclude(platform::WriteWholeFile(SystemPath(), contents));
}

bool MakeDirectories(const PSWideString& path) {
    std::u16string whole(path.GetView());
    std::replace(whole.begin(), whole.end(), u'\\', u'/');
    if (!whole.ends_with(u'/')) whole += u'/';
    for (size_t end = whole.find(u'/'); end != whole.npos; end = whole.find(u'/', end + 1)) {
        // The prefix keeps its slash: "C:/a" gives "C:/" and then "C:/a/". Without it, "C:" would
        // mean the current folder of that drive.
        const std::u16string prefix = whole.substr(0, end + 1);
        const std::string folder = platform::ToUtf8(prefix);
        if (platform::FileExists(folder) || platform::CreateFolder(folder)) continue;
        OrvelleLog::Report({1, DefaultChannel}, "Failed to create '%ls'...\n", prefix);
        return false;
    }
    return true;
}

}  // namespace online
