/*
 * Writes a whole region into a database in memory and sets a scene on it, so that tests can move a
 * viewer through real loading. The constructor puts the region first, then blocks, things, wood
 * and house, and chooses the region anew at the end. The records name each other by id, so an id
 * must agree wherever it is used. Tests then call Arrive or Walk, which serve the database and
 * update the scene in turn until it has caught up. Records put by a test before its first arrival
 * replace those made here.
 */
#pragma once

// A world of 5 x 5 blocks that lies in memory. The ground is level, 20 m high; a ridge of 60 m runs north at x = 240.
// In the two southern rows of blocks grows a wood. In the middle block stands a house, without a shell, with two doors:
//
//     north    chamber    a door in its east wall, one to the hall
//     south    hall       a door in its south wall

#include <gmock/gmock.h>

#include "client/objects/world/PlainObjects.h"
#include "client/objects/world/WorldObject.h"
#include "client/physics/TreeMaker.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/LndData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"
#include "client/scene/land/ScnData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/land/WtdData.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldCell.h"
#include "core/document/PFileParser.h"
#include "core/ids/Maps.h"
#include "tests/client/physics/Rooms.h"
#include "tests/support/MemoryDatabase.h"

class SmallWorld : public testing::Test {
protected:
    // The upper half of an id names the block and the lower half the cell: Middle | 1 is on the
    // land, the rooms begin at 0x100, and 0xFFFF is the block itself.
    static constexpr uint32_t Middle = 0x02020000, Hall = Middle | 0x100, Chamber = Middle | 0x101;
    static constexpr DataID Tree = 0x04000001, Stone = 0x04000002, Wood = 0x02000001;
    static constexpr float Ground = 20, Block = 192;

    SmallWorld() {
        PutRegion();
        // Checks in the constructor are EXPECT, as ASSERT returns from its function and cannot be
        // used here. The helpers that need ASSERT return void for that reason.
        EXPECT_TRUE(scene.Init(makers) && RgnData::SetCurrentByNumber(7));
        for (uint32_t x = 0; x < 5; x++) {
            for (uint32_t y = 0; y < 5; y++)
                PutBlock(x, y);
        }
        PutThing(Tree, 0.5f, 6);
        PutThing(Stone, 1, 1);
        PutWood();
        PutHouse();
        // Goes by way of 0, so that 7 is chosen as a change, now with all records in place.
        EXPECT_TRUE(scene.SetRegion(0) && scene.SetRegion(7));
    }

    // For example, BlockAt(2, 2) is 0x0202FFFF, the same as Middle | 0xFFFF.
    static DataID BlockAt(uint32_t x, uint32_t y) { return x << 24 | y << 16 | 0xFFFF; }
    // From the world's corner.
    static Position At(float x, float y, float z = Ground) {
        // Starts in cell 1 of block (0, 0) and lets the position find its own block. At(500, 500)
        // ends in block (2, 2) at 116, 116, since 500 - 2 * 192 = 116.
        Position place(1, Frame({x, y, z}, {}));
        EXPECT_TRUE(place.AdjustToOutside());
        return place;
    }
    // In the house's axes; from outside they are the same.
    static Position InHouse(float x, float y, float z = 1, uint32_t cell = Hall) {
        // The house stands at (100, 100, 20) in the middle block, and its rooms share the axes of
        // that block.
        return {cell, Frame({100 + x, 100 + y, Ground + z}, {})};
    }
    // Only the first update says that the viewer has arrived; later ones wait for the same
    // arrival. There is no limit, so the place must be one whose data can come.
    void Arrive(const Position& viewer) {
        bool hasArrived = true;
        do {
            database.Service(true);
            scene.UpdateViewer(viewer, std::exchange(hasArrived, false));
        } while (scene.IsLoading());
    }
    // Until what was asked for ahead of him has come, and the world follows.
    void Walk(const Position& viewer) {
        // The loader's viewer stays behind until the data is there, so his cell and not IsLoading
        // tells when the walk is done. At least one update is made, even within the same cell.
        do {
            database.Service(true);
            scene.UpdateViewer(viewer, false);
        } while (scene.Loader().Viewer().cellId != viewer.cellId);
    }
    // One that the world knows, or one of its own things without an id.
    static std::unique_ptr<WorldObject> Make(DataID setup, InstanceID id = InstanceID::Null, bool moves = false) {
        // The scene must have been set up with PlainMakers; for another kind of object table the
        // cast gives null.
        auto* const objects = dynamic_cast<PlainObjects*>(LoadedWorld::Get()->objects);
        return WorldObject::CreateFromDID(objects, setup, id, moves, moves);
    }
    LandscapeBlock* Find(uint32_t x, uint32_t y) const { return scene.Landscape().FindBlock(BlockAt(x, y)); }

    // Members are destroyed in reverse order, so the scene goes first, while the database and the
    // makers still exist.
    MemoryDatabase database;
    PlainMakers makers;
    SceneBase scene;

private:
    void PutRegion() {
        LndData landscape;
        // Index and height are the same number, so a height index of 32 means 32 m.
        for (size_t i = 0; i < landscape.heightTable.size(); i++)
            landscape.heightTable[i] = static_cast<float>(i);
        database.Put(0x36000001, landscape);
        RgnData region;
        region.number = 7;
        region.landscape = 0x36000001;
        region.blocksX = region.blocksY = 5;
        region.List(RegionList::Terrains) = {{0, 0x12000001}};
        region.List(RegionList::Surfaces) = {{0, 0x13000001}};
        region.List(RegionList::Scenes) = {{0, 0x11000001}};
        region.List(RegionList::Waters) = {{0, 0x16000001}};
        database.Put(0x0F000001, region);
        database.Map(7, id_map::Regions, 0x0F000001);

        SfdData surfaces;
        SurfaceEntry& surface = surfaces.terrain.emplace_back();
        surface.key = 4;
        surface.bands.emplace_back().surface = 0x37000001;
        // Copied once the band is filled in, so the road differs from the ground only in its key
        // and surface.
        surfaces.roads = surfaces.terrain;
        surfaces.roads[0].key = 1;
        surfaces.roads[0].bands[0].surface = 0x37000002;
        database.Put(0x13000001, surfaces);
        TrdData terrains;
        TerrainTypeEntry& ground = terrains.entries.other.emplace();
        ground.surfaceKey = 4;
        // The 6 is the key of the scene set below, whose one choice is Wood. This is how a vertex
        // comes to its trees.
        ground.mappings = {{6, 1}};
        database.Put(0x12000001, terrains);
        ScdData scenes;
        SceneSetEntry& set = scenes.entries.emplace_back();
        set.key = 6;
        set.choices = {{Wood, 1, 1}};
        database.Put(0x11000001, scenes);
        BmdData map;
        map.Resize(5, 5);
        database.Put(0x19000001, map);
        WtdData waters;
        waters.levelMap = waters.typeMap = 0x19000001;
        waters.entries.records.resize(1);
        waters.entries.records[0].isDisabled = 1;
        database.Put(0x16000001, waters);
    }

    void PutBlock(uint32_t blockX, uint32_t blockY) {
        LandBlock block;
        // 17 vertices a side bound 16 squares of 12 m, which makes 192. Row 16 is also row 0 of
        // the next block, so both must give it the same height.
        for (int32_t x = 0; x <= 16; x++) {
            for (int32_t y = 0; y <= 16; y++) {
                // Vertex 4 of block column 1 lies at 192 + 4 * 12 = 240, away from the block's
                // edges, so no neighbour needs to know of the ridge.
                block.SetHeightIndex(x, y, blockX == 1 && x == 4 ? 60 : 20);
                block.SetField(TerrainField::Scene, x, y, blockY < 2);
            }
        }
        if (BlockAt(blockX, blockY) == (Middle | 0xFFFF)) {
            // Only this block has an info record, and through its cell ids the land leads to the
            // house.
            block.blockInfoId = Middle | 0xFFFE;
            LandBlockInfo info;
            info.cellIds = {Hall, Chamber};
            database.Put(block.blockInfoId, info);
        }
        database.Put(BlockAt(blockX, blockY), block);
    }

    void PutThing(DataID id, float radius, float height) {
        SetupData thing;
        // The cylinder takes height before radius, the other way round from the parameters.
        thing.cylinders = {{{}, height, radius}};
        thing.box = thing.cylinders[0].GetBox();
        database.Put(id, thing);
    }

    // Trees, each with some of three stones beside it.
    void PutWood() {
        PlacementDesc tree;
        tree.offsetMin = {-5, -5, 0};
        tree.offsetMax = {5, 5, 0};
        tree.radius = 2;
        tree.frequency = 0.8f;
        // One less than the number of children, so one stone of the three is left out. The tests
        // count on two stones for each tree.
        tree.childLimit = 3;
        tree.children.push_back({SceneEntry::Kind::Object, Tree, {}});
        tree.children.insert(tree.children.end(), 3, {SceneEntry::Kind::Object, Stone, {}});
        ScnData wood;
        wood.variants.emplace_back().entries.push_back({SceneEntry::Kind::Placement, 0, {tree}});
        database.Put(Wood, wood);
    }

    void PutHouse() {
        PFileNode document;
        Rooms rooms;
        // The ids must equal Hall and Chamber. A door gives its wall, the distance along it, width
        // and height. The walls run round the floor, so the two sides of the inner door count from
        // opposite ends: from the hall it spans 8 - 3 = 5 down to 3.8, from the chamber 3.8 up to
        // 5.
        ASSERT_TRUE(PFileParser().ParseString(document, R"(rooms [
            hall    [ id [ 0x02020100 ] at [ 100 100 20 ] floor [ 0 0  8 0  8 6  0 6 ] height [ 3 ]
                      door [ 0 3 1.2 2.2 ] door [ 2 3 1.2 2.2 chamber ] ]
            chamber [ id [ 0x02020101 ] at [ 100 100 20 ] floor [ 0 6  8 6  8 10  0 10 ] height [ 3 ]
                      door [ 0 3.8 1.2 2.2 hall ] door [ 1 1 1.2 2.2 ] ] ])") &&
                    rooms.Read(document));
        for (uint32_t i = 0; i < 2; i++)
            PutRoom(*rooms.All()[i], 0x01000001 + i);
    }

    void PutRoom(const Room& room, DataID meshId) {
        // Corners are gathered as surfaces, shell, doors. The polygons below take their vertex
        // numbers from a running count, so they must be added in this same order or they would
        // point at the corners of others.
        std::vector<Vector> places;
        for (const auto* list : {&room.surfaces, &room.shell}) {
            for (const Polygon& polygon : *list)
                places.insert(places.end(), polygon.Corners().begin(), polygon.Corners().end());
        }
        for (const Room::Door& door : room.doors)
            places.insert(places.end(), door.polygon.Corners().begin(), door.polygon.Corners().end());

        CellMesh mesh;
        mesh.vertices = CreateVertexBuffer();
        const auto count = static_cast<uint32_t>(places.size());
        ASSERT_TRUE(mesh.vertices->Init(count, platform::VertexPosition));
        // The format holds positions alone, so the vectors can be copied in one run.
        std::memcpy(mesh.vertices->LockVertices(0, count), places.data(), places.size() * sizeof(Vector));
        mesh.vertices->UnlockVertices(true);
        uint16_t next = 0;
        const auto add = [&](PolygonArray& to, const Polygon& polygon) {
            std::vector<uint16_t> ids(polygon.Count());
            for (uint16_t& id : ids)
                id = next++;
            EXPECT_TRUE(to.Add(Polygon()) && to.Last().SetVertices(0, ids, *mesh.vertices));
        };
        // The shell is needed only to build the tree for the inside, so it stays out of the mesh's
        // polygons.
        PolygonArray shell;
        for (const Polygon& polygon : room.surfaces)
            add(mesh.roomPolygons, polygon);
        for (const Polygon& polygon : room.shell)
            add(shell, polygon);
        WorldCell cell;
        for (const Room::Door& door : room.doors) {
            CellPortal& portal = cell.portals.emplace_back();
            // Taken before the polygon is added, when the count is still the index it will get.
            portal.polygon = static_cast<uint16_t>(mesh.portals.Count());
            portal.otherCell = door.other ? door.other->GetCellId() : CellPortal::Outdoors;
            add(mesh.portals, door.polygon);
        }
        ASSERT_TRUE(MakeSurfaceTree(mesh.roomPolygons, mesh.roomTree) && MakeCellTree(shell, mesh.inside));
        database.Put(meshId, mesh);

        cell.position = room.position;
        cell.meshId = meshId;
        cell.seesOutside = true;
        // The two ids differ in their last bit, so each room names the other: 0x100 ^ 1 is 0x101,
        // and back.
        cell.stabList = {room.GetCellId() ^ 1};
        database.Put(room.GetCellId(), cell);
    }
};
