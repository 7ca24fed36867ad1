#pragma once

// The way of an object as the server tells it: where it was at which time, one place after the other, and how long that
// way is.
//
// Distances are measured along the way, from the first place that is still kept. A marker is a place where something
// happens, like a jump. Nobody is led past a marker before that has been done.

#include <deque>

#include "client/scene/body/IMotionController.h"

class MotionController;

struct InterpolationNode {
    Position place;
    double time = 0;
    Vector input;  // parts of its speeds, in its own axes
    uint32_t isOwnMove = 0;
    uint32_t marker = 0;  // markers count from 1; 0 for a plain place
    IMotionController::Event event = IMotionController::Event::Launch;
    Vector velocity;  // of the event
    float distance = 0;

    // The kind of event is not kept.
    bool Serialize(PackCursor& cursor);
};

class InterpolationManager : public PackObj {
public:
    explicit InterpolationManager(const MotionController& speeds) : controller(speeds) {}

    bool IsEmpty() const { return nodes.empty(); }
    const InterpolationNode& LastNode() const { return nodes.back(); }

    // Everything anew.
    void Clear();
    // Numbers a marker. What comes late or twice is dropped, and what was told of the last place counts there.
    void Append(InterpolationNode node, bool isMarker);
    // Forgets what lies behind, but for the place where the rest begins. Answers how many places went.
    uint32_t Prune(float distance);
    // Forgets what it did before, except for a marker that has not been passed.
    void PruneBefore(double time);
    // The same, and nothing happens at those markers any more. Answers whether there were any.
    bool SkipTo(double time);

    // Behind the last place it goes on as it did there.
    Position PointAt(float distance) const;
    Vector InputAt(float distance) const;
    bool IsOwnMoveAt(float distance) const;
    // Where it was then, and how fast on its way.
    Position PlaceAt(double time) const;
    Vector VelocityAt(double time) const;
    // The next marker, if it is here, or so near on the way.
    const InterpolationNode* MarkerAt(float distance, float near = 0.1f) const;
    void PassMarker() { passed++; }
    // It was thrown, and nothing is told of what came after that. Of whoever leaps by himself no news means that he has
    // come down where he was.
    bool EndsWithThrow() const {
        const InterpolationNode& last = nodes.back();
        return last.marker && !IsAhead(last) && last.event == IMotionController::Event::Launch;
    }

    struct Closest {
        Position place;
        float distance = 0;
        double time = 0;
    };
    // With where it must have come to since the last report.
    Closest ClosestPoint(const Position& from) const;
    float TotalLength() const;

    bool Serialize(PackCursor& cursor) override;

private:
    bool IsAhead(const InterpolationNode& node) const { return node.marker > passed; }
    // The place behind which the distance lies; the next one may not be there.
    size_t FindSegment(float distance) const;
    size_t FindSegment(double time) const;
    float FractionAt(size_t segment, float distance) const;
    // From the last place to where it must be now.
    Vector WaySinceLast() const;
    void MeasureAgain();

    const MotionController& controller;
    std::deque<InterpolationNode> nodes;
    uint32_t passed = 0;
    uint32_t markers = 0;
};
