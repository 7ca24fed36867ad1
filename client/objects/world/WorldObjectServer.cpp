#include "client/objects/world/WorldObject.h"

void WorldObject::ApplyPhysicsDescFlags(const WorldCreation& nature) {
    using namespace object_flag;
    constexpr uint32_t Told = ReportsContacts | Flag08 | Gravity | Flag400 | StopOnContact | StaysOnGround;
    objectFlags = (objectFlags & ~Told) | (nature.flags & Told);
    SetUniformScale(nature.scale);
}

void WorldObject::ApplyPhysicsDesc(const PhysicsDesc& desc) {
    omega = desc.omega;
    impulse = desc.impulse;
    SetJumpScale(desc.jumpScale);
    updateStamps = desc.stamps;
}
