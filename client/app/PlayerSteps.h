#pragma once

// What the player's feet sound like: by the ground that they come down on.

#include "client/sound/IPositionSource.h"

class SoundSystem;

class PlayerSteps final : private IPositionSource {
public:
    explicit PlayerSteps(SoundSystem& system) : sound(system) {}
    ~PlayerSteps() override;

    // Once a frame.
    void Update();

private:
    Position GetFollowPosition() const override { return place; }

    SoundSystem& sound;
    Position place;
};
