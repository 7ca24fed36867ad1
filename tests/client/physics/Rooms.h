#pragma once

// Rooms and a piece of land to walk through, read from the text that rooms are made of:
//
//     rooms [
//         hall [
//             id [ 0x0A0A0100 ]
//             at [ 150 20 10  90 ]                    # in its block, with a heading
//             floor [ 0 0  8 0  8 4  5 4  5 7  0 7 ]  # from above, counterclockwise; what turns inward is cut apart
//             height [ 2.6 ]
//             door [ 1  1.5  0.9  2.1  passage ]      # in which wall, how far along it, width, height, where it leads
//             box [ 1 1 0  2 2 0.2 ]
//             surface [ 3 0 0  5 0 1  5 2 1  3 2 0 ]
//             post [ 4 2 0  0.15  2.6 ]               # place, radius, height
//             ball [ 6 2 0.4  0.4 ]
//         ]
//     ]
//     land [ 10  0.02 -0.01 ]                   # height, and how it rises to the east and north
//
// A door that leads nowhere leads outside. Trees are packed and read back before they are used.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/physics/BSPTree.h"
#include "client/physics/CollisionCell.h"
#include "core/document/PFileNode.h"
#include "core/math/Cylinder.h"
#include "core/math/Position.h"

class Room : public CollisionCell {
public:
    struct Door {
        Polygon polygon;
        std::string leadsTo;
        Room* other = nullptr;  // null for outside
    };

    std::string name;
    Position position;
    PolygonArray surfaces;
    BSPTree tree;
    PolygonArray shell;
    BSPTree inside;
    std::vector<Door> doors;
    std::vector<Cylinder> posts;
    std::vector<Sphere> balls;
    size_t packedBytes = 0;

    uint32_t GetCellId() const override { return position.cellId; }
    StepResult FindObjectCollisions(Transition& transition) override;
    // A point as it is seen from a cell's block.
    bool Contains(const Vector& point, uint32_t fromCell) const;
    bool Read(PFileNode& node);
};

// A square of the land.
class Ground : public CollisionCell {
public:
    Ground(uint32_t id, const Plane& groundPlane) : cellId(id), plane(groundPlane) {}
    uint32_t GetCellId() const override { return cellId; }
    StepResult FindObjectCollisions(Transition& transition) override;

private:
    uint32_t cellId;
    Plane plane;  // from the corner of its block
};

class Rooms : public CollisionCells {
public:
    // What is wrong is told by the document.
    bool Read(PFileNode& document);

    const std::vector<std::unique_ptr<Room>>& All() const { return rooms; }
    Room* Find(const std::string& name) const;
    bool HasLand() const { return hasLand; }
    float LandHeight(const Vector& place, uint32_t cellId) const;
    CollisionCell* CellAt(const Position& place);
    CollisionCell* CollectCellsForPath(CellArray& cells, SpherePath& path) override;

private:
    Ground* GroundAt(uint32_t cellId);
    void AddBehindDoors(CellArray& cells, Room& room, const SpherePath& path, bool& reachesOutside);

    std::vector<std::unique_ptr<Room>> rooms;
    bool hasLand = false;
    uint32_t landFrom = 0;  // the block from whose corner the land's height is told
    float height = 0, east = 0, north = 0;
    std::map<uint32_t, Ground> squares;
};
