/*
 * Remembers the hashes of files along with their size and times, so that unchanged files need not
 * be read again. SetUp loads the entries and has to come first, as it also sets the provider that
 * ComputeHash uses. CachedHash looks an entry up, ComputeHash and Store renew it, and Save writes
 * the entries back if something has changed.
 */
#include "mendclient/files/PatchCache.h"

#include "online/OrvelleLog.h"
#include "platform/CodePage.h"

namespace online {

void PatchCache::SetUp(const FilePath& newCacheFile, Ref<CryptProvider> hashProvider) {
    cacheFile = newCacheFile;
    provider = std::move(hashProvider);
    if (!provider) OrvelleLog::Report({1, DefaultChannel}, "Could not get the crypto provider");
    entries.clear();
    isChanged = false;
    SmartBuffer contents;
    if (!cacheFile.QueryAttributes() || Failed(cacheFile.ReadAll(contents))) return;
    OrvelleArchive archive;
    archive.OpenReader(contents);
    Serialize(archive);
    archive.Finish();
}

void PatchCache::Save() {
    if (!std::exchange(isChanged, false)) return;
    OrvelleArchive archive;
    archive.OpenWriter();
    Serialize(archive);
    const SmartBuffer contents = archive.Finish();
    if (archive.HasFailed()) return;
    // Not waited for: with this file the disk would have to take all that was downloaded before. One that the power
    // takes away costs no more than time.
    const std::string path = platform::ToUtf8(cacheFile.Path()), beside = path + ".new";
    // Written beside the cache and renamed over it when complete, so that a failed write leaves
    // the old cache in place.
    platform::File file;
    const bool isWritten =
        file.Open(beside, {platform::Access::ReadWrite, platform::Sharing::None, platform::Creation::CreateAlways}) &&
        file.Write(contents.Data(), contents.Size()) == contents.Size();
    if (!isWritten || !platform::RenameFile(beside, path)) (void)platform::DeleteFile(beside);
}

void PatchCache::Serialize(OrvelleArchive& archive) {
    auto count = static_cast<uint32_t>(entries.size());
    archive.Fields(count);
    const auto serialize = [&archive](PSWideString& path, Entry& entry) {
        archive.Fields(path, entry.hash, entry.written, entry.created, entry.size);
    };
    if (archive.IsWriting()) {
        for (auto& [path, entry] : entries) {
            // Fields takes what it can also read into, and a map's key is const, so a copy goes
            // through.
            PSWideString written = path;
            serialize(written, entry);
        }
        return;
    }
    // An entry takes at least a byte, so a count above the bytes left is damaged. Refused here, it
    // cannot make reserve ask for a huge amount of memory.
    if (count > archive.Remaining()) return archive.Fail();
    entries.reserve(count);
    for (; count > 0; count--) {
        PSWideString path;
        Entry entry;
        serialize(path, entry);
        if (archive.HasFailed()) return;
        entries.emplace(std::move(path), std::move(entry));
    }
}

PSWideString PatchCache::CachedHash(const FilePath& file) const {
    const auto found = entries.find(file.Path());
    if (found == entries.end()) return {};
    const Entry& entry = found->second;
    const bool isSame =
        file.Size() == entry.size && file.LastWriteTime() == entry.written && file.CreationTime() == entry.created;
    return isSame ? entry.hash : PSWideString();
}

PSWideString PatchCache::ComputeHash(FilePath& path) {
    constexpr uint64_t Piece = 4 << 20;
    platform::File file;
    FileHash hash(provider);
    // Whoever changes the file meanwhile gives it another time than is kept here.
    if (!path.QueryAttributes() || !file.Open(platform::ToUtf8(path.Path()), {.sharing = platform::Sharing::All}))
        return {};
    // `goesOn` is asked before each piece of 4 MiB, so three times for a file of 10 MiB. An empty
    // file skips the loop and goes straight to Finish.
    for (const uint64_t size = file.Size(); hash.Taken() < size;)
        if (!goesOn() || !hash.Take(file, std::min(size, hash.Taken() + Piece))) return {};
    PSWideString text = hash.Finish();
    if (!text.IsEmpty()) Keep(path, text);
    return text;
}

void PatchCache::Store(FilePath& file, const PSWideString& hash) {
    // Without a hash or a file an older entry would be stale, so it goes.
    if (hash.IsEmpty() || !file.QueryAttributes()) return Forget(file);
    Keep(file, hash);
}

void PatchCache::Keep(const FilePath& file, const PSWideString& hash) {
    entries[file.Path()] = {hash, file.CreationTime(), file.LastWriteTime(), static_cast<uint32_t>(file.Size())};
    isChanged = true;
}

void PatchCache::Forget(const FilePath& file) {
    // Forgetting what was not known gives Save nothing to write.
    if (entries.erase(file.Path()) > 0) isChanged = true;
}

}  // namespace online
