#pragma once

// What a region sounds like, by the keys that its scenes name. A place has single sounds, which are heard now and then
// from somewhere around, and sets, which go on as long as the place does.

#include <vector>

#include "client/data/DataObject.h"

struct AmbientSoundEntry {
    struct Point {
        uint32_t flags = 0;
        DataID sound = 0;
        float volume = 0;
        float probability = 0;
        float pitchMin = 1;
        float pitchMax = 1;
        float delayMin = 0;  // seconds
        float delayMax = 0;
        float heightMin = 0;  // metres above the listener
        float heightMax = 0;

        bool Serialize(PackCursor& cursor);
    };
    struct Set {
        uint32_t flags = 0;
        DataID sound = 0;
        float volume = 0;
        float pitchMin = 1;
        float pitchMax = 1;
        float heightMin = 0;
        float heightMax = 0;

        bool Serialize(PackCursor& cursor);
    };

    uint32_t key = 0;
    DataID reference = 0;
    std::vector<Point> points;
    std::vector<Set> sets;

    bool Serialize(PackCursor& cursor);
};

class SodData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::SodData;

    uint32_t word = 0;
    std::vector<AmbientSoundEntry> entries;

    // The first with the key; null when there is none.
    const AmbientSoundEntry* FindEntry(uint32_t key) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
