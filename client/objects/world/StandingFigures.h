#pragma once

// People and beasts who live at a place of the land or in a room: those of its things that were told a movement. Each
// stands there in his cell and goes on with it while somebody looks.

#include <memory>
#include <vector>

#include "client/scene/world/Homes.h"

class IObjectRegister;
class WorldObject;

class StandingFigures {
public:
    explicit StandingFigures(IObjectRegister& forObjects);
    ~StandingFigures();

    // Once a frame: those whose home has come, come with it.
    void Update(const LandscapeGrid& land);
    void Clear();

private:
    struct Figure {
        uint32_t home;
        Frame place;
        std::unique_ptr<WorldObject> object;
    };
    void Learn(uint32_t home, const EntityDesc& entity);
    static void Stand(const Figure& figure);

    IObjectRegister& objects;
    std::vector<Figure> figures;
    Homes homes;
};
