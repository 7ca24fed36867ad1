// How an object comes into the world, from cell to cell, and out of it.

#include <cmath>

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"
#include "core/Random.h"
#include "core/ids/MotionParameters.h"

// --- cells ----------------------------------------------------------------------------------------------------------

void WorldObject::EnterCell(CellBase& newCell) {
    // Both the id and the pointer are set before the cell is told, so whatever Enter does with
    // this object finds it already in its new cell.
    position.cellId = newCell.GetCellId();
    cell = &newCell;
    cell->Enter(this);
    if (known && id != InstanceID::Null) known->OnCellChange(id, position.cellId);
}

// The pointer is cleared before the cell is told, so a second call from within Leave finds nothing
// more to do. position.cellId stays as it was; LeaveWorld sets that to 0 itself.
void WorldObject::LeaveCell() {
    if (CellBase* const left = std::exchange(cell, nullptr)) left->Leave(this);
}

// The caller has to write the new position first, as CarryTo and TryPlace do: the properties are
// collected for position, before EnterCell runs.
void WorldObject::ChangeCell(CellBase& newCell) {
    LeaveCell();
    LoadCellProperties(newCell);
    EnterCell(newCell);
}

void WorldObject::LoadCellProperties(const CellBase& from) {
    constexpr uint32_t Gravity = 0x80000001;
    // What is static keeps no cell properties, and its gravity is not touched.
    if (IsStatic()) return;
    if (!cellProperties) cellProperties = std::make_unique<PropertyCollection>();
    cellProperties->Clear();
    from.CollectProperties(*cellProperties, position);
    const BaseProperty* const pull = cellProperties->Find(Gravity);
    // Gravity is replaced only by a finite vector that the cell really holds; otherwise it stays
    // as it was.
    if (Vector told; pull && pull->Value().Get(told) && told.IsFinite()) gravity = told;
    TellProperties();
}

// What stands outdoors and never moves does not reach into rooms: a house would stand in its own.
void WorldObject::RelinkByBox() {
    CellArray touched, cells;
    FindTouchedCellsForBox(position, GetScaledBox(), touched);
    // Only what is both static and outdoors drops the indoor cells. A moving object outdoors is
    // still linked to each room that its box reaches.
    const bool isOutdoors = IsStatic() && LandDefs::IsOutdoor(position.cellId);
    for (const auto& pair : touched.pairs) {
        if (!isOutdoors || LandDefs::IsOutdoor(pair.key)) cells.AddUnique(pair.key, pair.data);
    }
    links.Link(*this, cells);
}

// Out of the world or attached, it has no links of its own. Spheres decide the cells only if there
// are some and the object has no polygons; otherwise the box does.
void WorldObject::RelinkToCells() {
    if (!IsInWorld() || IsAttached()) return links.Clear();
    if (HasPolygons() || GetSpheres().empty()) return RelinkByBox();
    CellArray cells;
    FindTouchedCellsForSpheres(position, GetSpheres(), cells, GetEffectiveScale().z);
    links.Link(*this, cells);
}

// The cell is sought at the centre of the first sphere, not at the feet, which may lie right on a
// floor or border. With a centre 0.5 up and a scale of 2, the search runs 1 above the feet. On
// failure place may be left raised, so callers must not take it for the place they asked for.
bool WorldObject::NormalizePosition(Position& place) const {
    const Vector feet = place.frame.origin;
    if (!GetSpheres().empty()) {
        place.frame.origin = place.frame.LocalToGlobal(GetSpheres()[0].center * GetEffectiveScale().z);
    }
    const Vector lift = place.frame.origin - feet;
    const uint32_t before = place.cellId;
    if (LandDefs::IsOutdoor(before) && !place.AdjustToOutside()) return false;
    CellBase* const found = FindCellOf(place);
    if (found) {
        // Origins count from their land block, so a cell in another block needs the origin
        // shifted. This must come before cellId is overwritten, since the offset is taken between
        // the two ids.
        place.frame.origin += LandDefs::BlockOffset(found->GetCellId(), place.cellId);
        place.cellId = found->GetCellId();
    }
    place.frame.origin -= lift;
    return found != nullptr;
}

// --- into the world -------------------------------------------------------------------------------------------------

bool WorldObject::EnterWorld(const SetPositionStruct& request) {
    if (!request.position.IsValid() || IsInWorld() || IsAttached()) return false;
    // A failed try does not end in OnEnterWorld, though the object may by then hold the place that
    // was asked for.
    if (PlaceWithTransition(request) != Placed::Ok) return false;
    OnEnterWorld();
    return true;
}

bool WorldObject::EnterWorldAt(const Position& place, bool slides) {
    return EnterWorld({place, SetPositionStruct::KeepsPlace | (slides ? SetPositionStruct::Slides : 0u)});
}

// A moving object first looks for free room and may slide to it. If that fails, or if it is
// static, it is set exactly at the frame without a collision test.
void WorldObject::EnterWorld(CellBase& newCell, const Frame& frame) {
    if (IsInWorld() || IsAttached()) return;
    if (!IsStatic() && EnterWorldAt(Position(newCell.GetCellId(), frame), true)) return;
    SetPosition(Position(newCell.GetCellId(), frame));
    LoadCellProperties(newCell);
    EnterCell(newCell);
    // EnterCell has to come first, because RelinkToCells clears the links of whatever is not in
    // the world.
    IsStatic() ? RelinkByBox() : RelinkToCells();
    OnEnterWorld();
}

void WorldObject::OnEnterWorld() {
    constexpr float Soon = 0.5f;
    SetPosition(position);
    PlaceInPicture();
    SetState(state_bit::FarFromPlayer, false);
    // The rest is for what can move: a static object tells no owner and starts no updates.
    if (IsStatic()) return;
    if (known) known->ReturnToWorld(id);
    if (owner) owner->OnEnterWorld();
    (void)AnimateParameter(0, motion_parameter::Opacity, 1, Soon);
    TestWater();
    SetUpdateMotion(true);
    SetUpdateAnimation(true);
    SetUpdateContacts(true);
}

bool WorldObject::PlaceAt(const Position& place, bool allowSlide) {
    // LeaveWorld sets position.cellId to 0, and through the reference that would wipe the goal
    // before it is used.
    const Position wanted = place;  // it may be the object's own
    // EnterWorld refuses what is attached, so it is first set loose and taken out, and then comes
    // in by the other branch below.
    if (IsAttached()) {
        Detach();
        LeaveWorld();
    }
    bool isPlaced;
    if (IsInWorld()) {
        const SetPositionStruct request(wanted,
                                        SetPositionStruct::Flag1000 | (allowSlide ? SetPositionStruct::Slides : 0u));
        // EnterWorldAt checks the position for itself; on this way it has to be checked here.
        isPlaced = wanted.IsValid() && PlaceWithTransition(request) == Placed::Ok;
        SetPosition(position);
    } else {
        isPlaced = EnterWorldAt(wanted, allowSlide);
    }
    StopMovement();
    SetUpdateMotion(true);  // there may be no ground under it
    return isPlaced;
}

// Sets the object down without looking for room. If no cell is found, nothing about it changes.
void WorldObject::CarryTo(const Position& place) {
    Position next = place;
    CellBase* const found = NormalizePosition(next) ? ::GetCell(next.cellId) : nullptr;
    if (!found) return;
    position = next;
    if (found != cell) ChangeCell(*found);
    // The links are renewed even within the same cell, since a small step may bring the body into
    // a neighbouring one.
    RelinkToCells();
    isCarriedOn = true;
}

WorldObject::Placed WorldObject::PlaceWithTransition(const SetPositionStruct& request) {
    Placed result = Placed::NoMove;
    {
        // Without a loaded world there is no transition to work with, and the result stays NoMove.
        const TransitionPool::Handle move = LoadedWorld::Get() ? LoadedWorld::Get()->moves.MakeTransition() : nullptr;
        if (move) result = FindPlacement(request, *move);
    }
    // The place is remembered only for what is still outside; an object in the world keeps the
    // position it has.
    if (result != Placed::Ok && request.TestFlags(SetPositionStruct::KeepsPlace) && !IsInWorld())
        SetPosition(request.position);
    return result;
}

// There, or somewhere around. Each try begins at the place that was asked for.
WorldObject::Placed WorldObject::FindPlacement(const SetPositionStruct& request, Transition& move) {
    Placed result = Placed::NoMove;
    // Unless Scatters is set, the exact place is tried first, and random places follow only with
    // ThenScatters.
    if (!request.TestFlags(SetPositionStruct::Scatters)) {
        result = TryPlace(request.position, request, move);
        if (result == Placed::Ok || !request.TestFlags(SetPositionStruct::ThenScatters)) return result;
    }
    constexpr uint32_t MostAttempts = 1000;
    for (uint32_t i = 0; i < std::min(request.attempts, MostAttempts) && result != Placed::Ok; i++) {
        Position place = request.position;
        // A scatterX of 2 moves x by up to 2 either way. The height is left as asked.
        place.frame.origin.x += RandomFloat(-1, 1) * request.scatterX;
        place.frame.origin.y += RandomFloat(-1, 1) * request.scatterY;
        result = TryPlace(place, request, move);
    }
    return result;
}

WorldObject::Placed WorldObject::TryPlace(const Position& wanted, const SetPositionStruct& request, Transition& move) {
    constexpr float Nearby = 0.05f;
    Position place = wanted;
    CellBase* const found = NormalizePosition(place) ? ::GetCell(place.cellId) : nullptr;
    if (!found) {
        // Without a cell the object leaves the world and waits at the place as it was asked for,
        // not at the half-adjusted copy.
        MoveToPosition(wanted);
        return Placed::NotThere;
    }
    // These are put down with no collision test, so they may end up inside something else.
    if (request.TestFlags(SetPositionStruct::Unchecked) || !IsSimulated() || HasNoVisual()) {
        position = place;
        if (found != cell) ChangeCell(*found);
        RelinkToCells();
        return Placed::Ok;
    }
    const bool slides = request.TestFlags(SetPositionStruct::Slides);
    SetState(state_bit::SlideNormalValid, false);  // that was at a wall elsewhere
    Outfit(move, 0);
    move.path.retriesPlacement = slides;
    move.InitPath(found, nullptr, place);
    if (!move.FindTransitionalPosition()) return Placed::Blocked;
    // Without sliding, a found place counts only if it is at most 0.05 away in x and in y: 0.04
    // passes, 0.06 is Blocked. Height is not compared, so the object may still settle up or down.
    const Vector aside = place.GetOffset(move.path.current);
    if (!slides && (std::fabs(aside.x) > Nearby || std::fabs(aside.y) > Nearby)) return Placed::Blocked;
    ApplyTransition(move);
    return IsInWorld() ? Placed::Ok : Placed::NotThere;
}

// --- out of the world -----------------------------------------------------------------------------------------------

// Whoever hears of it may take it out himself, and is not told again.
void WorldObject::LeaveWorld() {
    if (IsInWorld()) {
        // If a listener calls LeaveWorld again, the inner call finds tellsLeaving set, skips the
        // telling and does the unlinking. The outer call then goes on with no cell left, which
        // LeaveCell allows.
        if (!std::exchange(tellsLeaving, true)) OnLeaveWorld();
        tellsLeaving = false;
        links.Clear();
        LeaveCell();
        ResetMotionState();
    }
    // This is also done for what was already outside, so a cell id kept from a failed entry is
    // wiped too.
    position.cellId = 0;
    if (known && id != InstanceID::Null) known->OnCellChange(id, 0);
}

void WorldObject::OnLeaveWorld() {
    if (owner) owner->OnLeaveWorld();
    if (watcher) watcher->Reset();
    if (detection) detection->DropScan();
    if (IMotionController* const controller = GetMovementController()) controller->OnLeaveWorld();
    TellContacts(true);
    trailMarkers.clear();
    SetState(state_bit::FarFromPlayer, true);
}

void WorldObject::MoveToPosition(const Position& place) {
    // Copied before leaving, because place may be the object's own position, whose cell id
    // LeaveWorld sets to 0.
    Position next = place;
    LeaveWorld();
    if (LandDefs::IsOutdoor(next.cellId)) (void)next.AdjustToOutside();
    SetPosition(next);
    if (known && next.cellId != 0) (void)known->WaitForCell(id, next.cellId);
}

// --- questions ------------------------------------------------------------------------------------------------------

float WorldObject::DistanceTo(const Position& place, bool useCylinder) const {
    // The other side counts as a bare point, with neither radius nor height.
    return useCylinder ? Position::CylinderDistance(GetRadius(), GetHeight(), position, 0, 0, place)
                       : position.Distance(place);
}

// Measured from the root, so an attached object is as far away as whatever carries it.
float WorldObject::CylinderDistanceTo(const Position& place, float radius, float height) {
    const WorldObject& root = *GetRoot();
    return Position::CylinderDistance(root.GetRadius(), root.GetHeight(), root.position, radius, height, place);
}

Position WorldObject::GetGroundedPosition() const {
    Position place = position;
    float height;
    if (GetGroundDistance(height)) place.frame.origin.z -= height;
    return place;
}

Position WorldObject::GetCenterPosition() const {
    Position place = position;
    if (!GetSpheres().empty()) {
        place.frame.origin = place.frame.LocalToGlobal(GetSpheres()[0].center * GetEffectiveScale().z);
    }
    return place;
}

// The frame is given in the object's own space. For an unturned object at (10, 0, 0), a frame
// origin of (0, 1, 0) comes out at (10, 1, 0). False means that no cell was found there.
bool WorldObject::PositionFromFrame(const Frame& frame, Position& out) const {
    out = position;
    out.frame.origin = position.frame.LocalToGlobal(frame.origin);
    out.frame.SetRotation(Quaternion::Multiply(position.frame.GetRotation(), frame.GetRotation()));
    return NormalizePosition(out);
}
