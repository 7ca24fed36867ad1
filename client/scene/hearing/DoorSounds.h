#pragma once

// What doors sound like when the listener comes in from the land, and when he goes out again. They stand open all the
// time, but one hears them move.

#include "client/sound/IPositionSource.h"

class SoundSystem;
class WorldCell;

class DoorSounds final : private IPositionSource {
public:
    explicit DoorSounds(SoundSystem& system) : sound(system) {}
    ~DoorSounds() override;

    // Once a frame: where he is.
    void Update(const Position& listener);

private:
    Position GetFollowPosition() const override { return door; }
    // The nearest that leads outside; false when there is none.
    bool FindDoor(const WorldCell& room, const Position& player);

    SoundSystem& sound;
    Position door;
    Position last;  // where he was
    double nextTime = 0;
};
