#pragma once

// Another animation, played as it is. Before that, it tells the parameters of the visual object how somebody moves, so
// that a blend of walks and runs follows his speed. How quickly each parameter follows, differs: starting and stopping
// are quick, a change of pace takes its time.

#include "client/anim/AnimData.h"

class ReferenceAnimator final : public TextDBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000003;

    ReferenceAnimator() = default;
    explicit ReferenceAnimator(DataID id) : animation(id) {}

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<ReferenceAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override;
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;

    void CollectDependencies(QualifiedDataIDSet& out) const override { out.Add(animation.ID()); }
    void CollectAnimations(std::vector<DataID>& out) override { animation.CollectAnimations(out); }
    // Through the animation that it names; that one itself does not count.
    bool UsesAnimation(DataID id) override;
    bool Validate(uint32_t partCount, DataID, std::vector<PString>& reports) override {
        return animation.Validate(partCount, reports, true);
    }

    // Animator [ walk.cube ]
    [[nodiscard]] bool ParseText(PFileNode& node) override;
    [[nodiscard]] bool WriteText(PFileNode& node) const override;
    bool Serialize(PackCursor& cursor) override { return animation.Serialize(cursor); }

private:
    AnimReference animation;
};

// How somebody moves, as parameters. The scales are those of the figure in the world and of the figure alone.
void UpdateMotionParameters(AnimatedObject& object);

// What texts name. False, and told at the node, when there is no such animation.
[[nodiscard]] bool ReadAnimatorName(const PFileNode& node, PFileNode* value, DataID& id);
