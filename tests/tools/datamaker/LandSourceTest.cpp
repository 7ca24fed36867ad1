// A small land, made by the maker from its text: four blocks by five, with a lake on a plateau.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/LightInfo.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/SfdData.h"
#include "client/scene/sky/DydData.h"
#include "client/scene/world/WorldCell.h"
#include "tests/platform/Sandbox.h"

namespace {

// Builds a small region from text sources with the datamaker program and looks at the result
// through the client's own land, sky and room classes. SetUp writes everything but isle.land,
// which MakeLand writes anew for each call before it starts the program and returns its exit code.
// RoomSourceTest puts rooms into the same hut, and its MakeRooms ends in MakeLand. Tests that need
// the region open the database, make region 5 the current one, fetch what they check, and clear
// the region again while the database is still open.
class LandSourceTest : public Sandbox {
protected:
    void SetUp() override {
        // Comes first, since the paths below need the sandbox's root.
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", root);
        WriteFile("sources/vantor/datafile.txt", "type [ 1 ] version [ 3 ] owner [ root.imp ]");
        WriteFile("sources/vantor/28000001-root.imp", "ids [ 0x40000002 [ tables.imp ] 0x40000007 [ regions.imp ] ]");
        WriteFile("sources/vantor/28000002-regions.imp", "ids [ 5 [ isle.rgn ] ]");
        WriteFile("sources/vantor/28000003-tables.imp", "ids [ 0x40000003 [ properties.mpr ] ]");
        WriteFile("sources/vantor/34000001-properties.mpr",
                  "ENUMS [ BlockEntry [ FORCE [ 0x80000004 ] DATA [ type [ Enum ] group [ 0x40000013 ] ] ] ]");
        // Several of these names are parts of one source: isle.ground alone gives the terrains,
        // surfaces and scenes.
        WriteFile("sources/vantor/0F000001-isle.rgn",
                  "number [ 5 ] name [ Isle ] rows [ 4 ] columns [ 5 ] landscape [ isle.lnd ] skies [ isle.skd ]"
                  " terrains [ isle.ground/terrains ] surfaces [ isle.ground/surfaces ] scenes [ isle.ground/scenes ]"
                  " waters [ isle.wtd ] properties [ isle.prd ]");
        WriteFile("sources/vantor/36000001-isle.lnd", "lowest [ 0 ] steps [ 1 [ 20 ] 0.5 [ 100 ] ]");
        WriteFile("sources/vantor/15000001-isle.skd", "calendar [ isle.gmt ] days [ day.dyd [ 1 ] ]");
        WriteFile("sources/vantor/35000001-isle.gmt", "day_length [ 600 ] days_per_year [ 10 ]");
        // Only the hours 0 and 0.2 paint sun.set. It has to be unseen between them and seen by
        // day.
        WriteFile("sources/vantor/1A000001-day.dyd",
                  "things [ sun.set [ follows_sun [ ] ] ] hours ["
                  " 0 [ sun [ 180 30 0.1 FFFFFF ] shade [ 1 FFFFFF ] fog [ 1 2 FFFFFF ] back [ FFFFFF ]"
                  "  paints [ sun.set [ 000000 1 ] ] ]"
                  " 0.2 [ sun [ 230 20 0.1 FFFFFF ] shade [ 1 FFFFFF ] fog [ 1 2 FFFFFF ] back [ FFFFFF ]"
                  "  paints [ sun.set [ 000000 1 ] ] ]"
                  " 0.3 [ sun [ 100 10 1 FFFFFF ] shade [ 1 FFFFFF ] fog [ 1 2 FFFFFF ] back [ FFFFFF ] ]"
                  " 0.5 [ sun [ 180 40 1 FFFFFF ] shade [ 1 FFFFFF ] fog [ 1 2 FFFFFF ] back [ FFFFFF ] ]"
                  " 0.8 [ sun [ 250 5 1 FFFFFF ] shade [ 1 FFFFFF ] fog [ 1 2 FFFFFF ] back [ FFFFFF ] ] ]");
        // The types 1 and 2 are those that the sea and the lake in isle.land ask for.
        WriteFile("sources/vantor/16000001-isle.wtd",
                  "levels [ isle.land/water_level ] types [ isle.land/water_type ]"
                  " waters [ 1 [ layers [ 0 [ ] ] ] 2 [ layers [ 0 [ ] ] ] ]");
        WriteFile("sources/vantor/18000001-isle.prd",
                  "regions [ BlockEntry [ map [ isle.land/entry ] by_block [ 1 ] values [ 0x80000002 0x80000001 ] ] ]");
        WriteFile("sources/vantor/12000100-isle.ground",
                  "masks [ a.texture b.texture c.texture d.texture ]"
                  " paints [ grass.mat [ 6 7D8A4A ] rock.mat [ 9 7F7A74 ] ] ground ["
                  " grass [ type [ 0 ] band [ paint [ grass.mat ] colour [ 7D8A4A ] ] ]"
                  " rock [ type [ 3 ] band [ paint [ rock.mat [ 2 ] grass.mat [ 1 ] ] colour [ 7F7A74 ] ] ] ]");
        // The id 5 is the number of the region in isle.rgn, and gives cell_5.dat its place beside
        // vantor.dat.
        WriteFile("sources/cell_5/datafile.txt", "type [ 2 ] id [ 5 ] version [ 0 ] block_size [ 256 ]");
        WriteFile("sources/cell_5/0000FFFF-isle.blocks", "land [ isle.land ] things [ isle.things ]");
        // At x 200 the hut stands 8 m into the second block, as a block is 192 m wide. The 90
        // turns it to the east.
        WriteFile("sources/vantor/04000100-isle.things",
                  "hut.set [ high [ 3 ] wide [ 4 ] looks [ \"low\" ] at [ 200 10 90 ] ]");
    }
    // The plateau is 30 m high and ends within the lake's own block; the lake would run over its edge.
    int MakeLand(const std::string& step = "rain [ 500 ]", const std::string& more = "") {
        // Heights count from the sea at 10, so the plateau of 20 lies at 30 m, the lake's floor of
        // 12 at 22 m and its level of 18 at 28 m. The given step comes last in the shape and so
        // works on ground that already has its lake.
        WriteFile("sources/vantor/19000100-isle.land",
                  "region [ isle.rgn ] origin [ 1 1 ] sea [ 10 ]"
                  " lines [ lake [ closed [ 60 60 192 60 192 130 60 130 ] ] ]"
                  " shape [ set [ height [ 20 ] hills [ 3 90 3 ] ] set [ along [ lake ] height [ 12 ] ] " +
                      step +
                      " ] waters [ sea [ type [ 1 ] level [ 0 ] ]"
                      "            lake [ type [ 2 ] level [ 18 ] blocks [ 0 0 0 0 ] from [ 100 100 ] ] ]"
                      " ground [ grass [ ] rock [ above [ 20 ] ] ] holes [ 24 24 ]"
                      " maps [ entry [ 0 1 [ 0 0 1 1 ] ] ] " +
                      more);
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) ? exitCode : -1;
    }
};

TEST_F(LandSourceTest, BecomesGroundThatHoldsItsWater) {
    ASSERT_EQ(MakeLand(), 0);
    std::string first, second;
    // Read now, because the second run below writes the same file again.
    ASSERT_TRUE(platform::ReadWholeFile(In("cell_5.dat"), first));
    {
        ClientDatabase database;
        // The region has to be current before blocks are fetched and prepared, as they depend on
        // its tables.
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && RgnData::SetCurrentByNumber(5));
        // The land's origin is 1 1, so its first block is 0x0101 and the next one to the east
        // 0x0201.
        const auto lake = FetchData<LandBlock>(0x0101FFFF), east = FetchData<LandBlock>(0x0201FFFF);
        ASSERT_TRUE(lake && east);
        lake->PrepareScenes();
        east->PrepareScenes();
        EXPECT_TRUE(lake->hasWater);
        EXPECT_FLOAT_EQ(lake->WaterLevel(), 28.95f);
        EXPECT_FALSE(east->hasWater);
        EXPECT_EQ(lake->GetTerrainType(2, 2), 30u);
        EXPECT_EQ(std::pair(lake->mayBeEntered, FetchData<LandBlock>(0x0000FFFF)->mayBeEntered), std::pair(1, 1));
        int32_t wet = 0;
        // A block has 17 points a side, 12 m apart. All four edges must stay above the water at 28
        // m, even the eastern one, which the lake's outline touches at 192.
        for (int32_t i = 0; i <= 16; i++) {
            for (const auto& [x, y] : {std::pair{0, i}, {16, i}, {i, 0}, {i, 16}})
                EXPECT_GE(lake->HeightAt(x, y), 29) << x << " " << y;
            // Row 8 lies at 96 m and crosses the lake, whose outline runs from point 5 at 60 m to
            // point 16. At least eight points must be under water, or raising the edges would have
            // filled the lake.
            wet += lake->HeightAt(i, 8) < 28;
        }
        EXPECT_GE(wet, 8);

        const auto info = FetchData<LandBlockInfo>(east->blockInfoId);
        ASSERT_TRUE(info && info->entities.entities.size() == 1);
        const Frame& hut = info->entities.entities[0].frame;
        // The place is counted from the block's own corner: 200 - 192 = 8.
        EXPECT_EQ(std::pair(hut.origin.x, hut.origin.y), std::pair(8.0f, 10.0f));
        EXPECT_GE(hut.origin.z, 20);
        // The current region is shared state, so it is let go before the database that it came
        // from closes.
        RgnData::ClearCurrent();
    }
    ASSERT_EQ(MakeLand(), 0);
    ASSERT_TRUE(platform::ReadWholeFile(In("cell_5.dat"), second));
    // Only the sizes are compared: making the same land twice must not let the file grow.
    EXPECT_EQ(first.size(), second.size());
}

// In the morning and in the afternoon; at night that is the moon.
TEST_F(LandSourceTest, HasItsSunWhereTheLightComesFrom) {
    ASSERT_EQ(MakeLand(), 0);
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
    const auto day = FetchData<DydData>(0x1A000001);
    ASSERT_TRUE(day);
    // These times lie between the hours of day.dyd, so both the light and the sun's place have to
    // be worked out from two neighbours.
    for (const float time : {0.35f, 0.45f, 0.6f, 0.75f}) {
        LightRecord light;
        Vector rays;
        day->GetLight(time, light, rays);
        std::vector<SkyObjectState> things;
        day->ComputeSkyObjects(time, things);
        // The paints decide whether a thing has a visual at a given time, so the sun is the first
        // one that is seen.
        const auto sun = std::ranges::find_if(things, [](const auto& each) { return each.visual != 0; });
        ASSERT_NE(sun, things.end());
        const Vector place = VectorFromAngles(1, sun->heading + 90, sun->pitch);  // to the right of its heading
        // One vector points to the sun and the other away from it. Both have the length 1, so they
        // cancel out when they agree.
        EXPECT_LT((place + rays).Length(), 0.001f) << time;
    }
    std::vector<SkyObjectState> atNight;
    // 0.1 lies between the two hours that paint sun.set.
    day->ComputeSkyObjects(0.1f, atNight);
    EXPECT_TRUE(std::ranges::all_of(atNight, [](const auto& each) { return each.visual == 0; }));
}

TEST_F(LandSourceTest, IsToldWhatMakesNoSense) {
    // In turn: an unknown step, a line that does not exist, two heights for a line of four points,
    // and a word where a number belongs.
    for (const char* step : {"lift [ height [ 3 ] ]", "add [ along [ nowhere ] ]",
                             "add [ along [ lake ] heights [ 1 2 ] ]", "rain [ much ]"}) {
        EXPECT_NE(MakeLand(step), 0) << step;
    }
    EXPECT_NE(MakeLand("", "roads [ nowhere [ type [ 1 ] ] ]"), 0);
    EXPECT_NE(MakeLand("", "roads [ lake [ type [ 4 ] under [ rock ] beside [ grass ] ] ]"), 0);  // there is room for 3
    // The same road with type 3 is accepted, so in the line above it is the type alone that fails.
    EXPECT_EQ(MakeLand("", "roads [ lake [ type [ 3 ] under [ rock ] beside [ grass ] ] ]"), 0);
}

TEST_F(LandSourceTest, IsPaintedOnceForTheDistance) {
    const std::string ground = "sources/vantor/12000100-isle.ground", source = "sources/vantor/isle.farland";
    std::string kinds;
    // The ground is kept as text and written back with two more entries before it, so the rest of
    // the land stays as SetUp made it.
    ASSERT_TRUE(platform::ReadWholeFile(In(ground), kinds));
    WriteFile(ground, "far [ isle_afar.texture 0.00104 ] painted [ 808080 ] " + kinds);
    const std::string land = "land [ isle.land ]", road = "road [ A08C66 4 ]", side = "side [ 64 ]",
                      rugged = "rugged [ rock.mat [ 1 ] ]";
    // Each text names the picture and the ground, so the cases below differ only in the other four
    // entries.
    const auto write = [&](const std::string& text) {
        WriteFile(source, "picture [ isle_afar.texture ] ground [ isle.ground ] " + text);
    };
    write(land + road + side + rugged);
    ASSERT_EQ(MakeLand(), 0);
    {
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && RgnData::SetCurrentByNumber(5));
        const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
        const auto block = FetchData<LandBlock>(0x0101FFFF);
        ASSERT_TRUE(surfaces && block);
        // isle_afar.texture is no file of this test. It exists because isle.farland painted it.
        EXPECT_TRUE(database.Exists(QualifiedDataID(surfaces->baseTexture, data_type::Texture)));
        // The colours are in the picture, so all kinds of ground have the same.
        block->PrepareSurfaces();
        // Grass and rock have colours of their own in isle.ground, but with painted [ 808080 ]
        // every surface must get the same value.
        for (const SurfaceRecord& each : block->terrainSurfaces)
            EXPECT_NEAR(each.secondColor.g, 0.25f, 0.01f);
        RgnData::ClearCurrent();
    }
    // Each text spoils one entry of the good one: a side of 100, a rugged material without its
    // number, a road without a colour, and a land that does not exist.
    for (const std::string& wrong :
         {land + road + rugged + "side [ 100 ]", land + road + side + "rugged [ rock.mat ]",
          land + side + rugged + "road [ 4 ]", road + side + rugged + "land [ nowhere.land ]"}) {
        write(wrong);
        EXPECT_NE(MakeLand(), 0) << wrong;
    }
}

// Gives the hut of the land three rooms: a hall, a store beside it and a pit beneath. Its SetUp
// replaces two sources of the land, and each test passes the doors and lights it needs to
// MakeRooms.
class RoomSourceTest : public LandSourceTest {
protected:
    void SetUp() override {
        // Must run first, as properties.mpr and isle.things are written again below.
        LandSourceTest::SetUp();
        WriteFile("sources/vantor/2B000001-lime.mat", "layer [ lit ]");
        WriteFile("sources/vantor/31000001-lime.mi", "material [ lime.mat ]");
        std::string properties, groups;  // among them those of lights
        // Read from the project's sample data by a relative path, so the tests must be started in
        // the project's folder.
        ASSERT_TRUE(platform::ReadWholeFile("sample/data/vantor/emp/property/properties.mpr", properties) &&
                    platform::ReadWholeFile("sample/data/vantor/emp/property_groups.emp", groups));
        WriteFile("sources/vantor/34000001-properties.mpr", properties);
        WriteFile("sources/vantor/property_groups.emp", groups);
        WriteFile("sources/vantor/04000100-isle.things",
                  "hut.set [ high [ 3 ] wide [ 4 ] looks [ \"low\" ] rooms [ hut.rooms ] at [ 200 10 90 ] ]");
    }
    // The first text goes into the hall and the second into the store; the pit has none. Hall and
    // store share the wall at x -2. The pit has the hall's outline and ends at 0.1, where the hall
    // begins, which is what "below" asks for.
    int MakeRooms(const std::string& ofHall, const std::string& more = "") {
        const std::string walls = " walls [ lime.mi ] ground [ lime.mi ] ceiling [ lime.mi ] ";
        WriteFile("sources/vantor/hut.rooms",
                  "hall [ floor [ -2 -2  2 -2  2 2  -2 2 ] from [ 0.1 ] to [ 2.5 ]" + walls + ofHall +
                      " ] store [ floor [ -6 -2  -2 -2  -2 2  -6 2 ] from [ 0.1 ] to [ 2.5 ]" + walls + more +
                      " ] pit [ floor [ -2 -2  2 -2  2 2  -2 2 ] from [ -3 ] to [ 0.1 ]" + walls + " ]");
        return MakeLand();
    }
};

TEST_F(RoomSourceTest, BecomeCellsWhereTheThingStands) {
    // A door has a place, a width and a height, and leads outdoors unless a room is named. Only
    // the hall names its neighbours here; the openings on their side have to come from that.
    ASSERT_EQ(MakeRooms("door [ 0 2 1 2 ] door [ -2 0 1 2 store ] below [ pit ] fire [ FF9A52 5  1 -1 1 ]"), 0);
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && RgnData::SetCurrentByNumber(5));
    // Cells are numbered from 0x0100 within the hut's block 0x0201, in the order of the rooms in
    // the text.
    constexpr uint32_t Hall = 0x02010100, Store = Hall + 1, Pit = Hall + 2;
    const auto hall = FetchReadyData<WorldCell>(Hall), store = FetchReadyData<WorldCell>(Store),
               pit = FetchReadyData<WorldCell>(Pit);
    ASSERT_TRUE(hall && store && pit);
    EXPECT_EQ(FetchData<LandBlockInfo>(0x0201FFFE)->cellIds, (std::vector<DataID>{Hall, Store, Pit}));
    // The portals stand in the order of the text: the door outdoors, the door to the store, the
    // opening to the pit.
    ASSERT_EQ(hall->portals.size(), 3u);
    EXPECT_EQ(hall->portals[0].otherCell, CellPortal::Outdoors);
    EXPECT_EQ(hall->portals[1].otherCell, Store);
    EXPECT_EQ(hall->portals[2].otherCell, Pit);
    for (const auto& room : {store, pit}) {
        ASSERT_EQ(room->portals.size(), 1u);
        EXPECT_EQ(room->portals[0].otherCell, Hall);
        // otherPortal is an index into the other cell's portals, so following it there must lead
        // back to this room.
        const CellPortal& back = hall->portals[room->portals[0].otherPortal];
        EXPECT_EQ(back.otherCell, room->GetCellId());
        // Both sides of an opening look in opposite directions, so the product of their normals is
        // close to -1.
        EXPECT_LT(back.opening->plane.normal.Dot(room->portals[0].opening->plane.normal), -0.99f);
        // Neither room has a portal outdoors. They see outside through the hall's door.
        EXPECT_TRUE(room->seesOutside);
    }

    // A fire, and the sky in the door. Both reach the store, through the door between.
    const auto lights = FetchData<LightInfo>(0x0201FFFC);
    ASSERT_TRUE(lights && lights->lights.size() == 2);
    // A fire flickers, so its intensity has to have a waveform.
    EXPECT_NE(lights->lights[0].light->intensity.kind, Waveform::Kind::None);
    EXPECT_EQ(lights->lights[1].light->kind, LightKind::SunOpening);
    for (uint32_t i = 0; i < 2; i++) {
        EXPECT_FALSE(lights->IndexListOfLight(Store, i).empty()) << i;
        // The light comes into the store only through the door between, so it reaches fewer places
        // there than in the hall.
        EXPECT_GT(lights->IndexListOfLight(Hall, i).size(), lights->IndexListOfLight(Store, i).size()) << i;
    }

    // It looks east: what is ahead of it lies there, and the store in the north.
    const Vector floor = hall->position.frame.origin;
    // The hall reaches 2 m from its middle, so 1.9 is just inside. Turned by 90 degrees, the
    // store's x from -6 to -2 becomes north from 2 to 6, where 5 lies.
    EXPECT_TRUE(hall->ContainsPoint(floor + Vector{1.9f, 0, 1}));
    EXPECT_TRUE(store->ContainsPoint(floor + Vector{0, 5, 1}));
    EXPECT_TRUE(pit->ContainsPoint(floor + Vector{0, 0, -1}));
    RgnData::ClearCurrent();
}

TEST_F(RoomSourceTest, AreToldWhatMakesNoSense) {
    // What goes into the hall, what goes into the store, and a piece of the message expected. For
    // example, the door at 0 with width 1 covers -0.5 to 0.5, and the window at 0.6 starts at 0.1,
    // so the two overlap.
    const struct {
        const char *ofHall, *ofStore, *problem;
    } cases[] = {
        {"door [ 0 0 1 2 ]", "", "there is no wall"},
        {"door [ 0 2 5 2 ]", "", "the wall is too small"},
        {"door [ 0 2 0 2 ]", "", "it has no size"},
        {"window [ 0 2 1 2 1 ]", "", "it has no size"},
        {"door [ 0 2 1 2 ] window [ 0.6 2 1 1 2 ]", "", "there is an opening already"},
        {"door [ 0 2 1 2 attic ]", "", "there is no such room"},
        {"door [ 0 2 1 2 store ]", "", "the other room has no wall there"},
        {"door [ -2 0 1 2 store ]", "door [ -2 0 1 2 hall ]", "there is an opening already"},
        {"below [ store ]", "", "no room of that outline ends there"},
        {"door [ 0 2 1 ]", "", "door"},
    };
    for (const auto& each : cases) {
        // Catches the error output of the started program too, since that inherits the redirected
        // stream.
        testing::internal::CaptureStderr();
        EXPECT_NE(MakeRooms(each.ofHall, each.ofStore), 0) << each.ofHall;
        // Fetching the text also ends the capture, which must happen before the next case starts
        // one.
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(each.problem)) << each.ofHall;
    }
}

}  // namespace
