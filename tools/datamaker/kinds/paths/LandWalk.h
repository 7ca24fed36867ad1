#pragma once

// A walk over all land blocks of the current region that one may enter, and through their rooms. What it finds becomes
// path maps.
//
// The land is loaded around the walker as in the game. Open ground he sees; where things stand, he feels his way. Rooms
// have nets of their own, which lie as the house does and reach a little out of its doors. There they meet the ground
// outside.

#include <map>
#include <memory>
#include <span>
#include <vector>

#include "client/objects/world/PlainObjects.h"
#include "client/physics/paths/PathMap.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "tools/datamaker/kinds/paths/WalkNet.h"

class LandWalk {
public:
    LandWalk();
    ~LandWalk();

    void Go();
    std::vector<std::unique_ptr<PathMap>> MakeMaps();

private:
    using Outline = std::vector<Vector>;
    enum class Kind : uint8_t { Ground, Room, Water };
    struct Node {
        uint32_t block;
        PathGround ground = {};
        std::vector<uint32_t> cells = {};  // that it reaches into
        Vector middle = {};
        uint32_t cell = 0;  // in which that lies
        Kind kind = Kind::Ground;
        bool isOnIsland = false;
    };
    // What two nodes have in common: from one place to another, seen from the first node's block.
    struct Passage {
        uint32_t from, to;
        Vector begin, end;
    };
    // At the edge of a field, in the net that all land shares.
    struct EdgeSpot {
        int32_t x, y;
        float height;
        uint32_t node;
    };
    // Of a node in a house or in water, where it reaches outside.
    struct DoorSpot {
        uint32_t node;
        Position place;
    };

    void WalkGround(const LandscapeBlock& land, std::span<const DoorSpot> doorsteps);
    // At a spot of the block; false where it is not open.
    using FindOpenPlace = bool(const LandBlock& land, int32_t x, int32_t y, Vector& place);
    bool IsOpenField(const LandBlock& land, int32_t column, int32_t row, FindOpenPlace* find) const;
    void AddOpenField(const LandBlock& land, int32_t column, int32_t row, Kind kind);
    void AddWater(const LandBlock& land);
    void MarkThings(const LandscapeBlock& land, uint32_t block);
    void MarkRooms(const LandscapeBlock& land);
    const std::vector<Outline>& ShapeOf(uint32_t setupId);
    void WalkHouses(const LandscapeBlock& land);
    void WalkHouse(uint32_t block, const std::vector<const WorldCell*>& rooms);
    void AddAreas(uint32_t block, WalkNet& net, Kind kind);
    void AddPassage(uint32_t from, uint32_t to, const std::vector<Vector>& places);
    void JoinFields();
    void JoinDoors();
    void LeaveOutCorners();
    void LeaveOutIslands();

    LoadedWorld world;
    PlainObjects objects;
    LandscapeGrid grid;
    // Between the walls of a house there is less room, and winding stairs are steep at their inner side.
    Feeler outside{world.moves, 0.45f, 0.2f}, inside{world.moves, 0.38f, 0.26f};

    std::vector<Node> nodes;
    std::vector<Passage> passages;
    std::vector<EdgeSpot> edges;
    std::vector<DoorSpot> doors;
    std::vector<uint8_t> isNearThings;                // by the spots of the block at hand
    std::map<uint32_t, std::vector<Outline>> shapes;  // what stops bodies, by setup
};
