#pragma once

// What a body that walks by itself keeps from one move to the next: where it stands, on what, and how fast it goes.

#include "client/physics/TransitionPool.h"

struct Footing {
    CollisionCell* cell = nullptr;
    ContactPlane contact;
    Vector velocity;
    bool isSliding = false;
    Vector slidingNormal;
    uint32_t fruitlessSteps = 0;

    bool IsOnWalkable(const CollisionObject& body) const { return contact.isValid && body.IsWalkable(contact.plane); }
    // In another place, without anything that came before.
    void Begin(CollisionCell* in) {
        *this = {};
        cell = in;
    }
    // Takes `place` as far as the body gets; without a `from` it is put down there. False when nothing has changed.
    [[nodiscard]] bool Move(TransitionPool& moves, CollisionObject& body, const Position* from, const Position& to,
                            Position& place, uint32_t flags = 0);
};
