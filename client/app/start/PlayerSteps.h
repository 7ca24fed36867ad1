#pragma once

// What is heard of the player as he walks: his feet, by the ground that they come down on, and the doors that he goes
// through.

#include "client/app/start/PlayerDoors.h"

class PlayerSteps final : private IPositionSource {
public:
    explicit PlayerSteps(SoundSystem& system) : sound(system), doors(system) {}
    ~PlayerSteps() override;

    // Once a frame.
    void Update();

private:
    Position GetFollowPosition() const override { return place; }

    SoundSystem& sound;
    Position place;
    PlayerDoors doors;
};
