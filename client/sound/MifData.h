#pragma once

// How a piece of music is played, and which it is.

#include "client/data/DataObject.h"

class MifData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MifData;

    enum Flag : uint32_t {
        Loops = 1,
        Track = 2,  // tracks follow one another, and the last one goes on until it is stopped
        Unique = 4,
        Positioned = 16,
        // Where it begins: at once, or at the next such place in the music that is heard.
        StartsAtEnd = 32,
        StartsAtBeat = 64,
        StartsAtGrid = 128,
        StartsAtMeasure = 256,
        StartsAtMarker = 512,
        Control = 1024,  // what comes next goes by this piece
        // Where it stops.
        StopsAtEnd = 2048,
        StopsAtBeat = 4096,
        StopsAtGrid = 8192,
        StopsAtMeasure = 0x4000,
        StopsAtMarker = 0x8000,
    };
    static constexpr uint32_t PlaysAsSound = 0x40000001;

    uint32_t flags = 0;
    float priority = 0;
    float minDistance = 1;
    uint32_t kind = 0;
    DataID music = 0;

    bool Test(uint32_t mask) const { return (flags & mask) != 0; }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t, QualifiedDataIDSet& out) const override { out.Add(music); }
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};
