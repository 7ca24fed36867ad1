#pragma once

// Smoke over the roofs, spray at a wheel, flames in a hearth: effects that were put beside the things of the land and
// of its rooms, and go on for ever.

#include <vector>

#include "client/render/effects/ParticleSystem.h"
#include "client/scene/world/Homes.h"
#include "client/scene/picture/RoomView.h"

class StandingEffects {
public:
    // Once a frame, before the particles are drawn. Of rooms, those that are seen.
    void Update(uint32_t frameNumber, const LandscapeGrid& land, const std::vector<RoomView::SeenRoom>& rooms);
    void Clear();

private:
    struct Effect {
        uint32_t home;
        Position place;
        RefHandle<ParticleSystem> system;
    };
    std::vector<Effect> effects;
    Homes homes;
};
