/*
 * Reads or writes, copies and resets the playing settings of a piece of music.
 */
#include "client/sound/MifData.h"

#include "core/PackFields.h"

static const DataClass mifData(MifData::Type, NewDataObject<MifData>);

bool MifData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, flags, priority, minDistance, kind, music);
}

bool MifData::CopyTo(DataObject& target) const {
    MifData& copy = static_cast<MifData&>(target);
    copy.flags = flags;
    copy.priority = priority;
    copy.minDistance = minDistance;
    copy.kind = kind;
    copy.music = music;
    return true;
}

// Copying from a fresh object keeps the defaults in one place, the member initializers.
void MifData::Reset() {
    (void)MifData().CopyTo(*this);
}
