#include "client/objects/world/CollisionTracker.h"

CollisionTracker::CollisionTracker() {
    constexpr uint32_t Thing = 0x40000024;  // the kind that all physical objects are
    parameters.AddFlags(CollisionParameters::PhysicsTypesA);
    (void)parameters.SetPhysicsBit(CollisionParameters::PhysicsTypesC, Thing, true);
    (void)parameters.SetPhysicsBit(CollisionParameters::PhysicsTypesB, Thing, true);
}

void CollisionTracker::SetParameters(const CollisionParameters& told) {
    const auto take = [&](CollisionParameters::Part part, auto member) {
        if (!(told.flags & part)) return;
        parameters.*member = told.*member;
        parameters.AddFlags(part);
    };
    take(CollisionParameters::PhysicsTypesC, &CollisionParameters::physicsTypesC);
    take(CollisionParameters::PhysicsTypesB, &CollisionParameters::physicsTypesB);
    take(CollisionParameters::WeenieTypesA, &CollisionParameters::weenieTypesA);
    take(CollisionParameters::WeenieTypesB, &CollisionParameters::weenieTypesB);
    if (told.wordA != 0) parameters.wordA = told.wordA;
    if (told.wordB != 0) parameters.wordB = told.wordB;
}

void CollisionTracker::FillParameters(CollisionParameters& out) const {
    out.physicsTypesB = parameters.physicsTypesB;
    out.physicsTypesC = parameters.physicsTypesC;
    out.AddFlags(CollisionParameters::PhysicsTypesB | CollisionParameters::PhysicsTypesC);
}
