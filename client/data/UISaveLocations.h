/*
 * Stores four floats and a word for each pair of keys, in a table of tables. Both classes pack
 * themselves through a Members list that names what is packed.
 */
#pragma once

// Where parts of the interface were left, by two keys each.

#include <array>

#include "core/HashTable.h"
#include "core/PresentMembers.h"

struct FourFloatRecord : PackObj {
    std::array<float, 4> edges{-3, -3, -3, -3};
    uint32_t word = 0;

    // A field that is not named here is not packed; a change to this list changes the packed form.
    template <class Each>
    static void Members(Each each) {
        each("edges", Always, &FourFloatRecord::edges);
        each("word", Always, &FourFloatRecord::word);
    }
    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }
};

class UISaveLocations : public PackObj {
public:
    // False, and nothing changes, when there is one already.
    bool Set(uint32_t outerKey, uint32_t innerKey, const FourFloatRecord& location);
    // False when either key is unknown.
    bool Get(uint32_t outerKey, uint32_t innerKey, FourFloatRecord& location) const;
    void Clear() { tables.Clear(); }
    bool IsEmpty() const { return tables.IsEmpty(); }

    template <class Each>
    static void Members(Each each) {
        each("tables", Always, &UISaveLocations::tables);
    }
    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }

private:
    // A type of its own for its default constructor, with which Set makes the empty table of a new
    // outer key.
    struct Table : PackableHashTable<uint32_t, FourFloatRecord> {
        Table() : PackableHashTable(32) {}
    };

    PackableHashTable<uint32_t, Table> tables{32};
};
