#pragma once

// A person of 1.75 m who walks through cells: what a game object does around its moves, in short.

#include "client/physics/TransitionPool.h"

class Walker : public CollisionObject {
public:
    explicit Walker(TransitionPool& moves) : pool(moves) {}

    float stepHeight = 0.4f;
    bool staysOnGround = false;

    const Position& Place() const { return position; }
    const CollisionCell* Cell() const { return cell; }
    bool IsOnGround() const { return contact.isValid; }
    bool IsOnWalkable() const { return contact.isValid && IsWalkable(contact.plane); }
    const Vector& Velocity() const { return velocity; }

    // As near to the place, which lies in that cell, as there is room; false when there is none.
    [[nodiscard]] bool PutDown(const Position& place, CollisionCell* in);
    // Walks with a velocity for some time; in the air, the way goes on as it began.
    void Walk(const Vector& wanted, float seconds);
    void Jump(float speed) {
        contact.isValid = false;
        velocity.z = speed;
    }

    float GetStepUpHeight() const override { return stepHeight; }
    float GetStepDownHeight() const override { return stepHeight; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return true; }
    void SetVelocity(const Vector& newVelocity) override { velocity = newVelocity; }

private:
    [[nodiscard]] bool Move(const Position* from, const Position& to);

    TransitionPool& pool;
    Position position;
    CollisionCell* cell = nullptr;
    ContactPlane contact;
    bool isSliding = false;
    Vector slidingNormal;
    uint32_t fruitlessSteps = 0;
    Vector velocity;
};
