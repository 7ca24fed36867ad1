#pragma once

// A packed table of numbers by name, found without regard to case.

#include "core/HashTable.h"
#include "platform/Text.h"

// A name that chooses its bucket by the hash of its lower-case letters.
struct NameKey {
    PString name;

    bool operator==(const NameKey& other) const { return name.EqualsCase(other.name, false); }
    bool Serialize(PackCursor& cursor) { return PackString(cursor, name); }
};

// The symbol-table hash of program files.
inline uint32_t HashOf(const NameKey& key) {
    uint32_t hash = 0;
    for (const char c : key.name.AsView()) {
        hash = (hash << 4) + static_cast<uint32_t>(platform::ToLower(c));
        if (const uint32_t high = hash & 0xF0000000) hash = (hash ^ high >> 24) & ~high;
    }
    return hash;
}

class PackableNameTable : public PackableHashTable<NameKey, uint32_t> {
public:
    using PackableHashTable::PackableHashTable;

    // In the other's order; of equal names the first counts. The bucket count stays.
    void CopyFrom(const PackableNameTable& other) {
        if (this == &other) return;
        Clear();
        for (const auto& node : other)
            Insert(node.key, node.value);
    }
};
