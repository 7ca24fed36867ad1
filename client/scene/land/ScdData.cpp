/*
 * Finds the scene set for a key and reads the sets from their record. Serialize also adds up the
 * weights of a set, which are not packed as a sum, and the choice of a scene relies on that sum.
 */
#include "client/scene/land/ScdData.h"

#include <algorithm>

#include "client/scene/sky/PackedColor.h"

static const DataClass scdData(ScdData::Type, NewDataObject<ScdData>);

bool SceneChoice::Serialize(PackCursor& cursor) {
    PackIfThere(cursor, scene, weight, flag);
    return true;
}

bool SceneSetEntry::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, key, ambientSound, choices)) return false;
    // Starts from 0 so that reading twice does not count twice. Weights 1 and 3 give 4, and a
    // fraction of 0.5 then stands for 2. Choices changed later need a new sum.
    totalWeight = 0;
    for (const SceneChoice& each : choices)
        totalWeight += each.weight;
    return true;
}

const SceneSetEntry* ScdData::FindEntry(uint32_t key) const {
    const auto found = std::ranges::find(entries, key, &SceneSetEntry::key);
    return found == entries.end() ? nullptr : &*found;
}

bool ScdData::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    PackIfThere(cursor, word);
    return DataObject::Serialize(cursor) && PackListIfThere(cursor, entries);
}

void ScdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const SceneSetEntry& entry : entries) {
        for (const SceneChoice& each : entry.choices)
            out.Add(each.scene);
    }
}

void ScdData::Reset() {
    word = 0;
    entries.clear();
}
