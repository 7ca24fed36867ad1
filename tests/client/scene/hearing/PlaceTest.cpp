// What belongs to a place: things that sound there, and its music.

#include "client/scene/hearing/PlaceMusic.h"
#include "client/scene/hearing/StandingSounds.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Plays standing things and place music on the sound stage and reads the outcome from the log and
// from loudness. Both are driven in steps of a tenth of a second, an Update followed by Pass,
// because waits, rests and bar ends only come about as time passes. Times count from the start of
// each test and add up over its stays.
class PlaceTest : public SoundStage {
protected:
    // Such music begins and ends only at a bar, so the tests expect its end later than the
    // decision to change.
    static constexpr uint32_t AtMeasure = MifData::Loops | MifData::StartsAtMeasure | MifData::StopsAtMeasure;

    size_t Count(const std::string& event, const std::string& id) const {
        const std::string notes = Contents("sound.wav.txt");
        std::istringstream lines(notes);
        size_t count = 0;
        // Counts lines that hold both words in any order; a shortened id matches every sound that
        // starts with it.
        for (std::string line; std::getline(lines, line);)
            count += line.find(event) != line.npos && line.find(id) != line.npos;
        return count;
    }
    // Where that music is heard.
    void Stay(PlaceMusic& music, DataID wanted, double seconds) {
        for (double passed = 0; passed < seconds; passed += 0.1) {
            music.Update(wanted);
            Pass(0.1);
        }
    }
};

TEST_F(PlaceTest, ThingsSoundWhereTheyStand) {
    StandingSounds things(*sound);
    EntityGroupDesc group;
    const auto put = [&](DataID id, const Vector& at) {
        group.entities.emplace_back().sourceId = id;
        group.entities.back().frame.origin = at;
    };
    put(AddSound(1, 1, SifData::Loops | SifData::Positioned, 4), {6, 0, 0});
    put(AddSound(2, 0.5f, SifData::Positioned, 4), {-90, 0, 0});
    put(AddSound(3, 1, SifData::Loops | SifData::Positioned, 4), {0, 101, 0});
    put(0x13000001, {});  // what makes no sound
    const auto listen = [&](bool isMuffled, double seconds) {
        // Begin and Add describe the surroundings once per stay, while Update runs at each step. A
        // thing that is named again goes on sounding: the first one still has a single beginning
        // after the second call.
        things.Begin(listener);
        things.Add(group, 0, isMuffled);
        for (double passed = 0; passed < seconds; passed += 0.1) {
            things.Update();
            Pass(0.1);
        }
    };
    listen(false, 40);
    const Ears near = Loudness(38, 39);
    EXPECT_GT(near.right, 2 * near.left);
    EXPECT_EQ(Count("begins", "2a000001"), 1u);
    EXPECT_GE(Count("begins", "2a000002"), 3u) << "it is heard again and again";
    EXPECT_LE(Count("begins", "2a000002"), 9u) << "with a rest in between";
    EXPECT_EQ(Count("begins", "2a000003"), 0u) << "that is too far away";
    listen(true, 4);
    EXPECT_LT(Loudness(42, 43).right, near.right / 2);
    EXPECT_EQ(Count("begins", "2a000001"), 1u);
    // At 500 the nearest thing is 494 away, so the loop ends; on the way back it has to begin a
    // second time.
    listener.frame.origin.x = 500;
    listen(false, 3);
    EXPECT_EQ(Count("ends", "2a000001"), 1u);
    listener.frame.origin.x = 0;
    listen(false, 3);
    EXPECT_EQ(Count("begins", "2a000001"), 2u);
}

// Bars take two seconds.
TEST_F(PlaceTest, MusicFollowsWhoStays) {
    const DataID land = AddMusic(1, 4, AtMeasure), village = AddMusic(2, 4, AtMeasure);
    const DataID tale = AddMusic(3, 4, MifData::Track);
    PlaceMusic music(*sound);
    const auto stay = [&](DataID wanted, double seconds) { Stay(music, wanted, seconds); };
    stay(land, 7);
    stay(village, 3);
    stay(land, 3);
    EXPECT_EQ(music.Current(), land) << "he only passed by";
    // He comes at about 13, having stayed 7, 3 and 3 seconds. Five more make 18, and the bar ends
    // at 19.
    stay(village, 8);
    EXPECT_EQ(music.Current(), village);
    EXPECT_EQ(Count("begins", "2c000001"), 1u);
    EXPECT_NEAR(TimeOf("ends", 1), 19, 0.2) << "five seconds after he came, and then to the end of the bar";
    for (int times = 0; times < 3; times++) {
        stay(land, 8);
        stay(village, 8);
    }
    // The short id covers all three pieces, so the two beginnings are one of the land and one of
    // the village: six more changes start neither of them anew.
    EXPECT_EQ(Count("begins", "2c00000"), 2u) << "he goes back and forth";
    stay(tale, 12);
    EXPECT_EQ(Count("begins", "2c000003"), 1u);
    EXPECT_EQ(Count("ends", "2c000002"), 1u);
    stay(0, 12);
    EXPECT_EQ(Count("ends", "2c000003"), 1u);
    EXPECT_LT(Loudness(91, 92).left, 1e-4);
}

TEST_F(PlaceTest, MusicStaysBehindWhenHeIsPutElsewhere) {
    const DataID land = AddMusic(1, 4, AtMeasure), village = AddMusic(2, 4, AtMeasure);
    PlaceMusic music(*sound);
    Stay(music, land, 7);
    // Arrive takes away the wait of five seconds. The village is wanted from about 11 and the land
    // ends at 11.5; with the wait it would still play when the test stops at 15.
    music.Arrive();
    Stay(music, land, 4);
    EXPECT_EQ(Count("ends", "2c000001"), 0u) << "the same is heard there";
    music.Arrive();
    Stay(music, village, 4);
    EXPECT_NEAR(TimeOf("ends", 1), 11.5, 0.2);
    EXPECT_EQ(Count("begins", "2c000002"), 1u);
}

}  // namespace
