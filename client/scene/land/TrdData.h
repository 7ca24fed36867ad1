#pragma once

// The kinds of ground: which surface each has, and which scenes grow on it.

#include "client/data/DataObject.h"
#include "client/scene/land/KeyedRecords.h"

class ScdData;
struct SceneSetEntry;

struct SceneMapping {
    uint32_t sceneSet = 0;
    uint32_t sceneType = 0;  // of the vertex

    bool Serialize(PackCursor& cursor);
};

struct TerrainTypeEntry {
    PString name;
    uint32_t key = 0;  // the vertex's terrain type
    uint32_t surfaceKey = 0;
    float scale = 0.7f;
    std::optional<SceneMapping> otherMapping;  // for scene types that have none
    std::vector<SceneMapping> mappings;

    // Null when nothing grows there.
    const SceneMapping* FindMapping(uint32_t sceneType) const;
    bool Serialize(PackCursor& cursor);
};

class TrdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::TrdData;

    uint32_t word = 0;
    KeyedRecords<TerrainTypeEntry> entries;

    const TerrainTypeEntry* FindEntry(uint32_t terrainType) const { return entries.Find(terrainType); }
    // 0 when there is none.
    uint32_t SurfaceKeyFor(uint32_t terrainType) const;
    // Of the region's scenes, for a fraction from 0 to below 1.
    DataID ChooseScene(uint32_t terrainType, uint32_t sceneType, float fraction) const;
    // Null when nothing grows there.
    const SceneSetEntry* FindSceneSet(const ScdData& scenes, uint32_t terrainType, uint32_t sceneType) const;
    // What is heard there. False when there is nothing.
    bool SceneValueFor(uint32_t terrainType, uint32_t sceneType, uint32_t& out) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override;
};
