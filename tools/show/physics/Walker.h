#pragma once

// A person of 1.75 m who walks through cells: what a game object does around its moves, in short.

#include "client/physics/Footing.h"

class Walker : public CollisionObject {
public:
    explicit Walker(TransitionPool& moves) : pool(moves) {}

    float stepHeight = 0.4f;
    bool staysOnGround = false;

    const Position& Place() const { return position; }
    const CollisionCell* Cell() const { return footing.cell; }
    bool IsOnGround() const { return footing.contact.isValid; }
    bool IsOnWalkable() const { return footing.IsOnWalkable(*this); }
    const Vector& Velocity() const { return footing.velocity; }

    // As near to the place, which lies in that cell, as there is room; false when there is none.
    [[nodiscard]] bool PutDown(const Position& place, CollisionCell* in);
    // Walks with a velocity for some time; in the air, the way goes on as it began.
    void Walk(const Vector& wanted, float seconds);
    void Jump(float speed) {
        footing.contact.isValid = false;
        footing.velocity.z = speed;
    }

    float GetStepUpHeight() const override { return stepHeight; }
    float GetStepDownHeight() const override { return stepHeight; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return true; }
    void SetVelocity(const Vector& newVelocity) override { footing.velocity = newVelocity; }

private:
    [[nodiscard]] bool Move(const Position* from, const Position& to);

    TransitionPool& pool;
    Position position;
    Footing footing;
};
