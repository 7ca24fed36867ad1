#include <algorithm>

#include "client/objects/world/WorldObject.h"

WorldObject* WorldObject::GetTopParent() const {
    WorldObject* top = parent;
    while (top && top->parent)
        top = top->parent;
    return top;
}

WorldObject* WorldObject::FindChild(InstanceID childId) const {
    for (const Child& each : children) {
        if (each.child->id == childId) return each.child;
    }
    return nullptr;
}

WorldObject* WorldObject::FindDescendant(InstanceID childId) const {
    if (WorldObject* const child = FindChild(childId)) return child;
    for (const Child& each : children) {
        if (WorldObject* const found = each.child->FindDescendant(childId)) return found;
    }
    return nullptr;
}

bool WorldObject::AttachTo(WorldObject* newParent, uint32_t point) {
    for (const WorldObject* carrier = newParent; carrier; carrier = carrier->parent) {
        if (carrier == this) return false;
    }
    if (!newParent) return false;
    Detach();
    LeaveWorld();
    parent = newParent;
    parent->children.push_back({this, point});
    return true;
}

bool WorldObject::AttachToID(InstanceID newParent, uint32_t point) {
    return known && AttachTo(known->FindWorldObject(newParent), point);
}

void WorldObject::Detach() {
    if (!parent) return;
    std::erase_if(parent->children, [this](const Child& each) { return each.child == this; });
    parent = nullptr;
}

void WorldObject::DetachChildren() {
    while (!children.empty())
        children.front().child->Detach();
}
