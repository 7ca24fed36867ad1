#pragma once

// The places that a body moves through, as collision sees them: rooms, and squares of the land. The world's cells
// implement this.

#include "client/physics/StepResult.h"
#include "core/PairArray.h"

class SpherePath;
class Transition;

class CollisionCell {
public:
    virtual ~CollisionCell() = default;

    virtual uint32_t GetCellId() const = 0;
    // What the body meets where the transition's path has it now: first the cell's own walls or ground, then the
    // objects in the cell.
    virtual StepResult FindObjectCollisions(Transition& transition) = 0;
};

using CellArray = PairArray<CollisionCell*>;

class CollisionCells {
public:
    virtual ~CollisionCells() = default;

    // Adds the cells that the path's global spheres touch, those that are not loaded with null, and marks the path when
    // one of them is a room (SpherePath::hitsInterior). Answers the cell that holds the path's check point; null when
    // none does that is loaded.
    virtual CollisionCell* CollectCellsForPath(CellArray& cells, SpherePath& path) = 0;
};
