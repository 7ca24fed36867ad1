#pragma once

// Where an object looks: at whom it was told to, or as the server says; the player's own, as his camera does.

#include "client/scene/body/LookAtController.h"

class WorldObject;

class ObjectGaze {
public:
    explicit ObjectGaze(WorldObject& looker) : object(looker) {}

    InstanceID GetTargetID() const { return targetId; }
    // Nobody looks at himself, or at what he carries.
    void SetTarget(InstanceID target);
    // How, if at nobody. The player's own does not heed it.
    void SetControlValues(float newPitch, float newHeading);
    // As it was told when it appeared: it looks there already.
    void Begin(InstanceID target, float newPitch, float newHeading);
    void SetGaze(const Gaze& gaze) { controller.SetGaze(gaze); }
    // Once for each movement of its body.
    void Update(float seconds);

private:
    WorldObject& object;
    LookAtController controller;
    InstanceID targetId = InstanceID::Null;
    float pitch = 0, heading = 0;
};
