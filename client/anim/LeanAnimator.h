#pragma once

// Leans a body into the slope that it stands on: each of some bones by its own share. Like AimAnimator, it bends what
// others have given.

#include "client/anim/DBAnimator.h"

struct LeanBone {
    uint32_t bone = 0;
    float xMultiplier = 0;
    float yMultiplier = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, bone, xMultiplier, yMultiplier); }
};

class LeanAnimator final : public TextDBAnimator {
public:
    static constexpr uint32_t TypeId = 0x4000000A;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<LeanAnimator>(*this); }
    void Clear() override { bones.clear(); }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext&) override { return 1; }
    bool CollectHooks(const MotionContext&, float, EffectTrack&, bool) override { return true; }

    // bones [ Waist [ 0.5 0.4 ] ] xMax [ 0.3 ]. What is wrong with it is told and left out.
    [[nodiscard]] bool ParseText(PFileNode& node) override;
    [[nodiscard]] bool WriteText(PFileNode&) const override { return true; }
    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, bones, xMax, xMin, yMax, yMin); }

    std::vector<LeanBone> bones;
    // Of the slope: what rises more counts as so much. It is the part of the ground's normal that points to the right
    // and ahead.
    float xMin = -0.35f, xMax = 0.35f;
    float yMin = -0.35f, yMax = 0.35f;
};
