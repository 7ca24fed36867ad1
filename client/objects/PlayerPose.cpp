/*
 * Eases the way the figure goes, picks its mode on the ground or in the air, animates it and
 * applies the effects that are queued.
 */
#include "client/objects/PlayerPose.h"

#include <cmath>

#include "client/scene/world/IWorldObject.h"
#include "core/ids/MotionStates.h"

const Position& PlayerPose::GetPosition() const {
    return object.GetPosition();
}

void PlayerPose::Update(VisualObject& body, float seconds, const Way& newWay) {
    constexpr float EvenTime = 0.09f, Hop = 0.1f;  // steps and stairs change nothing at once, nor does a small hop
    // Depends on the time passed, so the easing is alike at any frame rate: 0.09 seconds close
    // about 63 percent of the difference.
    const float share = 1 - std::exp(-seconds / EvenTime);
    way.pace += (newWay.pace - way.pace) * share;
    way.turn += (newWay.turn - way.turn) * share;
    way.isOnGround = newWay.isOnGround;
    airTime = way.isOnGround ? 0 : airTime + seconds;
    (void)body.SetMode(0, airTime > Hop ? motion_state::Air : motion_state::Ground);
    body.Animate(seconds, true);
    ShowEffects(body);
}

void PlayerPose::ShowEffects(VisualObject& body) {
    for (const auto& [effect, hook] : effects.animationKeys)
        body.ApplyEffect(effect, hook.intensity);
    for (const auto& [effect, hook] : effects.started) {
        if (hook.last) body.ApplyEffect(effect, hook.intensity);
    }
    for (const auto& [effect, hook] : effects.stopped)
        body.RemoveEffect(effect);
    // Keys left here would be applied again in the next frame.
    effects.animationKeys.Clear();
    effects.Flush();
}
