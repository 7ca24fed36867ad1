#pragma once

// Where the player stands again who has got into a place out of which nobody gets by himself: a gap in the land, or a
// corner between things.

#include "core/math/Position.h"

class WorldObject;

class SafeGround {
public:
    // After each of his steps, of which there are sixty a second.
    void Follow(WorldObject& player);

private:
    void Begin(const Position& place);
    bool FallsEndlessly(const WorldObject& player);
    bool IsCaught(const WorldObject& player);

    Position last;      // where he was
    Position stood;     // safely, last
    Position trail[3];  // where he has walked and swum, half a metre apart; the last first
    // Since he came here: for how many steps he has tried to leave to each side.
    Position triedFrom;
    int32_t tries[4] = {};
};
