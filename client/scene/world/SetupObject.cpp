/*
 * Loads a setup into placed mesh parts, links the object to the cells that its box touches, and
 * answers for it when bodies move, rays are cast and frames are drawn. Load computes the box and
 * the reach, a radius about the origin, on which the early rejections, the view distance and the
 * level of detail rest. Collisions and rays choose shapes in the same order: meshes, else
 * cylinders, else spheres. For drawing, UpdateViewDistance has to come first, as the detail is
 * taken from the distance it stores. Sunlight is kept between frames and shared by colour and
 * shadow.
 */
#include "client/scene/world/SetupObject.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/physics/Obstacle.h"
#include "client/physics/Transition.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/config/Chosen.h"

// --- what it is made of ---------------------------------------------------------------------------------------------

DataID SetupObject::SetupOf(const EntityDesc& desc) {
    // An entity may be made from another one, so the sources are followed until something else
    // turns up. The limit ends a chain that leads back into itself; its id is then still an
    // entity's, and the result is 0, as for a missing source.
    constexpr int MostSources = 32;
    DataID id = desc.sourceId;
    for (int i = 0; i < MostSources && TypeOfDataID(id) == EntityDesc::Type; i++) {
        const auto source = FetchData<EntityDesc>(id);
        id = source ? source->sourceId : 0;
    }
    return TypeOfDataID(id) == SetupData::Type ? id : 0;
}

// From the origin.
static BBox Stretched(const BBox& box, const Vector& factors) {
    BBox stretched;
    // The corners of an empty box bound nothing, so they must not be stretched into a real one.
    if (box.IsEmpty()) return stretched;
    // Adding points puts the corners in order again when a factor is negative: 1 to 2, stretched
    // by -1, becomes -2 to -1.
    stretched.AddPoint(box.min.ScaledBy(factors));
    stretched.AddPoint(box.max.ScaledBy(factors));
    return stretched;
}

// A place among the axes of another one. A turned part of one that is stretched unevenly keeps its shape.
static AnimTransform Within(const AnimTransform& outer, const AnimTransform& inner) {
    AnimTransform result;
    // The inner place is stretched first, then turned, then moved. With an outer origin of 10
    // along x, a scale of 2 and no turn, a part at 1 comes to stand at 12.
    result.origin = outer.origin + outer.rotation.Rotate(inner.origin.ScaledBy(outer.scale));
    result.scale = inner.scale.ScaledBy(outer.scale);
    result.rotation = Quaternion::Multiply(outer.rotation, inner.rotation);
    return result;
}

std::unique_ptr<SetupObject> SetupObject::Create(DataID setupId, const Vector& scale) {
    std::unique_ptr<SetupObject> object(new SetupObject);
    return object->Load(setupId, scale) ? std::move(object) : nullptr;
}

// Parts, box and reach are added to what is there, so a second call would mix two setups.
bool SetupObject::Load(DataID setupId, const Vector& newScale) {
    setup = FetchData<SetupData>(setupId);
    if (!setup) return false;
    scale = newScale;
    const SetupData::PlacementTrack* const rest = setup->FindPlacementTrack(SetupData::PlacementTrack::Rest);
    std::vector<AnimTransform> places(setup->parts.size());
    for (uint32_t i = 0; i < places.size(); i++) {
        // Parts beyond the keys of the rest track, or without such a track, keep the default
        // transform.
        if (rest && i < rest->keys.size()) places[i] = rest->keys[i];
        const int32_t parent = setup->GetParentIndex(i);
        // The parent's place must be complete by now, so a parent has to stand before its children
        // in the setup.
        if (parent != SetupData::Joint::NoParent) places[i] = Within(places[static_cast<size_t>(parent)], places[i]);
        RefHandle<Mesh> mesh = GetMeshData(setup->parts[i]);
        // Leaves out the part, but its place stays in the list, since children may hang from it.
        // Thus an index into `parts` need not be the one in the setup.
        if (!mesh) continue;
        const bool isSkin = mesh->HasVertices() && mesh->vertices->Layout().extras != 0;
        const AnimTransform place = isSkin ? AnimTransform() : places[i];  // a skin stands among the object's own axes
        BBox own, placed;
        mesh->GetSavedBounds(own);
        const Position among(0, Frame(place.origin, place.rotation));
        placed.SetFromTransformedBox(Stretched(own, place.scale), among, among);
        placed.AddTo(box);
        parts.push_back({std::move(mesh), place});
    }
    // The box told by the setup widens that of the meshes, and stands alone where no part gave
    // one.
    if (setup->hasMeshes || box.IsEmpty()) setup->box.AddTo(box);
    const BBox whole = GetScaledBox();
    // The farthest corner from the origin, not from the middle of the box: one from the origin to
    // (3, 4, 0) has a reach of 5. An empty box leaves it at 0.
    for (int corner = 0; corner < 8 && !whole.IsEmpty(); corner++)
        reach = std::max(reach, whole.GetCorner(corner).Length());
    return true;
}

BBox SetupObject::GetScaledBox() const {
    return Stretched(box, scale);
}

Position SetupObject::PlaceOf(const Part& part) const {
    Position place = position;
    // The part's offset is stretched in the object's axes before the object's frame turns it. A
    // Position holds no scale, so whoever needs the size asks ScaleOf as well.
    place.frame.origin = position.frame.LocalToGlobal(part.place.origin.ScaledBy(scale));
    place.frame.SetRotation(Quaternion::Multiply(position.frame.GetRotation(), part.place.rotation));
    return place;
}

// --- in the world ---------------------------------------------------------------------------------------------------

void SetupObject::EnterWorld(CellBase& newCell, const Frame& frame) {
    // One that is in a cell already stays there; it has to leave before it can enter elsewhere.
    if (cell) return;
    position = Position(newCell.GetCellId(), frame);
    cell = &newCell;
    cell->Enter(this);
    RelinkByBox();
}

void SetupObject::LeaveWorld() {
    // The cell is forgotten before it is told, so the object counts as out of the world while the
    // cell lets go of it. A second call finds no cell to tell, which lets the destructor call this
    // regardless.
    links.Clear();
    if (CellBase* const left = std::exchange(cell, nullptr)) left->Leave(this);
}

void SetupObject::ReEnterAtPosition() {
    LeaveWorld();
}

// What stands outdoors does not reach into rooms: a house would stand in its own.
void SetupObject::RelinkByBox() {
    CellArray touched, cells;
    FindTouchedCellsForBox(position, GetScaledBox(), touched);
    const bool isOutdoors = LandDefs::IsOutdoor(position.cellId);
    for (const auto& pair : touched.pairs) {
        if (!isOutdoors || LandDefs::IsOutdoor(pair.key)) cells.AddUnique(pair.key, pair.data);
    }
    links.Link(*this, cells);
}

void SetupObject::SetHidden(bool on) {
    // Watchers are told before it is hidden and after it is shown again, so both times they find
    // an object that is not hidden.
    if (on && cell) cell->NotifyWatchers(*this, CellChange::IsGone);
    isHidden = on;
    if (!on && cell) cell->NotifyWatchers(*this, CellChange::IsThere);
}

// --- who comes by ---------------------------------------------------------------------------------------------------

StepResult SetupObject::CollideMeshes(Transition& transition) const {
    SpherePath& path = transition.path;
    // Set for the trees alone and put back below. The loop ends by its condition and not by a
    // return, so that the old value is restored after a hit, too.
    const bool before = std::exchange(path.checksBuilding, true);  // there may be rooms in it
    StepResult result = StepResult::Ok;
    for (size_t i = 0; i < parts.size() && result == StepResult::Ok; i++) {
        const BSPTree& tree = parts[i].mesh->data->tree;
        if (tree.IsEmpty()) continue;
        // The body's spheres are set anew for each part, as each tree has its own axes and scale.
        path.UpdateGlobalSpheres(PlaceOf(parts[i]), ScaleOf(parts[i]));
        result = tree.CollisionSphereTest(transition, {});
    }
    path.checksBuilding = before;
    return result;
}

template <class Shape>
StepResult SetupObject::CollideShapes(Transition& transition, const std::vector<Shape>& shapes) const {
    for (const Shape& shape : shapes) {
        const StepResult result = TestTransition(transition, shape, position, scale, false);
        if (result != StepResult::Ok) return result;
    }
    return StepResult::Ok;
}

StepResult SetupObject::FindCollisions(Transition& transition) {
    // An object linked to several cells may be asked by each of them; within one collision step
    // only the first question is answered in full.
    if (std::exchange(askedInStep, transition.CollisionStep()) == transition.CollisionStep()) return StepResult::Ok;
    // A sphere taken into unevenly stretched axes would be none any more, so such things let
    // bodies through.
    if (isHidden || !NearlyEqual(scale.x, scale.y) || !NearlyEqual(scale.x, scale.z)) return StepResult::Ok;
    SpherePath& path = transition.path;
    const Vector offset = position.GetOffset(path.check);
    float bodyReach = 0;
    for (int i = 0; i < path.sphereCount; i++)
        bodyReach = std::max(bodyReach, path.spheres[i].center.Length() + path.spheres[i].radius);
    // As far as the two could meet in this step: a reach of 3, a body of 1 and a movement of 0.5
    // leave out what is more than 4.5 away.
    const float near = reach + bodyReach + path.Movement(0).Length();
    if (offset.LengthSquared() > near * near) return StepResult::Ok;

    const StepResult result = setup->hasMeshes           ? CollideMeshes(transition)
                              : setup->cylinders.empty() ? CollideShapes(transition, setup->spheres)
                                                         : CollideShapes(transition, setup->cylinders);
    // Only a moving body notes whom it met; a mere placement gets the result alone.
    if (result != StepResult::Ok && path.placementMode == PlacementMode::Moving)
        (void)transition.info.AddCollidedObject(*this, static_cast<int>(result));
    return result;
}

bool SetupObject::TestRay(LOSParameters& query) {
    if (isHidden || query.weenieFilter.IsInFirst(id)) return false;
    // Kinds that the ray passes through are missed, unless the second list names this very object.
    if ((query.physicsFilter.mask.bits & ethereal.mask.bits) != 0 && !query.weenieFilter.IsInSecond(id)) return false;
    // Into its own axes, past the boxes first: most objects are missed.
    Ray ray = query.workingRay;
    ray.origin += LandDefs::BlockOffset(position.cellId, query.workingCell);
    // The scale is the share of the ray up to the nearest hit so far. At 0.4, a ray of 100 is
    // followed for 40, so what lies behind an earlier hit drops out here.
    const float length = ray.length * query.scale;
    const Vector toObject = position.frame.origin - ray.origin;
    // The point of that stretch nearest to the object's origin; clamping keeps objects behind the
    // start or past the end from being measured against the endless line.
    const float along = std::clamp(toObject.Dot(ray.direction), 0.0f, length);
    if ((toObject - ray.direction * along).LengthSquared() > reach * reach) return false;

    bool isHit = false;
    const auto meet = [&](float fraction, const Vector& normal) {
        // Fractions are of the whole ray, so hits of different parts and objects can be compared.
        // At equal fractions the earlier one stays.
        if (fraction >= query.scale) return;
        query.scale = fraction;
        query.hitNormal = normal;
        isHit = true;
    };
    // Undoes the place, then the size: at a size of 2, a point 10 away lies at 5. Both ends are
    // converted, so a fraction along the local ray is the same along the real one. No axis of the
    // size may be 0.
    const auto toLocal = [&](const Position& place, const Vector& size) {
        const Vector perUnit{1 / size.x, 1 / size.y, 1 / size.z};
        return Ray::Between(place.frame.GlobalToLocal(ray.origin).ScaledBy(perUnit),
                            place.frame.GlobalToLocal(ray.GetEnd()).ScaledBy(perUnit));
    };
    for (const Part& part : parts) {
        const BSPTree& tree = part.mesh->data->tree;
        if (!setup->hasMeshes || tree.IsEmpty()) continue;
        float fraction;
        Vector normal;
        const Position place = PlaceOf(part);
        if (tree.RayTest(toLocal(place, ScaleOf(part)), fraction, normal))
            meet(fraction, place.frame.LocalToGlobalVec(normal));
    }
    if (setup->hasMeshes) return isHit;
    const Ray local = toLocal(position, scale);
    float fraction;
    // Cylinders and spheres report no normal, so a hit on them leaves the default one in the
    // query.
    for (const Cylinder& shape : setup->cylinders) {
        if (shape.IntersectRay(local, fraction)) meet(fraction, {});
    }
    for (const Sphere& shape : setup->spheres) {
        if (setup->cylinders.empty() && shape.IntersectRay(local, fraction)) meet(fraction, {});
    }
    return isHit;
}

// --- the picture ----------------------------------------------------------------------------------------------------

// How far away things keep their detail, and are seen at all, as the player chooses.
static float SceneryReach() {
    constexpr float Shares[] = {0.4f, 0.7f, 1};
    // A choice past the end of the list counts as the last one, the full distance.
    return Shares[std::min<size_t>(ChoiceOf(OptionNamed("SceneryDrawDistance")), std::size(Shares) - 1)];
}

bool SetupObject::UpdateViewDistance(const Position& viewer) {
    constexpr float SeenFrom = 115;  // sizes away: what is farther would be a few pixels
    // Stored for things out of sight, too. With a reach of 2 and a share of 0.4, something that
    // stands is seen up to 92 away, and something dynamic up to 230.
    viewDistance = std::max(0.0f, position.Distance(viewer));
    return !isHidden && viewDistance < SeenFrom * reach * (isDynamic ? 1 : SceneryReach());
}

// What stands on the ground throws its own shadow there, so it is asked for the place before it. High things reach out of
// the shadows of others.
float SetupObject::FindSunlight(const RenderFrame& frame) const {
    constexpr float High = 4, Before = 2;
    const LandscapeGrid& land = *LoadedWorld::Get()->landscape;
    if (isDynamic || GetScaledBox().max.z > High) return land.GetLightAt(position, isDynamic);
    Position before = position;
    before.frame.origin -= frame.lights.Sun().direction.Horizontal().Normalized() * (reach + Before);
    // The darker of the two places counts: 0.8 here and 0.3 before it give 0.3. The landscape is
    // not checked here; SunlightIn does that first.
    return std::min(land.GetLightAt(position, false), before.AdjustToOutside() ? land.GetLightAt(before, true) : 1);
}

// How much of it comes here. For what stands, that is asked when the light has changed.
float SetupObject::SunlightIn(const RenderFrame& frame) const {
    const LoadedWorld* const world = LoadedWorld::Get();
    if (!cell || !LandDefs::IsOutdoor(position.cellId) || !world || !world->landscape) return 1;
    const uint32_t now = world->landscape->LightStamp();
    // The exchange stands first, so the stamp is taken over for dynamic objects as well, which are
    // asked anew each time.
    if (std::exchange(lightStamp, now) != now || isDynamic) sunlight = FindSunlight(frame);
    return sunlight;
}

// Where something stands before the sun, things get less light. What moves has its own share of the sun then. All that
// stands has one sun, or the device would be told another one for each, and it is taken from the colours.
RGBAColor SetupObject::ColorIn(const RenderFrame& frame) const {
    constexpr float OfSun = 0.5f;  // falls on an upright thing
    RGBAColor out = color;
    // SunlightIn has to be called before the loop, as it refreshes the stored sunlight that the
    // loop reads.
    if (isDynamic || SunlightIn(frame) == 1) return out;
    const RGBAColor& ambient = frame.lights.Ambient();
    const Light& sun = frame.lights.Sun();
    const float strength = sun.intensity.base * OfSun;
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b}) {
        const float lit = strength * sun.diffuse.*channel, shade = ambient.*channel + 0.01f;
        // The light that is left as a share of the full light. With a shade of 0.2, a lit of 0.8
        // and half the sun, this is (0.2 + 0.4) / 1, or 0.6. The 0.01 in the shade keeps the
        // divisor from being 0 in full darkness.
        out.*channel *= (shade + lit * sunlight) / (shade + lit);
    }
    return out;
}

void SetupObject::SetUpLights(RenderFrame& frame, float share) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    frame.lights.GatherLights(position, reach, lights);
    frame.lights.SetupObjectLights(*device, frame.Viewer().cellId, position, reach, lights, share);
}

Matrix4 SetupObject::MatrixOf(const Part& part) const {
    const Vector size = ScaleOf(part);
    Matrix4 stretch;
    stretch.SetScale(size.x, size.y, size.z);
    // Size first, then place, the reverse of what TestRay undoes; stretching after the turn would
    // skew turned parts.
    return stretch * PlaceOf(part).frame.ToMatrix();
}

// Of three levels, the finest one is drawn within so many sizes, and the roughest beyond twice as many, or less.
float SetupObject::DetailFromHere() const {
    constexpr float FinestWithin = 4.5f;
    // With a reach of 2 and the full share, the detail is 1 up close, 0.5 at 9 and 0 from 18 on.
    // The least size of 0.1 keeps an object without a box from dividing by 0.
    return std::clamp(1 - viewDistance / (2 * FinestWithin * (isDynamic ? 1 : SceneryReach()) * std::max(reach, 0.1f)),
                      0.0f, 1.0f);
}

void SetupObject::BeginBones(const RenderFrame& frame) const {
    RenderDevice* const device = RenderDevice::Get();
    // The device gets a pointer to the bones and no copy from here, so their owner has to keep
    // them while the parts are drawn. EndBones has to follow, or later draws would go by these
    // bones.
    if (device && !bones.empty())
        device->SetCurrentDrawId({frame.FrameNumber(), bones.data(), static_cast<uint32_t>(bones.size())});
}

void SetupObject::EndBones() const {
    RenderDevice* const device = RenderDevice::Get();
    if (device && !bones.empty()) device->SetCurrentDrawId({});
}

void SetupObject::AddShadow(RenderFrame& frame) {
    constexpr float InShade = 0.4f;  // where the ground is dark already
    // Reads the sunlight found last and does not ask again.
    if (LandDefs::IsOutdoor(position.cellId) && sunlight < InShade) return;
    SetUpLights(frame, 1);
    // Places count from the block of the object's cell, so the frame has to know the cell before
    // it gets matrices.
    frame.SetOriginCell(position.cellId);
    BeginBones(frame);
    for (const Part& part : parts)
        (void)part.mesh->AddShadow(frame, MatrixOf(part), {.detail = DetailFromHere()});
    EndBones();
}

void SetupObject::AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const {
    // The viewer may be in another block, so the eye is moved into the axes that the matrices of
    // the parts use.
    const Vector eye = frame.Viewer().frame.origin + LandDefs::BlockOffset(position.cellId, frame.Viewer().cellId);
    BeginBones(frame);
    for (const Part& part : parts)
        part.mesh->AddOutline(MatrixOf(part), eye, out);
    EndBones();
}

void SetupObject::UpdateInScene(RenderFrame& frame, float fade) {
    // A dynamic object gets its share of the sun through the lights. What stands gets the full sun
    // here, and its shade through ColorIn instead, so it is not darkened twice.
    SetUpLights(frame, isDynamic ? SunlightIn(frame) : 1);
    frame.SetOriginCell(position.cellId);
    PartDraw draw{.detail = DetailFromHere(), .color = ColorIn(frame)};
    draw.color.a *= fade;
    BeginBones(frame);
    for (const Part& part : parts) {
        (void)part.mesh->SelectLod(frame, MatrixOf(part), draw);
        part.mesh->AddToPick(frame, static_cast<uint64_t>(id));
    }
    EndBones();
}
