#pragma once

// The light of a land block as it was worked out beforehand: its lights, which of them reach each indoor cell, and what
// of the cell each one lights. There may be the same lists for nine states of the light from outside.

#include <array>

#include "client/data/DataObject.h"
#include "client/render/Light.h"
#include "core/HashTable.h"

// Only the lower half of a cell's id counts.
struct CellKey {
    uint32_t id = 0;

    bool operator==(const CellKey& other) const { return (id & 0xFFFF) == (other.id & 0xFFFF); }
    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, id); }
};
inline uint32_t HashOf(const CellKey& key) {
    return key.id & 0xFFFF;
}

// Numbers below 0x7FFF. Packed, a run of numbers in a row takes two.
struct CellIndexList {
    CellKey cell;
    std::vector<uint16_t> indices;

    bool Serialize(PackCursor& cursor);
};

struct LightEntry {
    uint32_t id = 0;
    RefHandle<Light> light = MakeRef<Light>();
    std::vector<CellIndexList> lists;

    bool Serialize(PackCursor& cursor);
};

class LightInfo : public DataObject {
public:
    static constexpr uint32_t Type = data_type::LightInfo;
    static constexpr uint32_t StateCount = 9;

    PackableHashTable<CellKey, std::vector<uint32_t>> cellLights{32};
    std::vector<LightEntry> lights;
    uint32_t hasStates = 0;
    std::array<std::vector<CellIndexList>, StateCount> states;

    uint32_t LightCountOfCell(uint32_t cellId) const;
    // The light's index, and a reference to it. -1 when there is none.
    int32_t LightOfCell(uint32_t cellId, uint32_t number, RefHandle<Light>& out) const;
    // Both are empty when there is nothing.
    std::span<const uint16_t> IndexListOfLight(uint32_t cellId, uint32_t lightIndex) const;
    std::span<const uint16_t> IndexListOfState(uint32_t cellId, uint32_t state) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override;
};
