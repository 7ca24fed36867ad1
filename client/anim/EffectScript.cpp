/*
 * Hands a track the effects and impulses of a script whose times have come, and reads, writes and
 * copies the script.
 */
#include "client/anim/EffectScript.h"

#include "client/anim/EffectTrack.h"

static const DataClass effectScript(EffectScript::Type, NewDataObject<EffectScript>);

void EffectScript::FireUpTo(float time, EffectTrack& track) const {
    // Goes through the whole list, so the hooks need no order. Calls with a growing time add only
    // what is new, as Add skips what the track holds.
    for (const EffectHook& hook : hooks) {
        if (hook.time <= time) EffectTrack::Add(track.firedEffects, hook);
    }
    for (const Impulse& impulse : impulses) {
        if (impulse.time <= time) EffectTrack::Add(track.impulses, impulse);
    }
}

bool EffectScript::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, hooks, impulses, duration) && std::isfinite(duration);
}

bool EffectScript::CopyTo(DataObject& target) const {
    auto& copy = static_cast<EffectScript&>(target);
    copy.hooks = hooks;
    copy.impulses = impulses;
    copy.duration = duration;
    return true;
}

void EffectScript::Reset() {
    (void)EffectScript().CopyTo(*this);
}
