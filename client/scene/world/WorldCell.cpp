/*
 * Binds a loaded room record to a mesh that other rooms may use too, then answers for the room
 * while it is in use. PostLoad joins the record's portals to the openings of the mesh and turns
 * properties and light descriptions into looks and lights. Bodies and rays are brought into the
 * room's own axes to be tested. The portals pass them on: CollectTouchedCells walks into the
 * neighbours itself, while TraceRay deals with one room and returns the next cell to its caller.
 * The portals hold bare pointers into the mesh, so they last from PostLoad until OnUnused.
 */
#include "client/scene/world/WorldCell.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/physics/Transition.h"
#include "client/qualities/appearance/AppearanceTable.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "core/ids/Maps.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"
#include "core/ids/Singles.h"
#include "core/math/PolygonProjector.h"

static const DataClass worldCell(WorldCell::Type, NewDataObject<WorldCell>);

// What stands in a room: things that the client makes, and lights.
enum RoomEntity : uint32_t { PlainThing = 0x40000001, RoomLight = 0x40000006, OtherPlainThing = 0x40000007 };

// --- its life -------------------------------------------------------------------------------------------------------

void WorldCell::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    out.Add(meshId);
    out.Add(surfaceId);
    entities.CollectDependencies(requestKind, out);
    properties.CollectDataIDs(out);
}

// Kept apart from CollectDependencies, which does not add the stab list, so a caller that wants
// the neighbours as well has to ask for both.
void WorldCell::CollectStabDependencies(QualifiedDataIDSet& out) const {
    for (const uint32_t id : stabList)
        out.Add(id, Type);
}

bool WorldCell::PostLoad() {
    // A record without an id skips this check; with one, its position must name the same cell.
    if (GetID() != 0 && position.cellId != GetID()) return false;
    worldMatrix = position.frame.ToMatrix();
    // The order matters: BindPortals reads the openings through Mesh(). When it fails, the mesh
    // and the portals bound so far stay until OnUnused or Reset lets go of them.
    if (!mesh.AcquireCellMesh(meshId) || !BindPortals()) return false;
    BBox box;
    Mesh()->GetSavedBounds(box);
    bounds.Reset();
    bounds.SetFromTransformedBox(box, position, position);
    ApplyProperties();
    CreateLights();
    return true;
}

// The record and the mesh are made apart, and have to agree.
bool WorldCell::BindPortals() {
    const PolygonArray& openings = Mesh()->portals;
    // The lists must be equally long, but not in the same order, since `polygon` picks the
    // opening. With 3 openings the indices 0 to 2 are good and 3 fails the load.
    if (portals.size() != openings.Count()) return false;
    for (CellPortal& portal : portals) {
        if (portal.polygon >= openings.Count()) return false;
        portal.opening = &openings[portal.polygon];
    }
    return true;
}

// The pointers are cleared before the mesh is released, because they lead into its polygons. The
// portals themselves stay in the record, so a later PostLoad can bind them again.
void WorldCell::OnUnused() {
    for (CellPortal& portal : portals)
        portal.opening = nullptr;
    lights.clear();
    mesh.Release();
    appearanceKey = NoAppearance;
}

void WorldCell::Reset() {
    // The objects go first, while the room still has its mesh and portals. The destructor comes
    // through here too, hence the qualified calls, which do not depend on virtual dispatch.
    ownObjects.clear();
    WorldCell::OnUnused();
    surfaceId = 0;
    appearanceValue = 0;
    CellRecord::Reset();
}

const CellMesh* WorldCell::Mesh() const {
    return static_cast<const CellMesh*>(mesh.GetEntry());
}

void WorldCell::CreateLights() {
    // Starting from an empty list keeps a second call from doubling the lights. One whose
    // properties cannot be read is left out.
    lights.clear();
    for (const EntityDesc& entity : entities.entities) {
        if (entity.kind != RoomLight) continue;
        const RefHandle<Light> light = MakeRef<Light>();
        light->cellId = GetCellId();
        light->position = entity.frame.origin;
        if (light->ReadFrom(entity.properties)) lights.push_back(light);
    }
}

void WorldCell::ApplyProperties() {
    const PropertyGroup* const group = properties.FindGroup(property_group::Rooms);
    // Without the group the fields keep what they had, and no appearance is applied.
    if (!group) return;
    for (const BaseProperty& property : group->properties) {
        const BasePropertyValue& value = property.Value();
        int32_t number;
        DataIDValue id;
        switch (property.GetName()) {
            case property::CellAppearance:
                if (value.Get(number)) appearanceKey = static_cast<uint32_t>(number);
                break;
            case property::CellAppearanceValue: (void)value.Get(appearanceValue); break;
            case property::CellSurface:
                if (value.Get(id)) surfaceId = static_cast<DataID>(id);
                break;
            case property::CellLighting: (void)value.Get(lightingKind); break;
            case property::CellDetail: (void)value.Get(detailKind); break;
            default: break;
        }
    }
    // Waits until the whole group is read, since the key and its strength are separate properties
    // and may come in either order.
    ApplyCellAppearance();
}

// Rooms of the same mesh may look apart.
void WorldCell::ApplyCellAppearance() {
    if (appearanceKey == NoAppearance) return;
    AppliedAppearanceList changes;
    const auto table = MapAndGetDataObject(single::RoomLooks, id_map::Singles, AppearanceTable::Type);
    if (!table || !static_cast<AppearanceTable&>(*table).Apply({appearanceKey, appearanceValue}, changes, false)) {
        return;
    }
    // The flags name what stays shared. Only Data does here, so the materials below change for
    // this room and not for others with the same mesh.
    if (!mesh.SelectKind(PartArrayCopy::Data)) return;
    for (const AppearanceModification& change : changes.modifications) {
        auto modifier = FetchData<MaterialModifier>(change.first);
        auto material = FetchData<Material>(change.second);
        // A change that lacks its modifier or material is passed over, and the rest still apply.
        if (modifier && material) (void)mesh.ApplyToInstance(change.slot, modifier, material, change.target);
    }
}

bool WorldCell::TakeOwnVertices() {
    const PartArrayCopy* const own = mesh.GetObject();
    // An instance that does not share Vertices already has its own and is kept as it is. Otherwise
    // one is selected that shares everything named but the vertices.
    const bool hasThem = own && !(own->ShareFlags() & PartArrayCopy::Vertices);
    return hasThem || mesh.SelectKind(PartArrayCopy::Data | PartArrayCopy::Materials);
}

void WorldCell::LoadNeighbours() {
    (void)GetOrLoadIndoorCell(GetCellId());
    LoadCellList(stabList);
    if (seesOutside && LoadedWorld::Get()->landscape) LoadedWorld::Get()->landscape->LoadIndoorCells();
}

// The counterpart of LoadNeighbours: the room itself, its stab list and, if it sees outside, the
// landscape's cells. Whatever is added to one has to be added to the other.
void WorldCell::ReleaseNeighbours() {
    const uint32_t own = GetCellId();
    ReleaseCellList({&own, 1});
    ReleaseCellList(stabList);
    if (seesOutside && LoadedWorld::Get()->landscape) LoadedWorld::Get()->landscape->ReleaseAllIndoorCells();
}

void WorldCell::CreateObjects() {
    // PrepareRelease only parks the objects, so a room that comes back wakes them here instead of
    // making them twice. If none could be made the last time, the list is empty and it tries
    // again.
    if (!ownObjects.empty()) {
        for (const auto& object : ownObjects) {
            object->ClearParked();
            if (!object->IsLinkedToCells()) object->RelinkByBox();
        }
        return;
    }
    SceneObjects* const maker = LoadedWorld::Get()->objects;
    for (const EntityDesc& entity : entities.entities) {
        if (!maker || (entity.kind != PlainThing && entity.kind != OtherPlainThing)) continue;
        std::unique_ptr<IWorldObject> object = maker->CreateWorldObjectFromDesc(entity);
        if (!object) continue;
        object->EnterWorld(*this, entity.frame);
        ownObjects.push_back(std::move(object));
    }
}

void WorldCell::PrepareRelease() {
    CellBase::PrepareRelease();
    DetachDrawEntries();
    for (const auto& object : ownObjects)
        object->SetParked();
}

// --- what it is like ------------------------------------------------------------------------------------------------

float WorldCell::GetDetail() const {
    constexpr uint32_t Half = 0x40000003, Least = 0x40000004;
    // Any other kind, the default 0x40000002 among them, means full detail.
    return detailKind == EnumValue{Half} ? 0.5f : detailKind == EnumValue{Least} ? 0.0f : 1.0f;
}

bool WorldCell::HasOutdoorPortal() const {
    return std::ranges::any_of(portals,
                               [](const CellPortal& portal) { return portal.otherCell == CellPortal::Outdoors; });
}

// The point is given in the axes of the block. A room without a mesh contains nothing.
bool WorldCell::ContainsPoint(const Vector& point) const {
    return Mesh() && Mesh()->inside.ContainsPoint(position.frame.GlobalToLocal(point));
}

WorldCell* WorldCell::FindCellContaining(const Vector& point) {
    if (ContainsPoint(point)) return this;
    for (const uint32_t id : stabList) {
        // Looks only among loaded cells and loads none, so a point in a listed room that is not
        // there yet gives null.
        WorldCell* const cell = GetLoadedIndoorCell(id);
        if (cell && cell->ContainsPoint(point)) return cell;
    }
    return nullptr;
}

bool WorldCell::GetBoundingPlanes(DynArray<Plane>& planes) const {
    planes.Clear();
    if (!Mesh() || !Mesh()->inside.GatherPlanes(planes)) return false;
    for (Plane& plane : planes) {
        // Transform writes into the plane that it is called on, so it needs a copy to read from.
        const Plane local = plane;
        plane.Transform(local, position, position);
    }
    return true;
}

void WorldCell::CollectProperties(PropertyCollection& out, const Position& place) const {
    CellBase::CollectProperties(out, place);
    const DataID infoId = (GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex;
    if (const auto info = FetchData<LandBlockInfo>(infoId)) out.Merge(info->properties);
    out.Merge(properties);
}

bool WorldCell::CollectTrianglesInBox(const Position& place, const Vector& halfSize, std::vector<Vector>& places,
                                      std::vector<Vector>& normals, bool staysInCell) const {
    const auto* const geometry = Mesh();
    if (!geometry || !geometry->HasVertices() || !geometry->data->levels || geometry->data->levels->levels.empty())
        return false;
    const Vector center = position.LocalToLocal(place, {});
    // `halfSize` is not turned along with the centre: the box lies along the axes of this room,
    // whatever way `place` faces.
    const BBox wanted{center - halfSize, center + halfSize};
    const VertexBuffer& vertices = *geometry->vertices;
    const bool hasNormals = vertices.Layout().format & platform::VertexNormal;
    for (const DynamicBuffer& batch : geometry->data->levels->levels[0].entries) {
        // Takes whole triangles only: of 7 indices, those from 0 and from 3 are used and the last
        // is left. A batch without indices is skipped.
        for (uint32_t i = 0; batch.indices && i + 2 < batch.indices->Count(); i += 3) {
            Vector corners[3];
            BBox box;
            for (uint32_t j = 0; j < 3; j++) {
                corners[j] = vertices.Position(batch.indices->Index(i + j));
                box.AddPoint(corners[j]);
            }
            // Compares boxes, so a slanting triangle may be taken although only its box touches
            // the wanted one.
            if (!box.Overlaps(wanted, 0)) continue;
            const Vector flat = (corners[1] - corners[0]).Cross(corners[2] - corners[0]).Normalized();
            for (uint32_t j = 0; j < 3; j++) {
                Vector normal = flat;
                const uint8_t* const vertex = vertices.Vertex(batch.indices->Index(i + j));
                // The vertex's own normal replaces the flat one where the format has it. It is
                // copied as bytes because it lies at an offset in a raw vertex.
                if (hasNormals) std::memcpy(&normal, vertex + vertices.Layout().normal, sizeof(normal));
                places.push_back(position.frame.LocalToGlobal(corners[j]));
                normals.push_back(position.frame.LocalToGlobalVec(normal));
            }
        }
    }
    for (const CellPortal& portal : portals) {
        // Neighbours are asked with `staysInCell` set, so the search goes one portal deep and
        // cannot run in circles.
        if (staysInCell || portal.otherCell == GetCellId()) continue;
        const WorldCell* const other = GetLoadedIndoorCell(portal.otherCell);
        BBox box;
        for (const Vector& corner : portal.opening->Corners())
            box.AddPoint(corner);
        if (other && box.Overlaps(wanted, 0))
            (void)other->CollectTrianglesInBox(place, halfSize, places, normals, true);
    }
    // Tells that there was geometry to search, not that a triangle was found.
    return true;
}

// --- bodies ---------------------------------------------------------------------------------------------------------

StepResult WorldCell::FindEnvCollisions(Transition& transition) {
    if (!Mesh() || Mesh()->roomTree.IsEmpty()) return StepResult::Ok;
    transition.path.UpdateGlobalSpheres(position, {1, 1, 1});
    const StepResult result = Mesh()->roomTree.CollisionSphereTest(transition, {});
    if (result != StepResult::Ok && !transition.Has(movement_flag::OnGround)) {
        transition.info.hitsEnvironment = true;
        // Straight up stands in when the tree test left no valid normal.
        if (!transition.info.isCollisionNormalValid) transition.info.SetNormalizedDirection({0, 0, 1});
    }
    return result;
}

void WorldCell::CollectTouchedCells(CellQuery& query) {
    // Stamps the room and tests the old stamp in one step, before any portal is followed, so rooms
    // that lead back to each other end the walk. In walk 7 a new room goes from 0 to 7 and goes
    // on; met again, it finds 7 and returns. A walk must not be numbered 0, the stamp of a room
    // never visited.
    if (std::exchange(walkStamp, query.Walk()) == query.Walk()) return;
    query.OfferPoint(*this);
    for (const CellPortal& portal : portals) {
        if (!IsReached(portal, query)) continue;
        if (portal.otherCell == CellPortal::Outdoors) {
            query.CollectOutdoorCells();
            continue;
        }
        WorldCell* const other = GetLoadedIndoorCell(portal.otherCell);
        // A neighbour that is not loaded is still added, with a null pointer; only the walk stops
        // there.
        query.AddCell(portal.otherCell, other);
        if (other) other->CollectTouchedCells(query);
    }
}

// Cuts the opening down to what lies in the box.
bool WorldCell::IsReached(const CellPortal& portal, const CellQuery& query) const {
    constexpr float Slack = 0.01f;
    if (!portal.opening) return false;
    const BBox box = query.BoxFrom(GetCellId());
    const float away = portal.opening->plane.Distance(position.frame.GlobalToLocal(box.GetCenter()));
    // A cheap test before the cutting. A box of half size (2, 3, 6) reaches 7 from its centre, so
    // a plane farther than 7 plus Tolerance, on either side, cannot touch it.
    if (std::fabs(away) > box.GetHalfSize().Length() + Tolerance) return false;
    // Shared by all rooms and calls: its content is good only until the next call, and two threads
    // must not be in here at once.
    static PolygonProjector rest;  // keeps its memory
    rest.Project(*portal.opening, worldMatrix);
    for (int i = 0; i < 6; i++) {
        Plane face = box.GetFacePlane(i);
        // Negating both parts turns the plane round without moving it, so what lies behind it is
        // outside the box.
        face.normal = -face.normal;
        face.d = -face.d;
        // Each cut works on what the last one left. Some piece of the opening must therefore lie
        // within all six faces together, not just within each by itself.
        const PlaneCut cut = Polygon::ClipByPlane(rest, face, false, Slack);
        if (cut == PlaneCut::Nothing || cut == PlaneCut::Behind) return false;
    }
    return true;
}

bool WorldCell::IsReachedFromOutside(const CellQuery& query) const {
    // Needed besides the portals, as a query may stand wholly inside and touch no opening.
    if (ContainsPoint(query.PointFrom(GetCellId()))) return true;
    return std::ranges::any_of(portals, [&](const CellPortal& portal) {
        return portal.otherCell == CellPortal::Outdoors && IsReached(portal, query);
    });
}

// --- looks ----------------------------------------------------------------------------------------------------------

Ray WorldCell::ToLocal(const Ray& ray) const {
    // The length is carried over as it is, so a fraction found in these axes holds for the
    // original ray too.
    return {position.frame.GlobalToLocal(ray.origin), position.frame.GlobalToLocalVec(ray.direction), ray.length};
}

// Openings face into their room, so a ray comes in along their normal and leaves against it.
bool WorldCell::FindEntry(const Ray& ray, uint32_t fromCell, float& fraction) const {
    Ray seen = ray;
    seen.origin += LandDefs::BlockOffset(GetCellId(), fromCell);
    const Ray local = ToLocal(seen);
    bool comesIn = false;
    for (const CellPortal& portal : portals) {
        float part;
        if (portal.otherCell != CellPortal::Outdoors || !portal.opening) continue;
        // With a normal of (0, 1, 0), a ray along (0, 1, 0) gives 1 and comes in; one along (0,
        // -1, 0) gives -1 and is leaving.
        if (portal.opening->plane.normal.Dot(local.direction) <= 0) continue;
        // `fraction` is both limit and result, so the caller must set it first. From 1, openings
        // at 0.6 and 0.4 leave 0.4.
        if (!portal.opening->RayHit(local, part) || part >= fraction) continue;
        fraction = part;
        comesIn = true;
    }
    return comesIn;
}

// By the tree, or in what is drawn.
bool WorldCell::TraceWalls(const LOSParameters& query, const Ray& local, float& fraction, Vector& normal) const {
    // Both ways need the mesh, which TraceRay checks before it calls.
    if (query.mode != LOSParameters::Triangles) return Mesh()->roomTree.RayTest(local, fraction, normal);
    RayHit hit;
    if (!Mesh()->IntersectDrawn(local, hit)) return false;
    fraction = hit.fraction;
    normal = hit.normal;
    return true;
}

const CellPortal* WorldCell::FindExit(const Ray& local, float& fraction) const {
    const CellPortal* exit = nullptr;
    for (const CellPortal& portal : portals) {
        float part;
        if (!portal.opening || portal.opening->plane.normal.Dot(local.direction) >= 0) continue;
        if (!portal.opening->RayHit(local, part) || part >= fraction) continue;
        fraction = part;
        exit = &portal;
    }
    return exit;
}

CellBase* WorldCell::TraceRay(LOSParameters& query) {
    using Result = LOSParameters::Result;
    const Ray local = ToLocal(query.workingRay);
    const bool seesWalls = query.mode != LOSParameters::ToPortal && query.mode != LOSParameters::ToOutside;
    bool isHit = false;
    float fraction;
    Vector normal;
    if (seesWalls && Mesh() && TraceWalls(query, local, fraction, normal) && fraction < query.scale) {
        query.scale = fraction;
        query.hitNormal = position.frame.LocalToGlobalVec(normal);
        isHit = true;
    }
    // Comes after the walls, which have already shortened `scale`, so that objects are measured
    // against the nearest wall.
    if (query.mode == LOSParameters::Normal) isHit |= TestObjects(query);
    // FindExit works on `scale` itself. With a wall at 0.5, an opening at 0.7 is ignored and the
    // ray is blocked; one at 0.3 becomes the new scale, and the wall behind it no longer counts.
    const CellPortal* const exit = query.followsPortals ? FindExit(local, query.scale) : nullptr;
    if (!exit) {
        query.EndIn(GetCellId(), isHit ? Result::Blocked : Result::Clear);
        return nullptr;
    }

    Ray rest = query.workingRay;
    rest.origin = rest.PointAt(rest.length * query.scale);
    // A ray of length 10 that leaves at 0.3 starts again 3 further on, with 7 to go.
    rest.length *= 1 - query.scale;
    const bool leadsOutside = exit->otherCell == CellPortal::Outdoors;
    uint32_t nextId = leadsOutside ? GetCellId() : exit->otherCell;
    // Changes the id and the origin together, starting from this room's id, so that the rest of
    // the ray fits the outdoor cell it enters.
    if (leadsOutside) (void)Position::AdjustToOutside(nextId, rest.origin);
    CellBase* const next = GetCell(nextId);
    // ToPortal ends at the first opening; ToOutside passes from room to room until one leads
    // outdoors or to a cell that is not there.
    if (query.mode == LOSParameters::ToPortal || (query.mode == LOSParameters::ToOutside && (leadsOutside || !next))) {
        query.index = static_cast<int32_t>(exit - portals.data());
        query.hitNormal = exit->opening->plane.normal;
        query.EndIn(GetCellId(), Result::Blocked);
        return nullptr;
    }
    // From here the scale counts along the rest of the ray, so it starts whole again for the next
    // cell.
    query.scale = 1;
    if (!next) {
        query.EndIn(GetCellId(), Result::Clear);
        return nullptr;
    }
    query.workingRay = rest;
    query.workingCell = nextId;
    // A cell means that the caller has to go on there with the new working ray. Each null return
    // above has called EndIn first.
    return next;
}
