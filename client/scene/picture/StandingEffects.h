#pragma once

// Smoke over the roofs, spray at a wheel: effects that were put on the land beside its things, and go on for ever.

#include <vector>

#include "client/render/effects/ParticleSystem.h"
#include "client/scene/world/LandscapeGrid.h"

class StandingEffects {
public:
    // Once a frame, before the particles are drawn.
    void Update(uint32_t frameNumber, const LandscapeGrid& land);
    void Clear() { effects.clear(); }

private:
    struct Effect {
        DataID block;
        Position place;
        RefHandle<ParticleSystem> system;
    };
    std::vector<Effect> effects;
    std::vector<DataID> blocks;  // whose effects are known
};
