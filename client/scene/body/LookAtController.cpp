/*
 * Blends the pitch and heading of a body's head between where it would look otherwise and where
 * its target stands. SetTarget, Clear and Activate only set the state; Update then runs the clock
 * through FollowTime, which yields `weight`, and either aims at the target or falls back to the
 * camera or the server's angles. Aim leaves its last angles in `aim`, from which the player's head
 * glides back once the target is gone.
 */
#include "client/scene/body/LookAtController.h"

#include <algorithm>
#include <numbers>

#include "client/scene/body/VisualObject.h"
#include "core/ids/MotionParameters.h"

using motion_parameter::LookHeading;
using motion_parameter::LookPitch;

void LookAtController::SetUpWeight(float fade) {
    fadeTime = fade;
    weight = fade == 0 ? 1 : 0;
}

void LookAtController::SetTarget(InstanceID id, float fade, const VisualObject& body) {
    constexpr float Long = 1;
    if (id == InstanceID::Null) return;
    isActive = isHeld = true;
    // The angles are read before the first aim, so the head sets out from where it is and does not
    // jump.
    saved = {body.GetMotionParameter(LookPitch), body.GetMotionParameter(LookHeading)};
    target = id;
    elapsed = outOfView = 0;
    duration = Long;
    SetUpWeight(fade);
}

void LookAtController::Clear(float fade) {
    target = InstanceID::Null;
    isActive = isHeld = false;
    // Lets one more Update through for those who are no player, though nothing is active, so that
    // their head is sent back to the server's angles.
    turnsBack = true;
    SetUpWeight(fade);
}

void LookAtController::Activate() {
    constexpr float Short = 0.5f;
    isActive = true;
    if (target != InstanceID::Null) return;
    elapsed = 0;
    duration = Short;
}

// It grows while the look begins, and fades before it ends, which one that is held never does.
void LookAtController::FollowTime(float seconds) {
    elapsed += seconds;
    const float end = duration - fadeTime;
    if (elapsed > end && isActive) {
        if (isHeld) {
            // A held look stays at the point where its fade would begin. With a duration of 1 and
            // a fade of 0.25 the clock stops at 0.75, and the weight stays 1.
            elapsed = std::max(end, 0.0f);
        } else {
            isActive = false;
            target = InstanceID::Null;
        }
    }
    if (fadeTime == 0) {
        weight = elapsed <= duration ? 1 : 0;
    } else if (elapsed < fadeTime) {
        weight = elapsed / fadeTime;
    } else if (elapsed > end) {
        weight = (duration - elapsed) / fadeTime;
    } else {
        // Exactly at `end` the weight climbs on from what it was: with a fade of 0.5 and a
        // duration of 1, growing and fading meet at 0.5.
        weight = elapsed < end ? 1 : weight + seconds / fadeTime;
    }
    weight = std::clamp(weight, 0.0f, 1.0f);
}

bool LookAtController::Update(float seconds, VisualObject& body, const Looker& looker) {
    constexpr float Lost = 2, Slow = 0.5f, Quick = 0.1f, Far = 0.2f;
    // The exchange uses `turnsBack` up, so an idle head is set once and then left alone.
    if (!looker.isPlayer && !isActive && !std::exchange(turnsBack, false)) return true;
    FollowTime(seconds);
    if (target != InstanceID::Null && looker.target) {
        Aim(seconds, body, looker);
        if (!looker.isPlayer || outOfView <= Lost) return true;
        Clear(fadeTime);
        return false;
    }
    Look look{looker.controlPitch, looker.controlHeading};
    const auto turn = [&](uint32_t parameter, float value, float time) {
        (void)body.SetMotionParameter(0, parameter, value, time);
    };
    if (!looker.isPlayer) {
        turn(LookPitch, look.pitch, Slow);
        turn(LookHeading, look.heading, Slow);
        return true;
    }
    outOfView = 0;
    if (!looker.cameraWay) return true;
    look = AlongCamera(*looker.cameraWay);
    look.pitch = std::lerp(look.pitch / looker.scale.z, aim.pitch, weight);
    look.heading = std::lerp(look.heading / looker.scale.x, aim.heading, weight);
    const auto timeFor = [&](uint32_t parameter, float value) {
        // `Far` serves twice: a way of more than 0.2 radians takes 0.2 seconds, a shorter one 0.1.
        return std::fabs(body.GetMotionParameter(parameter) - value) > Far ? Far : Quick;
    };
    turn(LookPitch, look.pitch, timeFor(LookPitch, look.pitch));
    turn(LookHeading, look.heading, timeFor(LookHeading, look.heading));
    return true;
}

// Into the camera that he has before him, and the same way as one behind him. Between the two, his head goes over
// evenly.
LookAtController::Look LookAtController::AlongCamera(const Vector& way) const {
    constexpr float Pi = std::numbers::pi_v<float>, Side = Pi / 2, Width = 0.1f;
    if (!gaze.wanders) return {};
    const Vector toCamera = way * -1;
    const float heading = toCamera.HorizontalLength() < Tolerance ? 0 : -std::atan2(toCamera.x, toCamera.y);
    if (!gaze.followsCamera) return {toCamera.z, std::fabs(heading) <= Side ? heading : 0};
    // Goes from 0 to 1 within 0.1 radians on either side of a quarter turn. Right at the quarter
    // turn it is 0.5, and both pitch and heading come out as 0, so the head passes through
    // straight ahead.
    const float over = std::clamp((std::fabs(heading) - Side + Width) / (2 * Width), 0.0f, 1.0f);
    return {toCamera.z * (1 - 2 * over), heading - std::copysign(Pi, heading) * over};
}

void LookAtController::Aim(float seconds, VisualObject& body, const Looker& looker) {
    constexpr float Face = 0.75f, Middle = 0.5f, Near = 10;
    const Target& seen = *looker.target;
    Vector offset = looker.position.GetOffset(seen.position);
    offset.z += seen.height * (seen.isSimulated ? Face : Middle);
    offset = looker.position.frame.GlobalToLocalVec(offset);
    const float way = offset.HorizontalLength();
    // One frame with the target in front and within 10 starts the count from 0 again.
    outOfView = offset.y < 0 || way > Near ? outOfView + seconds : 0;
    aim.pitch = way == 0 ? 0 : (offset.z - looker.height) / way;
    // A target behind counts as one at the side, which keeps the heading within a quarter turn.
    // Straight ahead, atan2(5, 0) less a quarter turn gives 0.
    aim.heading = std::atan2(std::max(offset.y, 0.0f), offset.x) - std::numbers::pi_v<float> / 2;
    (void)body.SetMotionParameter(0, LookPitch, std::lerp(saved.pitch, aim.pitch, weight), 0);
    (void)body.SetMotionParameter(0, LookHeading, std::lerp(saved.heading, aim.heading, weight), 0);
}
