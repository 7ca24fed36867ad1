#pragma once

// The game's name over its land, until the player wants to go on or the layout says that it is enough.

#include <bitset>

#include "client/input/InputListener.h"
#include "client/ui/UIScreen.h"

class IntroScreen final : public UIScreen, private InputListener {
public:
    explicit IntroScreen(UIScreenManager& screens);
    ~IntroScreen() override;

private:
    void Leave();
    void OnKeyCapture(uint32_t inputCode, uint32_t modifierCode, const wpstring& keyName) override;
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) override { Leave(); }

    bool isPressed = false;      // a button of the mouse, since the screen is there
    std::bitset<256> heardKeys;  // since then, too: pressed, or let go
};
