/*
 * Keeps records in a map ordered by key, which is also the order in which they are written, and
 * serves as a field of message bodies.
 */
#pragma once

// Records by their numbers, as some messages carry them.

#include <map>

#include "online/OrvelleArchive.h"
#include "sornclient/MessageKinds.h"

namespace online {

struct DataRecord {
    int32_t value = 0;
    PSWideString text1{}, text2{}, text3{};
    PSString narrowText{};
    uint64_t id1 = LoginService.Word(), id2 = LoginService.Word();

    bool IsEmpty() const;
    void Serialize(OrvelleArchive& archive);
};

class RecordSet {
public:
    static constexpr Result EmptyRecord = 0x8004D020;

    // Under its value.
    Result AddRecord(const DataRecord& record);
    bool Contains(int32_t key) const { return records.contains(key); }
    const std::map<int32_t, DataRecord>& Records() const { return records; }

    void Serialize(OrvelleArchive& archive);

private:
    // AddRecord takes the key from the record's value; after reading it is the number that
    // travelled in front of the record.
    std::map<int32_t, DataRecord> records;
};

}  // namespace online
