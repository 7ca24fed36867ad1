/*
 * Turns wishes and gravity into a velocity and lets Footing make the move.
 */
#include "tools/show/physics/Walker.h"

bool Walker::PutDown(const Position& place, CollisionCell* in) {
    footing.Begin(in);
    return Move(nullptr, place);
}

void Walker::Walk(const Vector& wanted, float seconds) {
    constexpr float Gravity = 9.81f;
    if (IsOnWalkable()) {
        footing.velocity = wanted;
    } else {
        // Off walkable ground the wish is ignored: 0.05 s adds about 0.49 m/s downwards, and
        // sideways speed stays.
        footing.velocity.z -= Gravity * seconds;
    }
    Position end = position;
    end.frame.origin += footing.velocity * seconds;
    (void)Move(&position, end);  // who cannot move stays
}

bool Walker::Move(const Position* from, const Position& to) {
    return footing.Move(pool, *this, from, to, position, staysOnGround ? movement_flag::StaysOnGround : 0);
}
