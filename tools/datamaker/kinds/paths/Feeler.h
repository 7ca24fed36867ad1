#pragma once

// Somebody who feels his way through the loaded world, to learn where people can walk. He moves as they do and is a
// little stouter, so that they get through wherever he did.

#include "client/physics/TransitionPool.h"

// Where he stands, and on what.
struct Stand {
    Position place;
    CollisionCell* cell = nullptr;
    ContactPlane ground;
};

class Feeler : public CollisionObject {
public:
    // Who comes with a run gets up half as high again, onto benches and stacks of wood. So the step is to be lower than
    // what people climb without one.
    Feeler(TransitionPool& moves, float bodyRadius, float highestStep)
        : radius(bodyRadius), stepHeight(highestStep), pool(moves) {}

    const float radius;
    const float stepHeight;

    // On ground to walk on, no farther off than a hand's breadth.
    [[nodiscard]] bool PutDown(const Position& place, CollisionCell& cell, Stand& out);
    // Straight towards a place, which is seen from the same block. False when he does not come to it, or only by going
    // round something.
    [[nodiscard]] bool Walk(const Stand& from, const Vector& to, Stand& out);

    float GetStepUpHeight() const override { return stepHeight; }
    float GetStepDownHeight() const override { return stepHeight; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return WalkableZ; }
    bool CountsFruitlessSteps() const override { return false; }
    void SetVelocity(const Vector&) override {}

    static constexpr float WalkableZ = 0.72f;  // not quite as steep as people can

private:
    bool Move(const Stand* from, const Position& to, CollisionCell& cell, Stand& out);
    bool Walk(const Stand& from, const Vector& to, float longest, Stand& out);

    TransitionPool& pool;
};
