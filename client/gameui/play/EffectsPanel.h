#pragma once

// What lies on the player: an icon for each effect, those that end first in front, with a bar for the time that is
// left.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"

class EffectUINode;
class UIListBox;

class EffectsPanel final : public UIPanelController, private GameEventListener {
public:
    EffectsPanel(UIController& parentController, UIListBox& effects);

private:
    struct Row {
        uint32_t effect;
        double end;  // game time
        UILink<> element;
    };

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnEffectsChanged(WeenieObject&) override { Rebuild(); }
    void OnEffectEnding(WeenieObject& source, uint32_t effect) override;
    void OnExaminationAsked(WeenieObject& source, const ExaminationRequest& request) override;

    void Rebuild();
    void Add(const EffectUINode& effect, double end);
    static void ShowTime(UIElement& element, const EffectUINode& effect, double now);
    void Select(uint32_t effect);
    static void ShowIcon(UIElement& element, bool isSelected);

    UILink<UIListBox> list;
    std::vector<Row> rows;  // as they stand in the list
    uint32_t selected = 0;
};
