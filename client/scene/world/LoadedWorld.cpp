/*
 * Keeps the loaded rooms in two tables and finds cells of both kinds for everybody.
 * GetOrLoadIndoorCell puts a room into loadedCells, ReleaseCellList moves it to releasedCells, and
 * DropReleasedCells lets it go; until then it can be taken back. Land cells are not kept here but
 * looked up in the landscape grid. The free functions reach all this through LoadedWorld::Get, so
 * they work on whichever world is current.
 */
#include "client/scene/world/LoadedWorld.h"

#include "client/data/FetchData.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/WorldCell.h"

LoadedWorld::LoadedWorld() : moves(*this) {
    current = this;
}

LoadedWorld::~LoadedWorld() {
    // The keys are copied first, because ReleaseCellList takes entries out of the table that would
    // be walked. It finds the world through Get, so current is cleared only afterwards.
    std::vector<uint32_t> all;
    for (const auto& node : loadedCells)
        all.push_back(node.key);
    ReleaseCellList(all);
    DropReleasedCells();
    if (current == this) current = nullptr;
}

CollisionCell* LoadedWorld::CollectCellsForPath(CellArray& cells, SpherePath& path) {
    return FindTouchedCellsForPath(cells, path);
}

// Objects that lose their room may look for others.
void LoadedWorld::DropReleasedCells() {
    // Starts from the beginning each time and holds the cell itself, so PrepareRelease may change
    // the table. Rooms that are released meanwhile go in the same loop.
    while (!releasedCells.IsEmpty()) {
        RefHandle<WorldCell> cell;
        releasedCells.Take(releasedCells.Begin()->key, cell);
        cell->PrepareRelease();
    }
}

void LoadedWorld::UpdateLoadedCells() {
    DropReleasedCells();
    // With the references copied, CreateObjects and UpdateObjects may load or release rooms
    // without upsetting the loop. A room loaded meanwhile has its turn at the next call.
    std::vector<RefHandle<WorldCell>> cells;
    for (const auto& node : loadedCells)
        cells.push_back(node.value);
    for (const RefHandle<WorldCell>& cell : cells) {
        cell->CreateObjects();
        cell->UpdateObjects();
    }
}

// --- finding cells --------------------------------------------------------------------------------------------------

CellBase* GetCell(uint32_t cellId) {
    if (LandDefs::IsOutdoor(cellId)) return GetOutdoorCell(cellId);
    return GetLoadedIndoorCell(cellId);
}

LandCell* GetOutdoorCell(uint32_t cellId) {
    const LoadedWorld* const world = LoadedWorld::Get();
    // Also null while the world has no landscape, as before SceneBase::Init and late in the
    // scene's destructor.
    return cellId && world && world->landscape ? world->landscape->FindCell(cellId) : nullptr;
}

WorldCell* GetLoadedIndoorCell(uint32_t cellId) {
    const LoadedWorld* const world = LoadedWorld::Get();
    // Looks in loadedCells alone: a room in releasedCells counts as not loaded, though it still
    // exists.
    const RefHandle<WorldCell>* const cell = world ? world->loadedCells.Find(cellId) : nullptr;
    return cell ? cell->Get() : nullptr;
}

WorldCell* FindLoadedIndoorCellContaining(const Vector& point) {
    if (!LoadedWorld::Get()) return nullptr;
    // The point is tried unchanged against the rooms, and the first in table order that holds it
    // wins.
    for (const auto& node : LoadedWorld::Get()->loadedCells) {
        if (node.value->ContainsPoint(point)) return node.value.Get();
    }
    return nullptr;
}

CellBase* FindCellOf(const Position& place) {
    CellBase* const cell = GetCell(place.cellId);
    if (!cell) return nullptr;
    if (WorldCell* const room = cell->AsIndoorCell()) {
        // Falls back to the room itself, so an indoor place gets null only when its own cell is
        // not loaded.
        WorldCell* const other = room->FindCellContaining(place.frame.origin);
        return other ? other : room;
    }
    for (const uint32_t id : cell->AsOutdoorCell()->connectedCells) {
        WorldCell* const room = GetLoadedIndoorCell(id);
        if (!room) continue;
        // The place is measured from its own block and the room from that of its id; without the
        // offset, a room in another block would be tested at the wrong spot.
        const Vector point = place.frame.origin - LandDefs::BlockOffset(place.cellId, id);
        if (WorldCell* const inside = room->FindCellContaining(point)) return inside;
    }
    return cell;
}

RefHandle<CellBase> FetchCell(uint32_t cellId) {
    // Land is not loaded here: null when the grid does not have the cell. A room is fetched but
    // not entered in loadedCells, so GetLoadedIndoorCell does not find it through this call.
    if (LandDefs::IsOutdoor(cellId)) return RefHandle<CellBase>::Share(GetOutdoorCell(cellId));
    return FetchReadyData<WorldCell>(cellId);
}

WorldCell* GetOrLoadIndoorCell(uint32_t cellId) {
    LoadedWorld* const world = LoadedWorld::Get();
    if (!world || LandDefs::IsOutdoor(cellId)) return nullptr;
    if (WorldCell* const loaded = GetLoadedIndoorCell(cellId)) return loaded;
    RefHandle<WorldCell> cell;
    // A released room is taken back before the database is asked; otherwise the same id could
    // stand in both tables. It has not been through PrepareRelease yet.
    if (!world->releasedCells.Take(cellId, cell)) cell = FetchReadyData<WorldCell>(cellId);
    if (!cell) return nullptr;
    world->loadedCells.Insert(cellId, cell);
    return cell.Get();
}

void LoadCellList(std::span<const uint32_t> cellIds) {
    for (const uint32_t id : cellIds)
        (void)GetOrLoadIndoorCell(id);
}

void ReleaseCellList(std::span<const uint32_t> cellIds) {
    LoadedWorld* const world = LoadedWorld::Get();
    for (const uint32_t id : cellIds) {
        RefHandle<WorldCell> cell;
        // Loads are not counted: one release is enough, however many callers asked for the room.
        // Ids that are not loaded are passed over.
        if (world && world->loadedCells.Take(id, cell)) world->releasedCells.Insert(id, std::move(cell));
    }
}

void CollectGroundTriangles(const Position& place, float radius, std::vector<Vector>& corners) {
    if (const WorldCell* const room = GetLoadedIndoorCell(place.cellId)) {
        std::vector<Vector> normals;
        (void)room->CollectTrianglesInBox(place, Vector{1, 1, 1} * radius, corners, normals, false);
        return;
    }
    const Sphere reach{{}, radius};
    CellArray cells;
    FindTouchedCellsForSpheres(place, {&reach, 1}, cells);
    for (const auto& pair : cells.pairs) {
        const LandCell* const land = GetOutdoorCell(pair.key);
        // Added to the place, the offset gives its coordinates in the land cell's block; taken
        // from a corner, it leads back. With -50 on x, a place at 60 is tested at 10, and a corner
        // at 12 comes out as 62.
        const Vector offset = LandDefs::BlockOffset(pair.key, place.cellId);
        for (const Polygon* triangle : land ? land->Triangles() : std::span<const Polygon* const>()) {
            if (!triangle || !triangle->SphereTouches({place.frame.origin + offset, radius})) continue;
            for (const Vector& corner : triangle->Corners())
                corners.push_back(corner - offset);
        }
    }
}

// --- looking --------------------------------------------------------------------------------------------------------

bool TraceLineOfSight(LOSParameters& query) {
    constexpr int MostCrossings = 200;  // of portals; a ray that goes round in a broken place ends
    query.PrepareWorkingRay();
    CellBase* cell = GetCell(query.startCell);
    if (!cell) return false;
    for (int i = 0; i < MostCrossings && cell; i++)
        cell = cell->TraceRay(query);
    // A cell is left over only when 200 steps did not finish the ray. The answer is then Unknown,
    // and the function still returns true.
    if (cell) query.EndIn(query.workingCell, LOSParameters::Result::Unknown);
    return true;
}
