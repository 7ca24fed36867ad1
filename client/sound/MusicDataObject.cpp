/*
 * Loads or saves a piece of music, names the data it depends on, and resets it.
 */
#include "client/sound/MusicDataObject.h"

#include "core/PackFields.h"

static const DataClass musicDataObject(MusicDataObject::Type, NewDataObject<MusicDataObject>);

bool MusicDataObject::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackSharedBytes(cursor, bytes) && PackFields(cursor, kind, dependencies);
}

void MusicDataObject::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DataID id : dependencies)
        out.Add(id);
}

void MusicDataObject::Reset() {
    // Sets an empty vector, not null; whoever shares the old bytes keeps them.
    SetBytes({});
    kind = {};
    dependencies.clear();
}
