#pragma once

// A sequence that is played on an object: a motion, and hooks that fire in their order.

#include <set>

#include "client/qualities/motion/BehaviorParams.h"

struct StoryHookData : PackObj {
    uint32_t kind = 0;  // 0 to 15
    InstanceID source = InstanceID::Null;
    InstanceID target = InstanceID::Null;
    // The values are the scripts' own. A says which missile flies, with B what is seen, and game objects hear A to E.
    uint32_t valueA = 0;
    uint32_t order = 0;
    uint32_t valueB = 0;
    uint32_t valueC = 0;
    uint32_t valueD = 0;
    uint32_t valueE = 0;
    uint32_t valueF = 0;

    // Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;

    template <class Each>
    static void Members(Each each);
};

class PhysicsStory : public PackObj {
public:
    struct ByOrder {
        bool operator()(const StoryHookData& a, const StoryHookData& b) const { return a.order < b.order; }
    };
    // Hooks of the same order stay as they came.
    using Hooks = std::multiset<StoryHookData, ByOrder>;

    InstanceID subject = InstanceID::Null;
    BehaviorParams motion;
    uint32_t id = 0;
    uint32_t effectGroup = 0;  // plays as long as the story
    bool hidesId = false;      // from game objects that hear of its hooks
    Hooks hooks;

    bool IsEmpty() const { return hooks.empty() && !motion.IsSet(); }
    // Of the first hook that has one; 0 when none has.
    uint32_t FirstValueA() const;
    // Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;

    template <class Each>
    static void Members(Each each);
};

// What is seen at a hook: on who plays the story, on the hook's source and on its target.
struct FXAndBehaviorInfo : PackObj {
    uint32_t ownEffect = 0, sourceEffect = 0, targetEffect = 0;
    BehaviorParams sourceMotion, targetMotion;

    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, ownEffect, sourceEffect, targetEffect, sourceMotion, targetMotion);
    }
};

template <class Each>
void StoryHookData::Members(Each each) {
    each("source", 0x100, &StoryHookData::source);
    each("target", 0x20, &StoryHookData::target);
    each("value_a", 0x80, &StoryHookData::valueA);
    each("order", 0x200, &StoryHookData::order);
    each("value_b", 0x400, &StoryHookData::valueB);
    each("value_c", 0x800, &StoryHookData::valueC);
    each("value_d", 0x1000, &StoryHookData::valueD);
    each("value_e", 0x2000, &StoryHookData::valueE);
    each("value_f", 0x4000, &StoryHookData::valueF);
}

template <class Each>
void PhysicsStory::Members(Each each) {
    const auto hasMotion = [](const BehaviorParams& value, const BehaviorParams&) { return value.IsSet(); };
    each("subject", 0x2, &PhysicsStory::subject);
    each("motion", 0x4, &PhysicsStory::motion, hasMotion);
    each("id", 0x8, &PhysicsStory::id);
    each("effect_group", 0x10, &PhysicsStory::effectGroup);
}
