#pragma once

// Small records that only scripts hold.

#include <vector>

#include "core/DynArray.h"
#include "core/HashTable.h"
#include "core/PackFields.h"

// A form that a script fills in: numbers in a row, and texts by id.
struct CDBForm {
    PString name = "Unknown Object";
    DynArray<int32_t> numbers;
    HashTable<uint32_t, PString> texts{32};

    CDBForm() = default;
    CDBForm(const CDBForm& other) : name(other.name), numbers(other.numbers), texts(other.texts.BucketCount()) {
        for (const auto& text : other.texts)
            texts.InsertNamed(text.key, text.value);
    }

    void SetText(uint32_t id, const PString& text) {
        texts.Set(id, text);
        texts.GrowIfCrowded();
    }
};

// Numbers to draw by their weights, each once: a binary tree, in which the entries behind entry i are 2i + 1 and 2i +
// 2, and those that wait to join it. All weights together fit into a number, and none is below 1.
class RandomSelectionTable_Int {
public:
    // Nothing happens with a weight below 1, or one that is too much.
    void Add(int32_t value, int32_t weight);
    void AddPending(int32_t value, int32_t weight);
    void FlushPending();
    void Clear();
    bool IsEmpty() const { return tree.empty(); }
    // False when there is nothing to draw from.
    bool Take(int32_t& value);
    // Adds up the weights anew. False when they are none.
    bool Rebuild();

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, tree, pending) && (!cursor.IsUnPacking() || Rebuild());
    }

private:
    struct Entry {
        int32_t value = 0;
        int32_t weight = 0;
        int32_t sum = 0;  // of the weights from here down
        bool Serialize(PackCursor& cursor) { return PackFields(cursor, value, weight, sum); }
    };

    int32_t SumAt(size_t index) const { return index < tree.size() ? tree[index].sum : 0; }
    // Of an entry and all that it stands behind.
    void AddToSums(size_t index, int32_t change);

    std::vector<Entry> tree;
    std::vector<Entry> pending;
};

// Ids that share their high half, packed without it.
struct CompactIdList {
    bool flag = false;
    uint16_t a = 0;
    uint32_t b = 0;  // 0, or an id like the others
    uint32_t c = 0;
    std::vector<uint32_t> ids;

    bool Serialize(PackCursor& cursor, uint32_t highHalf) {
        enum : uint16_t { Flag = 1, NoB = 2, HasIds = 4 };
        uint16_t flags = static_cast<uint16_t>((flag ? Flag : 0) | (b ? 0 : NoB) | (ids.empty() ? 0 : HasIds));
        auto lowB = static_cast<uint16_t>(b), lowC = static_cast<uint16_t>(c);
        std::vector<uint16_t> lowIds(ids.begin(), ids.end());
        if (!PackFields(cursor, flags, a, lowB, lowC)) return false;
        if (flags & HasIds) {
            auto count = static_cast<uint32_t>(lowIds.size());  // 16 bits, in a word of its own
            if (!PackCount(cursor, count, sizeof(uint16_t)) || count > UINT16_MAX) return false;
            if (!PackElements(cursor, lowIds, count)) return false;
            cursor.Align();
        }
        if (!cursor.IsUnPacking()) return true;
        flag = flags & Flag;
        b = flags & NoB ? 0 : highHalf | lowB;
        c = highHalf | lowC;
        ids.clear();
        for (const uint16_t low : lowIds)
            ids.push_back(highHalf | low);
        return true;
    }
};
