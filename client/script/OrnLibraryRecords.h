#pragma once

// The tables of a compiled script library, each as the record that it is stored in. Fields whose names say nothing
// matter to the compiler alone; they are kept and written back.

#include <cstdint>
#include <utility>
#include <vector>

#include "core/PackFields.h"

using WordList = std::vector<uint32_t>;

// Entries of a hash table as it was packed. The header holds their number in its low 24 bits, and in the others the
// place of the bucket count among the primes.
template <class Key, class Value>
struct PackedTable {
    uint32_t sizeClass = 0;
    std::vector<std::pair<Key, Value>> entries;

    bool Serialize(PackCursor& cursor) {
        constexpr uint32_t MostEntries = 0xFFFFFF;
        if (entries.size() > MostEntries) return false;
        uint32_t header = static_cast<uint32_t>(entries.size()) | sizeClass << 24;
        if (!PackUInt32(cursor, header)) return false;
        sizeClass = header >> 24;
        return PackElements(cursor, entries, header & MostEntries);
    }
};

struct StringConstants {
    std::vector<wpstring> strings;
    std::vector<WordList> lists;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, strings, lists); }
};

struct PartsRecord {
    struct Part {
        PString name;
        WordList words;
        uint32_t word = 0;
        bool Serialize(PackCursor& cursor) { return PackFields(cursor, name, words, word); }
    };
    PString name;
    std::vector<Part> parts;
    WordList words;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, name, parts, words); }
};

// One row for each class, in the order of the dispatch tables' rows.
struct ClassDescription {
    struct Member {
        PString name;
        uint32_t words[4] = {};
        WordList list;
        bool Serialize(PackCursor& cursor) {
            return PackFields(cursor, name, words[0], words[1], words[2], words[3], list);
        }
    };
    PString name;
    PString secondName;
    uint32_t words[3] = {};
    int32_t classIndex = -1;
    int32_t parentRow = -1;
    std::vector<std::pair<PString, uint32_t>> memberValues;
    std::vector<Member> members;

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, name, secondName, words[0], words[1], words[2], classIndex, parentRow, memberValues,
                          members);
    }
};

// What calls are resolved by. A class has an index, which function ids and objects name it by, and a row.
struct DispatchTables {
    std::vector<WordList> classMethodSlots;  // by declaring class: the slot of each method number, in its low 16 bits
    std::vector<WordList> classVtables;      // by row: the code offset of each slot, 0xFFFFFFFF for none
    std::vector<std::pair<uint32_t, uint32_t>> classLayouts;  // by class: value slots of an instance, and another word
    WordList classRows;                                       // by class
    PackedTable<PString, uint32_t> classNameIndex;

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, classMethodSlots, classVtables, classLayouts, classRows, classNameIndex);
    }
};

// Texts end with a zero, the list with an empty text. Nothing is aligned, and nothing may follow.
struct SymbolList {
    std::vector<std::pair<PString, uint32_t>> symbols;

    bool Serialize(PackCursor& cursor);
};

struct LineTable {
    PString file;
    std::vector<std::pair<uint32_t, uint32_t>> lines;  // code offset and line

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, file, lines); }
};

// Of a function, under its full name: an entry for each argument and then for each of its own variables, in their
// order, with how many slots it fills, which of the two it is, and its name.
struct NamedRecord {
    struct Entry {
        static constexpr uint32_t Argument = 0, Local = 1;

        uint32_t words[3] = {};
        PString first;
        PString second;
        uint32_t Slots() const { return words[0]; }
        bool IsLocal() const { return words[1] == Local; }
        bool Serialize(PackCursor& cursor) { return PackFields(cursor, words[0], words[1], words[2], first, second); }
    };
    PString name;
    uint32_t words[2] = {};
    std::vector<Entry> entries;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, name, words[0], words[1], entries); }
};
