#pragma once

// Small signs of the status bar that tell of the player by their states.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"

// How he may fight other players.
class PKStatusIndicator final : public UIPanelController, private GameEventListener {
public:
    PKStatusIndicator(UIController& parentController, UIElement& bar);

private:
    void OnPlayerKillerChanged(WeenieObject& source, uint32_t status) override;

    UILink<> sign;
};

// What death has taken from him, and how it comes back. A click tells more, as long as something is missing.
class VitaeStatusIndicator final : public UIPanelController, private GameEventListener {
public:
    VitaeStatusIndicator(UIController& parentController, UIElement& bar);

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnVitaeChanged(WeenieObject& source, float current, float step, float experience) override;
    void OnExaminationAsked(WeenieObject& source, const ExaminationRequest& request) override;
    bool IsFull() const;

    UILink<> sign, overlay;  // the overlay marks it while the player reads about it
};
