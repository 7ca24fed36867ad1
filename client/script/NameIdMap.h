#pragma once

// Names with a pair of numbers each, found by name or by the pair's first number. Every entry stands in two arrays of
// buckets of equal size, one by the name's hash and one by that number, behind those that came before it; the map is
// walked and packed in the order of the names' array. Equal names may stand in it several times.

#include <cstdint>
#include <memory>
#include <vector>

#include "core/PackFields.h"
#include "core/PackObj.h"

struct NameIdPair : PackObj {
    uint32_t first = 0;
    uint32_t second = 0;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, first, second); }
};

class NameIdMap : public PackObj {
public:
    struct Entry {
        wpstring name;
        NameIdPair pair;
    };

    explicit NameIdMap(uint32_t bucketCount = 64) : byName(bucketCount), byFirst(bucketCount) {}

    uint32_t Count() const { return static_cast<uint32_t>(entries.size()); }
    const Entry* FindName(const wpstring& name) const;
    const Entry* FindFirst(uint32_t first) const;

    void Insert(wpstring name, NameIdPair pair);
    void Clear();

    // Reading adds to what is there.
    bool Serialize(PackCursor& cursor) override;

private:
    using Buckets = std::vector<std::vector<Entry*>>;

    std::vector<std::unique_ptr<Entry>> entries;
    Buckets byName;
    Buckets byFirst;
};
