// The sample land as somebody hears it who comes from the green into a house, and into the mine.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/data/names/DIDNameService.h"
#include "client/objects/world/PlainObjects.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/hearing/WorldSound.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldCell.h"
#include "client/sound/SoundSystem.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"
#include "tools/place/LandPlaces.h"

namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// Sets a listener down at places of the sample land and reads from a text list which sounds begin,
// change and end there. PlaceAt, InRoom and AtDoor turn names and room numbers into positions.
// Listen runs clock, database, scene and sound in small steps and answers only what the list
// gained meanwhile. What plays goes on from one Listen to the next, so the order of the calls
// within a test matters: music can only end where an earlier call began it.
class HeardLandTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        SetVariable("PLATFORM_SOUND", In("sound.wav"));
        ASSERT_TRUE(names.Read(PString(SAMPLE_DATA "/READONLY_DIDName.dat")));
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        ASSERT_TRUE(sound.Init() && sound.StartEngine());
        ASSERT_TRUE(scene.Init(makers) && scene.SetRegion(1));
        constexpr float Afternoon = 0.6f;
        // Daylight, for the sounds depend on the hour: HensSleepAtNight later moves it to 0.97.
        ASSERT_TRUE(GameTime::Current()->SetDayFraction(Afternoon));
    }

    // Metres to the east and the north of what is called so.
    static Position PlaceAt(const char* name, float east = 0, float north = 0) {
        const Vector middle = PlaceNamed(name);
        // The offset counts from the land's corner, however far away the place is. AdjustToOutside
        // then finds the outdoor cell that holds it.
        Position place(land_places::Corner, Frame({middle.x + east, middle.y + north, 0}, {}));
        EXPECT_TRUE(place.AdjustToOutside());
        return place;
    }
    // A place in the first of its rooms, or a later one, of what stands there.
    static Position InRoom(const Position& thing, int number, const Vector& place) {
        // Only the block's bits of the cell id are kept, so any cell of the block leads to the
        // same list of rooms.
        const auto info = FetchData<LandBlockInfo>((thing.cellId & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
        for (const DataID id : info->cellIds) {
            const auto room = FetchData<WorldCell>(id);
            // The number goes down only for rooms within a metre of the thing, as the tests before
            // it must hold first. With 5, five such rooms are passed over and the sixth is taken.
            if (room && room->position.HorizontalDistance(thing) < 1 && number-- == 0)
                return {id, Frame(room->position.frame.LocalToGlobal(place), {})};
        }
        ADD_FAILURE() << "there is no such room";
        return thing;
    }
    // On the threshold of such a room: a step inside, or outside.
    static Position AtDoor(const Position& thing, int number, bool isInside) {
        const auto room = FetchData<WorldCell>(InRoom(thing, number, {}).cellId);
        const auto door = std::ranges::find(room->portals, CellPortal::Outdoors, &CellPortal::otherCell);
        if (door == room->portals.end()) return ADD_FAILURE() << "it has no door", thing;
        // Vertices 0 and 2 are opposite corners of a four-sided opening, so their mean is its
        // middle.
        const Vector middle = (door->opening->GetVertex(0) + door->opening->GetVertex(2)) / 2;
        // The opening's normal is taken to point into the room. Half a metre along it is inside,
        // half a metre against it outside, both still in the room's own coordinates.
        const Vector step = door->opening->plane.normal * (isInside ? 0.5f : -0.5f);
        Position place(room->GetCellId(), Frame(room->position.frame.LocalToGlobal(middle + step), {}));
        // Outside, the place still bears the room's cell id and must get that of the land. Inside,
        // the call is skipped and the id stays.
        EXPECT_TRUE(isInside || place.AdjustToOutside());
        return place;
    }
    // Somebody sets him there. Answers what the list of voices tells of that time.
    std::string Listen(const Position& ear, double seconds) {
        // The list grows through the whole test. Its length now marks where the answer begins.
        const size_t before = Contents("sound.wav.txt").size();
        bool hasArrived = true;
        // Each round is 50 ms of fake time, so one second takes about 20 rounds. It goes on beyond
        // that while the scene loads, and so may last longer than asked.
        for (double passed = 0; passed < seconds || scene.IsLoading(); passed += 0.05) {
            time.Pass(50);
            GameClock::Update();
            database.Service(true);
            // Only the first round says that he has just arrived; in the others he merely stays.
            scene.UpdateViewer(ear, std::exchange(hasArrived, false));
            scene.Update();
            // The listener's indoor cell can be looked up only when it is loaded, so the world's
            // sounds wait for that while the sound system runs on.
            if (!scene.IsLoading()) heard.Update(ear, GetLoadedIndoorCell(ear.cellId));
            sound.Update(ear, {});
        }
        return Contents("sound.wav.txt").substr(before);
    }

    FakeTime time;
    DIDNameService names;
    ClientDatabase database;
    SoundSystem sound;
    PlainMakers makers;
    SceneBase scene;
    // Holds on to the scene, and so is declared after it: made later and gone earlier.
    WorldSound heard{scene};
};

TEST_F(HeardLandTest, SoundsLikeTheRoomsAndPlacesInIt) {
    EXPECT_THAT(Listen(PlaceAt("green", -2, 30), 16),
                AllOf(HasSubstr("village.mif"), ContainsRegex("changes .* wind_soft.sif .* -1[0-9].* dB"),
                      ContainsRegex("begins .* bell.sif at 6.5 .* -8.5 -7.0 dB"), Not(HasSubstr("around"))));
    // The village's music plays on in the house. As nothing about it begins or ends, no mif may
    // show up in the new part of the list.
    EXPECT_THAT(Listen(InRoom(PlaceAt("farm_west"), 0, {1.5f, 1, 1.6f}), 6),
                AllOf(ContainsRegex("around .* house.snv"), ContainsRegex("begins .* fire.sif at .* -7.0 dB"),
                      ContainsRegex("changes .* wind_soft.sif .* -[12][0-9].* dB"), Not(HasSubstr("mif"))));
    constexpr int Gallery = 5;
    const Position mine = InRoom(PlaceAt("mine_mouth"), Gallery, {26, 66, 1.6f});
    EXPECT_THAT(Listen(mine, 12), AllOf(ContainsRegex("around .* mine.snv"), ContainsRegex("begins .* mine.mif"),
                                        ContainsRegex("ends .* village.mif"), ContainsRegex("ends .* wind_soft.sif")));
    // He stays where he was, so this tells only what 40 more seconds add: drips, but no bird or
    // wind from above.
    EXPECT_THAT(Listen(mine, 40), AllOf(HasSubstr("drip.sif"), Not(ContainsRegex("begins .* (lark|finch|wind)"))));
    EXPECT_THAT(Listen(InRoom(PlaceAt("lantern_tower"), 0, {0, 0, 1.7f}), 14),
                AllOf(ContainsRegex("around .* tower.snv"), ContainsRegex("begins .* lantern.mif"),
                      ContainsRegex("ends .* mine.mif")));
    const Position hill = PlaceAt("lantern_tower", -15, -15);
    EXPECT_THAT(Listen(hill, 14), AllOf(HasSubstr("open air"), ContainsRegex("begins .* land.mif"),
                                        ContainsRegex("ends .* lantern.mif")));
    // The last call left land.mif playing, which is what must end now.
    heard.SetMusicEnabled(false);
    EXPECT_THAT(Listen(hill, 6), ContainsRegex("ends .* land.mif"));
}

TEST_F(HeardLandTest, HensSleepAtNight) {
    const Position farm = PlaceAt("farm_west", 8, -8);
    EXPECT_THAT(Listen(farm, 60), ContainsRegex("begins .* hen.sif"));
    ASSERT_TRUE(GameTime::Current()->SetDayFraction(0.97f));
    // The answer is dropped: it takes in the change to night, so that the next two minutes show
    // only what begins in the dark.
    Listen(farm, 2);
    EXPECT_THAT(Listen(farm, 120),
                AllOf(Not(ContainsRegex("begins .* hen.sif")), ContainsRegex("begins .* night.mif")));
}

TEST_F(HeardLandTest, DoorsAreHeardByWhoGoesThroughThem) {
    const Position house = PlaceAt("farm_west"), mine = PlaceAt("mine_mouth");
    // The two places are a metre apart with the door between them, so going from one to the other
    // passes through it.
    const Position inside = AtDoor(house, 0, true), outside = AtDoor(house, 0, false);
    EXPECT_THAT(Listen(outside, 1), Not(HasSubstr("door")));
    EXPECT_THAT(Listen(inside, 1), ContainsRegex("begins .* door_open.sif at"));
    // He comes out a second after the door opened, too soon for it to be heard again. These two
    // seconds outside are enough for the next step in.
    EXPECT_THAT(Listen(outside, 2), Not(HasSubstr("door_close"))) << "it has just been heard";
    EXPECT_THAT(Listen(inside, 3), HasSubstr("door_open.sif"));
    EXPECT_THAT(Listen(outside, 3), ContainsRegex("begins .* door_close.sif at"));
    // From the green he gets into the house without passing the threshold, unlike the steps above.
    Listen(PlaceAt("green", -2, 30), 1);
    EXPECT_THAT(Listen(inside, 3), Not(HasSubstr("door"))) << "he was set there";
    Listen(AtDoor(mine, 0, false), 1);
    EXPECT_THAT(Listen(AtDoor(mine, 0, true), 3), Not(HasSubstr("door"))) << "it has none";
}

TEST_F(HeardLandTest, AThingIsHeardOnlyWhileItIsThere) {
    constexpr DataID MillWheel = 0x1FA02308;
    constexpr uint32_t Running = 0x1007;
    const Position ear = PlaceAt("green", -2, 30);
    Listen(ear, 1);
    const auto wheel =
        WorldObject::CreateFromDID(&dynamic_cast<PlainObjects&>(scene.Objects()), MillWheel, InstanceID{1}, true, true);
    // The effect starts while the wheel is in no world yet. It must stay silent until EnterWorld
    // and then be heard without another call.
    ASSERT_TRUE(wheel && wheel->PlayEffect(Running, 1));
    // The second time shows that the sound begins anew after the wheel has left and come back.
    for (int times = 0; times < 2; times++) {
        EXPECT_THAT(Listen(ear, 1), Not(HasSubstr("mill_wheel.sif")));
        ASSERT_TRUE(wheel->EnterWorld({PlaceAt("green", 2, 30), SetPositionStruct::Unchecked}));
        EXPECT_THAT(Listen(ear, 1), ContainsRegex("begins .* mill_wheel.sif"));
        wheel->LeaveWorld();
    }
}

}  // namespace
