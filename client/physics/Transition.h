#pragma once

// One move of a body, from where it is to where it wants to be, in steps that are shorter than its lower sphere is
// wide.
//
// A step is tried: the body is set to where it would be, and every cell that it touches, with the objects in it,
// answers (StepResult). The answers write to `path` and `info`; they move the body out of what it hit, and are asked
// again. What they mean depends on the mode:
//
//     moving         slides along walls, tries to step up, or is stopped
//     stepping down  comes down on ground to stand on, from however high the ground may fall away in a step
//     stepping up    the same after a hit, from as high as the body can step
//     colliding      hit something in the air, and is laid on it if that is ground
//     placed         is held against everything, and fits or does not
//     placing        is pushed out of what it stands in
//
// Moves are made on the main thread. An answer may begin another move; each takes its own transition from the pool.

#include <memory>

#include "client/physics/CollisionInfo.h"
#include "client/physics/CollisionObject.h"
#include "client/physics/CollisionParameters.h"
#include "client/physics/SpherePath.h"

namespace movement_flag {
constexpr uint32_t OnGround = 0x01;
constexpr uint32_t OnWalkable = 0x02;
constexpr uint32_t StepByRadius = 0x04;
constexpr uint32_t StopAtHit = 0x08;  // slides no further
constexpr uint32_t TurnAtOnce = 0x10;
constexpr uint32_t SettleFirst = 0x40;         // goes as far as the hit before it slides
constexpr uint32_t StaysOnGround = 0x80;       // does not step over an edge
constexpr uint32_t PassesEnvironment = 0x200;  // objects alone stop it
}  // namespace movement_flag

// The flattest slope that nobody can land on: the cosine of 85 degrees.
constexpr float LandingLimit = 0.0871557f;

class Transition {
public:
    SpherePath path;
    CollisionInfo info;
    CollisionParameters parameters;
    CellArray cells;  // touched at the check position

    // What a move needs, in this order. A body has one sphere at least and two at most.
    void InitObject(CollisionObject& mover, uint32_t movementFlags);
    void InitSpheres(std::span<const Sphere> spheres, float scale);
    // Without a beginning, the body is placed at the end, or as near to it as it fits.
    void InitPath(CollisionCell* beginCell, const Position* begin, const Position& end);
    // The ground that the body stands on when the move begins.
    void SetContactPlaneBoth(uint32_t cellId, const Plane& plane, const ContactValues& values);

    // True when there is a valid position; it is the path's current one then.
    [[nodiscard]] bool FindTransitionalPosition();

    CollisionObject& Object() const { return *object; }
    uint32_t Flags() const { return flags; }
    bool Has(uint32_t flag) const { return flags & flag; }
    uint32_t StateWord() const { return stateWord; }
    float StepUpHeight() const { return stepUpHeight; }
    float StepDownHeight() const { return stepDownHeight; }
    // The number of the collision step, by which objects know that they were asked already.
    uint32_t CollisionStep() const { return *collisionStep; }

    // For the answers.

    // Takes the part out of the way that leads against a surface. Without a normal the body goes half of the way back.
    StepResult SlideSphere(const Vector& normal, int sphere);
    // Steps on top of what was hit, or slides along it.
    StepResult StepUpOrSlide(const Vector& normal);
    bool StepUp(const Vector& normal);
    // Ground as a plane without an end, as the land has it. The plane is seen from the check position's block.
    StepResult GroundPlaneTest(const Plane& ground, float heightOffset, const ContactValues& values);
    // Takes `part` of what is left of the way down, or of the step, back. False when the body would come out before its
    // beginning by more than a tenth.
    bool TakeBack(float part);

private:
    friend class TransitionPool;

    void Reset();

    bool Move();
    struct Steps {
        float count;
        Vector step;
    };
    Steps CalcNumSteps() const;
    Vector AdjustOffset(Vector offset);
    StepResult StepLoop(int attempts);
    StepResult StepLoopAs(PlacementMode mode, int attempts);
    void CollectCells();
    StepResult CheckOtherCells(const CollisionCell* asked);
    bool KeepToGround(StepResult& result);
    StepResult FinishCollide();
    bool StepDown(float distance, float limit);
    bool StepDownInHalves(float distance, float limit);
    float StandingLimit() const;
    bool CheckWalkable(float limit);
    bool EdgeSlide(StepResult& result, float distance, float limit);
    void CliffSlide(const Vector& steep);
    StepResult SlideOffWalkableEdge();
    StepResult ValidateStep(StepResult result);
    void StandHere();
    float RiseOfGround() const;
    void CountProgress(bool getsOn);

    bool Place();
    StepResult TryPlacement();
    bool CommitPlacement(StepResult result);
    bool FindValidPosition();
    bool FitsAt(const Vector& offset);

    CollisionObject* object = nullptr;
    uint32_t flags = 0;
    uint32_t stateWord = 0;
    float stepUpHeight = 0;
    float stepDownHeight = 0;
    uint32_t* collisionStep = nullptr;
    CollisionCells* world = nullptr;
    CollisionCell* containingCell = nullptr;
    bool isInUse = false;
};
