/*
 * Answers which surface and which scenes belong to a kind of ground. A scene is found in steps:
 * the terrain type gives an entry, the entry a mapping for the scene type, and the mapping a scene
 * set in the region's ScdData, which is fetched for each question. A miss at any step ends in
 * null, 0 or false.
 */
#include "client/scene/land/TrdData.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"

static const DataClass trdData(TrdData::Type, NewDataObject<TrdData>);

bool SceneMapping::Serialize(PackCursor& cursor) {
    return PackFields(cursor, sceneSet, sceneType);
}

const SceneMapping* TerrainTypeEntry::FindMapping(uint32_t sceneType) const {
    const auto found = std::ranges::find(mappings, sceneType, &SceneMapping::sceneType);
    if (found != mappings.end()) return &*found;
    return otherMapping ? &*otherMapping : nullptr;
}

bool TerrainTypeEntry::Serialize(PackCursor& cursor) {
    // The optional mapping is packed behind a flag. When unpacking, the flag must first make or
    // drop the mapping, for its Serialize then fills it in place; after a flag of 0 the mappings
    // follow at once.
    uint32_t hasOther = otherMapping.has_value();
    if (!PackFields(cursor, name, surfaceKey, key, scale, hasOther)) return false;
    if (cursor.IsUnPacking()) otherMapping = hasOther ? std::optional(SceneMapping()) : std::nullopt;
    return (!otherMapping || otherMapping->Serialize(cursor)) && PackField(cursor, mappings);
}

uint32_t TrdData::SurfaceKeyFor(uint32_t terrainType) const {
    const TerrainTypeEntry* const entry = FindEntry(terrainType);
    return entry ? entry->surfaceKey : 0;
}

const SceneSetEntry* TrdData::FindSceneSet(const ScdData& scenes, uint32_t terrainType, uint32_t sceneType) const {
    const TerrainTypeEntry* const entry = FindEntry(terrainType);
    const SceneMapping* const mapping = entry ? entry->FindMapping(sceneType) : nullptr;
    return mapping ? scenes.FindEntry(mapping->sceneSet) : nullptr;
}

DataID TrdData::ChooseScene(uint32_t terrainType, uint32_t sceneType, float fraction) const {
    const auto scenes = FetchData<ScdData>(GetRegionSceneId());
    // The set lies within scenes, so the handle has to be held until Choose has answered.
    const SceneSetEntry* const set = scenes ? FindSceneSet(*scenes, terrainType, sceneType) : nullptr;
    return set ? set->Choose(fraction) : 0;
}

bool TrdData::SceneValueFor(uint32_t terrainType, uint32_t sceneType, uint32_t& out) const {
    const auto scenes = FetchData<ScdData>(GetRegionSceneId());
    const SceneSetEntry* const set = scenes ? FindSceneSet(*scenes, terrainType, sceneType) : nullptr;
    // A sound of 0 counts as none, and out keeps its old value then.
    if (!set || !set->ambientSound) return false;
    out = set->ambientSound;
    return true;
}

bool TrdData::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, word);
    return entries.Serialize(cursor);
}

void TrdData::Reset() {
    word = 0;
    entries = {};
}
