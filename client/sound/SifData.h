#pragma once

// How a sound is played, and which wave it is.

#include "client/data/DataObject.h"

class SifData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::SifData;

    enum Flag : uint32_t {
        Loops = 1,
        Unique = 2,  // there is one at a time
        Positioned = 4,
    };

    uint32_t flags = 0;
    float unused[2] = {-1, -1};
    float priority = 0;     // of two that are as far away, the greater goes first
    float minDistance = 1;  // metres; farther away it grows softer
    DataID wave = 0;

    bool Test(uint32_t mask) const { return (flags & mask) != 0; }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t, QualifiedDataIDSet& out) const override { out.Add(wave); }
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};
