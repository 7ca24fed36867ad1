#include "client/objects/world/WorldObject.h"

#include "client/data/properties/EntityDesc.h"
#include "client/scene/world/CellBase.h"

// --- creation -------------------------------------------------------------------------------------------------------

std::unique_ptr<WorldObject> WorldObject::CreateFromDID(IObjectRegister* objects, DataID source, InstanceID id,
                                                        bool physical, bool simulated) {
    EntityDesc entity;
    entity.sourceId = source;
    return CreateFromEntity(objects, entity, id, physical, simulated);
}

std::unique_ptr<WorldObject> WorldObject::CreateFromEntity(IObjectRegister* objects, const EntityDesc& source,
                                                           InstanceID id, bool physical, bool simulated) {
    auto object = std::make_unique<WorldObject>(objects);
    object->id = id;
    object->SetFlag(object_flag::Static, !physical);
    object->SetFlag(object_flag::DrawnA, true);
    object->SetSimulated(simulated);
    object->SetScale(source.scale);
    return object;
}

std::unique_ptr<WorldObject> WorldObject::CreateFromVisualDesc(IObjectRegister* objects, const VisualDesc& look,
                                                               InstanceID id, bool physical, bool simulated) {
    auto object = CreateFromDID(objects, look.parent, id, physical, simulated);
    if (object) object->desc = look;
    return object;
}

WorldObject::~WorldObject() {
    Detach();
    DetachChildren();
    links.Clear();
    if (CellBase* const left = std::exchange(cell, nullptr)) left->Leave(this);
}

// --- what it is told to be ------------------------------------------------------------------------------------------

void WorldObject::SetObjectFlags(uint32_t flags) {
    const uint32_t changed = std::exchange(objectFlags, flags) ^ flags;
    if (changed & object_flag::Hidden) SetHidden(flags & object_flag::Hidden);
    if (changed & object_flag::NoDetection) SetNoDetection(flags & object_flag::NoDetection);
}

void WorldObject::SetHidden(bool on) {
    SetFlag(object_flag::Hidden, on);
}

void WorldObject::SetNoDetection(bool on) {
    if (on) SetFlag04(false);
    SetFlag08(on);
    SetFlag(object_flag::NoDetection, on);
}

bool WorldObject::SetUpdate(uint32_t bit, bool on) {
    if (IsStatic()) return false;
    SetState(bit, on);
    return true;
}

bool WorldObject::SetUpdateMotion(bool on) {
    if (!on && WantsMotionUpdate() && !IsStatic()) lastPosition = position;
    return SetUpdate(state_bit::WantsMotionUpdate, on);
}

void WorldObject::SetScale(const Vector& newScale) {
    scale = newScale;
}

Vector WorldObject::GetEffectiveScale() const {
    return parent ? scale.ScaledBy(parent->GetEffectiveScale()) : scale;
}
