#pragma once

// The player's interface as a whole. What its keys and mouse do comes from the input dispatcher.

#include "client/input/ActionReceivers.h"

class UIManager final : public InterfaceReceiver {
public:
    // There is one at a time.
    UIManager() { current = this; }
    UIManager(const UIManager&) = delete;
    UIManager& operator=(const UIManager&) = delete;
    ~UIManager() override { current = nullptr; }

    // Null when there is none.
    static UIManager* Get() { return current; }

    // Once a frame, after the world and the sounds and before the drawing.
    void Update();

private:
    static inline UIManager* current = nullptr;
};
