#pragma once

// What something that plays has brought about so far: a motion, or a script of effects. Animations add their hooks here
// as their times come; whoever plays them passes them on, marks what was passed on, and takes the effects back in the
// end.

#include <algorithm>

#include "client/anim/AnimHooks.h"

class EffectTrack : public PackObj {
public:
    virtual bool IsDone() const { return weight <= 0; }

    // A hook that is there is not added again.
    template <class Hook>
    static void Add(std::vector<Hook>& hooks, const Hook& hook) {
        if (std::ranges::none_of(hooks, [&](const Hook& each) { return each.IsSame(hook); })) hooks.push_back(hook);
    }
    void AddStartedKey(uint32_t key) {
        const auto place = std::ranges::lower_bound(startedKeys, key);
        if (place == startedKeys.end() || *place != key) startedKeys.insert(place, key);
    }

    bool Serialize(PackCursor& cursor) override {
        if (!PackFields(cursor, time, weight) || !PackBool32(cursor, cycleCrossed) ||
            !PackFields(cursor, firedEffects, weenieHooks, impulses, startedKeys)) {
            return false;
        }
        if (cursor.IsUnPacking()) std::ranges::sort(startedKeys);
        return true;
    }

    float time = 0;  // in cycles
    float weight = 1;
    bool cycleCrossed = false;
    std::vector<EffectHook> firedEffects;
    std::vector<WeenieHook> weenieHooks;
    std::vector<Impulse> impulses;
    std::vector<uint32_t> startedKeys;  // the effects that it began, in ascending order
};
