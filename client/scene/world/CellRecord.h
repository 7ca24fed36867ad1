#pragma once

// A room as it is stored: its mesh, the openings in it, and what can be seen from it.
//
// Rooms know each other by their full ids; stored are the halves that tell them apart within their block.

#include <vector>

#include "client/scene/land/EntityGroupDesc.h"

class Polygon;

struct CellPortal {
    static constexpr uint32_t Outdoors = 0;

    uint16_t polygon = 0;  // which of the mesh's portals it is
    uint32_t otherCell = Outdoors;
    uint16_t otherPortal = 0;  // of the other cell, by its place in that cell's list
    bool flag = false;
    std::vector<uint32_t> stabList;

    const Polygon* opening = nullptr;  // in the room's axes, while the room is in use

    bool Serialize(PackCursor& cursor, uint32_t cellId);
};

struct CellRecord {
    bool seesOutside = false;   // the land is loaded for who stands in it
    bool blocksView = false;    // its portals are not looked through; visibleCells tell what is seen
    bool needsOutside = false;  // who sees it sees the land
    DataID meshId = 0;
    std::vector<CellPortal> portals;
    std::vector<uint32_t> stabList;      // rooms that can be seen or reached from it
    std::vector<uint32_t> visibleCells;  // those that are looked at, where portals do not tell
    EntityGroupDesc entities;            // things and lights in it
    PropertyCollection properties;

    // The cell's id is that of the position.
    bool Serialize(PackCursor& cursor, Position& position);
    void Reset();
};
