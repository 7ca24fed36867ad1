#include "client/objects/world/WorldObject.h"

void WorldObject::SetVelocity(const Vector& newVelocity) {
    velocity = newVelocity;
    SetUpdateMotion(true);
}

void WorldObject::AddVelocity(const Vector& change) {
    SetState(state_bit::Contact, false);
    SetUpdateContacts(true);
    SetVelocity(velocity + change);
}

void WorldObject::SetJumpScale(float factor) {
    if (factor >= 0) jumpScale = factor;
}

float WorldObject::GetStepUpHeight() const {
    return 0;
}

float WorldObject::GetStepDownHeight() const {
    return 0;
}

StepResult WorldObject::FindCollisions(Transition&) {
    return StepResult::Ok;
}

bool WorldObject::TestRay(LOSParameters&) {
    return false;
}
