#pragma once

// How the player's figure moves its limbs: by the way that it goes, and otherwise when it has no ground under its feet.

#include <utility>

#include "client/anim/EffectTrack.h"
#include "client/scene/body/VisualObject.h"

class PlayerPose final : public IBodyOwner {
public:
    struct Way {
        Vector pace;     // metres a second: to the right, ahead and up
        float turn = 0;  // degrees a second, to the left
        bool isOnGround = true;
    };

    // False when the figure has no bones that follow, or its movements cannot be had: it stands stiffly then.
    [[nodiscard]] bool Init(VisualObject& body);
    void Update(VisualObject& body, float seconds, const Way& newWay);
    // A foot came down since the last question.
    bool TakeStep() { return std::exchange(hasStepped, false); }

private:
    const Position& GetPosition() const override { return position; }
    Vector GetReportedVelocity() const override { return way.pace; }
    Vector GetOmega() const override { return {0, 0, way.turn}; }
    bool HasContact() const override { return way.isOnGround; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }

    Position position;
    RefHandle<AnimData> onGround, inAir;
    Way way;
    EffectTrack track;  // of the cycle at hand
    bool hasStepped = false;
    float phase = 0, airPhase = 0;
    float air = 0;  // from 0, on the ground, to 1
};
