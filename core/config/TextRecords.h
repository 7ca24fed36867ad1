#pragma once

// Packable records of ids and texts, which several data objects are made of.

#include <cstdint>
#include <map>
#include <vector>

#include "core/PackObj.h"

struct IdWideTextRecord final : PackObj {
    uint32_t id = 0;
    wpstring text;

    bool Serialize(PackCursor& cursor) override { return PackUInt32(cursor, id) && PackWideString(cursor, text); }
};

struct IdPairWideTextRecord final : PackObj {
    uint32_t ids[2] = {};
    wpstring texts[2];

    bool Serialize(PackCursor& cursor) override {
        return PackRaw(cursor, ids) && PackWideString(cursor, texts[0]) && PackWideString(cursor, texts[1]);
    }
};

struct IdPairTextRecord final : PackObj {
    uint32_t ids[2] = {};
    PString texts[2];

    bool Serialize(PackCursor& cursor) override {
        return PackRaw(cursor, ids) && PackString(cursor, texts[0]) && PackString(cursor, texts[1]);
    }
};

struct WideTextRecordGroup final : PackObj {
    wpstring name;
    std::vector<IdWideTextRecord> records;
    std::vector<IdPairWideTextRecord> pairRecords;

    bool Serialize(PackCursor& cursor) override;
};

// In the order of the keys. When bytes have a key twice, the first group counts.
struct WideTextRecordMap final : PackObj {
    std::map<wpstring, WideTextRecordGroup> groups;

    bool Serialize(PackCursor& cursor) override;
};
