#pragma once

// Makes the camera's place of what it looks at, and from where.
//
// Mostly it looks at its own target from some way off: the chase camera. An event may have it look at another thing, or
// out of one; after a while it comes back by itself. It never jumps. Whenever it is to be elsewhere, it goes there from
// where it is, and takes its time for it.
//
// All of it goes by time: the way is the same however many frames show it.

#include <numbers>
#include <optional>

#include "core/InstanceID.h"
#include "core/math/Position.h"

class ICameraSubject;

// Where a chase camera is wanted.
struct CameraAim {
    static constexpr float Behind = std::numbers::pi_v<float>;

    // Radians: the compass heading and the height at which the target sees it.
    float heading = Behind, pitch = 0;
    float distance = 3.5f;
    float side = 0;              // to the target's right
    bool isInWorldAxes = false;  // the heading, which else is among the target's
    bool isFirstPerson = false;
    bool isOverhead = false;

    // Whither it lies, for a target that stands so.
    Vector WayFrom(const Frame& target) const;
};

class CameraRig {
public:
    static constexpr float NoReturn = -1;

    // A thing, or with its kind a certain part of it.
    struct Sight {
        InstanceID object = InstanceID::Null;
        uint32_t hook = 0;
        bool operator==(const Sight&) const = default;
    };
    static bool HasPart(const Sight& sight);

    // --- what the player chose ---
    float height = 0;  // above the target's head
    float transitionTime = 1;
    bool hasAutoDistance = true;

    void SetOwnTarget(InstanceID target);
    InstanceID OwnTarget() const { return own; }
    // It comes back after `hold` seconds, of which it is on its way for `transition`. Nothing happens when it does so
    // already.
    void SetLookAt(const Sight& sight, float hold, float transition);
    void SetLookFrom(const Sight& sight, float hold, float transition);
    const Sight& LookAt() const { return at; }
    const Sight& LookFrom() const { return from; }
    // Not simply at its own target.
    bool IsElsewhere() const { return at != Sight{own} || from.object != InstanceID::Null; }
    // The aim that comes next is far from this one. Who looks elsewhere comes back for it.
    void Restart();
    bool IsInTransition() const { return elapsed < duration; }
    // It is there at once.
    void Settle() {
        elapsed = duration;
        isNewAim = false;
    }

    // `view` is where the camera was.
    Position Update(float seconds, const CameraAim& aim, const Position& view);
    // With automatic distance it is not always the one that was asked for.
    float Distance() const { return distance; }

private:
    void Begin(float hold, float transition);
    void BeginFromView(float hold, float transition);
    void ComeBack();
    static void FollowPart(float seconds, const Sight& sight, std::optional<Vector>& part);
    void FollowRun(float seconds, const CameraAim& aim, const Vector& velocity);
    CameraAim Blend(const CameraAim& aim);
    Position PoseOf(const CameraAim& aim, const Position& view) const;
    Position ChasePose(const CameraAim& aim, const ICameraSubject& seen) const;
    Position OwnEyePose(const Position& foot, const Vector& ahead, const ICameraSubject& target) const;
    float Progress() const;

    InstanceID own = InstanceID::Null;
    Sight at, from;
    std::optional<Vector> atPart, fromPart;  // where these are, in the axes of the whole

    // The way to another pose. Where it began moves on with the own target.
    float elapsed = 0, duration = 0, holdTime = 0;
    bool returns = false;
    bool isFromView = false;  // another thing is looked at, or out of
    Vector startOffset;
    Quaternion startRotation;
    // The way to another aim: by how much the camera was elsewhere when it began.
    struct Lag {
        float heading = 0, pitch = 0, distance = 0;
    };
    Lag lag;
    bool isNewAim = false;

    CameraAim shown;
    Position lastView;
    float distance = 3.5f, wantedDistance = 3.5f;
    float runningTime = 0, standingTime = 0;
};
