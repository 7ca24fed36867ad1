#include "tools/show/physics/Walker.h"

bool Walker::PutDown(const Position& place, CollisionCell* in) {
    cell = in;
    contact = {};
    velocity = {};
    isSliding = false;
    return Move(nullptr, place);
}

void Walker::Walk(const Vector& wanted, float seconds) {
    constexpr float Gravity = 9.81f;
    if (IsOnWalkable()) {
        velocity = wanted;
    } else {
        velocity.z -= Gravity * seconds;
    }
    Position end = position;
    end.frame.origin += velocity * seconds;
    (void)Move(&position, end);  // who cannot move stays
}

bool Walker::Move(const Position* from, const Position& to) {
    constexpr Sphere Body[] = {{{0, 0, 0.35f}, 0.35f}, {{0, 0, 1.4f}, 0.35f}};
    const TransitionPool::Handle move = pool.MakeTransition();
    if (!move) return false;
    uint32_t flags = staysOnGround ? movement_flag::StaysOnGround : 0;
    if (IsOnGround()) flags |= movement_flag::OnGround;
    if (IsOnWalkable()) flags |= movement_flag::OnWalkable;
    move->InitObject(*this, flags);
    move->InitSpheres(Body, 1);
    move->InitPath(cell, from, to);
    if (contact.isValid) move->SetContactPlaneBoth(contact.cellId, contact.plane, contact.values);
    if (isSliding) move->info.SetSlidingNormal(slidingNormal);
    move->info.fruitlessSteps = fruitlessSteps;
    if (!move->FindTransitionalPosition()) return false;

    const bool stoodSafely = IsOnWalkable();
    const CollisionInfo& info = move->info;
    position = move->path.current;
    cell = move->path.currentCell;
    contact = info.contact;
    isSliding = info.isSlidingNormalValid;
    slidingNormal = info.slidingNormal;
    fruitlessSteps = info.fruitlessSteps;
    if (info.isCollisionNormalValid && !(stoodSafely && IsOnWalkable())) {
        const float against = velocity.Dot(info.collisionNormal);
        if (against < 0) velocity -= info.collisionNormal * (1.005f * against);
    }
    if (fruitlessSteps > 1) velocity = {};
    if (fruitlessSteps == 3) fruitlessSteps = 0;
    return true;
}
