/*
 * Gives a body a place in the world, where others run into it, look at it and draw it. Load comes
 * once and first: it gets the body and measures box and reach. EnterWorld then ties the object to
 * its cell and links it to the cells that the box touches. What belongs to this object alone, like
 * place, scale and colour, is kept in `view` and handed over with each call, so one body can serve
 * many objects.
 */
#include "client/scene/body/SetupObject.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/physics/Transition.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LoadedWorld.h"

// --- what it is made of ---------------------------------------------------------------------------------------------

DataID SetupObject::SourceOf(const EntityDesc& desc) {
    // An entity may be made from another entity. The limit ends a chain that leads back to itself;
    // a link that cannot be fetched gives 0.
    constexpr int MostSources = 32;
    DataID id = desc.sourceId;
    for (int i = 0; i < MostSources && TypeOfDataID(id) == EntityDesc::Type; i++) {
        const auto source = FetchData<EntityDesc>(id);
        id = source ? source->sourceId : 0;
    }
    return id;
}

std::unique_ptr<SetupObject> SetupObject::Create(DataID source, const Vector& scale, VisualObjectCache* bodies) {
    // Not make_unique, which cannot reach the protected constructor.
    std::unique_ptr<SetupObject> object(new SetupObject);
    return object->Load(source, scale, bodies) ? std::move(object) : nullptr;
}

bool SetupObject::Load(DataID source, const Vector& scale, VisualObjectCache* bodies, IBodyOwner* owner) {
    VisualObjectCache alone;
    // Shared only when a lasting cache was given and nobody owns the body: `alone` ends with this
    // call, and an owner answers for one object.
    body = (bodies ? *bodies : alone).GetVisualObject(owner, source, bodies && !owner);
    if (!body || !body->Setup()) return false;
    view.scale = scale;
    const BBox unscaled = body->GetBoundingBox();
    // Without any extent the box stays empty and the reach 0.
    if (unscaled.IsEmpty()) return true;
    // Both corners are added as points because a negative scale swaps them: -1 to 3 with a scale
    // of -2 gives 2 and -6, and the box still runs from -6 to 2.
    box.AddPoint(unscaled.min.ScaledBy(WholeScale()));
    box.AddPoint(unscaled.max.ScaledBy(WholeScale()));
    // Measured from the origin, not from the middle of the box: a farthest corner at (3, 4, 0)
    // gives 5.
    for (int corner = 0; corner < 8; corner++)
        reach = std::max(reach, box.GetCorner(corner).Length());
    return true;
}

// --- in the world ---------------------------------------------------------------------------------------------------

void SetupObject::EnterWorld(CellBase& newCell, const Frame& frame) {
    // Who is in a cell already has to leave it first; a second entry changes nothing.
    if (cell) return;
    view.position = Position(newCell.GetCellId(), frame);
    cell = &newCell;
    cell->Enter(this);
    RelinkByBox();
}

void SetupObject::LeaveWorld() {
    links.Clear();
    // The cell is forgotten before it is told, so IsInWorld is already false during Leave, and
    // leaving twice does no harm.
    if (CellBase* const left = std::exchange(cell, nullptr)) left->Leave(this);
}

void SetupObject::ReEnterAtPosition() {
    LeaveWorld();
}

// What stands outdoors does not reach into rooms: a house would stand in its own.
void SetupObject::RelinkByBox() {
    CellArray touched, cells;
    FindTouchedCellsForBox(view.position, GetScaledBox(), touched);
    // One that stands in a room keeps every cell it touches, those outdoors too.
    const bool isOutdoors = LandDefs::IsOutdoor(view.position.cellId);
    for (const auto& pair : touched.pairs) {
        if (!isOutdoors || LandDefs::IsOutdoor(pair.key)) cells.AddUnique(pair.key, pair.data);
    }
    links.Link(*this, cells);
}

void SetupObject::SetHidden(bool on) {
    // Watchers hear of its going before the flag is set and of its coming after it is cleared, so
    // both times they find it not hidden.
    if (on && cell) cell->NotifyWatchers(*this, CellChange::IsGone);
    isHidden = on;
    if (!on && cell) cell->NotifyWatchers(*this, CellChange::IsThere);
}

// --- who comes by ---------------------------------------------------------------------------------------------------

StepResult SetupObject::FindCollisions(Transition& transition) {
    // Linked to several cells, it may be asked several times in one step. Only the first time
    // counts; the others get Ok.
    if (std::exchange(askedInStep, transition.CollisionStep()) == transition.CollisionStep()) return StepResult::Ok;
    const StepResult result = isHidden ? StepResult::Ok : body->FindCollisions(transition, view);
    if (result != StepResult::Ok && transition.path.placementMode == PlacementMode::Moving)
        (void)transition.info.AddCollidedObject(*this, static_cast<int>(result));
    return result;
}

bool SetupObject::TestRay(LOSParameters& query) {
    if (isHidden || query.weenieFilter.IsInFirst(GetID())) return false;
    // A ray that passes through one of its ethereal kinds misses it, unless the second list names
    // it.
    if ((query.physicsFilter.mask.bits & ethereal.mask.bits) != 0 && !query.weenieFilter.IsInSecond(GetID()))
        return false;
    return body->TestRay(query, view);
}

// --- the picture ----------------------------------------------------------------------------------------------------

bool SetupObject::UpdateViewDistance(const Position& viewer) {
    view.distance = std::max(0.0f, view.position.Distance(viewer));
    return !isHidden && view.distance < body->GetDrawDistance(view);
}

RGBAColor SetupObject::ColorIn(const RenderFrame& frame) const {
    const RGBAColor lit = light.ColorIn(frame, LightPlace());
    return {color.r * lit.r, color.g * lit.g, color.b * lit.b, color.a * lit.a};
}

void SetupObject::AddShadow(RenderFrame& frame) {
    if (light.SetUpForShadow(frame, LightPlace())) body->AddShadow(frame, view);
}

void SetupObject::AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const {
    body->AddOutline(frame, view, out);
}

// The colour is worked out anew each time, so fades do not pile up: an alpha of 0.8 with a fade of
// 0.5 gives 0.4 in every frame.
void SetupObject::UpdateInScene(RenderFrame& frame, float fade) {
    light.SetUp(frame, LightPlace());
    view.color = ColorIn(frame);
    view.color.a *= fade;
    (void)body->Draw(frame, view);
}
