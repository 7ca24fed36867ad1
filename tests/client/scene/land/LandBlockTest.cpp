// Land blocks in a region of 3 x 3, whose middle one is looked at from all sides.

#include <gmock/gmock.h>

#include "client/data/properties/EntityDesc.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/LndData.h"
#include "client/scene/land/PrdData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/land/WtdData.h"
#include "client/scene/sky/GameTime.h"
#include "core/ids/Maps.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"
#include "core/ids/Singles.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Builds a small region in a memory database and checks that its land blocks agree with their
// neighbours and with the tables they draw on. The fixture puts the property table, the landscape,
// the region and its tables first, makes the region current, and only then writes the nine blocks,
// whose size follows from the current landscape. Tests fetch blocks by id, prepare their scenes or
// surfaces and compare the results with the same formulas or with values worked out by hand. Later
// tests exchange the region or the landscape and watch what gives way. The current region is
// shared state, so the fixture clears it at the end.
constexpr DataID Region = 0x0F000001, Landscape = 0x36000001, Terrains = 0x12000001, Surfaces = 0x13000001;
constexpr DataID Scenes = 0x11000001, Waters = 0x16000001, Levels = 0x19000001, Types = 0x19000002, Rules = 0x18000001;
constexpr DataID Table = 0x34000001;

DataID BlockAt(uint32_t x, uint32_t y) {
    // Block (1, 1) becomes 0x0101FFFF: x in the top byte, y in the next. Both must stay below 256.
    return x << 24 | y << 16 | 0xFFFF;
}

class LandBlockTest : public testing::Test {
protected:
    LandBlockTest() {
        PropertyDescriptorTable table;
        const auto describe = [&](uint32_t id, const char* name, PropertyType type) {
            PropertyDescriptor descriptor;
            descriptor.type = type;
            descriptor.group = property_group::LandBlocks;
            EXPECT_TRUE(table.Add(id, name, descriptor));
        };
        describe(PrdData::EntryProperty, "BlockEntry", PropertyType::Enum);
        describe(property::ViewDistance, "ViewDistance", PropertyType::Float);
        describe(property::AmbientColor, "AmbientColor", PropertyType::Quaternion);
        describe(0x100, "Wetness", PropertyType::Int);
        // The descriptors have to be in the database before PutTables runs, since InitFromName
        // looks up its properties there.
        database.Put(Table, table);
        database.Map(single::Properties, id_map::Singles, Table);

        LndData landscape;
        for (size_t i = 0; i < landscape.heightTable.size(); i++)
            landscape.heightTable[i] = static_cast<float>(i);
        database.Put(Landscape, landscape);
        RgnData region;
        region.number = 7;
        region.landscape = Landscape;
        region.blocksX = region.blocksY = 3;
        region.List(RegionList::Terrains) = {{0, Terrains}};
        region.List(RegionList::Surfaces) = {{0, Surfaces}};
        region.List(RegionList::Scenes) = {{0, Scenes}};
        region.List(RegionList::Waters) = {{0, Waters}};
        region.List(RegionList::PropertyRegions) = {{0, Rules}};
        database.Put(Region, region);
        database.Map(7, id_map::Regions, Region);
        PutTables();
        // Must come before the blocks are made: the landscape of the current region decides how
        // many vertices a block has.
        EXPECT_TRUE(RgnData::SetCurrentByNumber(7));
        for (uint32_t x = 0; x < 3; x++) {
            for (uint32_t y = 0; y < 3; y++)
                PutBlock(x, y);
        }
    }
    // The body runs before the members are destroyed, so the region is let go while the database
    // still exists.
    ~LandBlockTest() override { RgnData::ClearCurrent(); }

    // One kind of ground in two bands; of its scenes the first is drawn below a fraction of 0.7745 and a little.
    void PutTables() {
        SfdData surfaces;
        SurfaceEntry& entry = surfaces.terrain.emplace_back();
        entry.key = 4;
        entry.bands.resize(2);
        // The bands meet at a slope of 0.3, and their materials differ by one, so a test can tell
        // from the material which band was chosen.
        entry.bands[0].slopeMax = entry.bands[1].slopeMin = 0.3f;
        for (uint32_t i = 0; i < 2; i++) {
            entry.bands[i].surface = 0x37000001 + i;
            entry.bands[i].pairs[0].Add({0x2B000001 + i, 1, 6});
            for (auto& mask : entry.bands[i].masks)
                mask.Add({0x40000001, 1, 24});
        }
        surfaces.roads = surfaces.terrain;
        // Roads have the same bands under key 1, so a vertex with road value 1 finds a surface,
        // while value 0 finds none.
        surfaces.roads[0].key = 1;
        database.Put(Surfaces, surfaces);

        TrdData terrains;
        TerrainTypeEntry& ground = terrains.entries.other.emplace();
        // The keys tie the tables together: 4 leads to the surface entry above, and 6 to the scene
        // set below.
        ground.surfaceKey = 4;
        ground.otherMapping = SceneMapping{6, 0};
        database.Put(Terrains, terrains);
        ScdData scenes;
        SceneSetEntry& set = scenes.entries.emplace_back();
        set.key = 6;
        set.choices = {{0x02000001, 0.77456f, 1}, {0x02000002, 0.22544f, 1}};
        database.Put(Scenes, scenes);

        BmdData map;
        map.Resize(3, 3);
        // The middle block gets type 1 here and level 20 below. The same type map also serves the
        // property rules, where its byte picks one of their values.
        map.SetByte(1, 1, 1);
        database.Put(Types, map);
        map.SetByte(1, 1, 20);
        database.Put(Levels, map);
        WtdData waters;
        waters.levelMap = Levels;
        waters.typeMap = Types;
        waters.entries.records.resize(2);
        // Record 0 is switched off, so only type 1, which the middle block has, brings water.
        waters.entries.records[0].isDisabled = 1;
        waters.entries.records[1].key = 1;
        waters.entries.records[1].layers.resize(1);
        database.Put(Waters, waters);

        PrdData rules;
        rules.entries.resize(2);
        PropertyRegionEntry &entryRule = rules.entries[0], &wetness = rules.entries[1];
        entryRule.property = PrdData::EntryProperty;
        entryRule.valueMap = Types;
        // Entry goes by whole blocks. Wetness leaves this unset and is blended between the corners
        // of a block.
        entryRule.isByBlock = 1;
        wetness.property = 0x100;
        wetness.valueMap = Types;
        // The position in the list is what the map's byte selects: 0 gives entry forbidden and
        // wetness -3, 1 gives entry allowed and wetness 10.
        for (const uint32_t value : {PrdData::EntryForbidden, 0x80000001u}) {
            BaseProperty property;
            EXPECT_TRUE(property.InitFromName(PrdData::EntryProperty) && property.Value().Set(EnumValue{value}));
            entryRule.values.push_back(property);
            const int32_t number = value == PrdData::EntryForbidden ? -3 : 10;
            EXPECT_TRUE(property.InitFromName(0x100) && property.Value().Set(number));
            wetness.values.push_back(property);
        }
        database.Put(Rules, rules);
    }
    // Humps that go on from block to block.
    static uint8_t HeightOf(uint32_t x, uint32_t y) { return static_cast<uint8_t>(25 + (x * 7 + y * 13 + x * y) % 11); }
    void PutBlock(uint32_t blockX, uint32_t blockY) {
        LandBlock block;
        // Runs to 16 inclusive: a block stores 17 x 17 vertices, and its last row repeats the
        // first of its neighbour.
        for (int32_t x = 0; x <= 16; x++) {
            for (int32_t y = 0; y <= 16; y++)
                block.SetHeightIndex(
                    x, y, HeightOf(blockX * 16 + static_cast<uint32_t>(x), blockY * 16 + static_cast<uint32_t>(y)));
        }
        database.Put(BlockAt(blockX, blockY), block);
    }

    // The one that is current would stay in memory.
    void ReplaceLandscape(LndData& landscape) {
        RgnData::ClearCurrent();
        database.Put(Landscape, landscape);
    }

    MemoryDatabase database;
};

TEST_F(LandBlockTest, LooksAcrossItsEdges) {
    const auto middle = FetchData<LandBlock>(BlockAt(1, 1));
    ASSERT_TRUE(middle);
    // One step beyond the block on each side makes the middle one ask its neighbours: x = -1 is
    // vertex 15 of the western block, and x = 17 is vertex 1 of the eastern one.
    for (int32_t x = -1; x <= 17; x++) {
        for (int32_t y = -1; y <= 17; y++) {
            EXPECT_EQ(middle->HeightAt(x, y), HeightOf(static_cast<uint32_t>(16 + x), static_cast<uint32_t>(16 + y)));
            // Split flags belong to cells, of which there are only 16 a side, so index 16 is
            // already cell 0 of the next block. That is why the neighbour is chosen from 16 on and
            // the index taken modulo 16.
            const auto other = FetchData<LandBlock>(BlockAt(x < 0 ? 0 : x < 16 ? 1 : 2, y < 0 ? 0 : y < 16 ? 1 : 2));
            EXPECT_EQ(middle->SplitFlagAt(x, y), other->SplitFlagAt((x + 16) % 16, (y + 16) % 16)) << x << " " << y;
        }
    }
    const auto corner = FetchData<LandBlock>(BlockAt(0, 0));
    // Beyond the region there is no neighbour to ask, and both answers are 0 instead of a failure.
    EXPECT_EQ(corner->HeightAt(-1, 5), 0);
    EXPECT_EQ(corner->SplitFlagAt(-1, 5), 0);
    EXPECT_FALSE(FetchData<LandBlock>(BlockAt(3, 3)));
}

TEST_F(LandBlockTest, HasTheSameGroundFromEverySide) {
    const auto middle = FetchData<LandBlock>(BlockAt(1, 1)), east = FetchData<LandBlock>(BlockAt(2, 1)),
               north = FetchData<LandBlock>(BlockAt(1, 2));
    for (LandBlock* block : {middle.Get(), east.Get(), north.Get()})
        block->PrepareScenes();
    ASSERT_TRUE(middle->ScenesPrepared());
    // The edge vertices are stored in both blocks, and each block works them out by itself. If the
    // results differed, light and scenes would show a seam.
    for (int32_t i = 0; i <= 16; i++) {
        EXPECT_EQ(middle->normals[middle->VertexIndex(16, i)], east->normals[east->VertexIndex(0, i)]);
        EXPECT_EQ(middle->normals[middle->VertexIndex(i, 16)], north->normals[north->VertexIndex(i, 0)]);
        EXPECT_EQ(middle->scenes[middle->VertexIndex(16, i)], east->scenes[east->VertexIndex(0, i)]);
    }

    // As a sum over the triangles around one vertex, each asked for by itself.
    using Corner = LandBlock::Corner;
    // One vertex inside and three on edges or corners, whose surrounding triangles reach into
    // other blocks.
    for (const Corner v : {Corner{0, 0}, {16, 7}, {5, 9}, {8, 16}}) {
        const Corner west{v.x - 1, v.y}, eastOf{v.x + 1, v.y}, south{v.x, v.y - 1}, northOf{v.x, v.y + 1};
        const Corner southWest{v.x - 1, v.y - 1}, southEast{v.x + 1, v.y - 1}, northWest{v.x - 1, v.y + 1},
            northEast{v.x + 1, v.y + 1};
        const auto normal = [&](Corner a, Corner b, Corner c) { return middle->TriangleNormal(a, b, c); };
        Vector sum;
        // A set flag means the cell's diagonal runs from south-west to north-east. This vertex is
        // the north-east corner of the cell, so with the flag it touches two triangles, and
        // without it one. For the cells to the south-east and north-west it is the other way
        // round. The corners of each triangle are named counterclockwise seen from above, so that
        // all normals point to the same side.
        sum += middle->SplitFlagAt(v.x - 1, v.y - 1) ? normal(v, west, southWest) + normal(southWest, south, v)
                                                     : normal(south, v, west);
        sum += middle->SplitFlagAt(v.x, v.y - 1) ? normal(eastOf, v, south)
                                                 : normal(southEast, eastOf, v) + normal(v, south, southEast);
        sum += middle->SplitFlagAt(v.x - 1, v.y) ? normal(west, v, northOf)
                                                 : normal(northWest, west, v) + normal(v, northOf, northWest);
        sum += middle->SplitFlagAt(v.x, v.y) ? normal(v, eastOf, northEast) + normal(northEast, northOf, v)
                                             : normal(northOf, v, eastOf);
        EXPECT_TRUE(middle->normals[middle->VertexIndex(v.x, v.y)].IsEqual(sum.Normalized())) << v.x << " " << v.y;
    }
}

TEST_F(LandBlockTest, ChoosesByWhereItLies) {
    const auto corner = FetchData<LandBlock>(BlockAt(0, 0)), middle = FetchData<LandBlock>(BlockAt(1, 1));
    corner->PrepareScenes();
    middle->PrepareScenes();
    // The draw lies just below the first choice's share of 0.77456. A slightly different fraction
    // would give the second scene, so this pins the arithmetic of the draw.
    EXPECT_EQ(corner->scenes[0], 0x02000001u);  // 0.7745513916015625 is drawn there
    const std::set<DataID> scenes(middle->scenes.begin(), middle->scenes.end());
    EXPECT_THAT(scenes, testing::ElementsAre(0x02000001, 0x02000002));
    for (size_t i = 0; i < middle->normals.size(); i++) {
        // The horizontal part of a unit normal grows with the slope; comparing squares saves the
        // root. Beyond 0.3 the second band's material is expected.
        const bool isSteep = middle->normals[i].HorizontalLengthSquared() > 0.3f * 0.3f;
        EXPECT_EQ(middle->terrainSurfaces[i].pairs[0].material, 0x2B000001u + isSteep);
        EXPECT_EQ(middle->roadSurfaces[i].pairs[0].material, 0u);
    }
    EXPECT_EQ(std::pair(corner->mayBeEntered, middle->mayBeEntered), std::pair(0, 1));

    // Water stands in the middle block alone: 0.95 above 20, and the ground is nowhere below 25.
    EXPECT_FALSE(middle->hasWater);
    // One vertex lowered to 20 lies under the water at 20.95, which is enough for the block to
    // have water.
    middle->SetHeightIndex(3, 3, 20);
    middle->SetField(TerrainField::Road, 3, 3, 1);
    middle->SetField(TerrainField::Road, 3, 4, 4);  // two bits
    // Changing the ground makes what was prepared invalid. PrepareScenes then renews the surfaces
    // as well, as the water and the road below show.
    EXPECT_FALSE(middle->SurfacesPrepared() || middle->ScenesPrepared());
    middle->PrepareScenes();
    EXPECT_TRUE(middle->hasWater);
    EXPECT_FLOAT_EQ(middle->WaterLevel(), 20.95f);
    EXPECT_NE(middle->roadSurfaces[middle->VertexIndex(3, 3)].pairs[0].material, 0u);
    // Only the lowest two bits are kept, and 4 is binary 100, so nothing remains of it.
    EXPECT_EQ(middle->GetRoad(3, 4), 0u);
    EXPECT_FALSE(corner->hasWater);

    RgnData::CurrentRegion()->List(RegionList::Waters).clear();
    // The corner was prepared before; changing a height makes it prepare its surfaces again, now
    // without any water table.
    corner->SetHeightIndex(3, 3, 20);
    corner->PrepareSurfaces();
    EXPECT_TRUE(corner->SurfacesPrepared()) << "land needs no water";
}

TEST_F(LandBlockTest, TellsPropertiesBetweenItsCorners) {
    const auto rules = FetchData<PrdData>(Rules);
    const auto wetnessAt = [&](float x, float y) {
        PropertyCollection properties;
        rules->CollectProperties(properties, Position(0x01010001, Frame({x, y, 0}, {})));
        int32_t value = 99;
        return properties.Find(0x100) && properties.Find(0x100)->Value().Get(value) ? value : 99;
    };
    EXPECT_EQ(wetnessAt(0, 0), 10);
    // A block is 192 wide, so 96 is halfway between 10 and -3.
    EXPECT_EQ(wetnessAt(96, 0), 3);      // 3.5
    EXPECT_EQ(wetnessAt(500, 500), -3);  // no farther than the corner
    // Here 0.0625 of the way remains on both axes: -3 + 13 * 0.0039 is about -2.95. Together with
    // 3.5 becoming 3 this shows rounding down; cutting off the fraction would give -2.
    EXPECT_EQ(wetnessAt(180, 180), -3);  // -2.9...
}

TEST_F(LandBlockTest, RefusesGroundOfAnotherSize) {
    LandBlock block;
    std::vector<uint8_t> bytes(block.GetPackSize());
    block.Pack(bytes);
    // The parts before the last 3 make 1465 bytes, and the 3 bring them to 1468, a multiple of
    // four.
    EXPECT_EQ(bytes.size(), 4u + 4 + 4 + 4 + 289 + 4 + 289 * 4 + 3);
    EXPECT_TRUE(block.UnPack(bytes));
    // The count of heights is the fourth number, at byte 12. 289 is 0x0121 with its low byte
    // first, so 0x20 in place of 0x21 makes it 288.
    bytes[12] = 0x20;  // 288 heights
    EXPECT_FALSE(block.UnPack(bytes));

    // With another landscape the blocks of the old one give way, though somebody still holds one.
    const auto held = FetchData<LandBlock>(BlockAt(1, 1));
    LndData coarse;
    coarse.cellSubdivisions = 1;
    ReplaceLandscape(coarse);
    int32_t told = 0;
    RgnData::SetLeaveHandler([&told] { told++; });
    EXPECT_TRUE(RgnData::SetCurrent(Region));
    // The handler refers to a local variable, and the fixture clears the region after that is
    // gone, so it must be taken off here.
    RgnData::SetLeaveHandler({});
    EXPECT_EQ(told, 1);
    // One subdivision leaves 8 cells a side and thus 9 vertices, where there were 17.
    EXPECT_EQ(LandDefs::VerticesPerBlockSide(), 9);
    EXPECT_FALSE(FetchData<LandBlock>(BlockAt(1, 1)));  // what the file has is still of the old size
}

TEST_F(LandBlockTest, LoadsThatBeganBeforeAnotherRegionEndThere) {
    // Starts as pending, so the loop below can tell when both requests have been answered; it
    // would not end if one never were.
    struct Waiting : RequestCallback {
        void OnComplete(uint32_t, RequestStatus result, uint32_t) override { status = result; }
        RequestStatus status = RequestStatus::Pending;
    } block, region;
    const QualifiedDataID id(BlockAt(2, 2), LandBlock::Type);
    database.Request(request_kind::Ordinary, id, &block);
    database.Request(request_kind::Ordinary, QualifiedDataID(Types), &region);
    // Comes while both requests are still waiting. The block belongs to the region and its load
    // must fail, while the map is no cell data and still arrives.
    database.ForgetCellData();
    LandBlock other;
    other.SetHeightIndex(5, 5, 99);
    database.Put(id.id, other);  // as the new region has it
    while (block.status == RequestStatus::Pending || region.status == RequestStatus::Pending)
        database.Service(true);
    EXPECT_EQ(block.status, RequestStatus::Failed);
    EXPECT_EQ(region.status, RequestStatus::Loaded);
    // The failed request must leave nothing of the old block behind: a fresh fetch finds the new
    // height.
    EXPECT_EQ(FetchData<LandBlock>(id.id)->HeightIndex(5, 5), 99);
}

TEST_F(LandBlockTest, RegionsStayOrGiveWay) {
    // An id without a region is refused, and the one that was current stays in force with all its
    // tables.
    EXPECT_FALSE(RgnData::SetCurrent(0x0F000009));
    ASSERT_TRUE(RgnData::CurrentRegion());
    EXPECT_EQ(GetRegionTerrainId(), Terrains);
    EXPECT_EQ(LandDefs::BlocksX(), 3);

    LndData refused;
    refused.vertexMargin = -1;
    ReplaceLandscape(refused);
    // The region is accepted though its landscape is not; a default landscape with id 0 takes that
    // place.
    EXPECT_TRUE(RgnData::SetCurrent(Region));
    EXPECT_EQ(LndData::CurrentLandscapeDescription()->GetID(), 0u);  // the default one
    EXPECT_EQ(LandDefs::RoadWidth(), 5);
    EXPECT_TRUE(GameTime::Current());
    RgnData::ClearCurrent();
    EXPECT_FALSE(LndData::CurrentLandscapeDescription() || GameTime::Current());
    EXPECT_EQ(GetRegionTerrainId(), 0u);
    // Without a landscape there is nothing to change, and the width in blocks remains 3.
    LndData::SetGridDimensions(9, 9);
    EXPECT_EQ(LandDefs::BlocksX(), 3);
}

TEST_F(LandBlockTest, BlocksAreToldWhatTheyAre) {
    LandBlockInfo info;
    BaseProperty distance, color;
    ASSERT_TRUE(distance.InitFromName(property::ViewDistance) && distance.Value().Set(30.0f));
    ASSERT_TRUE(color.InitFromName(property::AmbientColor) && color.Value().Set(Quaternion{0.1f, 0.2f, 0.3f, 1}));
    info.properties.Set(distance);
    info.properties.Set(color);
    info.entities.entities.emplace_back().sourceId = 0x04000001;
    info.cellIds = {0x01010100};
    database.Put(0x0101FFFE, info);
    // Reading turns the properties into plain fields: the distance into a number, and the four
    // parts of the quaternion into red, green, blue and alpha.
    const auto read = FetchReadyData<LandBlockInfo>(0x0101FFFE);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->viewDistance, 30);
    EXPECT_EQ(read->ambientColor, (RGBAColor{0.1f, 0.2f, 0.3f, 1}));
    EXPECT_EQ(read->viewMode, EnumValue{LandBlockInfo::NoViewDistance});
    EXPECT_EQ(read->entities.entities[0].sourceId, 0x04000001u);
}

TEST_F(LandBlockTest, EntitiesInheritAndEndTheirRings) {
    EntityDesc entity;
    const auto bytesOf = [](const EntityDesc& each) { return each.GetPackSize(); };
    EXPECT_EQ(bytesOf(entity), 4u);
    // A scale this close to 1 counts as none and is not written. At 1.001 it is, and three floats
    // add 12 bytes to the 4; the frame then adds 64 more, which makes 80.
    entity.scale = {1.0001f, 1, 1};
    EXPECT_EQ(bytesOf(entity), 4u);
    entity.scale.x = 1.001f;
    EXPECT_EQ(bytesOf(entity), 16u);
    entity.frame.origin.x = 1;
    EXPECT_EQ(bytesOf(entity), 80u);

    const auto put = [this](DataID id, uint32_t source, int32_t wetness) {
        EntityDesc made;
        made.sourceId = source;
        BaseProperty property;
        EXPECT_TRUE(property.InitFromName(0x100) && property.Value().Set(wetness));
        made.properties.Set(property);
        database.Put(id, made);
    };
    // The first two form a chain that ends at 0x1F000005, the next two name each other, and the
    // last ends at the small number 17.
    put(0x47000001, 0x47000002, 1);
    put(0x47000002, 0x1F000005, 2);
    put(0x47000003, 0x47000004, 3);
    put(0x47000004, 0x47000003, 4);
    put(0x47000005, 17, 5);
    EntityDesc outer;
    outer.sourceId = 0x47000001;
    EXPECT_EQ(outer.ResolveVisualDesc(), 0x1F000005u);
    EXPECT_EQ(outer.ResolveSmallID(), -1);
    PropertyCollection properties;
    outer.CollectProperties(properties);
    int32_t wetness = 0;
    EXPECT_TRUE(properties.Find(0x100)->Value().Get(wetness));
    // Both links of the chain carry a wetness, and the nearer one wins: 1 and not 2.
    EXPECT_EQ(wetness, 1);
    outer.sourceId = 0x47000003;
    EXPECT_EQ(outer.ResolveSmallID(), -1);
    EXPECT_EQ(outer.ResolveVisualDesc(), 0u);
    // Nothing is checked afterwards; it is enough that collecting from a ring returns at all.
    outer.CollectProperties(properties);
    outer.sourceId = 0x47000005;
    EXPECT_EQ(outer.ResolveSmallID(), 17);
}

}  // namespace
