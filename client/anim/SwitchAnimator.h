#pragma once

// One of several animations, by what somebody does: by his mode, his element, or the ground below him.

#include "client/anim/AnimData.h"
#include "core/HashTable.h"

class SwitchAnimator final : public TextDBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000008;

    enum class Selector : uint32_t { Mode, Element, Terrain };

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<SwitchAnimator>(*this); }
    void Clear() override;

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    float GetDuration(const MotionContext& context) override;
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;
    bool GetLoop(const MotionContext& context, float& start, float& end) override;

    void CollectDependencies(QualifiedDataIDSet& out) const override;
    void CollectAnimations(std::vector<DataID>& out) override;
    bool UsesAnimation(DataID id) override;
    // False also without the default animation.
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override;

    // Type [ mode ] default [ walk.cube ] overrides [ Submerged [ swim.anm ] ]
    [[nodiscard]] bool ParseText(PFileNode& node) override;
    [[nodiscard]] bool WriteText(PFileNode& node) const override;
    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, defaultChild, selector, overrides); }

    Selector selector = Selector::Mode;
    AnimReference defaultChild;
    PackableHashTable<uint32_t, AnimReference> overrides{32};  // by the selector's value

private:
    AnimData* Resolve(const MotionContext& context);
};
