#pragma once

// Finds the cells that something touches: a box that stands at a position. Outdoors these are the squares under it,
// with the rooms that open there, whether loaded or not; from a room, it goes through portals that the box reaches
// through.

#include <span>

#include "client/physics/CollisionCell.h"
#include "core/math/BBox.h"
#include "core/math/Position.h"

class CellBase;
class SpherePath;

class CellQuery {
public:
    // The box and the point are in the coordinates of the block that `cellId` belongs to. Cells come to those that are
    // in the list already.
    CellQuery(uint32_t cellId, const BBox& box, const Vector& point, CellArray& cells);

    void FindTouchedCells();
    // The one that holds the point; null when it is not loaded.
    CellBase* ContainingCell() const { return containing; }
    bool ReachesRooms() const { return reachesRooms; }

    // --- for cells that it comes to ---
    uint32_t Walk() const { return walk; }
    Vector PointFrom(uint32_t otherCell) const { return point + LandDefs::BlockOffset(otherCell, cellId); }
    BBox BoxFrom(uint32_t otherCell) const;
    // Null when it is not loaded.
    void AddCell(uint32_t id, CellBase* cell);
    void OfferPoint(CellBase& cell);
    // Once, however often it is called.
    void CollectOutdoorCells();

private:
    void CollectOutdoorCell(int32_t x, int32_t y);

    const uint32_t cellId;
    const BBox box;
    const Vector point;
    CellArray& cells;
    CellBase* containing = nullptr;
    const uint32_t walk;
    bool isOutdoorDone = false;
    bool reachesRooms = false;
};

// Shapes are given in the position's axes.
void FindTouchedCellsForSpheres(const Position& position, std::span<const Sphere> spheres, CellArray& cells,
                                float scale = 1);
void FindTouchedCellsForPoints(const Position& position, std::span<const Vector> points, CellArray& cells);
inline void FindTouchedCellsForPoint(const Position& position, const Vector& point, CellArray& cells) {
    FindTouchedCellsForPoints(position, {&point, 1}, cells);
}
void FindTouchedCellsForBox(const Position& position, const BBox& box, CellArray& cells);
// Answers the cell that holds the path's check point, and marks the path when there are rooms among them.
CellBase* FindTouchedCellsForPath(CellArray& cells, SpherePath& path);
