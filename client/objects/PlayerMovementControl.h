#pragma once

// Moves the player's object as the held keys say, and tells the server. The input dispatcher owns it; without an object
// to move it does nothing.

#include "client/input/ActionReceivers.h"

class PlayerMovementControl final : public MovementReceiver {
public:
    // There is one at a time.
    PlayerMovementControl() { current = this; }
    PlayerMovementControl(const PlayerMovementControl&) = delete;
    PlayerMovementControl& operator=(const PlayerMovementControl&) = delete;
    ~PlayerMovementControl() override { current = nullptr; }

    // Null when there is none.
    static PlayerMovementControl* Get() { return current; }

    // Once a frame.
    void Update();

private:
    static inline PlayerMovementControl* current = nullptr;
};
