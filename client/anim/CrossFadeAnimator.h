#pragma once

// Variants of an animation, of which a slider state names the one that plays, or the two between which it changes.

#include "client/anim/AnimData.h"
#include "client/anim/HookMerge.h"

class CrossFadeAnimator final : public DBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000009;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<CrossFadeAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override;
    // False when nothing plays.
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;

    void CollectDependencies(QualifiedDataIDSet& out) const override;
    void CollectAnimations(std::vector<DataID>& out) override;
    bool UsesAnimation(DataID id) override;
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, slider, variants); }

    uint32_t slider = 0;  // the state's parameter
    std::vector<AnimReference> variants;

private:
    AnimData* GetVariant(float index);
    template <class Visit>
    bool ForEachPlaying(const MotionContext& context, const Visit& visit);

    HookMerge merge;
};
