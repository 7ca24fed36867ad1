/*
 * Ties the type number to the function that makes such objects, and packs the file's bytes behind
 * the base fields.
 */
#include "client/sound/Wave3DataObject.h"

#include "core/PackFields.h"

static const DataClass wave3DataObject(Wave3DataObject::Type, NewDataObject<Wave3DataObject>);

bool Wave3DataObject::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackSharedBytes(cursor, file);
}
