#include "client/objects/PlayerPose.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "core/ids/Maps.h"
#include "core/ids/MotionStates.h"
#include "core/ids/Singles.h"

bool PlayerPose::Init(VisualObject& body) {
    onGround = FetchReadyData<AnimData>(MapDataID(single::Moving, id_map::Singles));
    inAir = FetchReadyData<AnimData>(MapDataID(single::Falling, id_map::Singles));
    body.MakeParameterTable();
    return onGround && inAir && body.Root().JointPlaces().size() > 1;
}

void PlayerPose::Update(VisualObject& body, float seconds, const Way& newWay) {
    constexpr float EvenTime = 0.09f, Short = 0.2f;  // steps and stairs change nothing at once, nor does a small hop
    const float share = 1 - std::exp(-seconds / EvenTime);
    way.pace += (newWay.pace - way.pace) * share;
    way.turn += (newWay.turn - way.turn) * share;
    way.isOnGround = newWay.isOnGround;
    air = std::clamp(air + (way.isOnGround ? -seconds : seconds) / Short, 0.0f, 1.0f);

    body.UpdateParameters(seconds);
    const MotionContext context{body, 1, motion_state::Ground, true};
    const auto goOn = [&](AnimData& animation, float& at) {
        const float duration = animation.GetDuration(context), before = at;
        if (duration > 0) at += seconds / duration;
        at -= std::floor(at);
        return at < before;
    };
    if (goOn(*onGround, phase)) track = {};
    goOn(*inAir, airPhase);
    // What the movement tells of are footsteps; there is nothing else in it yet.
    const size_t told = track.firedEffects.size();
    onGround->CollectHooks(context, phase, track, false);
    hasStepped |= way.isOnGround && track.firedEffects.size() > told;
    const PlayedAnimation playing[] = {{*onGround, 1 - air, phase}, {*inAir, air, airPhase}};
    body.PlayPose(playing);
}
