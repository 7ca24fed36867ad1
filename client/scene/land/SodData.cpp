/*
 * Packs and unpacks a region's ambient sounds, finds an entry by its key and names the ids that
 * the entries depend on. SodData hands its entries to the cursor, and these pass on their points
 * and sets, so one routine at each level serves both directions.
 */
#include "client/scene/land/SodData.h"

#include <algorithm>

#include "core/PackFields.h"

static const DataClass sodData(SodData::Type, NewDataObject<SodData>);

const AmbientSoundEntry* SodData::FindEntry(uint32_t key) const {
    const auto found = std::ranges::find(entries, key, &AmbientSoundEntry::key);
    // The pointer leads into the vector, so it holds until entries is refilled or cleared.
    return found == entries.end() ? nullptr : &*found;
}

bool AmbientSoundEntry::Point::Serialize(PackCursor& cursor) {
    return PackFields(cursor, flags, sound, volume, probability, pitchMin, pitchMax, delayMin, delayMax, heightMin,
                      heightMax);
}

bool AmbientSoundEntry::Set::Serialize(PackCursor& cursor) {
    return PackFields(cursor, flags, sound, volume, pitchMin, pitchMax, heightMin, heightMax);
}

bool AmbientSoundEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, reference, points, sets);
}

bool SodData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, word, entries);
}

void SodData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const AmbientSoundEntry& entry : entries) {
        out.Add(entry.reference);
        for (const auto& each : entry.points)
            out.Add(each.sound);
        for (const auto& each : entry.sets)
            out.Add(each.sound);
    }
}

void SodData::Reset() {
    word = 0;
    entries.clear();
}
