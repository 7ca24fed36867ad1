#pragma once

// How the player's figure moves: by its behaviour table, as the way that it goes asks. What it brings about is seen and heard
// on the figure.

#include "client/anim/AnimationEffectQueue.h"
#include "client/scene/body/VisualObject.h"

class IWorldObject;

class PlayerPose final : public IBodyOwner {
public:
    struct Way {
        Vector pace;     // metres a second: to the right, ahead and up
        float turn = 0;  // degrees a second, to the left
        bool isOnGround = true;
    };

    explicit PlayerPose(const IWorldObject& ofObject) : object(ofObject) {}

    void Update(VisualObject& body, float seconds, const Way& newWay);

private:
    const Position& GetPosition() const override;
    Vector GetReportedVelocity() const override { return way.pace; }
    Vector GetOmega() const override { return {0, 0, way.turn}; }
    bool HasContact() const override { return way.isOnGround; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }
    AnimationEffectQueue* GetHookQueue() override { return &effects; }
    void ShowEffects(VisualObject& body);

    const IWorldObject& object;
    Way way;
    float airTime = 0;  // seconds since he left the ground
    AnimationEffectQueue effects;
};
