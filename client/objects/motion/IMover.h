#pragma once

// Whom the motion controller and its helpers move, as they see him. The game's objects implement it.

#include "core/InstanceID.h"
#include "core/math/Heading.h"
#include "core/math/Position.h"

struct ApproachUpdate;
struct MovementReturn;
class IMotionController;

class IMover {
public:
    // Seconds. What is told for each step is meant for one of this length.
    static constexpr float WholeStep = 0.1f;

    virtual InstanceID GetID() const = 0;
    virtual bool IsPlayer() const = 0;
    // The object that carries this one, or itself, of another object in the world; null for any other.
    virtual IMover* FindMover(InstanceID id) const = 0;
    // Null when it does not move by itself.
    virtual IMotionController* GetMovementController() const = 0;

    // --- where it is, and how large ---
    virtual const Position& GetPosition() const = 0;
    virtual Heading GetHeading() const = 0;
    virtual float GetRadius() const = 0;
    virtual float GetHeight() const = 0;
    virtual Vector GetScale() const = 0;

    // --- how it moves ---
    virtual Vector GetVelocity() const = 0;
    // In its own axes: to the right, ahead and up.
    virtual Vector GetLocalVelocity() const = 0;
    virtual Vector GetOmega() const = 0;  // degrees a second; to the left is more
    // What it is at, and how (core/ids/MotionStates.h): now, and as soon as it has changed over.
    virtual uint32_t GetCurrentElement() const = 0;
    virtual uint32_t GetCurrentMode() const = 0;
    virtual uint32_t GetMotionMode() const = 0;
    virtual bool HasContact() const = 0;
    // Too steep to stand on.
    virtual bool IsOnSlope() const = 0;
    // False, and 0, when there is no ground.
    virtual bool GetGroundDistance(float& out) const = 0;
    virtual bool HasWater() const = 0;
    virtual float GetSubmergeDepth() const = 0;
    // A missile's flight moves it, and nothing else does.
    virtual bool IsRemotelyDriven() const = 0;

    // --- what it is told for its next step ---
    // Ends its moves (IMotionController::StopAll).
    virtual bool PlaceAt(const Position& place, bool allowSlide) = 0;
    // This step leads there, whatever is in the way.
    virtual void CarryTo(const Position& place) = 0;
    virtual void SetVelocity(const Vector& velocity) = 0;
    // It leaves the ground.
    virtual void LaunchWithVelocity(const Vector& velocity) = 0;
    virtual bool Jump() = 0;
    virtual void SetMotionMode(uint32_t mode) = 0;
    // Where its turn ends, and the speed that it does not pass meanwhile.
    virtual void SetHeadingTarget(const Heading& heading) = 0;
    virtual void ClearHeadingTarget() = 0;
    virtual void SetOmegaZLimit(float limit) = 0;
    // Which way it goes on the level, whatever its velocity, and how far at the most; less than 0 for no end.
    virtual void SetMoveDirection(const Vector& direction) = 0;
    virtual void ClearMoveDirection() = 0;
    virtual void SetMoveBudget(float distance) = 0;

    // --- how that looks ---
    virtual bool IsPlaying(uint32_t motion) const = 0;
    virtual bool ApplyAnimationRecord(uint32_t motion) = 0;  // plays it
    virtual uint32_t VisualCommand(uint32_t motion) = 0;     // stops it
    virtual bool PlayEffect(uint32_t effect, float intensity) = 0;
    // What it was playing ends as its player moves it.
    virtual bool ResetSequencer() = 0;

    // --- whom it follows, and who follows it (ApproachTracker) ---
    virtual void Watch(InstanceID target, float threshold, double lookAhead) = 0;
    virtual void StopWatching() = 0;
    virtual void WatchAdd(InstanceID follower, float threshold, double lookAhead) = 0;
    virtual void WatchRemove(InstanceID follower) = 0;
    virtual void WatchNotify(const ApproachUpdate& update) = 0;
    // A move that MoveTo began has ended.
    virtual void OnMovementReturn(const MovementReturn& outcome) = 0;

protected:
    ~IMover() = default;
};
