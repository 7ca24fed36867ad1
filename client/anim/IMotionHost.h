#pragma once

// What motions ask of the object that plays them, and do to it. The visual object fills this in. Whoever is no part of
// a game, like a figure in a window, does with the answers that stand here.

#include "client/anim/MotionContext.h"
#include "core/InstanceID.h"

class AnimationEffectQueue;

class IMotionHost : public AnimatedObject {
public:
    // --- what its parts play ---
    // Cycles a second of what an animation key means to the first part that knows it. False when none does.
    virtual bool GetCycleRate(const MotionContext& layer, uint32_t animationKey, float& rate) = 0;
    // In cycles. False when it has no loop.
    virtual bool GetLoopRange(const MotionContext& layer, uint32_t animationKey, float& start, float& end) = 0;
    // Once a frame, when the layers have gone on: the pose follows from them (MotionSequencer::Current, Next,
    // Progress). Without `apply` nobody will see it, and only the hooks of the animations count.
    virtual void UpdatePose(bool apply) = 0;

    // --- what it is told ---
    // Null for who heeds no effects.
    virtual AnimationEffectQueue* GetEffectQueue() { return nullptr; }
    // The outcome of a request (motion_status).
    virtual void ReportMotionStatus(uint32_t /*request*/, uint32_t /*status*/) {}
    virtual void ReportMotionStatusAlt(uint32_t /*request*/, uint32_t /*status*/) {}
    virtual void NotifyModeRequest(uint32_t /*request*/, uint32_t /*status*/) {}
    virtual void OnMotionCleared(uint32_t /*motion*/) {}

    // --- what a request wants done while its motion plays ---
    virtual void ResetMovement(double /*a*/, double /*b*/) {}
    virtual void ClearTarget() {}
    virtual void FadeParts(float /*value*/, float /*seconds*/) {}
    virtual void ApplyEffect(uint32_t /*effect*/, float /*intensity*/) {}
    virtual void RemoveEffect(uint32_t /*effect*/) {}

    // --- the same, for the player alone ---
    virtual bool IsPlayer() const { return false; }
    virtual void HoldStart() {}
    virtual void HoldEnd() {}
    virtual void CameraReset() {}
    // How long the motion takes, or -1, and its fade time.
    virtual void CameraMove1(float /*seconds*/, float /*fadeTime*/) {}
    virtual void CameraMove2(float /*seconds*/, float /*fadeTime*/) {}
    virtual bool IsFocusTargetValid(InstanceID /*target*/, uint32_t /*part*/) const { return false; }
    // From one hook of the player at one of the target.
    virtual void CameraFocus(InstanceID /*target*/, uint32_t /*fromHook*/, uint32_t /*atHook*/, float /*seconds*/,
                             float /*transition*/) {}
};

// How a request ended.
namespace motion_status {
constexpr uint32_t Done = 0;
constexpr uint32_t Dropped = 54;        // a mode that was forced
constexpr uint32_t NoAnimation = 84;    // in this state
constexpr uint32_t AlreadyFading = 85;  // another motion of the channel
constexpr uint32_t AlreadyPlaying = 86;
constexpr uint32_t ChannelNotHeld = 87;  // by this motion
constexpr uint32_t NotPlaying = 88;
constexpr uint32_t UnknownMotion = 89;
constexpr uint32_t Impossible = 90;  // no length, or no way to that mode
constexpr uint32_t Interrupted = 91;
constexpr uint32_t Paused = 93;  // nobody moves this object just now
}  // namespace motion_status
