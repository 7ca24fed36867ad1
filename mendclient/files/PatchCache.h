#pragma once

// The hashes of files, kept from one run to the next: as long as a file's size and times are what they were, it need
// not be read again. What a file holds is believed only after it was read once.
//
// Kept in a file of its own, which is written when somebody says so and something has changed. One that is lost or
// damaged costs time, nothing else.

#include <functional>
#include <unordered_map>

#include "mendclient/files/FileHash.h"
#include "online/FilePath.h"
#include "online/OrvelleArchive.h"

namespace online {

class PatchCache {
public:
    // Reads the file, if there is one.
    void SetUp(const FilePath& cacheFile, Ref<CryptProvider> hashProvider);
    void Save();

    // The hash of a file, empty when there is none or it cannot be read. Files that are read are told before; an answer
    // of false leaves them.
    template <class MayRead>
    PSWideString GetHash(FilePath& file, MayRead mayRead) {
        if (!file.QueryAttributes()) return Forget(file), PSWideString();
        PSWideString hash = CachedHash(file);
        if (hash.IsEmpty() && mayRead()) hash = ComputeHash(file);
        return hash;
    }
    // Reads the file in any case.
    PSWideString ComputeHash(FilePath& file);
    // What somebody has computed. Without a hash or a file nothing is known.
    void Store(FilePath& file, const PSWideString& hash);
    void Forget(const FilePath& file);

    const Ref<CryptProvider>& Provider() const { return provider; }
    // Ends the reading of a file. Whoever uses the cache sets it first.
    std::function<bool()> goesOn;

    void Serialize(OrvelleArchive& archive);

private:
    struct Entry {
        PSWideString hash;
        uint64_t created = 0;
        uint64_t written = 0;
        uint32_t size = 0;
    };
    struct TextHash {
        size_t operator()(const PSWideString& text) const { return std::hash<std::u16string_view>()(text); }
    };

    // For a file whose attributes are known.
    PSWideString CachedHash(const FilePath& file) const;
    void Keep(const FilePath& file, const PSWideString& hash);

    std::unordered_map<PSWideString, Entry, TextHash> entries;  // by their paths
    FilePath cacheFile;
    Ref<CryptProvider> provider;
    bool isChanged = false;
};

}  // namespace online
