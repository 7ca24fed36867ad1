/*
 * Packs the region's water and gives out its layers by kind. Unpacking starts from a cleared
 * object and takes the two maps first, then the entries, of which those with water bring their
 * layers.
 */
#include "client/scene/land/WtdData.h"

static const DataClass wtdData(WtdData::Type, NewDataObject<WtdData>);

bool WaterLayer::Serialize(PackCursor& cursor) {
    return PackField(cursor, depth) && profile.Serialize(cursor);
}

bool WaterTypeEntry::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, key, isDisabled)) return false;
    // A disabled kind ends after two fields and may lack layers; for the others an empty list
    // makes the packing fail.
    if (isDisabled) return true;
    return PackFields(cursor, material, shoreMaterial, physicsMaterial, textureLength, secondScalar, color, layers) &&
           !layers.empty();
}

bool WtdData::CollectLayers(uint32_t key, std::vector<WaterLayer>& out) const {
    // Find also yields disabled kinds, so the answer for them is true. For an unknown one, out is
    // emptied.
    const WaterTypeEntry* const entry = entries.Find(key);
    out = entry ? entry->layers : std::vector<WaterLayer>();
    return entry != nullptr;
}

bool WtdData::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    PackIfThere(cursor, word);
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, levelMap, typeMap);
    return entries.Serialize(cursor);
}

void WtdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const WaterTypeEntry& entry : entries.records) {
        for (const DataID id : {entry.material, entry.shoreMaterial, entry.physicsMaterial})
            out.Add(id);
    }
}

void WtdData::Reset() {
    word = levelMap = typeMap = 0;
    entries = {};
}
