#pragma once

// How the player's body fares: health, vigor, what he has learned, and the focus that only heroes have.

#include "client/events/GameEventListener.h"
#include "client/gameui/common/VitalMeter.h"
#include "client/ui/UIController.h"

class VitalsPanel final : public UIPanelController, private GameEventListener {
public:
    // Within the bar's element.
    VitalsPanel(UIController& parentController, UIElement& bar);

private:
    // One that a click opens: its numbers are shown, and its tooltip says how to hide them.
    struct Field {
        uint32_t name;
        const char* tooltip;
        VitalMeter VitalsPanel::*meter;
    };
    static const Field Fields[];

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnVitalChanged(WeenieObject& source, uint32_t kind, uint64_t value, uint64_t maximum) override;
    void OnHeroChanged(WeenieObject& source, bool hero, uint64_t value, uint64_t maximum) override;
    void ExplainClick(const Field& field, bool isTextShown);

    UILink<> root;
    VitalMeter health, vigor, focus, experience;
    VitalMeter healthLoss, vigorLoss;  // by other players
    bool isHero = false;
};
