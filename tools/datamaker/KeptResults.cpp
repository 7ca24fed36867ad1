/*
 * Stores what a source gave in one packed file of its own and reads it back in a later run. Read
 * and Write both go through PathOf, which notes the file's name in `used`; RemoveOthers deletes
 * what is not in that set, so it must come after every source of the run has been read or written.
 * Open comes first: Read and Write do not ask whether there is a folder.
 */
#include "tools/datamaker/KeptResults.h"

#include "platform/File.h"
#include "platform/Fingerprint.h"
#include "platform/Format.h"

void KeptResults::Open(const std::string& path) {
    if (platform::IsFolder(path) || platform::CreateFolder(path)) folder = path;
}

std::string KeptResults::PathOf(const std::string& source) {
    // The fingerprint of the full name tells "a/x.emp" from "b/x.emp", which both begin with
    // "x.emp-". Without a slash, npos plus one is 0 and the whole name is taken.
    const std::string name = platform::Format("%s-%016llx.kept", source.substr(source.rfind('/') + 1),
                                              platform::Fingerprint().Add(source).Value());
    used.insert(name);
    return folder + "/" + name;
}

// The file begins with the fingerprint of what follows: the disk may have lost some of it.
bool KeptResults::Read(const std::string& source, KeptResult& out) {
    const std::string path = PathOf(source);
    platform::File file;
    platform::FileMapping mapping;
    if (!platform::FileExists(path) || !file.Open(path) || !mapping.Map(file, platform::Access::Read)) return false;
    const std::span<std::byte> view = mapping.View();
    const std::string_view bytes(reinterpret_cast<const char*>(view.data()), view.size());
    uint64_t print = 0;
    if (bytes.size() <= sizeof(print)) return false;
    std::memcpy(&print, bytes.data(), sizeof(print));
    const std::string_view packed = bytes.substr(sizeof(print));
    if (platform::Fingerprint().Add(packed).Value() != print) return false;
    PackCursor cursor = PackCursor::ToUnPack({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
    // Bytes left over mean that the file was packed in another layout. On false, `out` may be
    // partly filled.
    return out.Serialize(cursor) && cursor.Remaining() == 0;
}

void KeptResults::Write(const std::string& source, KeptResult& result) {
    // The first pass only counts bytes, so that the buffer has its size before the second one
    // fills it.
    PackCursor size;
    result.Serialize(size);
    std::vector<uint8_t> packed(static_cast<size_t>(size.Position()));
    PackCursor cursor = PackCursor::ToPack(packed);
    result.Serialize(cursor);
    const uint64_t print =
        platform::Fingerprint().Add({reinterpret_cast<const char*>(packed.data()), packed.size()}).Value();
    // Written beside the old one. Nobody waits for the disk: what it loses is noticed, and made again.
    const std::string path = PathOf(source), fresh = path + "-new";
    platform::File file;
    const bool isWritten =
        file.Open(fresh, {platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::CreateAlways}) &&
        file.Write(&print, sizeof(print)) == sizeof(print) && file.Write(packed.data(), packed.size()) == packed.size();
    file.Close();
    if (!isWritten || !platform::RenameFile(fresh, path)) (void)platform::DeleteFile(fresh);
}

void KeptResults::RemoveOthers() {
    std::vector<platform::FolderEntry> entries;
    if (!IsOpen() || !platform::ListFolder(folder, entries)) return;
    for (const platform::FolderEntry& entry : entries) {
        // Found anywhere in the name, so that a "-new" file left by a broken run goes too: `used`
        // holds no such name.
        const bool isOurs = entry.name.find(".kept") != entry.name.npos;
        if (isOurs && !used.contains(entry.name)) (void)platform::DeleteFile(folder + "/" + entry.name);
    }
}
