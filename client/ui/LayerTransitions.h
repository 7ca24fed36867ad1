#pragma once

// Fades and turns the layer of an element when it enters or leaves a state. Elements within a layer change at once.

#include <vector>

#include "client/ui/layout/UILayout.h"

class UIElement;

class LayerTransitions {
public:
    using Trigger = UITransition::Trigger;

    // Those of the state that fit. `otherState` is the one that is left or entered.
    void Start(const UIStateDesc* state, Trigger trigger, uint32_t otherState, UIElement& element);
    // Once a frame. True when the last of those that leave a state has just ended.
    bool Run(UIElement& element) { return !running.empty() && Step(element); }
    void Stop() { running.clear(); }
    bool IsRunning() const { return !running.empty(); }

private:
    struct Running {
        const UITransition* what;
        double startTime;
        float startAlpha;
        int32_t startAngles[3];
    };

    bool Step(UIElement& element);
    // Answers whether it has come to its end.
    static bool Advance(const Running& each, UIElement& element);

    std::vector<Running> running;
};
