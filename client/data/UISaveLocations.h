#pragma once

// Where parts of the interface were left, by two keys each.

#include <array>

#include "core/HashTable.h"

struct FourFloatRecord : PackObj {
    std::array<float, 4> edges{-3, -3, -3, -3};
    uint32_t word = 0;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, edges, word); }
};

class UISaveLocations : public PackObj {
public:
    // False, and nothing changes, when there is one already.
    bool Set(uint32_t outerKey, uint32_t innerKey, const FourFloatRecord& location);
    bool Get(uint32_t outerKey, uint32_t innerKey, FourFloatRecord& location) const;
    void Clear() { tables.Clear(); }

    bool Serialize(PackCursor& cursor) override { return tables.Serialize(cursor); }

private:
    struct Table : PackableHashTable<uint32_t, FourFloatRecord> {
        Table() : PackableHashTable(32) {}
    };

    PackableHashTable<uint32_t, Table> tables{32};
};
