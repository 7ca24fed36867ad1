#pragma once

// Where the source files of data objects lie, by name, on a developer's machine. Each type has its folders below the
// roots of SetDataRootFolders. They are walked when a name is first missed there, and what was found is kept between
// runs in a path cache; a file from the cache is looked at before it is used.
//
// Of files with the same name, the one that was found first stays. Paths are as the disk spells them.

#include <set>

#include "client/data/PackableNameTable.h"

class DIDSourceNameTable {
public:
    // The cache is "FilePathCache.map" in this folder, and knows the files below it. Without a folder there is no
    // cache.
    explicit DIDSourceNameTable(const PString& cacheFolder = {});

    // Empty when there is no such file.
    PString GetPathByName(const PString& name);
    // When it was written, in seconds since 1970; -1 when there is no such file.
    double GetFileTimeByName(const PString& name);

    // False when there is no good cache; nothing is known from it then.
    bool LoadFilePathCache();
    [[nodiscard]] bool SaveFilePathCache() const;

private:
    struct SourceFile {
        PString folder;  // with a separator at the end
        bool isConfirmed;
    };
    using Files = HashTable<NameKey, SourceFile>;

    const Files::Node* FindConfirmed(const NameKey& name);
    // Adds the files of the type's folders whose names match.
    void Search(uint32_t type, const PString& pattern);
    void AddFile(const PString& path, bool isConfirmed);
    PString CachePath() const { return PString::Concat(cacheFolder, "FilePathCache.map"); }

    PString cacheFolder;
    Files files;
    std::set<uint32_t> walkedTypes;
};
