/*
 * Lists the cells that a box touches, and finds the one that holds a given point. The free
 * functions put a box around their shapes and run one CellQuery with it. The query and the rooms
 * then call each other: it adds a room and asks it to go on, and the room adds its neighbours
 * through the query. Box and point stay in the start cell's block, and BoxFrom shifts the box for
 * a cell of another. The results are complete only once FindTouchedCells has returned.
 */
#include "client/scene/world/CellQuery.h"

#include "client/physics/SpherePath.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

CellQuery::CellQuery(uint32_t startCell, const BBox& wholeBox, const Vector& innerPoint, CellArray& found)
    : cellId(startCell),
      box(wholeBox),
      point(innerPoint),
      cells(found),
      walk(LoadedWorld::Get() ? LoadedWorld::Get()->NextWalk() : 0) {}

void CellQuery::FindTouchedCells() {
    if (LandDefs::IsOutdoor(cellId)) return CollectOutdoorCells();
    WorldCell* const room = GetLoadedIndoorCell(cellId);
    // A room that is not loaded is still listed, with null, but the search cannot go on through
    // it.
    AddCell(cellId, room);
    if (room) room->CollectTouchedCells(*this);
}

BBox CellQuery::BoxFrom(uint32_t otherCell) const {
    const Vector offset = LandDefs::BlockOffset(otherCell, cellId);
    return {box.min + offset, box.max + offset};
}

void CellQuery::AddCell(uint32_t id, CellBase* cell) {
    cells.AddUnique(id, cell);
    reachesRooms |= !LandDefs::IsOutdoor(id);
}

// There is land below a room, too: the room counts.
void CellQuery::OfferPoint(CellBase& cell) {
    // The first room that holds the point stays. Land gives way to a room, but never replaces what
    // was found before it.
    if (containing && (containing->AsIndoorCell() || cell.AsOutdoorCell())) return;
    if (cell.ContainsPoint(PointFrom(cell.GetCellId()))) containing = &cell;
}

void CellQuery::CollectOutdoorCells() {
    // Marked as done before the work starts, so that a room reached from the land which asks for
    // the land again returns at once instead of going round for ever.
    if (std::exchange(isOutdoorDone, true) || !LandDefs::IsValidCellId(cellId)) return;
    int32_t middleX, middleY, firstX, firstY, lastX, lastY;
    (void)LandDefs::GetOutdoorCellXY(cellId, box.GetCenter(), middleX, middleY);
    (void)LandDefs::GetOutdoorCellXY(cellId, box.min, firstX, firstY);
    (void)LandDefs::GetOutdoorCellXY(cellId, box.max, lastX, lastY);
    // What reaches beyond the edge of the world still stands on what lies before it. Nothing is larger than a few
    // blocks, whatever its scale claims.
    const int32_t reach = 2 * LandDefs::CellsPerBlockSide();
    // The squares are bounded by the box, by the reach around its middle and by the world. If a
    // block had 8 squares a side, the reach would be 16, and a middle of 5 would allow 0 to 21 at
    // most. Where first ends up above last, nothing is collected.
    firstX = std::max({firstX, middleX - reach, 0});
    firstY = std::max({firstY, middleY - reach, 0});
    lastX = std::min({lastX, middleX + reach, LandDefs::GridWidth() - 1});
    lastY = std::min({lastY, middleY + reach, LandDefs::GridHeight() - 1});
    for (int32_t x = firstX; x <= lastX; x++) {
        for (int32_t y = firstY; y <= lastY; y++)
            CollectOutdoorCell(x, y);
    }
}

void CellQuery::CollectOutdoorCell(int32_t x, int32_t y) {
    const uint32_t id = LandDefs::CellIdFromGlobalXY(x, y);
    LandCell* const land = GetOutdoorCell(id);
    AddCell(id, land);
    if (!land) return;
    OfferPoint(*land);
    for (const uint32_t roomId : land->connectedCells) {
        WorldCell* const room = GetLoadedIndoorCell(roomId);
        // Unlike the square itself, a room that is not loaded is left out here, for it cannot tell
        // whether the box reaches it.
        if (!room || !room->IsReachedFromOutside(*this)) continue;
        AddCell(roomId, room);
        room->CollectTouchedCells(*this);
    }
}

static void FindTouchedCells(uint32_t cellId, const BBox& box, CellArray& cells) {
    // The box's middle serves as the point, but these callers have no use for the containing cell.
    CellQuery(cellId, box, box.GetCenter(), cells).FindTouchedCells();
}

void FindTouchedCellsForSpheres(const Position& position, std::span<const Sphere> spheres, CellArray& cells,
                                float scale) {
    BBox box;
    for (const Sphere& sphere : spheres) {
        // Only the centre is turned, as a sphere looks the same from all sides. In an unturned
        // frame at the origin, a centre at height 1 with radius 0.5 and scale 2 spans heights 1 to
        // 3.
        const Vector center = position.frame.LocalToGlobal(sphere.center * scale);
        const Vector reach = Vector{1, 1, 1} * (sphere.radius * scale);
        box.AddPoint(center - reach);
        box.AddPoint(center + reach);
    }
    // Without spheres the box stays empty and the list is left as it was.
    if (!box.IsEmpty()) FindTouchedCells(position.cellId, box, cells);
}

void FindTouchedCellsForPoints(const Position& position, std::span<const Vector> points, CellArray& cells) {
    BBox box;
    for (const Vector& point : points)
        box.AddPoint(position.frame.LocalToGlobal(point));
    if (!box.IsEmpty()) FindTouchedCells(position.cellId, box, cells);
}

void FindTouchedCellsForBox(const Position& position, const BBox& box, CellArray& cells) {
    BBox placed;
    placed.SetFromTransformedBox(box, position, position);
    if (!placed.IsEmpty()) FindTouchedCells(position.cellId, placed, cells);
}

CellBase* FindTouchedCellsForPath(CellArray& cells, SpherePath& path) {
    BBox box;
    for (int i = 0; i < path.sphereCount; i++) {
        // These spheres are in place already, so neither frame nor scale is applied.
        const Vector reach = Vector{1, 1, 1} * path.globalSpheres[i].radius;
        box.AddPoint(path.globalSpheres[i].center - reach);
        box.AddPoint(path.globalSpheres[i].center + reach);
    }
    CellQuery query(path.check.cellId, box, path.CheckPoint(), cells);
    query.FindTouchedCells();
    path.hitsInterior = query.ReachesRooms();
    return query.ContainingCell();
}
