#pragma once

// Leads an object along the way that the server tells of it: not from place to place at once, but by what it would do
// itself. It begins with the first report, and rests when the object has arrived and stands. Who gets no further is
// taken along, through whatever keeps him; who is far away is put down where he was last seen.

#include <optional>

#include "client/objects/motion/IMover.h"
#include "client/objects/motion/InterpolationManager.h"

class InterpolationController : public PackObj {
public:
    InterpolationController(MotionController& speeds, IMover& moved) : controller(speeds), mover(moved), path(speeds) {}

    bool IsActive() const { return isActive; }
    const InterpolationManager& Path() const { return path; }

    void AddNode(const IMotionController::Report& report) { Add(report, false, {}, {}); }
    void AddMarkerNode(const IMotionController::Report& report, const Vector& velocity,
                       IMotionController::Event event) {
        Add(report, true, velocity, event);
    }
    // Answers what the object wants to do now: parts of its speeds. It turns to `heading`: it faces as it did then,
    // unless it has to come back to its way first.
    Vector Update(float seconds, Heading& heading);
    void Reset();

    bool Serialize(PackCursor& cursor) override;

private:
    static constexpr float OnTheWay = 1, AtMarker = 0.1f;  // so near to it
    static constexpr double Moment = 0.01;                 // seconds

    void Add(const IMotionController::Report& report, bool isMarker, const Vector& velocity,
             IMotionController::Event event);
    float FindPace(const Position& here, const InterpolationManager::Closest& closest) const;
    bool HasArrived(const Position& here, Heading& heading);
    void ApplyDirection(const Vector& way);
    void LimitSlide(double closest);
    bool IsHeldUp(float seconds, double closest);
    void NoteReached(float seconds, double closest, float aside, bool isInAir);
    Vector FlyOn(float seconds);
    Vector TakeAlong(float seconds, const Position& here, double now, Heading& heading);
    bool ConsumeMarker(const Position& here, float distance, Heading& heading);
    bool Apply(const Position& here, const InterpolationNode& marker);
    Vector JumpToEnd(Heading& heading);

    MotionController& controller;
    IMover& mover;
    InterpolationManager path;
    bool isActive = false;
    bool isTakenAlong = false;
    std::optional<Vector> leap;  // that begins when it has crouched
    double reached = 0;          // when it was told to be where it is now
    double sinceLast = 0;        // seconds since the last report
    double lastClosest = 0;      // when he was told to be where he was nearest to his way in the last step
    double heldUp = 0;           // seconds in which he got no further on it
};
