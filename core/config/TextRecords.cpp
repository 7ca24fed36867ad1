#include "core/config/TextRecords.h"

#include <algorithm>

namespace {

template <class Record>
bool PackRecords(PackCursor& cursor, std::vector<Record>& records) {
    uint32_t count = static_cast<uint32_t>(records.size());
    if (!PackCount(cursor, count, Record().GetPackSize())) return false;
    records.resize(count);
    return std::all_of(records.begin(), records.end(), [&](Record& record) { return record.Serialize(cursor); });
}

}  // namespace

bool WideTextRecordGroup::Serialize(PackCursor& cursor) {
    return PackWideString(cursor, name) && PackRecords(cursor, records) && PackRecords(cursor, pairRecords);
}

bool WideTextRecordMap::Serialize(PackCursor& cursor) {
    uint32_t count = static_cast<uint32_t>(groups.size());
    if (!PackUInt32(cursor, count)) return false;
    if (!cursor.IsUnPacking()) {
        for (auto& [key, group] : groups) {
            wpstring packedKey(key);
            PackWideString(cursor, packedKey);
            group.Serialize(cursor);
        }
        return true;
    }

    groups.clear();
    while (count--) {
        wpstring key;
        WideTextRecordGroup group;
        if (!PackWideString(cursor, key) || !group.Serialize(cursor)) return false;
        groups.try_emplace(groups.end(), key, std::move(group));
    }
    return true;
}
