/*
 * Owns the entries in one list and finds them through two arrays of buckets that hold bare
 * pointers to them. Insert and Clear change all three together, so no bucket points to an entry
 * that is gone. Storing writes plain pairs of name and numbers, and reading sends them through
 * Insert, which builds the buckets anew.
 */
#include "client/script/NameIdMap.h"

#include <algorithm>

const NameIdMap::Entry* NameIdMap::FindName(const wpstring& name) const {
    // Must pick the bucket just as Insert does; there has to be at least one.
    const auto& bucket = byName[name.Hash() % byName.size()];
    const auto found =
        std::find_if(bucket.begin(), bucket.end(), [&](const Entry* each) { return each->name == name; });
    // Of equal names, the one inserted first is found.
    return found == bucket.end() ? nullptr : *found;
}

const NameIdMap::Entry* NameIdMap::FindFirst(uint32_t first) const {
    const auto& bucket = byFirst[first % byFirst.size()];
    const auto found =
        std::find_if(bucket.begin(), bucket.end(), [&](const Entry* each) { return each->pair.first == first; });
    return found == bucket.end() ? nullptr : *found;
}

void NameIdMap::Insert(wpstring name, NameIdPair pair) {
    // Each entry has its own allocation, so its address holds when the list grows.
    entries.push_back(std::make_unique<Entry>(std::move(name), pair));
    Entry* const entry = entries.back().get();
    // The parameter was moved from, so the hash is taken from the entry's name.
    byName[entry->name.Hash() % byName.size()].push_back(entry);
    byFirst[pair.first % byFirst.size()].push_back(entry);
}

void NameIdMap::Clear() {
    for (Buckets* const buckets : {&byName, &byFirst}) {
        for (auto& bucket : *buckets)
            bucket.clear();
    }
    entries.clear();
}

bool NameIdMap::Serialize(PackCursor& cursor) {
    std::vector<std::pair<wpstring, NameIdPair>> packed;
    for (const auto& bucket : byName) {
        for (const Entry* const entry : bucket)
            packed.emplace_back(entry->name, entry->pair);
    }
    // When reading fails here, nothing has been inserted yet.
    if (!PackField(cursor, packed)) return false;
    if (!cursor.IsUnPacking()) return true;
    for (auto& [name, pair] : packed)
        Insert(std::move(name), pair);
    return true;
}
