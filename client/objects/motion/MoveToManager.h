#pragma once

// Carries out one request to go to a place, along several or to another object, and to turn there. The object hears how
// it ended: arrived, given up for another one, the target lost, or stuck.

#include <optional>

#include "client/objects/motion/IMover.h"
#include "client/qualities/motion/MoveProgressMonitor.h"
#include "client/qualities/motion/MoveTargetRecord.h"
#include "client/scene/body/IMotionController.h"

class MotionController;

enum class MoveOutcome : uint32_t { Arrived = 0, Cancelled = 54, TargetLost = 55, Failed = 71 };

class MoveToManager : public PackObj {
public:
    MoveToManager(MotionController& motion, IMover& moved) : controller(motion), mover(moved) {}

    bool IsActive() const { return isActive; }
    // False when nothing was begun.
    [[nodiscard]] bool MoveTo(const MovementParameters& newRequest, bool needsObject);
    void CancelMoveTo() { Finish(MoveOutcome::Cancelled); }
    void ApplyMoveToResult(const Position& place, float radius, float height, TargetStatus status);
    // What the mover wants to do next, and the way that he turns.
    void Update(float seconds, Vector& input, Heading& heading);

    bool Serialize(PackCursor& cursor) override;

private:
    struct Target {
        Position place;
        float radius = 0, height = 0;
        TargetStatus status = TargetStatus::Unknown;
    };

    void Begin();
    void StartMoving();
    void StartTurning();
    // Both answer false while there is something left to do, and when the request has ended.
    bool StepMove(float seconds, Vector& input, Heading& heading);
    bool StepTurn(Heading& heading);
    bool FindTarget();
    void NoteProgress(float seconds);
    bool IsStuck(float seconds, const Vector& input);
    void Finish(MoveOutcome outcome);

    MotionController& controller;
    IMover& mover;
    bool isActive = false;
    MovementParameters request;
    Target target;
    std::optional<MoveTargetRecord> way;
    std::optional<TurnTargetRecord> turn;
    MoveProgressMonitor progress;
    std::optional<Position> before;
    float stuckTime = 0;
    float unseenTime = 0;  // for which the other one has not been there
};
