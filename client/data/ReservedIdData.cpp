#include "client/data/ReservedIdData.h"

static const DataClass reservedIds(ReservedIdData::Type, NewDataObject<ReservedIdData>);

bool ReservedIdData::Serialize(PackCursor& cursor) {
    uint32_t count = static_cast<uint32_t>(pairs.size());
    if (!PackCount(cursor, count, sizeof(Pair))) return false;
    const size_t first = cursor.IsUnPacking() ? pairs.size() : 0;
    pairs.resize(first + count);
    return cursor.Copy(pairs.data() + first, count * sizeof(Pair));
}
