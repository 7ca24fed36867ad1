/*
 * Takes a walking body through one transition: what the last move left goes in as flags, contact
 * plane, sliding normal and step count, and what this one ends with is kept for the next.
 */
#include "client/physics/Footing.h"

bool Footing::Move(TransitionPool& moves, CollisionObject& body, const Position* from, const Position& to,
                   Position& place, uint32_t flags) {
    constexpr Sphere Person[] = {{{0, 0, 0.35f}, 0.35f}, {{0, 0, 1.4f}, 0.35f}};
    const TransitionPool::Handle move = moves.MakeTransition();
    if (!move) return false;
    // Asked before the contact is replaced, since the velocity below depends on the old footing
    // and the new.
    const bool stoodSafely = IsOnWalkable(body);
    if (contact.isValid) flags |= movement_flag::OnGround;
    if (stoodSafely) flags |= movement_flag::OnWalkable;
    move->InitObject(body, flags);
    move->InitSpheres(Person, 1);
    move->InitPath(cell, from, to);
    if (contact.isValid) move->SetContactPlaneBoth(contact.cellId, contact.plane, contact.values);
    if (isSliding) move->info.SetSlidingNormal(slidingNormal);
    move->info.fruitlessSteps = fruitlessSteps;
    if (!move->FindTransitionalPosition()) return false;

    const CollisionInfo& info = move->info;
    place = move->path.current;
    cell = move->path.currentCell;
    contact = info.contact;
    isSliding = info.isSlidingNormalValid;
    slidingNormal = info.slidingNormal;
    fruitlessSteps = info.fruitlessSteps;
    if (info.isCollisionNormalValid && !(stoodSafely && IsOnWalkable(body))) {
        const float against = velocity.Dot(info.collisionNormal);
        // Takes away only the part that runs into the surface: normal (1, 0, 0) turns velocity
        // (-3, 2, 0) into (0, 2, 0).
        if (against < 0) velocity -= info.collisionNormal * against;
    }
    if (fruitlessSteps > 1) velocity = {};
    if (fruitlessSteps == 3) fruitlessSteps = 0;
    return true;
}
