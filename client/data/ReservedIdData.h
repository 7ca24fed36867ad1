#pragma once

// Pairs of numbers under the ids that are reserved. The one record without a header.

#include <vector>

#include "client/data/DataObject.h"

class ReservedIdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ReservedIdData;

    struct Pair {
        uint32_t first;
        uint32_t second;
    };

    uint32_t GetType() const override { return Type; }
    // Reading adds to the pairs that are here.
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { pairs.clear(); }

    std::vector<Pair> pairs;
};
