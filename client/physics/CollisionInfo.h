#pragma once

// What a move has met so far.

#include "core/DynArray.h"
#include "core/math/Plane.h"
#include "core/math/Position.h"

class CollisionObject;

// What a cell tells of the ground beside its plane; passed through. The first is not 0 where the ground is water.
struct ContactValues {
    uint32_t values[3] = {};
};

// The ground under a body, as it is seen from the block of its cell.
struct ContactPlane {
    bool isValid = false;
    Plane plane;
    uint32_t cellId = 0;
    ContactValues values;

    // From a point that is seen from another cell's block.
    float Distance(const Vector& point, uint32_t fromCell) const {
        return plane.Distance(point + LandDefs::BlockOffset(cellId, fromCell));
    }
};

struct CollisionInfo {
    ContactPlane lastKnownContact;  // after the step before
    ContactPlane contact;
    // Level; what is left of a move goes along it.
    bool isSlidingNormalValid = false;
    Vector slidingNormal;
    bool isCollisionNormalValid = false;
    Vector collisionNormal;
    bool isNormalForced = false;
    bool hitsEnvironment = false;  // cells set it
    uint32_t fruitlessSteps = 0;   // 0 to 3
    DynArray<CollisionObject*> collidedObjects;
    CollisionObject* lastCollidedObject = nullptr;

    void Reset();
    void SetContactPlane(const Plane& plane, uint32_t cellId, const ContactValues& values) {
        contact = {true, plane, cellId, values};
    }
    void SetSlidingNormal(const Vector& normal);
    // Of any length; one without a direction becomes zero.
    void SetNormalizedDirection(const Vector& normal);
    // Answers the status. With 0 the object is also the last one.
    int AddCollidedObject(CollisionObject& object, int status);
};
