/*
 * Reads and writes the fog and light profiles with the ids that go with them, and reports those
 * ids as dependencies.
 */
#include "client/scene/land/FgdData.h"

static const DataClass fgdData(FgdData::Type, NewDataObject<FgdData>);

bool FogProfileEntry::Serialize(PackCursor& cursor) {
    PackIfThere(cursor, key);
    return profile.Serialize(cursor);
}

bool FgdData::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    // The word lies before the base class's part, and the map and references after it; this order
    // is the stored layout.
    PackIfThere(cursor, word);
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, profileMap, references[0], references[1], references[2]);
    return entries.Serialize(cursor);
}

void FgdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(profileMap);
    for (const DataID id : references)
        out.Add(id);
}

void FgdData::Reset() {
    word = profileMap = 0;
    references = {};
    entries = {};
}
