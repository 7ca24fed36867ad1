/*
 * Moves records to and from an archive as a count, followed by each record behind its key. The
 * texts of a record go in the long form, and reading replaces whatever the set held.
 */
#include "sornclient/RecordSet.h"

#include "sornclient/LongText.h"

namespace online {

bool DataRecord::IsEmpty() const {
    const bool hasText = !text1.IsEmpty() || !text2.IsEmpty() || !text3.IsEmpty() || !narrowText.IsEmpty();
    return !hasText && value == 0 && id1 == 0 && id2 == 0;
}

void DataRecord::Serialize(OrvelleArchive& archive) {
    archive.Fields(value);
    SerializeLongText(archive, text1);
    SerializeLongText(archive, narrowText);
    archive.Fields(id1);
    SerializeLongText(archive, text2);
    SerializeLongText(archive, text3);
    archive.Fields(id2);
}

Result RecordSet::AddRecord(const DataRecord& record) {
    if (record.IsEmpty()) return EmptyRecord;
    records[record.value] = record;
    return Ok;
}

void RecordSet::Serialize(OrvelleArchive& archive) {
    // With empty texts: key 4, value 4, four text lengths of 4 and two ids of 8 make 40 bytes.
    // With 100 bytes left, a count of 3 is refused.
    constexpr uint32_t SmallestRecord = 40;
    auto count = static_cast<uint32_t>(records.size());
    archive.Fields(count);
    if (archive.IsWriting()) {
        for (auto& [key, record] : records) {
            int32_t written = key;
            archive.Fields(written, record);
        }
        return;
    }
    records.clear();
    if (count > archive.Remaining() / SmallestRecord) return archive.Fail();
    for (; count > 0 && !archive.HasFailed(); count--) {
        int32_t key = 0;
        archive.Fields(key);
        // A key that comes twice is read into the same record, so the later one holds.
        records[key].Serialize(archive);
    }
}

}  // namespace online
