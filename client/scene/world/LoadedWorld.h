#pragma once

// What of the world is loaded: rooms, the land around the viewer, and who knows the game's objects. There is one at a
// time, and the scene owns it. Everybody finds cells through the functions below; without a world there are none.

#include "client/physics/TransitionPool.h"
#include "core/HashTable.h"
#include "core/RefCounted.h"
#include "core/math/Position.h"

class CellBase;
class LOSParameters;
class LandCell;
class LandscapeGrid;
class SceneObjects;
class WorldCell;

class LoadedWorld : private CollisionCells {
public:
    using CellTable = HashTable<uint32_t, RefHandle<WorldCell>>;

    LoadedWorld();
    LoadedWorld(const LoadedWorld&) = delete;
    LoadedWorld& operator=(const LoadedWorld&) = delete;
    ~LoadedWorld() override;

    static LoadedWorld* Get() { return current; }

    CellTable loadedCells{256};
    CellTable releasedCells{256};  // until the next update; who needs one meanwhile has it back as it was
    LandscapeGrid* landscape = nullptr;
    SceneObjects* objects = nullptr;
    TransitionPool moves;
    Vector wind;  // metres a second, for what sways in it

    // Cells that are released go. What belongs to the others is made, and what waited for them enters.
    void UpdateLoadedCells();
    void DropReleasedCells();
    // Of a query that goes from cell to cell and comes to each once.
    uint32_t NextWalk() { return ++lastWalk; }

private:
    CollisionCell* CollectCellsForPath(CellArray& cells, SpherePath& path) override;

    static inline LoadedWorld* current = nullptr;
    uint32_t lastWalk = 0;
};

// None of these loads anything; null when there is no such cell, or it is not loaded.
CellBase* GetCell(uint32_t cellId);
LandCell* GetOutdoorCell(uint32_t cellId);
WorldCell* GetLoadedIndoorCell(uint32_t cellId);
// The room that holds a place, which is measured from the room's own block.
WorldCell* FindLoadedIndoorCellContaining(const Vector& point);
// The cell that holds a place which was moved a little from where its own cell is: through a door, say. Where none
// does, it is that one.
CellBase* FindCellOf(const Position& place);

// Rooms are loaded where they are needed.
RefHandle<CellBase> FetchCell(uint32_t cellId);
WorldCell* GetOrLoadIndoorCell(uint32_t cellId);
void LoadCellList(std::span<const uint32_t> cellIds);
void ReleaseCellList(std::span<const uint32_t> cellIds);

// Of the land, or of the room when the place lies in one: triangles that reach into a sphere around it, three corners
// each, measured from the block of the place. Marks are cut out of them.
void CollectGroundTriangles(const Position& place, float radius, std::vector<Vector>& corners);

// Follows the query's start ray through all cells in its way. False when its start is not loaded; else the query tells
// what it met.
bool TraceLineOfSight(LOSParameters& query);
