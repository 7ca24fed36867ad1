#pragma once

// How a thing moves in each of its states, and which of that is different under certain keys.

#include <vector>

#include "client/data/DataObject.h"
#include "client/qualities/motion/MotionStateKey.h"
#include "client/qualities/motion/MotionValues.h"
#include "core/FlatTable.h"

using MotionValuesTable = FlatTable<uint32_t, MotionValues>;

struct MotionValuesEntry {
    MotionValuesTable nested{32};
    MotionValues values;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, nested, values); }
};

struct MotionValuesRecord {
    MotionValues base;
    FlatTable<uint32_t, MotionValuesEntry> byPrimary{32};
    MotionValuesTable bySecondary{32};

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, byPrimary, bySecondary, base); }
};

class MIDesc : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MIDesc;

    FlatTable<MotionStateKey, uint32_t> index{32};  // to the records
    std::vector<MotionValuesRecord> records;
    // From where on it wades, and swims, as parts of its height.
    float wadingDepth = 0.1f;
    float swimmingDepth = 0.75f;

    // Null when the state is not known, or lacks the nested key. A secondary key goes before a primary one.
    const MotionValues* Find(const MotionStateKey& state, uint32_t secondaryKey, uint32_t primaryKey,
                             const uint32_t* nestedKey = nullptr) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { index.Clear(); }
};
