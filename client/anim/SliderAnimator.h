#pragma once

// Variants of an animation that take turns by chance: somebody who stands for long looks around, shifts his weight, and
// looks at his feet.

#include "client/anim/CrossFadeAnimator.h"

class SliderAnimator final : public TextDBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000007;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<SliderAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override { return inner.GetDuration(context); }
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override {
        return inner.CollectHooks(context, phase, track, wrap);
    }

    void CollectDependencies(QualifiedDataIDSet& out) const override { inner.CollectDependencies(out); }
    void CollectAnimations(std::vector<DataID>& out) override { inner.CollectAnimations(out); }
    bool UsesAnimation(DataID id) override { return inner.UsesAnimation(id); }
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override {
        return inner.Validate(partCount, ownId, reports);
    }

    // slider [ Idle ] frequency [ 7 ] ramptime [ 0.5 ] variation [ 3 ] animations [ stand.anm look.anm ]
    [[nodiscard]] bool ParseText(PFileNode& node) override;
    [[nodiscard]] bool WriteText(PFileNode& node) const override;
    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, inner, frequency, rampTime, slider, variation);
    }

    CrossFadeAnimator inner;
    uint32_t slider = 0;  // the same as the inner one's
    // Seconds: between two changes, by how much that varies, and for how long a change lasts.
    float frequency = 1;
    float variation = 0.05f;
    float rampTime = 0.2f;
};
