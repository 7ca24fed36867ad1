#pragma once

// Properties of places: for each property a map whose bytes say which of its values a land block has. Most flow from
// block to block; the value of a map's byte is then that of the block's south-west corner.

#include <vector>

#include "client/data/properties/PropertyCollection.h"
#include "core/ids/Properties.h"

struct PropertyRegionEntry {
    uint32_t property = 0;
    DataID valueMap = 0;
    uint32_t isByBlock = 0;  // a block has one value throughout
    std::vector<BaseProperty> values;

    // False when there is no value at this place.
    bool Evaluate(const Position& place, BaseProperty& out) const;
    bool Serialize(PackCursor& cursor);
};

class PrdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::PrdData;

    // Whether a block may be entered, and the value that forbids it.
    static constexpr uint32_t EntryProperty = property::BlockEntry;
    static constexpr uint32_t EntryForbidden = 0x80000002;

    uint32_t word = 0;
    std::vector<PropertyRegionEntry> entries;

    // All properties of the place, in place of those of the same ids.
    void CollectProperties(PropertyCollection& target, const Position& place) const;
    // False where nobody may enter.
    bool BlockFlag(int32_t blockX, int32_t blockY) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
