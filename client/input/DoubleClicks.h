#pragma once

// Tells the second press of a double click. What counts is the time since the last release, so a long press is no first
// click.

#include "client/input/InputActions.h"
#include "platform/win/Display.h"

class DoubleClicks {
public:
    // True when the press, or the release that follows it, belongs to a second click.
    bool OnPress(uint32_t action, uint32_t time, platform::Point cursor);
    bool OnRelease(uint32_t action, uint32_t time, platform::Point cursor);
    void Forget() { heldSecondClicks = 0; }

private:
    static uint32_t BitOf(uint32_t action) { return 1u << (action - input_action::FirstClick); }

    uint32_t lastAction = 0;  // released last, and not after a second click
    uint32_t lastTime = 0;
    platform::Point lastPoint;
    uint32_t heldSecondClicks = 0;
};
