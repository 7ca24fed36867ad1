/*
 * Moves a body of two spheres through whatever cells a pool of transitions offers, and carries its
 * state from one move to the next. Walk and Jump change the velocity, and Move hands place,
 * contact and sliding to a fresh transition and takes them back when it succeeds. PutDown clears
 * that state and moves without a beginning, so it has to come before the first Walk.
 */
#pragma once

// A person of 1.75 m for tests of single moves: what a game object does around them, in short.

#include "client/physics/TransitionPool.h"

class RoomWalker final : public CollisionObject {
public:
    explicit RoomWalker(TransitionPool& moves) : pool(moves) {}

    float stepHeight = 0.4f;
    bool staysOnGround = false;

    const Position& Place() const { return position; }
    const CollisionCell* Cell() const { return cell; }
    bool IsOnGround() const { return contact.isValid; }
    bool IsOnWalkable() const { return contact.isValid && IsWalkable(contact.plane); }
    const Vector& Velocity() const { return velocity; }

    // As near to the place, which lies in that cell, as there is room; false when there is none.
    [[nodiscard]] bool PutDown(const Position& place, CollisionCell* in) {
        cell = in;
        contact = {};
        velocity = slidingNormal = {};
        isSliding = false;
        fruitlessSteps = 0;
        return Move(nullptr, place);
    }
    // Walks with a velocity for some time; in the air, the way goes on as it began.
    void Walk(const Vector& wanted, float seconds) {
        constexpr float Gravity = 9.81f;
        // On walkable ground the wanted velocity replaces the old one, z included. Elsewhere, even
        // on a steep slope, it is ignored and gravity adds up: 0.49 m/s for a frame of 0.05 s.
        if (IsOnWalkable()) {
            velocity = wanted;
        } else {
            velocity.z -= Gravity * seconds;
        }
        Position end = position;
        end.frame.origin += velocity * seconds;
        (void)Move(&position, end);  // who cannot move stays
    }
    void Jump(float speed) {
        // With the contact kept, the next Walk would overwrite the velocity and the jump would be
        // lost.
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
    bool Move(const Position* from, const Position& to) {
        constexpr Sphere Person[] = {{{0, 0, 0.35f}, 0.35f}, {{0, 0, 1.4f}, 0.35f}};
        const TransitionPool::Handle move = pool.MakeTransition();
        if (!move) return false;
        // Taken now, because the contact is replaced below and the bounce needs both the old and
        // the new footing.
        const bool stoodSafely = IsOnWalkable();
        move->InitObject(*this, (staysOnGround ? movement_flag::StaysOnGround : 0) |
                                    (contact.isValid ? movement_flag::OnGround : 0) |
                                    (stoodSafely ? movement_flag::OnWalkable : 0));
        move->InitSpheres(Person, 1);
        move->InitPath(cell, from, to);
        // A transition knows nothing of earlier moves, so ground, sliding and the count of
        // fruitless steps are handed on each time.
        if (contact.isValid) move->SetContactPlaneBoth(contact.cellId, contact.plane, contact.values);
        if (isSliding) move->info.SetSlidingNormal(slidingNormal);
        move->info.fruitlessSteps = fruitlessSteps;
        // Nothing has been taken over yet, so a failed move leaves place, contact and velocity
        // alone.
        if (!move->FindTransitionalPosition()) return false;

        const CollisionInfo& info = move->info;
        position = move->path.current;
        cell = move->path.currentCell;
        contact = info.contact;
        isSliding = info.isSlidingNormalValid;
        slidingNormal = info.slidingNormal;
        fruitlessSteps = info.fruitlessSteps;
        const float against = velocity.Dot(info.collisionNormal);
        // Takes away the part of the velocity that runs into the surface: falling at 5 m/s on a
        // level floor leaves 0. Who walks on from safe ground to safe ground is spared, as Walk
        // sets the velocity anew there.
        if (info.isCollisionNormalValid && !(stoodSafely && IsOnWalkable()) && against < 0)
            velocity -= info.collisionNormal * against;
        if (fruitlessSteps > 1) velocity = {};
        if (fruitlessSteps == 3) fruitlessSteps = 0;
        return true;
    }

    TransitionPool& pool;
    Position position;
    CollisionCell* cell = nullptr;
    ContactPlane contact;
    Vector velocity, slidingNormal;
    bool isSliding = false;
    uint32_t fruitlessSteps = 0;
};
