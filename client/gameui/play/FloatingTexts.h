#pragma once

// Texts that rise over an object and fade, such as what it has lost when it was hit. They begin above its name, and
// avoid only each other.

#include "client/gameui/play/ObjectSight.h"
#include "client/gameui/play/RectStack.h"
#include "client/ui/UIController.h"
#include "core/InstanceID.h"

class DamageTextBlob;

class FloatingTexts {
public:
    // The elements belong to the panel.
    explicit FloatingTexts(UIController& ofPanel) : panel(ofPanel) {}

    // How far they rise, in their own heights.
    void SetTravel(int32_t heights) { travel = heights; }
    void Add(InstanceID object, const DamageTextBlob& told);
    // All that belong to the object.
    void Remove(InstanceID object);
    void RemoveAll();

    // Once a frame. Whom the player has selected has more than a name over him.
    void Update(const ObjectSight& sight, RectStack room, InstanceID selected, int32_t selectionRise);
    void Hide();

private:
    struct Text {
        InstanceID object;
        UILink<> element;
        double start;
        double duration;  // seconds
        BoxHistory history;
    };
    template <class Test>
    void RemoveIf(Test test);

    UIController& panel;
    std::vector<Text> texts;
    int32_t travel = 0;
};
