/*
 * Clears the record of a move and writes normals and met objects into it, each normal with a mark
 * that it was given.
 */
#include "client/physics/CollisionInfo.h"

namespace {

Vector DirectionOf(const Vector& v) {
    const float length = v.Length();
    // Dividing by a length near zero would give a wild result.
    return length < Tolerance ? Vector() : v / length;
}

}  // namespace

void CollisionInfo::Reset() {
    lastKnownContact = contact = {};
    isSlidingNormalValid = isCollisionNormalValid = isNormalForced = hitsEnvironment = false;
    slidingNormal = collisionNormal = {};
    fruitlessSteps = 0;
    collidedObjects.Clear();
    lastCollidedObject = nullptr;
}

void CollisionInfo::SetSlidingNormal(const Vector& normal) {
    isSlidingNormalValid = true;
    // Levelled first, then brought to length one: (0.6, 0, 0.8) becomes (1, 0, 0). A vertical
    // normal becomes zero, yet stays marked as valid.
    slidingNormal = DirectionOf(normal.Horizontal());
}

void CollisionInfo::SetNormalizedDirection(const Vector& normal) {
    isCollisionNormalValid = true;
    collisionNormal = DirectionOf(normal);
}

int CollisionInfo::AddCollidedObject(CollisionObject& object, int status) {
    (void)collidedObjects.AddUnique(&object);  // without memory it stays the last one at least
    if (status == 0) lastCollidedObject = &object;
    return status;
}
