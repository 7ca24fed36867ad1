/*
 * Packs, copies and resets the fields of a SifData, with one order of fields for reading and
 * writing.
 */
#include "client/sound/SifData.h"

#include "core/PackFields.h"

static const DataClass sifData(SifData::Type, NewDataObject<SifData>);

bool SifData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, flags, unused, priority, minDistance, wave);
}

// The target must be a SifData, as the cast does not check it.
bool SifData::CopyTo(DataObject& target) const {
    SifData& copy = static_cast<SifData&>(target);
    copy.flags = flags;
    std::copy(std::begin(unused), std::end(unused), copy.unused);
    copy.priority = priority;
    copy.minDistance = minDistance;
    copy.wave = wave;
    return true;
}

void SifData::Reset() {
    (void)SifData().CopyTo(*this);
}
