#pragma once

// Records by key, and one for all keys that have none. Of several with a key the first counts.

#include <optional>
#include <vector>

#include "client/scene/sky/PackedColor.h"

template <class Record>
struct KeyedRecords {
    std::optional<Record> other;
    std::vector<Record> records;

    // Null when there is neither.
    const Record* Find(uint32_t key) const {
        for (const Record& each : records) {
            if (each.key == key) return &each;
        }
        return other ? &*other : nullptr;
    }

    // A damaged record for all others stays as far as it was read.
    bool Serialize(PackCursor& cursor) {
        uint32_t hasOther = other.has_value();
        PackIfThere(cursor, hasOther);
        if (cursor.IsUnPacking()) other = hasOther ? std::optional(Record()) : std::nullopt;
        if (other) (void)other->Serialize(cursor);
        return PackListIfThere(cursor, records);
    }
};
