#pragma once

// Says why the connection ended. From here the player can only leave.

#include "client/ui/UIScreen.h"

class IProgram;

class DisconnectedScreen final : public UIScreen {
public:
    DisconnectedScreen(UIScreenManager& screens, IProgram& ofProgram);

    void SetArgument(const wpstring& text) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    IProgram& program;
    UILink<> errorText;
};
