#pragma once

// Turns somebody's head towards what he heeds: another object for as long as it stands before him, else where the
// server says, or where the player's camera looks. It sets two of his body's parameters, and his movements do the rest.
//
//     if (!gaze.Update(seconds, *body, looker)) ... he has lost sight of his target

#include <optional>

#include "client/scene/world/ICameraSubject.h"
#include "core/InstanceID.h"

class VisualObject;

class LookAtController {
public:
    // The other one, as he stands now.
    struct Target {
        Position position;
        float height = 0;
        bool isSimulated = false;  // he has a face to look at, and no middle
    };
    struct Looker {
        const Position& position;
        float height = 0;
        Vector scale{1, 1, 1};
        bool isPlayer = false;
        std::optional<Target> target = {};           // none when it is not there
        std::optional<Vector> cameraWay = {};        // for the player: where his camera looks, in his own axes
        float controlPitch = 0, controlHeading = 0;  // for all others: what the server says
    };

    void SetGaze(const Gaze& newGaze) { gaze = newGaze; }
    InstanceID GetTarget() const { return target; }

    // In so many seconds; 0: at once.
    void SetTarget(InstanceID id, float fade, const VisualObject& body);
    void Clear(float fade);
    // The server has said where to look.
    void Activate();
    // Every frame. False when the player's target was behind him, or far away, for too long; he looks at nothing then.
    bool Update(float seconds, VisualObject& body, const Looker& looker);

private:
    struct Look {
        float pitch = 0;    // the height over the way
        float heading = 0;  // radians, to the left
    };
    void SetUpWeight(float fade);
    void FollowTime(float seconds);
    void Aim(float seconds, VisualObject& body, const Looker& looker);
    Look AlongCamera(const Vector& way) const;

    Gaze gaze;
    InstanceID target = InstanceID::Null;
    bool isActive = false;
    bool isHeld = false;     // beyond its duration
    bool turnsBack = false;  // from a target that he has no more
    float fadeTime = 0.5f, elapsed = 0, duration = 1.5f;
    float weight = 0;  // of the target
    Look aim;          // the last one
    Look saved;        // from when the target was set
    float outOfView = 0;
};
