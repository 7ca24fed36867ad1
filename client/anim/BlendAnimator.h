#pragma once

// One animation, and others that take their part from it: each by the value of a motion parameter.

#include "client/anim/AnimData.h"
#include "client/anim/HookMerge.h"

class BlendAnimator final : public DBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000006;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<BlendAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override;
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;

    void CollectDependencies(QualifiedDataIDSet& out) const override;
    // The base has no part in these three.
    void CollectAnimations(std::vector<DataID>& out) override;
    bool UsesAnimation(DataID id) override;
    // Whether one of them does.
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, base, children, weightParameters); }

    AnimReference base;
    std::vector<AnimReference> children;
    std::vector<uint32_t> weightParameters;  // one for each child

private:
    static constexpr float LeastWeight = 0.01f;

    // All that play, the base first, each with its weight.
    template <class Visit>
    void ForEachPlaying(const MotionContext& context, const Visit& visit);

    HookMerge merge;
};
