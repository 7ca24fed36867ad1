#pragma once

// A person who walks through the made world, with the client's world loaded around him as in the game. Places are in
// metres from the corner of the land that one can enter.

#include <string>

#include "client/data/ClientDatabase.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/body/PlainObjects.h"
#include "tools/show/physics/Walker.h"

class Tour {
public:
    // False, after telling why, when there is no such region.
    [[nodiscard]] bool Open(const std::string& dataFolder, uint32_t region);

    SceneBase& Scene() { return scene; }
    const Walker& Person() const { return walker; }
    // In metres from the corner; on the ground, or in the room that has that height.
    Position PlaceAt(const Vector& place) const;
    Vector Seen(const Position& place) const;

    // Waits until everything around the place is there, and stands there. False where nobody can stand.
    [[nodiscard]] bool ArriveAt(const Vector& place);
    // For three frames.
    void WalkTowards(const Vector& place, float frame = 1.0f / 60);
    // Brings the world up to the place where he is.
    void Follow(const Position& viewer, bool hasArrived);

private:
    PlainMakers makers;
    ClientDatabase database;
    SceneBase scene;
    Walker walker{LoadedWorld::Get()->moves};
};
