#pragma once

// An object's id with a counter and a list of entries of seven words.

#include <array>

#include "core/DynArray.h"
#include "core/InstanceID.h"
#include "core/PackFields.h"

struct IIDArrayRecord {
    using Entry = std::array<uint32_t, 7>;

    InstanceID id = InstanceID::Null;
    uint32_t counter = 0;
    DynArray<Entry> entries;

    bool AddEntry(const Entry& entry) { return entries.Add(entry); }

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, counter, entries); }
};
