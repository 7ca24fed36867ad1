#pragma once

// An object's id with a counter and a list of entries of seven words.

#include <array>

#include "core/DynArray.h"
#include "core/InstanceID.h"
#include "core/PackCursor.h"

struct IIDArrayRecord {
    using Entry = std::array<uint32_t, 7>;

    InstanceID id = InstanceID::Null;
    uint32_t counter = 0;
    DynArray<Entry> entries;

    bool AddEntry(const Entry& entry) { return entries.Add(entry); }

    bool Serialize(PackCursor& cursor) {
        uint32_t count = entries.Count();
        if (!PackUInt64(cursor, id) || !PackUInt32(cursor, counter) || !PackCount(cursor, count, sizeof(Entry))) {
            return false;
        }
        if (cursor.IsUnPacking()) {
            entries.Clear();
            if (!entries.SetCount(count)) return false;
        }
        return std::all_of(entries.begin(), entries.end(), [&](Entry& entry) { return PackRaw(cursor, entry); });
    }
};
