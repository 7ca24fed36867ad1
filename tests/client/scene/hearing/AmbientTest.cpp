// The surroundings: what counts, from where it comes, and how one place gives way to the next.

#include "client/scene/hearing/AmbientSoundManager.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Walks a listener along x past sources of two places and checks from the sound log and the
// loudness which surroundings are heard. The fixture holds the entries, the row of things and the
// manager, which asks for entries through Find. GoTo drives it all: it reports the position,
// weighs the sources anew after a move, and lets time pass. Time runs on from one GoTo to the
// next, so the Loudness spans count from the start of the test. The last test checks
// DirectionSectors alone.
constexpr uint32_t Wood = 1, Shore = 2, Unknown = 9;

class AmbientTest : public SoundStage {
protected:
    void SetUp() override {
        SoundStage::SetUp();
        const DataID wind = AddSound(1, 1, SifData::Loops | SifData::Positioned, 10);
        const DataID surf = AddSound(2, 1, SifData::Loops | SifData::Positioned, 10);
        const DataID bird = AddSound(3, 0.2f, SifData::Positioned, 100);
        AmbientSoundEntry wood, shore;
        wood.key = Wood;
        shore.key = Shore;
        wood.sets = {{ambient_flag::SoundInfo, wind, 0.1f}};
        wood.points = {{ambient_flag::SoundInfo, bird, 0.1f, 1, 1, 1, 1, 2}};
        shore.sets = {{ambient_flag::SoundInfo | ambient_flag::FourWays, surf, 0.25f}};
        entries = {wood, shore};
        manager = std::make_unique<AmbientSoundManager>(*sound, [this](uint32_t key) { return Find(key); });
    }
    void TearDown() override {
        // The manager was built on *sound, so it has to go before the base takes the stage down.
        manager.reset();
        SoundStage::TearDown();
    }

    // Gives null for a key without an entry, as for Unknown. The pointer leads into the vector
    // itself, so a test may change an entry in place, but adding one could leave the pointer
    // dangling.
    const AmbientSoundEntry* Find(uint32_t key) const {
        const auto found = std::ranges::find(entries, key, &AmbientSoundEntry::key);
        return found == entries.end() ? nullptr : &*found;
    }
    // Goes there at once and stays; things stand in a row along x. Answers whether it counted as a move.
    bool GoTo(float x, double seconds) {
        listener.frame.origin.x = x;
        bool hasMoved = false;
        // Adding 0.1 is inexact: ten steps sum to just under 1, so a stay of one second takes
        // eleven steps. Times in the tests are therefore approximate.
        for (double passed = 0; passed < seconds; passed += 0.1) {
            if (manager->ListenerMoved(listener)) {
                hasMoved = true;
                // The old sums must go before the sources are added, and the choice can only come
                // after all of them.
                manager->ResetStrength();
                for (const auto& [key, place] : things)
                    manager->AddSourceStrength(key, Position(0, Frame({place, 0, 0}, {})), false);
                manager->SelectEnvironment();
            }
            manager->Update();
            Pass(0.1);
        }
        return hasMoved;
    }
    size_t CountBegun(const std::string& id) const {
        const std::string notes = Contents("sound.wav.txt");
        size_t count = 0;
        // Looks for the id only between "begins" and the end of that line; at++ steps past the
        // match, or the same one would be found forever.
        for (size_t at = 0; (at = notes.find("begins", at)) != notes.npos; at++)
            count += notes.substr(at, notes.find('\n', at) - at).find(id) != std::string::npos;
        return count;
    }

    std::vector<AmbientSoundEntry> entries;
    std::vector<std::pair<uint32_t, float>> things{{Wood, 0}, {Wood, 10}, {Shore, 150}, {Shore, 160}};
    std::unique_ptr<AmbientSoundManager> manager;
};

TEST_F(AmbientTest, OnePlaceGivesWayToTheNext) {
    EXPECT_TRUE(GoTo(5, 8));
    EXPECT_EQ(manager->Current(), Wood);
    EXPECT_EQ(CountBegun("2a000001"), 1u);
    EXPECT_GT(CountBegun("2a000003"), 2u) << "a bird sings now and then";
    EXPECT_FALSE(GoTo(8, 1)) << "that is no distance";
    // From 130 the shore things are 20 and 30 away, both toward greater x, and the wood things 120
    // and 130.
    EXPECT_TRUE(GoTo(130, 8));
    EXPECT_EQ(manager->Current(), Shore);
    EXPECT_EQ(CountBegun("2a000002"), 1u) << "of four ways there are things in one";
    EXPECT_EQ(CountBegun("2a000001"), 1u);
    const Ears shore = Loudness(15, 16);
    EXPECT_GT(shore.right, 3 * shore.left) << "the water lies in the east";
    EXPECT_TRUE(GoTo(1000, 8));
    EXPECT_EQ(manager->Current(), std::nullopt);
    EXPECT_LT(Loudness(23, 24).right, 1e-3);
}

TEST_F(AmbientTest, SomeBirdsWaitForAFairDay) {
    entries.front().points.front().flags |= ambient_flag::FairDay;
    manager->SetFairDay(false);
    GoTo(5, 8);
    EXPECT_EQ(CountBegun("2a000003"), 0u);
    manager->SetFairDay(true);
    GoTo(5, 8);
    EXPECT_GT(CountBegun("2a000003"), 2u);
}

TEST_F(AmbientTest, AnUnknownPlaceIsToldAndSilent) {
    GoTo(5, 3);
    EXPECT_GT(Loudness(2, 3).right, 1e-3);
    things = {{Wood, 0}, {Unknown, 10}};
    GoTo(10, 3);
    EXPECT_FALSE(manager->ListenerMoved({}));
    EXPECT_LT(Loudness(5, 6).right, 1e-3) << "what was heard before does not go on";
}

TEST(DirectionSectorsTest, SourcesCountByDistanceAndDirection) {
    DirectionSectors sectors;
    EXPECT_EQ(sectors.Add({0, 12, 0}, false), 1);
    // Strength is 144 / distance², so 12 away gives 1 and 24 away about 0.25; the flag halves it,
    // and at 101 nothing is left.
    EXPECT_EQ(sectors.Add({24, 0.1f, 0}, false), 144 / (24.0f * 24 + 0.01f));
    EXPECT_EQ(sectors.Add({24, 0.1f, 0}, true), 72 / (24.0f * 24 + 0.01f));
    EXPECT_EQ(sectors.Add({0, 101, 0}, false), 0);
    sectors.Clear();
    // A source at the very centre has no direction: its strength stays at 1 and is shared evenly,
    // so after scaling by 0.5 each sector holds an eighth of that, 0.0625.
    EXPECT_EQ(sectors.Add({}, false), 1);
    sectors.Scale(0.5f);
    for (size_t i = 0; i < DirectionSectors::Count; i++)
        EXPECT_EQ(sectors.ScaledSum(i, 1), 0.0625f);

    sectors.Clear();
    sectors.Add({-20, 1, 0}, false);
    sectors.Add({-40, 2, 0}, false);
    sectors.Scale(1);
    for (int i = 0; i < 100; i++) {
        const Vector drawn = sectors.Draw();
        EXPECT_LT(drawn.x, 0) << "nothing sings where nothing is";
        // The two sources lie about 20.02 and 40.05 away, and what is drawn must stay between
        // them.
        EXPECT_GE(drawn.Length(), 20);
        EXPECT_LE(drawn.Length(), 40.1f);
    }
}

}  // namespace
