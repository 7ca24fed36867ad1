/*
 * Advances effect scripts frame by frame and passes their tracks to the owner's queue. Play takes
 * in only a script that can be fetched; Update then counts its time as a fraction of its duration,
 * and Clear withdraws what is still listed. The queue may be null, and the scripts then run on
 * without it.
 */
#include "client/anim/FxScriptTrackList.h"

#include "client/anim/AnimationEffectQueue.h"
#include "client/anim/IMotionHost.h"
#include "client/data/FetchData.h"

bool FxScriptTrack::Fetch() {
    if (!loaded) loaded = FetchData<EffectScript>(script);
    return static_cast<bool>(loaded);
}

bool FxScriptTrack::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, script, time, weight, firedEffects, impulses)) return false;
    return std::isfinite(time);
}

bool FxScriptTrackList::Play(DataID script) {
    FxScriptTrack track(script);
    const bool isThere = track.Fetch();
    if (isThere) tracks.push_back(std::move(track));
    return isThere;
}

void FxScriptTrackList::Clear() {
    if (AnimationEffectQueue* const queue = owner.GetEffectQueue()) {
        for (FxScriptTrack& track : tracks)
            queue->RemoveTrack(track);
    }
    tracks.clear();
}

void FxScriptTrackList::Update(float seconds) {
    if (isPaused || tracks.empty()) return;
    AnimationEffectQueue* const queue = owner.GetEffectQueue();
    std::erase_if(tracks, [&](FxScriptTrack& track) {
        if (track.Fetch()) {
            constexpr float Over = 2;
            const float duration = track.loaded->duration;
            // Half a second of a 2 second script adds 0.25. A script without a length jumps to 2,
            // so it fires, is applied once and leaves in the same frame.
            track.time = duration > 0 ? track.time + seconds / duration : Over;
            track.loaded->FireUpTo(track.time, track);
            if (track.time >= 1) track.weight = -1;
            if (queue) queue->ApplyTrack(track);
            if (track.time <= 1) return false;
        }
        if (queue) queue->RemoveTrack(track);
        return true;
    });
}
