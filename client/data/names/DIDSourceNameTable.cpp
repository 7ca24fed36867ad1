/*
 * Finds the source file of a name, first among the known files and then on the disk. Entries come
 * through AddFile, either from the path cache, unconfirmed, or from Search, confirmed because the
 * file was just seen. GetPathByName goes through FindConfirmed, which looks for an unconfirmed
 * file once and forgets it if it is gone, so that the search can find it elsewhere.
 * LoadFilePathCache belongs before the first lookup, or the cache saves no walk.
 */
#include "client/data/names/DIDSourceNameTable.h"

#include "client/data/DataTypes.h"
#include "core/Paths.h"
#include "core/TextHelpers.h"
#include "platform/FileAttributes.h"

namespace {

// File names, and their folders below the cache's own, which have backslashes there.
using PackedStringMap = PackableHashTable<PString, PString>;

}  // namespace

DIDSourceNameTable::DIDSourceNameTable(const PString& folder) : cacheFolder(folder) {
    // CachePath needs the separator, and so does the comparison in SaveFilePathCache: "/dev/data/"
    // must not fit "/dev/database/".
    PathAddTrailingSeparator(cacheFolder);
}

PString DIDSourceNameTable::GetPathByName(const PString& name) {
    NameKey key{name};
    PathStripDirectory(key.name);
    const uint32_t type = TypeOfExtension(key.name);
    if (!type) return {};
    const Files::Node* file = FindConfirmed(key);
    if (!file) {
        // What is missing after the walk may have been made since.
        const bool isFirstMiss = walkedTypes.insert(type).second;
        Search(type, isFirstMiss ? "*" : key.name);
        file = FindConfirmed(key);
    }
    return file ? PString::Concat(file->value.folder, file->key.name) : PString();
}

double DIDSourceNameTable::GetFileTimeByName(const PString& name) {
    constexpr uint64_t StepsUntil1970 = 116444736000000000, StepsInSecond = 10000000;
    platform::FileAttributes file;
    const PString path = GetPathByName(name);
    if (path.IsEmpty() || !platform::ReadFileAttributes(path.Text(), file)) return -1;
    // Whole seconds, the rest cut off: a time of 116444736050000000 steps leaves 50000000 and
    // gives 5.
    return static_cast<double>((file.written - StepsUntil1970) / StepsInSecond);
}

const DIDSourceNameTable::Files::Node* DIDSourceNameTable::FindConfirmed(const NameKey& name) {
    Files::Node* const node = files.FindNode(name);
    if (!node) return nullptr;
    SourceFile& file = node->value;
    // Once confirmed, a file is not looked for again here, even if it is deleted later.
    file.isConfirmed = file.isConfirmed || FileExists(PString::Concat(file.folder, node->key.name));
    if (file.isConfirmed) return node;
    files.Erase(name);
    return nullptr;
}

void DIDSourceNameTable::Search(uint32_t type, const PString& pattern) {
    // The first folder has precedence, since AddFile keeps a confirmed file when the second has
    // one of the same name.
    for (PString folder : {DataTypeFolderPath(type), DataTypeSecondFolderPath(type)}) {
        if (!folder.AsView().starts_with('/')) continue;  // there is no such root
        folder = PString(platform::ResolvePath(folder.Text()));
        PathAddTrailingSeparator(folder);
        StringList found;
        FindFiles(PString::Concat(folder, pattern), found, nullptr, true);
        for (const PString& path : found)
            AddFile(path, true);
    }
}

void DIDSourceNameTable::AddFile(const PString& path, bool isConfirmed) {
    NameKey key{path};
    PathStripDirectory(key.name);
    const PString folder = PathGetDirectory(path);
    const uint32_t type = TypeOfExtension(key.name);
    // The pattern "*" also brings files of other types, and the cache may name folders that are no
    // longer the type's. Both are sorted out here.
    if (!type || !IsPathInTypeFolder(folder, type)) return;
    if (SourceFile* const known = files.Find(key)) {
        // A file seen on the disk replaces one known from the cache alone; otherwise the first
        // stays.
        if (isConfirmed && !known->isConfirmed) *known = {folder, true};
        return;
    }
    files.Insert(key, {folder, isConfirmed});
    files.GrowIfCrowded();
}

bool DIDSourceNameTable::LoadFilePathCache() {
    std::string bytes;
    uint32_t unused = 0;
    PackedStringMap map;
    if (cacheFolder.IsEmpty() || !platform::ReadWholeFile(CachePath().Text(), bytes)) return false;
    auto cursor = PackCursor::ToUnPack({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    // The whole map is read before the first AddFile, so a broken cache adds nothing.
    if (!PackUInt32(cursor, unused) || !map.Serialize(cursor)) return false;
    for (const auto& [next, name, folder] : map) {
        PString path = PString::Concat(cacheFolder, folder);
        PathAddTrailingSeparator(path);
        path.AppendString(name);
        AddFile(path, false);
    }
    return true;
}

bool DIDSourceNameTable::SaveFilePathCache() const {
    if (cacheFolder.IsEmpty()) return false;
    PackedStringMap map(44000);
    for (const auto& [next, key, file] : files) {
        // Files outside the cache's folder cannot be told relative to it and are left out. Of
        // "/dev/data/ui/" below "/dev/data/", the part "ui/" remains. Unconfirmed entries are
        // stored, too.
        if (!StartsWithNoCase(file.folder.Text(), cacheFolder.Text())) continue;
        PString relative = file.folder.AsView().substr(cacheFolder.Length());
        relative.Trim("/", false);
        PathNormalizeSlashes(relative, Slash::Back);
        map.Insert(key.name, relative);
    }
    constexpr uint32_t Word = 4;  // a zero before the map, and one behind it
    std::string bytes(map.GetPackSize() + 2 * Word, '\0');
    map.Pack({reinterpret_cast<uint8_t*>(bytes.data()) + Word, bytes.size() - 2 * Word});
    return platform::WriteWholeFile(CachePath().Text(), bytes);
}
