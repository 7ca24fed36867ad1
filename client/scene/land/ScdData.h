#pragma once

// What can grow at a vertex of the land: sets of scenes, from which one is drawn.

#include "client/data/DataObject.h"
#include "client/scene/land/LandRandom.h"

struct SceneChoice {
    DataID scene = 0;
    float weight = 1;
    uint32_t flag = 1;

    // The last one may be cut short.
    bool Serialize(PackCursor& cursor);
};

struct SceneSetEntry {
    uint32_t key = 0;
    uint32_t ambientSound = 0;  // what is heard there: a key of the region's ambient sounds
    std::vector<SceneChoice> choices;

    // `fraction` is from 0 to below 1. 0 when nothing grows there.
    DataID Choose(float fraction) const {
        return choices.empty() ? 0 : ChooseByWeight(choices, fraction * totalWeight).scene;
    }
    bool Serialize(PackCursor& cursor);

private:
    float totalWeight = 0;  // not packed
};

class ScdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ScdData;

    uint32_t word = 0;
    std::vector<SceneSetEntry> entries;

    // The first with the key; null when there is none.
    const SceneSetEntry* FindEntry(uint32_t key) const;
    DataID Choose(uint32_t key, float fraction) const {
        const SceneSetEntry* const entry = FindEntry(key);
        return entry ? entry->Choose(fraction) : 0;
    }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
