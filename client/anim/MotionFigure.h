#pragma once

// A figure of one piece that moves by a behaviour table, without being an object of the game.

#include "client/anim/AnimBlender.h"
#include "client/anim/AnimMap.h"
#include "client/anim/AnimationEffectQueue.h"
#include "client/anim/MotionParamTable.h"
#include "client/anim/MotionSequencer.h"
#include "client/anim/SkeletonPose.h"

class MotionFigure : public IMotionHost {
public:
    // False when it has no bones that follow, or one of them cannot be had: it stands stiffly then.
    [[nodiscard]] bool Init(DataID setup, DataID animations, DataID behavior);
    void Update(float seconds);

    float GetMotionParameter(uint32_t id) const override { return parameters.GetValue(id); }
    bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) override {
        return parameters.SetValue(callbackId, id, value, seconds);
    }
    SliderState* GetSliderState(uint32_t id) override { return &parameters.GetSliderState(id); }
    bool GetCycleRate(const MotionContext& layer, uint32_t animationKey, float& rate) override;
    bool GetLoopRange(const MotionContext& layer, uint32_t animationKey, float& start, float& end) override;
    void UpdatePose(bool apply) override;
    AnimationEffectQueue* GetEffectQueue() override { return &effects; }

    MotionParamTable parameters;
    AnimationEffectQueue effects;
    SkeletonPose pose;
    MotionSequencer sequencer{*this};  // goes first

private:
    RefHandle<AnimData> Find(uint32_t animationKey) const;
    void Add(MotionState& layer, float weight);

    RefHandle<AnimMap> animations;
    AnimBlender blender;
    std::vector<RefHandle<AnimData>> playing;  // as long as the blender has them
};
