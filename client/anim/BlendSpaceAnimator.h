#pragma once

// Animations on a grid of motion parameters: standing, walking and running by speed, say, and each of them to the left
// and to the right by the turn. Where the parameters stand between the points of the grid, the animations around play
// together, each by its nearness.
//
// The first dimension varies fastest. There is an animation for each point, and no more than MostDimensions.

#include "client/anim/AnimData.h"
#include "client/anim/HookMerge.h"

struct BlendDimension {
    uint32_t parameter = 0;
    std::vector<float> samples;  // in ascending order

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, parameter, samples); }
};

class BlendSpaceAnimator final : public DBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000002;
    static constexpr size_t MostDimensions = 8;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<BlendSpaceAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override;
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;

    void CollectDependencies(QualifiedDataIDSet& out) const override;
    void CollectAnimations(std::vector<DataID>& out) override;
    bool UsesAnimation(DataID id) override;
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override;

    // False when there is not one animation for each point.
    bool Serialize(PackCursor& cursor) override;
    bool HasWholeGrid() const;

    std::vector<BlendDimension> dimensions;
    std::vector<AnimReference> animations;

private:
    void ComputeWeights(const MotionContext& context);
    // Onto the points of the grid that the dimensions from this one on leave open.
    void SpreadWeight(const MotionContext& context, size_t dimension, size_t index, size_t stride, float weight);
    // Those that play, each with its weight.
    template <class Visit>
    void ForEachPlaying(const MotionContext& context, const Visit& visit);

    std::vector<float> weights;
    HookMerge merge;
};
