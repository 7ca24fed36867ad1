#include "core/config/TextRecords.h"

#include "core/PackFields.h"

bool WideTextRecordGroup::Serialize(PackCursor& cursor) {
    return PackFields(cursor, name, records, pairRecords);
}

bool WideTextRecordMap::Serialize(PackCursor& cursor) {
    return PackMap(cursor, groups, RepeatedKeys::FirstCounts);
}
