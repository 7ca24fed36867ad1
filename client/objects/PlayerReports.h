#pragma once

// What the server hears of its player's object: where it goes, at once when his wish changes or he jumps, else five
// times a second; and where he looks.

#include <array>
#include <optional>

#include "core/PackObj.h"
#include "core/math/Heading.h"
#include "core/math/Position.h"

class WorldObject;

struct PlayerMovementRecord final : PackObj {
    double time = 0;  // game time
    Position place;   // without its rotation
    Vector wish;      // parts of his speeds, to the right, ahead and up
    Heading heading;
    bool hasJumped = false;
    Vector velocity;        // of who has jumped
    bool hasMoved = false;  // by a key
    uint16_t instanceStamp = 0;
    std::array<uint16_t, 3> stamps{};  // update_stamp, from the second on

    // Directions travel in bytes.
    bool Serialize(PackCursor& cursor) override;
};

class PlayerReports {
public:
    struct Look {
        float pitch = 0, heading = 0;
    };

    // Another object, whose earlier jumps are no news.
    void Begin(const WorldObject* object);
    // Null when there is nothing to tell. Each jump is told by itself.
    PlayerMovementRecord* NextMovement(const WorldObject& object, uint16_t instanceStamp, bool hasMoved);
    // Of who has no target to look at.
    std::optional<Look> NextLook(const WorldObject& object);

private:
    bool IsNews(const WorldObject& object);

    PlayerMovementRecord last;
    uint32_t toldJumps = 0;
    Look lastLook;
    double lookTold = 0;  // game time
};
