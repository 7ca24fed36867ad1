/*
 * Reads and writes the map as its two sizes followed by the bytes, and refuses sizes that the data
 * cannot fill.
 */
#include "client/scene/land/BmdData.h"

#include "client/scene/sky/PackedColor.h"

static const DataClass bmdData(BmdData::Type, NewDataObject<BmdData>);

bool BmdData::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, columns, rows);
    if (cursor.IsUnPacking()) {
        // The product is made in 64 bits so that it cannot wrap, and tested before the resize, so
        // that damaged sizes reserve no memory.
        if (uint64_t{rows} * columns > static_cast<uint64_t>(cursor.Remaining())) return Reset(), false;
        bytes.resize(size_t{rows} * columns);
    }
    return cursor.Copy(bytes.data(), bytes.size());
}
