#pragma once

// What moves a figure by itself, as its body, its object and its player see it. It stands above this folder: whoever
// has bodies made gives them the maker.

#include "client/data/DataID.h"
#include "client/qualities/motion/MotionValues.h"
#include "client/qualities/motion/MovementParameters.h"
#include "core/math/Heading.h"
#include "core/math/Position.h"

// What is known of a target that cannot be seen: nothing yet, where it was last, or that it is gone.
enum class TargetStatus : uint32_t { Unknown = 0, Reported = 1, Gone = 2 };

class IMotionController {
public:
    virtual ~IMotionController() = default;

    // Before each step of the figure: finds its accelerations.
    virtual void Update(float seconds) = 0;
    // In the figure's own axes: to the right, ahead and up.
    virtual const Vector& GetAcceleration() const = 0;
    // About its axes, degrees a second squared; to the left is more.
    virtual const Vector& GetAngularAcceleration() const = 0;
    // It wants to move, or to turn, and cannot be left alone.
    virtual bool HasWish() const = 0;

    // --- as a player or a mind wishes ---
    // Parts of its speeds, to the right, ahead and up, each from -1 to 1.
    virtual void SetMotionInput(const Vector& input) = 0;
    virtual const Vector& GetMotionInput() const = 0;
    // For the next step: -1 turns to the right, 1 to the left.
    virtual void SetTurn(float share) = 0;
    // `isReached` when the figure was turned there already.
    virtual void SetHeadingTarget(const Heading& heading, bool isReached = false) = 0;
    virtual void ClearHeadingTarget() = 0;
    virtual bool HasHeadingTarget() const = 0;
    virtual Heading GetHeadingTarget() const = 0;

    // --- to a place or an object ---
    // The object hears how it ended. False when it cannot begin.
    [[nodiscard]] virtual bool MoveTo(const MovementParameters& request, bool needsObject = false) = 0;
    virtual void CancelMoveTo() = 0;
    virtual bool IsMovingTo() const = 0;
    // Of the target, by who watches it (ApproachTracker).
    virtual void ApplyMoveToResult(const Position& place, float radius, float height, TargetStatus status) = 0;

    // --- after what the server tells of it ---
    struct Report {
        double time = 0;
        Position place;  // and how it is turned there
        Vector input;
        bool isOwnMove = false;  // its player had a key down
    };
    virtual void AddInterpolationNode(const Report& report) = 0;
    // At this place it begins to fly with `velocity`; or it jumps there, and the velocity is what it has then.
    enum class Event : uint32_t { Launch = 0, Jump = 1 };
    virtual void AddInterpolationMarker(const Report& report, const Vector& velocity, Event event) = 0;
    virtual void ResetInterpolation() = 0;
    virtual bool IsInterpolating() const = 0;
    // Where the server last saw it. Who walks too far away from there by himself slows down, and stops.
    virtual void SetLeashAnchor(const Position& place) = 0;
    virtual void ClearLeash() = 0;
    // 1 near the anchor, 0 where the leash ends.
    virtual float GetLeashFactor(const Position& place) const = 0;

    // Moves of every kind end.
    virtual void StopAll() = 0;
    virtual void OnLeaveWorld() = 0;

    // --- how fast ---
    // False when there is no such description (.midesc); the old one stays.
    [[nodiscard]] virtual bool SetDescription(DataID description) = 0;
    // Of what it is doing now, and of walking on the ground.
    virtual const MotionValues& GetMotionValues() const = 0;
    virtual const MotionValues& GetGroundMotionValues() const = 0;
    // Where water begins to slow it and where it begins to swim, as parts of its height.
    virtual float GetLowerFraction() const = 0;
    virtual float GetUpperFraction() const = 0;
    virtual void SetSpeedScale(float scale) = 0;
    virtual float GetSpeedScale() const = 0;
    virtual void SetAccelerationScale(float scale) = 0;
    virtual float GetAccelerationScale() const = 0;
    // How high above the ground who flies stays.
    virtual void SetHoverHeight(float height) = 0;
    virtual void ClearHoverHeight() = 0;
    virtual float GetHoverHeight() const = 0;
    virtual float GetDefaultHoverHeight() const = 0;
    // The ground's own values, by the key that its material tells (CollisionTracker); NoGroundKey for none.
    static constexpr uint32_t NoGroundKey = 0x80000001;
    virtual void SetGroundKey(uint32_t key) = 0;

    // Kept for the server, and packed: a value, and others by their keys.
    virtual void SetControllerValue(uint32_t value) = 0;
    virtual void SetControllerEntry(uint32_t key, uint32_t value) = 0;
    virtual void ClearControllerEntries() = 0;

    // --- what happens to it ---
    // It came into water, or down on the ground, as fast as it moves now.
    virtual void ReportVerticalRate() = 0;
    virtual void ReportVerticalRateClamped() = 0;
};
