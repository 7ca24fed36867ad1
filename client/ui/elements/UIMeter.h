#pragma once

// Shows a value between 0 and 1 as a bar. Up to four of its children cover the filled part and the empty one:
// "left_fill", "top_fill", "right_fill" and "bottom_fill". The value can move to a goal, and the fills can look
// different from certain points of the way on.

#include <vector>

#include "client/ui/UIElement.h"
#include "client/ui/elements/UISmoothMove.h"

namespace ui_meter {
constexpr uint32_t Position = UIName("position");
constexpr uint32_t GoalPosition = UIName("goal_position");
constexpr uint32_t SmoothMovement = UIName("smooth_movement");
constexpr uint32_t SmoothMovementDuration = UIName("smooth_movement_duration");
constexpr uint32_t MoveFill = UIName("move_fill");
}  // namespace ui_meter

class UIMeter final : public UIElement {
public:
    using UIElement::UIElement;

    // The state that the fills take when that share of a movement's time has passed.
    void AddStateThreshold(uint32_t fillState, float share);

    void OnMessage(uint32_t message, uintptr_t data) override;
    void SetSize(int32_t width, int32_t height) override;
    bool SetState(uint32_t newState) override;
    bool SetFloatProperty(uint32_t name, float value) override;

private:
    struct Threshold {
        uint32_t fillState = ui_state::Stateless;
        float share = 1;
    };

    void ArrangeFills();
    void GoToGoal();
    void Step();
    Threshold NextThreshold(double share) const;

    UISmoothMove move;
    std::vector<Threshold> thresholds;
    Threshold next;
};
