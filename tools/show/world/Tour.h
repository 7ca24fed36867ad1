#pragma once

// A person who walks through the made world, as the player's object does in the game. Places are in metres from the
// corner of the land that one can enter.

#include <string>

#include "client/data/ClientDatabase.h"
#include "client/objects/world/PlainObjects.h"
#include "client/scene/world/SceneBase.h"
#include "platform/StandingClock.h"
#include "tools/show/objects/ObjectMakers.h"

class Tour {
public:
    // False, after telling why, when there is no such region.
    [[nodiscard]] bool Open(const std::string& dataFolder, uint32_t region);

    SceneBase& Scene() { return scene; }
    const WorldObject& Person() const { return *person; }
    // In metres from the corner; on the ground, or in the room that has that height.
    Position PlaceAt(const Vector& place) const;
    Vector Seen(const Position& place) const;

    // Waits until everything around the place is there, and stands there. False where nobody can stand.
    [[nodiscard]] bool ArriveAt(const Vector& place);
    // For three frames.
    static constexpr double Frame60 = 1.0 / 60;
    void WalkTowards(const Vector& place, double frame = Frame60);
    void Stand();
    // Brings the world up to the place where he is.
    void Follow(const Position& viewer, bool hasArrived);

private:
    void PassFrame(double seconds);

    platform::StandingClock clock;
    ObjectMakers makers;
    ClientDatabase database;
    SceneBase scene;
    WorldObject* person = nullptr;
};
