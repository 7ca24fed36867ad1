#pragma once

// Turns head and spine towards where somebody looks, by three parameters. It has no keys: it bends what others have
// given, so it belongs on a layer that comes after theirs and adds (AnimBlender.h).

#include "client/anim/DBAnimator.h"

class AimAnimator final : public TextDBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000005;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<AimAnimator>(); }
    void Clear() override {}

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext&) override { return 1; }
    bool CollectHooks(const MotionContext&, float, EffectTrack&, bool) override { return true; }

    [[nodiscard]] bool ParseText(PFileNode&) override { return true; }
    [[nodiscard]] bool WriteText(PFileNode&) const override { return true; }
    bool Serialize(PackCursor&) override { return true; }
};
