#pragma once

// A figure that plays movements by itself, without a world: each on a layer of its own, the later ones over the
// earlier.

#include "client/anim/AnimBlender.h"
#include "client/anim/AnimatedFigure.h"
#include "client/anim/SkeletonPose.h"
#include "core/ids/MotionStates.h"

class PlayedFigure final : public AnimatedFigure {
public:
    // What somebody can be told to do while he plays.
    struct Situation {
        Vector velocity;  // to the right, ahead and up
        float turn = 0;   // degrees a second, to the left
        Vector ground{0, 0, 1};
    };

    PlayedFigure(RefHandle<SetupData> setup, std::vector<RefHandle<AnimData>> animations);

    // The hooks that have come are told as they come.
    void Step(float seconds, bool tellsHooks);
    // Every animation goes to this part of its cycle.
    void GoTo(float phase);
    void Blend();

    Vector GetReportedVelocity() const override { return situation.velocity; }
    Vector GetOmega() const override { return {0, 0, situation.turn}; }
    Position GetPosition() const override { return Position(0x10100001, Frame({12, 12, 0}, {})); }
    bool HasContact() const override { return true; }
    Plane GetContactPlane() const override { return {situation.ground, 0}; }

    Situation situation;
    SkeletonPose pose;
    float Duration() const { return layers.empty() ? 1 : layers.back().duration; }  // of the first one's cycle

private:
    struct Layer {
        RefHandle<AnimData> animation;
        EffectTrack track;
        float phase = 0;
        float duration = 1;
    };
    void TellHooks(Layer& layer);

    MotionContext context{*this, 1, motion_state::Ground, true};
    std::vector<Layer> layers;  // the highest first
    AnimBlender blender;
    float time = 0;
};
