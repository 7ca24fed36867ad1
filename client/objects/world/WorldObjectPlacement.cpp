#include "client/objects/world/WorldObject.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"

float WorldObject::DistanceTo(const Position& place, bool useCylinder) const {
    return useCylinder ? Position::CylinderDistance(GetRadius(), GetHeight(), position, 0, 0, place)
                       : position.Distance(place);
}

bool WorldObject::EnterWorld(const SetPositionStruct& request) {
    CellBase* const found = ::GetCell(request.position.cellId);
    if (!request.position.IsValid() || IsInWorld() || IsAttached()) return false;
    if (!found) {
        MoveToPosition(request.position);
        return false;
    }
    EnterWorld(*found, request.position.frame);
    return true;
}

bool WorldObject::EnterWorldAt(const Position& place, bool slides) {
    return EnterWorld({place, SetPositionStruct::KeepsPlace | (slides ? SetPositionStruct::Slides : 0u)});
}

bool WorldObject::PlaceAt(const Position& place, bool slides) {
    Detach();
    LeaveWorld();
    return EnterWorldAt(place, slides);
}

void WorldObject::EnterWorld(CellBase& newCell, const Frame& frame) {
    if (cell) return;
    SetPosition(Position(newCell.GetCellId(), frame));
    cell = &newCell;
    cell->Enter(this);
    RelinkToCells();
    if (known) {
        known->OnCellChange(id, GetCellID());
        known->ReturnToWorld(id);
    }
    if (owner) owner->OnEnterWorld();
}

void WorldObject::LeaveWorld() {
    links.Clear();
    if (CellBase* const left = std::exchange(cell, nullptr)) {
        left->Leave(this);
        if (owner) owner->OnLeaveWorld();
    }
    SetCellID(0);
    if (known) known->OnCellChange(id, 0);
}

void WorldObject::MoveToPosition(const Position& place) {
    const Position next = place;
    LeaveWorld();
    SetPosition(next);
    if (known) known->WaitForCell(id, next.cellId);
}

void WorldObject::RelinkByBox() {}
void WorldObject::RelinkToCells() {}
