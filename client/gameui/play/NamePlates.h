#pragma once

// The names of all who are near, over their heads. They keep clear of each other, and of whom the player has selected:
// his name is shown there.

#include "client/gameui/play/ObjectSight.h"
#include "client/gameui/play/RectStack.h"
#include "client/ui/UIController.h"
#include "core/InstanceID.h"

class WeenieObject;

class NamePlates {
public:
    // The elements belong to the panel.
    explicit NamePlates(UIController& ofPanel) : panel(ofPanel) {}

    // How far names are read, as the game's rules have it.
    void ReadRanges();
    // Each object has one at most, and some have none.
    void Add(const WeenieObject& object);
    void Remove(InstanceID object);
    void RemoveAll();
    // For all objects that there are.
    void Rebuild();

    // Once a frame. The places that are taken already stand in `room`.
    void Update(const ObjectSight& sight, RectStack room, InstanceID selected);
    void Hide();

private:
    struct Plate {
        InstanceID object;
        UILink<> element;
        BoxHistory history;
    };
    void Destroy(Plate& plate);

    UIController& panel;
    std::vector<Plate> plates;
    float indoorRange = 0, outdoorRange = 0;
};
