// The sample's land as the client shows it.

#include <algorithm>
#include <gmock/gmock.h>
#include <map>

#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/data/names/DIDNameService.h"
#include "client/objects/world/PlainObjects.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/GraphicsOptions.h"
#include "client/render/RenderDriver.h"
#include "client/render/effects/ParticleEmitterDesc.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/body/BodyLight.h"
#include "client/scene/body/VisualObject.h"
#include "client/scene/picture/LandPick.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/SkdData.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "platform/StandingClock.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"

namespace {

constexpr uint32_t Width = 160, Height = 120;
constexpr uint32_t Clear = 0;  // a kind of day

// Gives the scene a landscape that is drawn, without which there would be neither pictures nor a
// DrawnLand() to ask.
class Makers final : public PlainMakers {
public:
    std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture) override {
        return std::make_unique<WorldScene>(picture);
    }
    std::unique_ptr<LandscapeGrid> CreateLandscape() override { return std::make_unique<LandscapeDrawObject>(); }
};

// Shows the sample's land in a small picture whose colours can be read back. A test places the
// camera with LookFrom, which also loads the land around it, and then draws. Draw(0, 1) stands
// where a picture has to be made but its colours do not matter, as when shadows or light must
// first catch up.
class WorldSceneTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        GameClock::Restart();
        // The order matters: the options are registered with the preferences, and a preset can be
        // applied only to options that are there.
        Preferences::Create();
        graphics_options::Register();
        graphics_options::ApplyPreset(5);
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && RenderDriver::Create({}) &&
                    RenderDevice::Create({.width = Width, .height = Height}, {}));
        // The scene keeps a reference to the picture, so the picture is made first and, in
        // TearDown, ended last.
        picture = std::make_unique<RenderFrame>();
        scene = std::make_unique<WorldScene>(*picture);
        ASSERT_TRUE(picture->Init() && scene->Init(makers) && scene->SetRegion(1));
        // One fixed kind of day, as the schedule might choose another and with it other colours.
        scene->weather.Wish({.always = Clear});
    }
    void TearDown() override {
        // What was made last goes first. The scene and the picture must have let go of what they
        // draw with before the caches are emptied and the device's resources released.
        scene.reset();
        picture.reset();
        database.FlushCaches();
        RenderDevice::ReleaseFrameResources();
        Preferences::Destroy();
        Sandbox::TearDown();
    }

    // Metres from the land's corner; the last is the height above the sea's bed.
    void LookFrom(const Vector& place, const Vector& way, float hour) {
        Vector origin = place;
        // The place is counted from this cell at first. AdjustToOutside changes both the cell and
        // the origin to those of the cell that the place lies in.
        uint32_t cell = land_places::Corner;
        ASSERT_TRUE(Position::AdjustToOutside(cell, origin));
        camera.current = Position(cell, Frame(origin, {}));
        camera.current.frame.SetFacing(way);
        (void)GameTime::Current()->SetDayFraction(hour);
        // Only the first turn tells of an arrival. The others serve the database until nothing is
        // left to load, so no picture is drawn of land that is half there.
        bool hasArrived = true;
        do {
            GameClock::Update();
            database.Service(true);
            scene->UpdateViewer(camera.current, std::exchange(hasArrived, false));
            scene->Update();
        } while (scene->IsLoading());
        // Only outdoor cells were looked for until now. If the place lies in one of the block's
        // rooms, the camera belongs to that room, or it would look at the house from outdoors. The
        // origin stays as it is.
        if (const LandscapeBlock* const block = scene->Landscape().FindBlock(cell)) {
            if (const uint32_t room = block->FindIndoorCellAt(origin)) camera.current.cellId = room;
        }
    }

    // Every third point of the picture between two of its rows, or more.
    std::vector<RGBAColor> DrawPoints(uint32_t top, uint32_t bottom, uint32_t step = 3) {
        scene->Prepare(camera);
        picture->BeginFrame(RenderFrame::ClearAll);
        scene->Draw(camera);
        // The colours are asked for while the frame is still open and are read after its end, so
        // only their numbers are kept until then.
        std::vector<uint32_t> samples;
        for (uint32_t y = top; y < bottom; y += step) {
            for (uint32_t x = 0; x < Width; x += step)
                samples.push_back(picture->SampleBackBuffer(x, y));
        }
        EXPECT_TRUE(picture->EndFrame());
        std::vector<RGBAColor> points(samples.size());
        for (size_t i = 0; i < samples.size(); i++)
            EXPECT_TRUE(picture->GetSample(samples[i], points[i]));
        return points;
    }
    // Their mean.
    RGBAColor Draw(uint32_t top, uint32_t bottom) {
        const std::vector<RGBAColor> points = DrawPoints(top, bottom);
        RGBAColor mean{0, 0, 0, 1};
        for (const RGBAColor& each : points) {
            // The alpha is left out of the mean and stays 1.
            for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
                mean.*channel += each.*channel / static_cast<float>(points.size());
        }
        return mean;
    }
    // On the ground there.
    auto Stand(PlainObjects& objects, const Vector& where, uint16_t number,
               DataID look = MapDataID(single::Traveller, id_map::Singles)) {
        auto villager =
            WorldObject::CreateFromDID(&objects, look, MakeInstanceId(InstanceKind::Local, number), true, false);
        Vector place = where;
        uint32_t cell = land_places::Corner;
        EXPECT_TRUE(Position::AdjustToOutside(cell, place));
        const Plane& ground = GetOutdoorCell(cell)->FindTriangleAt(place)->plane;
        // Distance is measured along the ground's normal, and dividing by the normal's z turns it
        // into the height above the ground. Where that z is 0.8 and the distance 4, the place goes
        // down by 5.
        place.z -= ground.Distance(place) / ground.normal.z;
        villager->EnterWorld(*GetCell(cell), Frame(place, {}));
        return villager;
    }
    static DataID IdOf(const char* name, uint32_t type) {
        // The service is not handed to the lookup below but must be alive while that runs, so it
        // may not be a temporary.
        DIDNameService names;
        EXPECT_TRUE(names.Read(SAMPLE_DATA "/READONLY_DIDName.dat"));
        return FindDataIDByNameOfType(name, type);
    }
    static float Brightness(const RGBAColor& color) { return (color.r + color.g + color.b) / 3; }

    ClientDatabase database;
    Makers makers;
    std::unique_ptr<RenderFrame> picture;
    std::unique_ptr<WorldScene> scene;
    CameraView camera;
};

TEST_F(WorldSceneTest, TheHourIsSeenInSkyAndLand) {
    const Vector knoll = PlaceNamed("knoll") + Vector{0, 0, 2}, north{-0.36f, 0.93f, 0};
    LookFrom(knoll, north, 0.54f);
    // The upper quarter of the picture is sky and the lower one is grass. Each Draw makes a
    // picture of its own.
    const RGBAColor skyAtNoon = Draw(0, Height / 4), landAtNoon = Draw(Height * 3 / 4, Height);
    EXPECT_GT(skyAtNoon.b, skyAtNoon.r + 0.05f);
    EXPECT_GT(landAtNoon.g, landAtNoon.b + 0.05f);
    LookFrom(knoll, north, 0.0f);
    EXPECT_LT(Brightness(Draw(0, Height / 4)), Brightness(skyAtNoon) / 3);
    const float landAtNight = Brightness(Draw(Height * 3 / 4, Height));
    EXPECT_LT(landAtNight, Brightness(landAtNoon) / 2);
    EXPECT_GT(landAtNight, Brightness(landAtNoon) / 4) << "one finds one's way by moonlight";
}

// Whichever two follow each other: a second before midnight, and at midnight.
TEST_F(WorldSceneTest, OneDayLeadsOverToTheNext) {
    // Gathers what a day shows at one hour: the things in its sky, by their visual, and the air as
    // a row of numbers.
    const auto look = [](const DydData& day, float hour, std::map<DataID, SkyObjectState>& things) {
        std::vector<SkyObjectState> states;
        day.ComputeSkyObjects(hour, states);
        for (const SkyObjectState& each : states) {
            // What is too faint to be seen is left out, so days may differ in things that are
            // hidden at midnight.
            if (each.visual && Brightness(each.color) * each.color.a > 0.01f) things[each.visual] = each;
        }
        LightRecord light;
        FogRecord fog;
        Vector rays;
        day.GetLight(hour, light, rays);
        day.GetFog(hour, fog);
        const auto [east, north, rain] = day.GetValues(hour);
        // The fog's end is divided by 1000 because one tolerance holds for all the numbers: 0.02
        // then allows the fog 20.
        return std::vector{
            light.sunIntensity, light.ambientIntensity, rays.x, rays.y, fog.end / 1000, east, north, rain};
    };
    const auto schedule = FetchData<SkdData>(GetRegionSkyId());
    std::map<DataID, SkyObjectState> wanted;
    // The clear day's midnight is the measure for all. If each kind agrees with it at both of its
    // ends, any two kinds fit together, and not every pair has to be tried.
    const std::vector<float> air = look(*FetchData<DydData>(schedule->DayDescriptionAt(Clear)), 0, wanted);
    for (const WeightedId& kind : schedule->days) {
        for (const float hour : {0.0f, 0.9999f}) {
            SCOPED_TRACE(testing::Message() << std::hex << kind.id << " at " << hour);
            std::map<DataID, SkyObjectState> things;
            EXPECT_THAT(look(*FetchData<DydData>(kind.id), hour, things),
                        testing::Pointwise(testing::FloatNear(0.02f), air));
            // Checked before the loop, as things[id] would quietly make an empty entry for a thing
            // that is missing.
            ASSERT_EQ(things.size(), wanted.size());
            for (const auto& [id, thing] : wanted) {
                EXPECT_NEAR(things[id].heading, thing.heading, 0.1f) << std::hex << id;
                EXPECT_NEAR(things[id].color.a, thing.color.a, 0.02f) << std::hex << id;
            }
        }
    }
}

// As against the sky beside it; neither the sun nor its flare.
TEST_F(WorldSceneTest, NothingShinesWhereTheSunWouldStandAtNight) {
    constexpr uint32_t Kinds = 4;  // of days
    for (uint32_t kind = Clear; kind < Kinds; kind++) {
        scene->weather.Wish({.always = static_cast<int32_t>(kind)});
        std::vector<RGBAColor> row;
        for (int frames = 0; frames < 30; frames++) {  // flares come slowly
            LookFrom({1700, 1290, 90}, {0, -1, 0.577f}, 0);
            // One row at half height, with every point of it. The camera aims at where the sun
            // would be, so that is point 80, and point 20 is the sky beside it.
            row = DrawPoints(Height / 2, Height / 2 + 1, 1);
        }
        EXPECT_LT(Brightness(row[Width / 2]), 1.5f * Brightness(row[Width / 8])) << kind;
    }
}

// The sun of a misty day is the same thing.
TEST_F(WorldSceneTest, OnlyAClearDaysSunLeavesSpotsOnTheGlass) {
    platform::StandingClock clock;
    // The game's clock begins anew on the standing one, so that time goes on by the loop's steps
    // alone and not by how long the drawing takes.
    GameClock::Restart();
    constexpr int32_t Mist = 3;
    Option* const spots = Preferences::GetInstance()->FindOption(OptionNamed("LightSourceEffects").key);
    const auto look = [&](bool withSpots) {
        EXPECT_TRUE(spots->SetValueFromText(withSpots ? "1" : "0"));
        std::vector<RGBAColor> points;
        for (int i = 0; i < 10; i++) {  // they come slowly
            GameClock::AdvanceTo(GameClock::GameTime() + 0.1);
            LookFrom(PlaceNamed("knoll") + Vector{0, 0, 12}, {0.05f, -1, 0.75f}, 0.54f);
            points = DrawPoints(0, Height);
        }
        return points;
    };
    // The clear day comes a second time, to show that the spots return after the mist and were not
    // merely lost on the way.
    for (const int32_t kind : {int32_t{Clear}, Mist, int32_t{Clear}}) {
        scene->weather.Wish({.always = kind});
        const std::vector<RGBAColor> with = look(true), without = look(false);
        float most = 0;
        // The two series differ in the option alone, so the point that gained most tells whether
        // there are any spots.
        for (size_t i = 0; i < with.size(); i++)
            most = std::max(most, Brightness(with[i]) - Brightness(without[i]));
        EXPECT_EQ(most > 0.02f, kind == Clear) << most;
    }
}

TEST_F(WorldSceneTest, ItRainsAroundWhoIsHighAboveTheGround) {
    platform::StandingClock clock;
    GameClock::Restart();
    constexpr int32_t Rain = 2;
    const auto countChanges = [this](int32_t kind) {
        scene->weather.Wish({.always = kind});
        std::vector<RGBAColor> before, now;
        for (int i = 0; i < 20; i++) {  // a few drops more begin to fall in each
            GameClock::AdvanceTo(GameClock::GameTime() + 0.05);
            LookFrom(PlaceNamed("lantern_tower") + Vector{0, 0, 60}, {0, 1, 0}, 0.5f);
            // The last picture moves to before as the new one comes. After the loop the two are
            // the last of the series, 0.05 s apart.
            before = std::exchange(now, DrawPoints(0, Height / 3, 1));
        }
        int count = 0;
        for (size_t i = 0; i < now.size(); i++)
            count += std::fabs(Brightness(now[i]) - Brightness(before[i])) > 0.01f;
        return count;
    };
    const int withoutRain = countChanges(Clear);
    // Other things than drops may change between two pictures, so the dry day's count is the
    // measure and rain must add more than fifty points to it.
    EXPECT_GT(countChanges(Rain), withoutRain + 50);
}

TEST_F(WorldSceneTest, RoomsAreSeenFromInsideAndLitByDay) {
    const Vector hall = PlaceNamed("hall") + Vector{0, 0, 1.2f};
    LookFrom(hall, {1, 0.2f, 0}, 0.54f);
    // Makes sure that the camera is in the room. Outdoors the night would be darker as well, and
    // the test would prove nothing about rooms.
    ASSERT_FALSE(LandDefs::IsOutdoor(camera.current.cellId));
    const float noon = Brightness(Draw(0, Height));
    EXPECT_GT(noon, 0.03f);
    LookFrom(hall, {1, 0.2f, 0}, 0.0f);
    const float night = Brightness(Draw(0, Height));
    EXPECT_LT(night, noon);
    EXPECT_GT(night, 0.01f) << "a lamp burns";
}

// No grass grows on the inn's stair, also when a window is in view.
TEST_F(WorldSceneTest, TheGroundIsNotSeenOverACellar) {
    camera.fieldOfView = 55;
    LookFrom({1594.11f, 1366.06f, 48.2f}, {-0.64f, 0.77f, -0.25f}, 0.8f);
    ASSERT_FALSE(LandDefs::IsOutdoor(camera.current.cellId));
    const std::vector<RGBAColor> points = DrawPoints(0, Height);
    // Grass is taken to be whatever has a tenth more green than red and also than blue. A few such
    // points may come from other things, so two in a hundred are allowed.
    const auto grass = std::ranges::count_if(
        points, [](const RGBAColor& each) { return each.g > 1.1f * each.r && each.g > 1.1f * each.b; });
    EXPECT_LT(static_cast<double>(grass) / static_cast<double>(points.size()), 0.02);
}

TEST_F(WorldSceneTest, APlaceEndsInItsFogWhereItsRoomsAreHidden) {
    LookFrom(PlaceNamed("hall") + Vector{0, 0, 1.2f}, {-1, 0, 0}, 0.54f);
    WorldCell* const hall = GetLoadedIndoorCell(camera.current.cellId);
    ASSERT_TRUE(hall);
    const auto place = FetchData<LandBlockInfo>((hall->GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
    const auto look = [&] {
        (void)Draw(0, 1);
        // A view of the test's own, begun with what the picture was last drawn from. The Draw
        // before it is needed to bring the frustum and the viewer to where the camera is.
        const ViewedFrom from{picture->Frustum(), picture->Viewer(), picture->FrameNumber()};
        RoomView view;
        view.Begin(from);
        view.LookAround(*hall);
        return std::pair(view.Rooms().size(), view.ClosedDoorways().size());
    };
    const auto [all, none] = look();
    EXPECT_GT(all, 1u);
    EXPECT_EQ(none, 0u);
    // From here on the distance counts, and with 3 it ends before the next room.
    place->viewMode = EnumValue{LandBlockInfo::NoViewDistance + 1};
    place->viewDistance = 3;
    const auto [left, closed] = look();
    EXPECT_EQ(left, 1u);
    // Each room that is hidden leaves one closed doorway behind, which the fog must fill. Of all
    // the rooms only the viewer's own is left, so there are one fewer than rooms before.
    EXPECT_EQ(closed, all - 1);
    // The info is shared with the scene, which should not end with rooms hidden.
    place->viewMode = EnumValue{LandBlockInfo::NoViewDistance};
}

// The fire of the village hall flickers; on the Lantern's stair, high above the door and the day, are steady lamps
// alone.
TEST_F(WorldSceneTest, FlamesAloneChangeTheLightOfRooms) {
    platform::StandingClock clock;
    GameClock::Restart();
    const auto lightOf = [&](const Vector& place) {
        // The hour is set to midnight at each call, so the light of day cannot be what differs
        // between the two.
        LookFrom(place, {-1, 0.2f, 0}, 0.0f);
        (void)Draw(0, 1);
        const WorldCell* const room = GetLoadedIndoorCell(camera.current.cellId);
        const VertexBuffer& vertices = *room->mesh.GetItem()->vertices;
        EXPECT_NE(&vertices, room->mesh.GetEntry()->vertices.Get()) << "other rooms share the mesh";
        std::vector<uint32_t> colors(vertices.Count());
        for (uint32_t i = 0; i < vertices.Count(); i++) {
            Vector way;
            // The vertices are raw bytes, from which the values are copied at the places that the
            // layout names. The colour is packed into four of them.
            std::memcpy(&colors[i], vertices.Vertex(i) + vertices.Layout().diffuse, 4);
            std::memcpy(&way, vertices.Vertex(i) + vertices.Layout().custom[2], sizeof way);
            EXPECT_GT(way.z, 0) << "light falls onto a wall, never out of it";
        }
        return colors;
    };
    constexpr struct {
        const char* place;
        float height;
        bool flickers;
    } Rooms[] = {{"hall", 1.5f, true}, {"lantern_tower", 20, false}};
    for (const auto& [place, height, flickers] : Rooms) {
        const Vector eyes = PlaceNamed(place) + Vector{0, 0, height};
        const std::vector<uint32_t> before = lightOf(eyes);
        GameClock::AdvanceTo(GameClock::GameTime() + 0.3);
        // Exact colours are compared: a single vertex that changes counts as flickering, and under
        // steady lamps not one may.
        EXPECT_EQ(lightOf(eyes) != before, flickers) << place;
    }
}

// What comes from one side alone, and as strong to the last corner, does so on the walls, too.
TEST_F(WorldSceneTest, LightFromAboveFallsOnFloorsAlone) {
    LookFrom(PlaceNamed("hall") + Vector{0, 0, 1.5f}, {-1, 0.2f, 0}, 0);
    const uint32_t cell = camera.current.cellId;
    const auto lights = FetchData<LightInfo>((cell & LandDefs::BlockMask) | LandDefs::LightInfoIndex);
    // The block's lights are turned into one kind: straight down, pure blue and of a constant
    // strength. The scene shares them, so the next picture is lit by them.
    for (LightEntry& each : lights->lights) {
        each.light->kind = LightKind::Directional;
        each.light->direction = {0, 0, -1};
        each.light->diffuse = {0, 0, 1, 1};
        each.light->intensity = Waveform(1);
    }
    (void)Draw(0, 1);
    const VertexBuffer& vertices = *GetLoadedIndoorCell(cell)->mesh.GetItem()->vertices;
    float floor = 0, ceiling = 0;  // the bluest corner of each
    for (uint32_t i = 0; i < vertices.Count(); i++) {
        uint32_t color;
        Vector normal;
        std::memcpy(&color, vertices.Vertex(i) + vertices.Layout().diffuse, sizeof color);
        std::memcpy(&normal, vertices.Vertex(i) + vertices.Layout().normal, sizeof normal);
        RGBAColor seen;
        seen.FromARGB(color);
        // Blue is measured against red, so that white or warm light from elsewhere does not count.
        // Only faces that are almost level are looked at; walls are passed over.
        float& most = normal.z > 0 ? floor : ceiling;
        if (std::abs(normal.z) > 0.9f) most = std::max(most, seen.b - seen.r);
    }
    EXPECT_GT(floor, 0.5f);
    EXPECT_LT(ceiling, floor / 2);
}

TEST_F(WorldSceneTest, TheSunShinesInWhereAnOpeningFacesIt) {
    LookFrom(PlaceNamed("cottage_weaver") + Vector{0, 0, 1.5f}, {0, -1, 0},
             0.5f);  // a house whose door and windows look south
    const WorldCell* const room = GetLoadedIndoorCell(camera.current.cellId);
    ASSERT_TRUE(room);
    SunSpots spots;
    // The vector is the way the light goes, north and down, so the sun stands in the south.
    spots.SetSun({0, 1, -0.8f}, {1, 1, 1, 1});
    const RefHandle<VertexBuffer> fromSouth = spots.Make(*room);
    ASSERT_TRUE(fromSouth);
    for (uint32_t i = 0; i < fromSouth->Count(); i++) {
        const Vector place = room->position.frame.LocalToGlobal(fromSouth->Position(i));
        // The spots lie right on the floor and the walls, where rounding could put a corner
        // outside. So each is moved a hundredth of the way to the room's middle before it is
        // tested.
        ASSERT_TRUE(room->ContainsPoint(place + (room->bounds.GetCenter() - place) * 0.01f)) << i;
    }
    // Now the light comes from the north, where this house has no opening.
    spots.SetSun({0, -1, -0.8f}, {1, 1, 1, 1});
    EXPECT_FALSE(spots.Make(*room));
    // The direction is the good one again, so only the faint colour can be the reason that nothing
    // is made.
    spots.SetSun({0, 1, -0.8f}, {0.01f, 0.01f, 0.02f, 1});  // at night
    EXPECT_FALSE(spots.Make(*room));
}

TEST_F(WorldSceneTest, UnderWaterAllFadesIntoItsColour) {
    const Vector lake = PlaceNamed("lake");
    // The surface is at 40.95. The camera is at 38 here, below it, and at 44 for the second look,
    // above it.
    LookFrom({lake.x, lake.y, 32 + 6}, {0, 1, 0}, 0.54f);
    const RGBAColor ahead = Draw(Height / 3, Height / 2);
    EXPECT_TRUE(scene->DrawnLand().IsViewerUnderwater());
    EXPECT_GT(ahead.g, ahead.r + 0.03f);
    EXPECT_TRUE(scene->DrawnLand().FindWatersBelow(camera.current.frame.origin.z).empty());
    LookFrom({lake.x, lake.y, 32 + 12}, {0, 1, 0}, 0.54f);
    (void)Draw(0, 1);
    const std::vector<float> levels = scene->DrawnLand().FindWatersBelow(camera.current.frame.origin.z);
    ASSERT_FALSE(levels.empty());
    EXPECT_NEAR(levels[0], 32 + 8.95f, 0.01f);
}

TEST_F(WorldSceneTest, WaterMirrorsWhatItsOwnLevelAsksFor) {
    const auto levelBefore = [&](const Vector& place) {
        LookFrom(place, {0, -1, 0}, 0.54f);
        (void)Draw(0, 1);
        const std::vector<float> levels = scene->DrawnLand().FindWatersBelow(camera.current.frame.origin.z);
        // Counted from the same base of 32 as the levels in the other tests; 0 stands for no water
        // at all.
        return levels.empty() ? 0 : levels[0] - 32;
    };
    // Two waters eight metres apart meet at the weir. The first in the list must be that before
    // the viewer, as a mirror at the other's level would show the wrong picture.
    EXPECT_NEAR(levelBefore(PlaceNamed("weir") + Vector{5, 23, 11}), 8.95f, 0.01f) << "above the weir";
    EXPECT_NEAR(levelBefore(PlaceNamed("weir") + Vector{0, 3, 12}), 0.95f, 0.01f) << "down from it";
}

TEST_F(WorldSceneTest, TheWaterIsNeverCutOpen) {
    const Vector lake = PlaceNamed("lake");
    const float level = 32 + 8.95f;
    for (const float height : {-0.3f, -0.01f, 0.01f, 0.3f}) {
        LookFrom({lake.x, lake.y, level + height}, {0, 1, 0}, 0.54f);
        (void)Draw(0, 1);
        // The picture may be drawn from another height than the camera's: near the surface the
        // viewer is moved away from it, so that the near plane does not cut through the water.
        const float seen = picture->Viewer().frame.origin.z - level;
        // The product is positive only if both are on the same side. Whoever is just under water
        // may not be lifted out of it, nor the other way round.
        EXPECT_GT(seen * height, 0);
        EXPECT_GT(std::fabs(seen), camera.nearDistance);
        // The move stays small: at 0.3 as at 0.01 it may not exceed twice the near distance.
        EXPECT_NEAR(seen, height, 2 * camera.nearDistance);
    }
}

// Between two questions for the time 3 ms go by, so that little is done in a frame.
class SlowClock final : public platform::TimeSource {
public:
    // Takes the place of the platform's clock for as long as it lives. GameClock has to be
    // restarted after that, since its time was counted by another clock.
    SlowClock() { platform::SetTimeSource(this); }
    ~SlowClock() { platform::SetTimeSource(nullptr); }

    // The counter runs in microseconds, a million to the second, and is divided down to
    // milliseconds. It is asked here, so this moves the time on, too.
    uint32_t Ticks() override { return static_cast<uint32_t>(Counter() / 1000); }
    uint64_t Counter() override { return time += 3000; }
    uint64_t CounterFrequency() override { return 1'000'000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

private:
    uint64_t time = 0;
};

// In the evening, on both sides of the village's hall.
TEST_F(WorldSceneTest, ThingsAreDarkBehindAHouse) {
    LookFrom(PlaceNamed("hall") + Vector{-6, -17, 5}, {0, 1, -0.2f}, 0.75f);
    const LandscapeDrawObject& land = scene->DrawnLand();
    const auto lightAt = [&](float metresBehind) {
        // Goes along the ground in the direction of the light, starting at the hall. Positive
        // metres lie behind the house as the sun sees it, negative ones before it.
        Vector place = PlaceNamed("hall") + land.environment.Sun().Horizontal().Normalized() * metresBehind;
        uint32_t cell = land_places::Corner;
        EXPECT_TRUE(Position::AdjustToOutside(cell, place));
        return land.GetLightAt(Position(cell, Frame(place, {})), true);
    };
    // Waits for the shadow, but for no more than 200 pictures, so that one that never comes ends
    // in a failure and not in an endless loop.
    for (int frames = 0; frames < 200 && lightAt(12) > 0.3f; frames++)  // shadows are drawn a few at a time
        (void)Draw(0, 1);
    EXPECT_LT(lightAt(12), 0.3f);
    EXPECT_GT(lightAt(-16), 0.8f);

    // As at the border of a block, others come and go while the shadows are drawn anew.
    std::vector<WorldObject*> others;
    for (const LandscapeBlock* const block : scene->Landscape().Window()) {
        for (const RefHandle<LandCell>& cell : block->Cells()) {
            for (IWorldObject* const object : cell->Objects()) {
                auto* const thing = dynamic_cast<WorldObject*>(object);
                // Only things that stand still and are more than 100 away are taken, so that
                // hiding them cannot take away the hall's own shadow.
                if (thing && !thing->IsDynamic() && thing->GetPosition().Distance(camera.current) > 100)
                    others.push_back(thing);
            }
        }
    }
    const SlowClock clock;
    GameClock::Restart();
    // The shadows must now be drawn anew, and on the slow clock only a small part of that is done
    // in each picture.
    scene->InvalidateLandscape();
    for (size_t i = 0; i < 10; i++) {
        ASSERT_LT(i, others.size());
        others[i]->SetHidden(true);
        (void)Draw(0, 1);
        // It must stay dark in every picture on the way, not only when the new shadows are
        // complete. If the old ones were dropped at the start, the place would light up for a
        // while.
        ASSERT_LT(lightAt(12), 0.3f) << "in picture " << i;
    }
}

// However little one wants to see in the distance.
TEST_F(WorldSceneTest, WhatIsNearbyThrowsItsShadow) {
    ASSERT_TRUE(
        Preferences::GetInstance()->FindOption(OptionNamed("SceneryDrawDistance").key)->SetValueFromText("Low"));
    Vector stall = PlaceNamed("stall");
    LookFrom(stall + Vector{-6, -6, 4}, {1, 1, -0.4f}, 0.65f);
    uint32_t cell = land_places::Corner;
    ASSERT_TRUE(Position::AdjustToOutside(cell, stall));
    // Much less is asked than behind the hall: any light under 0.9 is taken as a sign that the
    // stall's shadow is there.
    const auto isDark = [&] { return scene->DrawnLand().GetLightAt(Position(cell, Frame(stall, {})), true) < 0.9f; };
    for (int frames = 0; frames < 200 && !isDark(); frames++)
        (void)Draw(0, 1);
    EXPECT_TRUE(isDark());
}

TEST_F(WorldSceneTest, WhoCrossesABridgeIsNotInItsShadow) {
    LookFrom(PlaceNamed("bridge") + Vector{0, 0, 9}, {1, 0, -0.2f}, 0.5f);
    const auto hasShadow = [&](float height) {
        Position place = camera.current;
        Plane ground;
        const auto land = FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex);
        EXPECT_TRUE(land && land->FindGround(place.frame.origin, ground));
        // Puts the person on the ground below the bridge first; the height then lifts him onto it
        // or leaves him there.
        ground.SolveZ(place.frame.origin);
        place.frame.origin.z += height;
        const BodyLight::Place person{place, 0.5f, 1.8f, true, true};
        BodyLight light;
        light.SetUp(*picture, person);
        // The light has to be set up for the same person before it can be asked whether he throws
        // a shadow.
        return light.SetUpForShadow(*picture, person);
    };
    for (int frames = 0; frames < 200 && hasShadow(0); frames++)  // those of things are drawn a few at a time
        (void)Draw(0, 1);
    // Down in the bridge's shadow he throws none of his own. Three metres higher he walks on the
    // bridge in the sun and does. The height alone differs, so the shadow must be judged by height
    // as well as by place.
    EXPECT_FALSE(hasShadow(0));
    EXPECT_TRUE(hasShadow(3));
}

TEST_F(WorldSceneTest, TheLandIsTheSameAfterAllThatMayHappenToIt) {
    const Vector bank = PlaceNamed("farm_south") + Vector{45, -51, -7.5f}, way{0.6f, 0.7f, -0.3f};
    LookFrom(bank, way, 0.54f);
    const RGBAColor before = Draw(Height / 2, Height);
    const uint32_t corner = (camera.current.cellId & LandDefs::BlockMask) | LandDefs::LandBlockIndex;
    // Kept to be put back later, as the picture at the end must be one of the same land.
    const uint8_t height = FetchData<LandBlock>(corner)->HeightIndex(0, 0);
    LandscapeDrawObject& land = scene->DrawnLand();
    const auto edit = [&](uint32_t index) {
        // A picture is drawn between the edit and the update, and another after it, so both states
        // are met by the drawing.
        EXPECT_TRUE(land.EditVertex(corner, 0, 0, LandEdit::Height, index));
        (void)Draw(0, 1);
        scene->UpdateLandscape(LandEdit::Height);
        (void)Draw(0, 1);
    };
    edit(255);
    // Ends with 5, the preset that SetUp chose. With another the last picture would differ from
    // the first for that reason alone.
    for (const uint32_t quality : {1u, 3u, 5u}) {
        graphics_options::ApplyPreset(quality);
        scene->Update();
        (void)Draw(0, 1);
    }
    LookFrom({2900, 3000, 400}, {-1, -1, -1}, 0.54f);  // where the known land ends
    (void)Draw(0, 1);
    LookFrom(bank, way, 0.54f);
    edit(height);
    // The device is lost at the very end, when the land has been edited, rebuilt and left once, so
    // all of it has to be restored from that state.
    RenderDevice::Get()->AsD3DDevice()->Graphics()->SimulateLoss(platform::GraphicsResult::NotReset);
    // Drawn without asking for colours and without checking EndFrame, which may fail while the
    // device is being restored. Draw would count that as an error.
    for (int frames = 0; frames < 3; frames++) {
        scene->Prepare(camera);
        picture->BeginFrame(RenderFrame::ClearAll);
        scene->Draw(camera);
        (void)picture->EndFrame();
    }
    const RGBAColor after = Draw(Height / 2, Height);
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
        EXPECT_NEAR(before.*channel, after.*channel, 0.04f);
}

TEST_F(WorldSceneTest, FromAfarTheSameThingsGrowAsNearby) {
    LookFrom(PlaceNamed("wood") + Vector{0, 0, 10}, {0, 1, 0}, 0.54f);
    size_t grown = 0;
    for (const LandscapeBlock* const block : scene->Landscape().Window()) {
        Scenery afar;
        // The info's things come first and then those of each column, as the lists are compared in
        // order and not merely by what is in them.
        if (block->BlockInfo()) afar.CreateInfoInstances(*block->BlockInfo());
        for (int32_t column = 0; column < LandDefs::VerticesPerBlockSide(); column++)
            afar.GenerateScenery(*block->Land(), column);
        const auto isSame = [](const SceneryInstance& a, const SceneryInstance& b) {
            // Places and scales are compared exactly. Both come from the same numbers, and a thing
            // that shifted a little would be seen to jump as one comes near.
            return a.objectId == b.objectId && a.frame.origin == b.frame.origin && a.scale == b.scale;
        };
        const std::vector<SceneryInstance>& nearby = block->GetScenery().Instances();
        EXPECT_TRUE(std::ranges::equal(afar.Instances(), nearby, isSame));
        grown += nearby.size();
    }
    // Two empty lists would be equal as well, so it is also checked that enough grows here.
    EXPECT_GT(grown, 500u);
}

TEST_F(WorldSceneTest, BeastsStandWhereTheyLiveAndGoWithTheirLand) {
    const auto beasts = [this] {
        size_t count = 0;
        for (const LandscapeBlock* const block : scene->Landscape().Window()) {
            // Beasts are recognised by being dynamic. Nothing else that is dynamic has been put
            // into the world by this test.
            for (const RefHandle<LandCell>& cell : block->Cells())
                count += static_cast<size_t>(std::ranges::count_if(cell->Objects(), &IWorldObject::IsDynamic));
        }
        return count;
    };
    LookFrom(PlaceNamed("green") + Vector{-1, 11, 1.5f}, {-0.6f, 0.8f, 0}, 0.54f);
    (void)Draw(0, 1);
    EXPECT_GE(beasts(), 5u);
    LookFrom({1300, 900, 60}, {0, 1, 0}, 0.54f);
    (void)Draw(0, 1);
    // The count falls to none and not just lower: the beasts of the land that was left must have
    // gone with it.
    EXPECT_EQ(beasts(), 0u);
}

TEST_F(WorldSceneTest, NobodyIsPickedThroughAHouseOrBehindThePlayer) {
    const Vector green = PlaceNamed("green");
    LookFrom({green.x - 2, green.y - 85, 49.5f}, {0, 1, 0}, 0.54f);
    PlainObjects objects;
    const auto standAt = [&](float north, uint16_t number) {
        return Stand(objects, green + Vector{-2, north, 0}, number);
    };
    const auto pick = [&](InstanceID player) {
        (void)Draw(0, 1);  // whoever is new appears
        // The request is answered by the next picture that is drawn, so there is one Draw before
        // it, for the figures, and one after it, for the answer.
        scene->RequestPick({70, 40, 90, 90}, 0);
        (void)Draw(0, 1);
        return land_pick::Found(*scene, player);
    };
    {
        // Stands in a block of its own, so that he has left the world before another with the same
        // number 7 enters it.
        const auto hidden = standAt(-40, 7);
        EXPECT_EQ(pick({}), InstanceID::Null) << "behind the hall";
    }
    const auto player = standAt(-78, 7);
    // He stands 7 before the camera and is alone, so he is picked though he is the player.
    EXPECT_EQ(pick(player->GetID()), player->GetID());
    const auto other = standAt(-75, 8);
    // The other stands 3 farther off and behind him. With the player's id he is preferred; without
    // one the nearer of the two is taken.
    EXPECT_EQ(pick(player->GetID()), other->GetID()) << "he looks past himself";
    EXPECT_EQ(pick({}), player->GetID());
}

// Half of it is seen, and half of whatever lies behind it: of the sky and of water, and not of its own insides.
TEST_F(WorldSceneTest, AFigureThatFadesLetsThroughWhatLiesBehindIt) {
    platform::StandingClock clock;
    GameClock::Restart();
    graphics_options::ApplyPreset(1);  // without shadows
    const struct {
        const char* behind;
        Vector eyes, way;
    } Cases[] = {{"the sky", PlaceNamed("knoll") + Vector{0, 0, 0.6f}, {-0.36f, 0.93f, 0.25f}},
                 {"the lake", PlaceNamed("ferry") + Vector{0, 0, 2}, {-0.36f, 0.93f, -0.1f}}};
    for (const auto& [behind, eyes, way] : Cases) {
        LookFrom(eyes, way, 0.54f);
        // Made anew for each background, and so is the villager, who leaves with the turn of the
        // loop.
        PlainObjects objects;
        const auto villager = Stand(objects, eyes + way * 2, 7);
        std::vector<RGBAColor> seen[3];
        for (int i = 0; i < 3; i++) {
            // The three pictures show him with a presence of 0, a half and 1: without him, half
            // there and whole.
            villager->SetPresence(static_cast<float>(i) / 2, false);
            (void)Draw(0, 1);
            seen[i] = DrawPoints(0, Height);
        }
        size_t covered = 0, wrong = 0;
        for (size_t i = 0; i < seen[0].size(); i++) {
            const float none = Brightness(seen[0][i]), half = Brightness(seen[1][i]), all = Brightness(seen[2][i]);
            // A point is covered if the whole figure changes it. It is wrong if the half figure is
            // not midway between the other two: with 0.2 behind him and 0.6 on him it should be
            // 0.4, give or take 0.05.
            covered += std::fabs(all - none) > 0.05f;
            wrong += std::fabs(half - (none + all) / 2) > 0.05f;
        }
        // The picture gives 54 by 40 points, 2160 in all, so he must cover more than 43 of them.
        // Otherwise there would be too little to judge the wrong ones by.
        EXPECT_GT(covered, seen[0].size() / 50) << behind;
        EXPECT_LT(wrong, covered / 20) << behind;
    }
}

// The light that shows its stones does not come before them.
TEST_F(WorldSceneTest, AWellThatAppearsIsNoBrighterThanItWillBe) {
    platform::StandingClock clock;
    GameClock::Restart();
    const Vector eyes = PlaceNamed("knoll") + Vector{0, 0, 0.6f}, way{-0.36f, 0.93f, 0.1f};
    LookFrom(eyes, way, 0.54f);
    PlainObjects objects;
    const auto well = Stand(objects, eyes + way * 5, 7, IdOf("well.set", SetupData::Type));
    const auto draw = [&](float presence) {
        well->SetPresence(presence, false);
        (void)Draw(0, 1);
        return Brightness(Draw(0, Height));
    };
    const float none = draw(0), half = draw(0.5f), all = draw(1);
    // The stones are darker than the sky behind them, so the whole well must darken the picture.
    // That gives the measure for the next line.
    EXPECT_LT(all, none - 0.01f);
    // Half a well darkens by half, within an eighth of the whole difference. If its light came
    // early, the picture would be too bright here.
    EXPECT_NEAR(half, (none + all) / 2, (none - all) / 8);
}

// The great lamp stands before the sky.
TEST_F(WorldSceneTest, GlassIsSeenBeforeWhatLiesBehindIt) {
    platform::StandingClock clock;
    GameClock::Restart();
    LookFrom(PlaceNamed("lantern_tower") + Vector{2.2f, 0, 32.1f}, {-1, 0, 0.08f}, 0.54f);
    // The single point in the middle of the picture, at which the camera aims through the pane.
    const auto middle = [&] { return DrawPoints(Height / 2, Height / 2 + 1, 1)[Width / 2]; };
    (void)middle();
    const RGBAColor before = middle();
    // The scene draws with this same material, so a change in its layer is seen in the next
    // picture.
    const auto glass = FetchData<MaterialInstance>(IdOf("cold-pane.mi", MaterialInstance::Type));
    ASSERT_TRUE(glass && glass->Rebuild());
    glass->Drawn()->layers[0].SetSecondColor({0, 0, 0, 0});
    // Only the pane's second colour was taken away. If the point did not change, the pane would
    // not have been drawn there at all.
    EXPECT_GT(std::fabs(Brightness(middle()) - Brightness(before)), 0.05f);
}

TEST_F(WorldSceneTest, AFigureThatFadesCarriesNoBrighterFlame) {
    constexpr float HardlyFades = 0.99f;
    platform::StandingClock clock;
    GameClock::Restart();
    const Vector eyes = PlaceNamed("knoll") + Vector{0, 0, 0.6f}, way{-0.36f, 0.93f, 0.25f};
    LookFrom(eyes, way, 0);
    PlainObjects objects;
    const auto villager = Stand(objects, eyes + way * 2, 7);
    const auto draw = [&](float presence) {
        villager->SetPresence(presence, false);
        (void)Draw(0, 1);
        // A second goes by between the two pictures, so that the flame has had time to burn and
        // the figure to take on its presence.
        clock.Pass(1);
        GameClock::Update();
        return Brightness(Draw(0, Height));
    };
    VisualObject& body = *villager->GetVisual();
    const uint32_t flame =
        body.AttachParticlesAtOffset(IdOf("lantern_flame.psdesc", ParticleEmitterDesc::Type), {0, -0.5f, 1.2f}, false);
    const float whole = draw(1), fading = draw(HardlyFades);
    ASSERT_TRUE(body.RemoveAttachment(flame));
    // What the flame alone adds to the picture, found by drawing the same figure without it.
    const float lit = whole - draw(1);
    EXPECT_GT(lit, 0.001f);
    // The tolerance is a quarter of the flame's own share. A fixed number could be larger than all
    // the light of so small a flame and would let any error pass.
    EXPECT_NEAR(fading, whole, lit / 4);
}

TEST_F(WorldSceneTest, NoLampTakesTheSunFromAWall) {
    platform::StandingClock clock;
    GameClock::Restart();
    const Vector well = PlaceNamed("well"), way{0, 1, -0.2f};
    LookFrom(well + Vector{0, -3, 1.3f}, way, 0.5f);
    PlainObjects objects;
    const auto villager = Stand(objects, well + Vector{1.2f, -1.2f, 0}, 7);
    const auto draw = [&] {
        (void)Draw(0, 1);
        clock.Pass(1);
        GameClock::Update();
        return Brightness(Draw(Height / 2, Height));
    };
    const float before = draw();
    // Two lamps are carried close to the well. Lamps may add light to its wall but not take the
    // sun's place there, so the picture may not become darker.
    for (int lamps = 0; lamps < 2; lamps++)
        (void)villager->GetVisual()->AttachLight(Light(), {0, 0, 1}, 0);
    EXPECT_GE(draw(), before);
}

TEST_F(WorldSceneTest, ALampIsSeenAcrossTheLakeAtNight) {
    const Vector ferry = PlaceNamed("ferry") + Vector{0, 0, 2};
    camera.fieldOfView = 12;  // or the glow, made for large pictures, falls between two points of this small one
    const auto warmest = [&](const Vector& way) {
        LookFrom(ferry, way, 0);
        float warmth = 0;
        // Only the rows from 48 to 71, around the middle, where the far shore lies. The point with
        // most red over blue counts, as a mean would swallow a single lamp.
        for (const RGBAColor& each : DrawPoints(Height * 2 / 5, Height * 3 / 5, 1))
            warmth = std::max(warmth, each.r - each.b);
        return warmth;
    };
    // A direction to the hut, and another over the same lake to where no lamp stands. The second
    // shows that the warmth comes from the lamp and not from the night itself.
    const Vector hermit = PlaceNamed("hermit_hut") + Vector{0, -3, 2} - ferry, wood{-60, 430, 4};
    EXPECT_GT(warmest(hermit), 0.2f);
    EXPECT_LT(warmest(wood), 0.2f);
}

TEST_F(WorldSceneTest, TheTunnelHidesTheWorldUntilItOpens) {
    LookFrom(PlaceNamed("knoll") + Vector{0, 0, 2}, {-0.36f, 0.93f, 0}, 0.54f);
    TravelTunnel tunnel;
    EXPECT_FALSE(tunnel.IsUnderWay());
    tunnel.Leave();
    EXPECT_FALSE(tunnel.IsUnderWay()) << "nobody leaves who is not in it";
    tunnel.Enter(true);
    EXPECT_TRUE(tunnel.IsUnderWay() && tunnel.HidesArrival());
    double time = GameClock::GameTime();
    // A single step of ten seconds, as when loading holds up a picture. The tunnel may count only
    // a part of it, or the departure would be over unseen.
    GameClock::AdvanceTo(time += 10);
    tunnel.Update();
    EXPECT_TRUE(tunnel.ShowsDeparture()) << "one picture that takes long is not the whole way";
    // The time is passed in twenty steps, because a single long one is not counted in full.
    const auto wait = [&](double seconds) {
        for (int i = 0; i < 20; i++) {
            GameClock::AdvanceTo(time += seconds / 20);
            tunnel.Update();
        }
    };
    wait(60);
    EXPECT_TRUE(tunnel.HidesArrival() && !tunnel.ShowsDeparture()) << "it lasts until somebody ends it";
    // He enters again soon after the opening began, in the midst of it, and after 5 s, when it is
    // over. Each time the tunnel must close again and hide the land.
    for (const double opening : {0.1, 0.7, 5.0}) {
        tunnel.Leave();
        EXPECT_FALSE(tunnel.HidesArrival());
        wait(opening);
        tunnel.Enter(true);
        wait(5);
        EXPECT_TRUE(tunnel.HidesArrival()) << "he was led on " << opening << " s after the land was there";
    }
    tunnel.Leave();
    wait(5);
    EXPECT_FALSE(tunnel.IsUnderWay());
}

}  // namespace
