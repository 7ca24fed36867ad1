#pragma once

// The region's water. Two maps tell for each land block which kind of water it has and how high it stands: the index of
// a height, above which the water lies by WaterRise.

#include "client/data/DataObject.h"
#include "client/scene/land/KeyedRecords.h"
#include "client/scene/sky/LightingProfile.h"

constexpr float WaterRise = 0.95f;

// Light and fog below the surface, from a depth on.
struct WaterLayer {
    float depth = 0;  // metres
    LightingProfile profile;

    bool Serialize(PackCursor& cursor);
};

struct WaterTypeEntry {
    uint32_t key = 0;
    uint32_t isDisabled = 0;  // there is no water; nothing more is packed
    DataID material = 0;      // of the surface
    DataID shoreMaterial = 0;
    DataID physicsMaterial = 0;  // what it does to bodies
    float textureLength = 24;    // metres after which the material's textures begin anew
    float secondScalar = 6;      // nothing heeds it
    PackedColor color;
    std::vector<WaterLayer> layers;  // by depth; water has at least one

    bool Serialize(PackCursor& cursor);
};

class WtdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::WtdData;

    uint32_t word = 0;
    DataID levelMap = 0;
    DataID typeMap = 0;
    KeyedRecords<WaterTypeEntry> entries;

    bool IsTypeActive(uint32_t key) const { return FindActive(key); }
    // Null where there is no water.
    const WaterTypeEntry* FindActive(uint32_t key) const {
        const WaterTypeEntry* const entry = entries.Find(key);
        return entry && !entry->isDisabled ? entry : nullptr;
    }
    // Answers false when nothing is known of the kind.
    bool CollectLayers(uint32_t key, std::vector<WaterLayer>& out) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
