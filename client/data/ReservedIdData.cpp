/*
 * Registers the class under its type and packs its pairs, appending them when it reads.
 */
#include "client/data/ReservedIdData.h"

#include "core/PackFields.h"

static const DataClass reservedIds(ReservedIdData::Type, NewDataObject<ReservedIdData>);

bool ReservedIdData::Serialize(PackCursor& cursor) {
    if (!cursor.IsUnPacking()) return PackField(cursor, pairs);
    // Read into a list of its own, so that a failed read leaves pairs as they were.
    std::vector<Pair> more;
    if (!PackField(cursor, more)) return false;
    pairs.insert(pairs.end(), more.begin(), more.end());
    return true;
}
