#pragma once

// People and beasts who live at a place of the land or in a room: those of its things that were told a movement. Each
// stands there and goes on with it.

#include <memory>
#include <vector>

#include "client/scene/picture/Homes.h"

class StandingFigures {
public:
    StandingFigures();
    ~StandingFigures();

    // Once a frame, before the picture is gathered.
    void Update(const LandscapeGrid& land);
    void Clear();

private:
    class Figure;
    std::vector<std::unique_ptr<Figure>> figures;
    Homes homes;
    double updated = 0;
};
