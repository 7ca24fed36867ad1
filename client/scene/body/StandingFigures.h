#pragma once

// People and beasts who live at a place of the land or in a room: those of its things that were told a movement. Each
// stands there in his cell and goes on with it while somebody looks.

#include <memory>
#include <vector>

#include "client/scene/world/Homes.h"

class VisualObjectCache;

class StandingFigures {
public:
    explicit StandingFigures(VisualObjectCache& withBodies);
    ~StandingFigures();

    // Once a frame: those whose home has come, come with it.
    void Update(const LandscapeGrid& land);
    void Clear();

private:
    class Figure;
    VisualObjectCache& bodies;
    std::vector<std::unique_ptr<Figure>> figures;
    Homes homes;
};
