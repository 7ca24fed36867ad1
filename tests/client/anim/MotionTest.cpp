// What motions tell those who asked for them, how an object gets from state to state, and what becomes of effects.

#include <functional>

#include "client/anim/AnimSystemTable.h"
#include "client/anim/AnimationEffectQueue.h"
#include "client/anim/FxScriptTrackList.h"
#include "client/anim/MotionSequencer.h"
#include "core/ids/Maps.h"
#include "tests/client/anim/Stage.h"
#include "tests/support/Records.h"

namespace {

// These two share their numbers with Ground and Air below. Only their use as motion or as mode
// tells them apart, so a mix-up compiles and may even find something.
constexpr uint32_t Move = 0x40000001, Idle = 0x40000002;
enum Motion : uint32_t { Walk = 10, Jump, Work, Wave, Dance, Mute, Unknown };
enum Mode : uint32_t { Ground = 0x40000001, Air, Water, Moon };
enum Element : uint32_t { Peace = 1, Fight };
constexpr DataID TableId = 0x44000001, WordsId = 0x2F000001, ScriptId = 0x57000001;
// A 32nd is exact in binary, so taking it off again and again in Go adds no rounding error.
constexpr float Frame = 1 / 32.0f;

class Host final : public IMotionHost {
public:
    float GetMotionParameter(uint32_t) const override { return 0; }
    bool SetMotionParameter(uint32_t, uint32_t, float, float) override { return false; }
    SliderState* GetSliderState(uint32_t) override { return nullptr; }

    // Every animation takes a second, but for the mute one, which has no length.
    bool GetCycleRate(const MotionContext&, uint32_t key, float& rate) override { return rate = 1, key != Mute; }
    // Hands out whatever a test has put into `loop`, and says there is no loop when the end is not
    // above zero.
    bool GetLoopRange(const MotionContext&, uint32_t, float& start, float& end) override {
        start = loop[0];
        end = loop[1];
        return end > 0;
    }
    void UpdatePose(bool) override { poses++; }
    AnimationEffectQueue* GetEffectQueue() override { return &queue; }
    // Writes "request:status " first and calls the listener afterwards, so whatever the listener
    // causes stands behind its cause in `told`.
    void ReportMotionStatus(uint32_t request, uint32_t status) override {
        told += std::to_string(request) + ":" + std::to_string(status) + " ";
        // The listener is taken out before it is called. It hears one report, and if it causes
        // another from within, it is not called again. A test that wants it twice has to set it
        // twice.
        if (const auto heard = std::exchange(onReport, nullptr)) heard();
    }
    // Changes of mode are told into the same string as motions, so a test sees the order between
    // both kinds.
    void NotifyModeRequest(uint32_t request, uint32_t status) override { ReportMotionStatus(request, status); }
    bool IsPlayer() const override { return true; }
    // A balance, not a flag: a hold begun twice or ended twice leaves it at something other than
    // what the tests expect.
    void HoldStart() override { holds++; }
    void HoldEnd() override { holds--; }

    // Empties the string as it reads, so each check sees only what was told since the one before.
    std::string Told() { return std::exchange(told, ""); }

    std::string told;
    std::function<void()> onReport;
    float loop[2] = {0, 1};
    int poses = 0, holds = 0;
    AnimationEffectQueue queue;
};

// Holds the list of known motions with their kinds. Unknown is left out on purpose of the tests,
// while Dance is in the list and gets no animation in MotionTest; the two are refused with
// different numbers.
struct MotionDatabase : MemoryDatabase {
    MotionDatabase() {
        AnimSystemTable words;
        for (const uint32_t motion : {Move, Idle, uint32_t{Walk}})
            words.motions.Insert(motion, {});
        for (const uint32_t motion : {Jump, Wave, Mute, Dance})
            words.motions.Insert(motion, {MotionKind::OneShot, 0});
        words.motions.Insert(Work, {MotionKind::Cyclic, 0});
        words.defaultElement = Peace;
        words.defaultMode = Ground;
        Put(WordsId, words);
        Map(0x40000001, id_map::Motions, WordsId);
    }
};

// Each test gets a sequencer with a small world of five states. Requests go in through Play or
// straight to the sequencer, Go lets time pass, and the answers are read from the host. Tests that
// go through several cases call Begin before each to start anew.
class MotionTest : public testing::Test {
protected:
    MotionTest() {
        // On the ground he can do all, in the air only wave; water lies behind the air, and the moon nowhere.
        const MotionStateKey ground{Peace, Ground}, air{Peace, Air}, water{Peace, Water}, fight{Fight, Ground};
        // The value 0 marks an open state; FindsTheShortestWay uses 1 for a closed one.
        for (const MotionStateKey& state : {ground, air, water, fight, MotionStateKey{Peace, Moon}})
            table.states.Insert(state, 0);
        // Motions on the same channel push each other out. Walk, Jump and Work share channel 2, so
        // a jump ends the work, while Wave on channel 3 goes on beside either. On the ground the
        // animation key is the motion itself, which is how the host recognizes Mute.
        const std::pair<uint32_t, uint32_t> channels[] = {{Move, 0}, {Idle, 1}, {Walk, 2}, {Jump, 2},
                                                          {Work, 2}, {Wave, 3}, {Mute, 3}};
        for (const auto& [motion, channel] : channels)
            table.motionAnimations.Insert({ground, motion}, {motion, channel});
        // The keys are moved by 100 in the air and by 200 in the water, so a test can see from the
        // key alone which state an entry belongs to: Move + 100 is moving in the air.
        for (const uint32_t motion : {Move, uint32_t{Wave}}) {
            table.motionAnimations.Insert({air, motion}, {motion + 100, motion == Move ? 0u : 3});
            table.motionAnimations.Insert({water, motion}, {motion + 200, motion == Move ? 0u : 3});
        }
        // The ways have a direction. Ground and air lead to each other, as do air and water, but
        // from the fight none leads back, and none leads to the moon.
        table.stateGraph.Insert(ground, {air, fight});
        table.stateGraph.Insert(air, {ground, water});
        table.stateGraph.Insert(water, {air});
        // Only the change between ground and air takes time, half a second each way. The other
        // ways have no entry, and the tests expect such a change to be done with the next update.
        table.transitionTimes.Insert({ground, air}, 0.5f);
        table.transitionTimes.Insert({air, ground}, 0.5f);
        table.baseMotions = {Move};
        table.defaultMode = Ground;
        Begin();
    }
    // Puts the table into the database before the sequencer is told its id, so a change that a
    // test makes to `table` counts for the sequencer only after this call. Setting the table also
    // ends what was playing, which may be reported.
    void Begin() {
        database.Put(TableId, table);
        EXPECT_TRUE(sequencer.SetBehaviorTable(TableId));
    }

    bool Play(uint32_t motion, uint32_t request, uint32_t repeats = 1) {
        BehaviorParams wanted(motion);
        wanted.requestId = request;
        wanted.repeatCount = repeats;
        return sequencer.PlayRequest(wanted);
    }
    // Goes in whole frames, to the nearest one: 1.1 seconds are 35.2 frames and give 35 updates,
    // 0.4 seconds are 12.8 and give 13. Times in the tests therefore keep some distance from the
    // moment they are about.
    void Go(float seconds) {
        for (float left = seconds; left > Frame / 2; left -= Frame)
            sequencer.Update(Frame, true);
    }

    // Stands before the sequencer, so it is made first and destroyed last.
    MotionDatabase database;
    BehaviorTable table;
    Host host;
    MotionSequencer sequencer{host};
};

TEST_F(MotionTest, FindsTheShortestWay) {
    // Gives the first step of the way, not its goal, or an empty key when there is no way.
    const auto next = [this](const MotionStateKey& from, const MotionStateKey& to) {
        MotionStateKey step;
        return table.FindNextState({from, to}, step) ? step : MotionStateKey{};
    };
    const MotionStateKey ground{Peace, Ground}, air{Peace, Air}, water{Peace, Water}, fight{Fight, Ground}, none{};
    // The second round asks the same again: an answer must not depend on having been asked for
    // before.
    for (int again = 0; again < 2; again++) {
        EXPECT_EQ(next(ground, air), air);
        // The way is ground, air, water, so the next state is the air.
        EXPECT_EQ(next(ground, water), air);
        EXPECT_EQ(next(ground, {Peace, Moon}), none);
        EXPECT_EQ(next(ground, {Peace, 99}), none);
        EXPECT_EQ(next(ground, fight), fight);
    }
    // Who stays at peace does not take the way through a fight, and nobody enters what is closed.
    BehaviorTable detour;
    for (const MotionStateKey& state : {ground, water, fight})
        detour.states.Insert(state, 0);
    detour.states.Insert(air, 1);
    // The fight leads on to the water, the air is closed by its 1, and {7, 7} is named as a
    // neighbour without being among the states. Each of the three checks below fails for one of
    // these reasons.
    detour.stateGraph.Insert(ground, {fight, air, {7, 7}});
    detour.stateGraph.Insert(fight, {water});
    MotionStateKey step;
    EXPECT_FALSE(detour.FindNextState({ground, water}, step));
    EXPECT_FALSE(detour.FindNextState({ground, air}, step));
    EXPECT_FALSE(detour.FindNextState({ground, {7, 7}}, step)) << "it is no state of the table";

    ExpectSound(table, "BehaviorTable");
}

// Each case does something and compares all that was told, in order, with one string. Here 0 goes
// with requests that were fulfilled and 91 with those that were stopped or pushed out; the
// refusals have numbers of their own. A "- " put in by hand parts what was told before a moment
// from what was told after it: three rounds of a second each are silent at 2.8 seconds and
// answered later.
TEST_F(MotionTest, TellsOnceHowEachRequestEnds) {
    struct Case {
        const char* what;
        std::function<void()> happens;
        const char* told;
    } const cases[] = {
        {"unknown", [&] { EXPECT_FALSE(Play(Unknown, 1)); }, "1:89 "},
        {"without an animation here", [&] { EXPECT_FALSE(Play(Dance, 1)); }, "1:84 "},
        {"without a length", [&] { EXPECT_FALSE(Play(Mute, 1)); }, "1:90 "},
        {"that nobody waits for", [&] { EXPECT_TRUE(Play(Walk, 1)); }, "1:0 "},
        {"played to its end", [&] { Play(Jump, 1), Go(1.1f); }, "1:0 "},
        {"still playing", [&] { Play(Jump, 1), Go(0.6f); }, ""},
        {"playing already", [&] { Play(Jump, 1), Play(Jump, 2); }, "2:86 "},
        {"repeated", [&] { Play(Work, 1, 3), Go(2.8f), host.told += "- ", Go(2); }, "- 1:0 "},
        {"in the way of another", [&] { Play(Work, 1), Play(Jump, 2), Go(1.1f); }, "1:91 2:0 "},
        {"stopped", [&] { Play(Wave, 1), Go(0.5f), sequencer.StopMotion(Wave), Go(1); }, "1:91 "},
        {"stopped twice", [&] { Play(Wave, 1), sequencer.StopMotion(Wave), sequencer.StopMotion(Wave), Go(1); },
         "1:91 "},
        {"not there to be stopped", [&] { EXPECT_EQ(sequencer.StopMotion(Wave), 88u); }, ""},
        {"looping until its loop ends",
         [&] {
             // The first request is answered as soon as the loop is told to finish, hence "1:0"
             // before the mark. The second one, handed over with `last`, hears nothing in the
             // second that follows.
             BehaviorParams last;
             last.requestId = 2;
             Play(Work, 1, 100), Go(0.6f), sequencer.FinishLoop(Work, last), host.told += "- ", Go(1);
         },
         "1:0 - "},
        {"of a figure without a table", [&] { sequencer.SetBehaviorTable(0), Play(Jump, 1); }, "1:0 "},
        {"at work when the table goes", [&] { Play(Jump, 1), sequencer.SetBehaviorTable(0), Go(1); }, "1:91 "},
    };
    for (const Case& each : cases) {
        Begin();
        // Drops what Begin itself caused. The case before may have left a motion playing, as
        // "still playing" does, and its end is not part of this one.
        host.Told();
        each.happens();
        EXPECT_EQ(host.Told(), each.told) << each.what;
    }
}

// Follows one sequencer through a row of changes, so each block begins in the mode where the last
// one ended. Every SetMode has a request number of its own, which shows whose request was
// answered, and when.
TEST_F(MotionTest, HasTwoLayersDuringAChangeAndOneAfterIt) {
    ASSERT_TRUE(sequencer.SetMode(1, Air));
    // Thirteen frames are 0.406 of 0.5 seconds, a share of about 0.81.
    Go(0.4f);
    ASSERT_TRUE(sequencer.Next());
    EXPECT_NEAR(sequencer.Progress(), 0.8f, 0.05f);
    EXPECT_EQ(sequencer.Next()->FindEntry(Move)->animationKey, Move + 100) << "it moves as one does there";
    // Both layers are at the same moment of their movement, so the blend does not mix two
    // different steps.
    EXPECT_NEAR(sequencer.Next()->FindEntry(Move)->time, sequencer.Current()->FindEntry(Move)->time, 1e-5f);
    EXPECT_EQ(host.Told(), "");
    Go(0.2f);
    EXPECT_FALSE(sequencer.Next());
    EXPECT_EQ(sequencer.GetCurrentState().mode, Air);
    EXPECT_EQ(host.Told(), "1:0 ");

    // Water is near now; without a time for it, one update is enough, and be it one that takes no time.
    ASSERT_TRUE(sequencer.SetMode(2, Water));
    sequencer.Update(0, true);
    EXPECT_EQ(sequencer.GetCurrentState().mode, Water);
    EXPECT_EQ(host.Told(), "2:0 ");

    // The ground is two steps away. Who turns back is where he was.
    ASSERT_TRUE(sequencer.SetMode(3, Ground));
    // The first step, from water to air, has no time and is over with the first update. The rest
    // goes into the way from air to ground, so the mode is Air with the ground as the next layer.
    Go(0.2f);
    EXPECT_EQ(sequencer.GetCurrentState().mode, Air);
    const float share = sequencer.Progress();
    ASSERT_TRUE(sequencer.SetMode(4, Air));
    EXPECT_EQ(host.Told(), "3:91 ");
    EXPECT_EQ(sequencer.Current()->GetState().mode, Ground);
    // Turning back swaps the two layers and turns the share around: who was 0.3 of the way to the
    // ground is now 0.7 of the way to the air. Starting from 0 would make the figure jump.
    EXPECT_FLOAT_EQ(sequencer.Progress(), 1 - share);
    ASSERT_TRUE(sequencer.SetMode(5, Air));
    EXPECT_EQ(host.Told(), "4:0 ") << "the next one waits in its place";
    EXPECT_FALSE(sequencer.SetMode(6, Moon));
    // A request that cannot be met still takes the place of the waiting one: 5 is given up, 6 is
    // refused, and the change under way is left as it is.
    EXPECT_EQ(host.Told(), "5:91 6:90 ");
    EXPECT_TRUE(sequencer.Next()) << "he goes on as before";
    Go(1);
    EXPECT_EQ(sequencer.GetTargetState().mode, Air);

    ASSERT_TRUE(sequencer.SetMode(7, Ground));
    // Forcing a mode drops the change at once, with no update between, and the request that waited
    // for it is told so.
    sequencer.ForceMode(Water);
    EXPECT_EQ(host.Told(), "7:54 ");
    EXPECT_FALSE(sequencer.Next());
    EXPECT_EQ(sequencer.GetCurrentState().mode, Water);
}

TEST_F(MotionTest, CarriesMotionsFromStateToState) {
    Play(Wave, 1);
    Play(Jump, 2);
    Go(0.25f);
    // Jump has no animation in the air and ends as the change begins; Wave has one there and is
    // carried over. Request 0 is answered nowhere in these tests, so it serves for changes that
    // nobody waits for.
    sequencer.SetMode(0, Air);
    EXPECT_EQ(host.Told(), "2:91 ") << "nobody begins to jump in the air";
    EXPECT_TRUE(sequencer.IsPlaying(Wave));
    Play(Wave, 3);
    // With the quarter second before, the wave is past its full second and the change is over.
    // Request 3 was refused at once, as the wave was playing already.
    Go(0.9f);
    EXPECT_EQ(host.Told(), "3:86 1:0 ") << "two layers wave, and one tells it";

    // What is asked for during a change is seen in both, and heard of once.
    sequencer.SetMode(0, Ground);
    BehaviorParams wave(Wave);
    wave.requestId = 4;
    wave.hold = 1;
    sequencer.PlayRequest(wave);
    EXPECT_TRUE(sequencer.Current()->HasEntry(Wave) && sequencer.Next()->HasEntry(Wave));
    // The wave is in two layers but holds once; counted for each layer, this would be 2.
    EXPECT_EQ(host.holds, 1);
    Go(1.2f);
    EXPECT_EQ(host.Told(), "4:0 ");
    EXPECT_EQ(host.holds, 0);
}

TEST_F(MotionTest, IdlesWhileNothingElseIsToDo) {
    Go(0.1f);
    EXPECT_TRUE(sequencer.IsPlaying(Idle));
    Play(Work, 1, 100);
    Go(0.5f);
    EXPECT_FALSE(sequencer.IsPlaying(Idle));
    // However often it is stopped, it counted once.
    Play(Wave, 2);
    sequencer.StopMotion(Work);
    // The second stop meets a motion that is already on its way out. Were it counted down again,
    // the idling would begin beside the wave that is still playing.
    sequencer.StopMotion(Work);
    Go(0.3f);
    EXPECT_FALSE(sequencer.IsPlaying(Idle));
    Go(1);
    EXPECT_TRUE(sequencer.IsPlaying(Idle));

    // What begins as another ends is there before anybody idles.
    Play(Wave, 3);
    Go(0.5f);
    // The report comes from within StopMotion, so Work is there before the sequencer decides
    // whether anything is left to do.
    host.onReport = [&] { Play(Work, 4, 100); };
    sequencer.StopMotion(Wave);
    EXPECT_TRUE(sequencer.IsPlaying(Work));
    EXPECT_FALSE(sequencer.IsPlaying(Idle));
}

// Calls back into the sequencer from the middle of its own reports, with deeds that remove or
// replace what it is just working on. Nearly all of this has no expected value; it passes by
// coming through without a crash or an endless loop.
TEST_F(MotionTest, LetsWhoHearsOfItDoAsHeLikes) {
    const std::function<void()> deeds[] = {[&] { sequencer.ForceMode(Air); },
                                           [&] { sequencer.SetMode(9, Air); },
                                           [&] { sequencer.SetBehaviorTable(0); },
                                           [&] { sequencer.SetBehaviorTable(TableId); },
                                           [&] { sequencer.StopRequestedMotions(); },
                                           [&] { Play(Wave, 0); },
                                           [&] { sequencer.StopMotion(Move), sequencer.StopMotion(Idle); }};
    for (const auto& deed : deeds) {
        for (const bool isChanging : {false, true}) {
            Begin();
            Play(Wave, 1);
            Play(Work, 2);
            if (isChanging) sequencer.SetMode(3, Air);
            // Set anew before each stretch, as the host forgets the listener after one report.
            host.onReport = deed;
            Go(1.5f);
            host.onReport = deed;
            Play(Jump, 4);
            Go(1.5f);
            Begin();
            Play(Wave, 5);
            if (isChanging) sequencer.SetMode(0, Air);
            host.onReport = deed;
            sequencer.ForceMode(Water);
            sequencer.SetMode(0, Ground);
            Go(1.5f);
        }
    }
    // What takes another's place has begun by then, and whom it held is let go once.
    Begin();
    Play(Work, 5, 100);
    // The jump pushes out the work, whose report asks for the air, where nobody can jump. So the
    // jump ends while PlayRequest is still starting it, and its hold has to be balanced by then:
    // 0, neither 1 nor -1.
    host.onReport = [&] { sequencer.SetMode(0, Air); };
    BehaviorParams jump(Jump);
    jump.hold = 1;
    sequencer.PlayRequest(jump);
    EXPECT_EQ(host.holds, 0);
}

TEST_F(MotionTest, EndsWhateverLoopItIsGiven) {
    // An empty loop, one of almost no length, one whose end lies before its start, and a whole
    // one.
    const float loops[][2] = {{0.5f, 0.5f}, {0.5f, 0.50001f}, {0.7f, 0.2f}, {0, 1}};
    for (const auto& loop : loops) {
        // At 1e30 a single frame goes some 3e28 seconds ahead. Going back by one loop length at a
        // time would never get through that.
        for (const float speed : {1.0f, 1e30f, -3.0f}) {
            Begin();
            std::ranges::copy(loop, host.loop);
            BehaviorParams work(Work);
            work.speed = speed;
            sequencer.PlayRequest(work);
            Go(1);
            MotionEntry* const entry = sequencer.Current()->FindEntry(Work);
            ASSERT_TRUE(entry);
            EXPECT_TRUE(std::isfinite(entry->time) && std::abs(entry->time) <= 64) << loop[0] << ", " << speed;
            // The loop must also be left again from wherever this time has got to.
            sequencer.Current()->EndLoop(Work);
            Go(1.5f);
        }
    }
}

TEST_F(MotionTest, EndsALoopWithoutAJolt) {
    // At its beginning, in its middle and near its end.
    for (const float before : {1.1f, 1.5f, 1.95f}) {
        Begin();
        // A hundred rounds, so that within this test only FinishLoop can end it.
        Play(Work, 1, 100);
        Go(before);
        float weight = 1;
        ASSERT_EQ(sequencer.Current()->FindEntry(Work)->weight, weight) << before;
        sequencer.FinishLoop(Work, {});
        for (int i = 0; i < 64 && sequencer.IsPlaying(Work); i++) {
            sequencer.Update(Frame, true);
            const MotionEntry* const entry = sequencer.Current()->FindEntry(Work);
            // An entry that is gone counts as weight 0, so one that is cut off while still visible
            // shows as a jump too.
            const float next = entry ? entry->weight : 0;
            // At 0.13 a frame, fading from 1 to 0 needs at least eight frames, a quarter of a
            // second.
            EXPECT_LE(std::abs(next - weight), 0.13f) << before << ", " << i;
            weight = next;
        }
        EXPECT_FALSE(sequencer.IsPlaying(Work)) << before;
    }
}

TEST_F(MotionTest, BeginsBaseMotionsAnewOverTheirFadingCopies) {
    Go(0.5f);
    sequencer.StopMotion(Move);
    // Move is still fading from the stop when the new mode begins its base motions. The new one
    // must reach its full weight and not be taken for the old one.
    sequencer.ForceMode(Air);
    Play(Wave, 1);
    Go(0.5f);
    const MotionEntry* const entry = sequencer.Current()->FindEntry(Move);
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->weight, 1);
    // Whatever takes its channel lets it fade, and does not end it at once.
    table.motionAnimations.Insert({{Peace, Air}, Jump}, {Jump, 0});
    Begin();
    Go(0.5f);
    sequencer.StopMotion(Move);
    sequencer.ForceMode(Air);
    Play(Jump, 2);
    EXPECT_TRUE(sequencer.IsPlaying(Move));
}

// Stores in the middle of a change, when there are two layers and a waiting request. The copy must
// pack to the same bytes and answer that request to its own host.
TEST_F(MotionTest, GoesOnAsItWasStored) {
    Play(Work, 1, 3);
    sequencer.SetMode(2, Air);
    Go(0.2f);
    const Bytes bytes = Packed(sequencer);
    Host other;
    MotionSequencer read(other);
    ASSERT_TRUE(Read(read, bytes));
    EXPECT_EQ(Packed(read), bytes);
    for (int i = 0; i < 32; i++)
        read.Update(Frame, true);
    EXPECT_EQ(other.Told(), "2:0 ");
    // Every third length short of the whole must be refused, and a sequencer that was read halfway
    // must still stand an update.
    for (size_t length = 0; length < bytes.size(); length += 3) {
        MotionSequencer part(other);
        EXPECT_FALSE(Read(part, Bytes(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length))));
        part.Update(Frame, true);
    }
}

// --- effects ---

struct TestTrack final : EffectTrack {};

// Each key is followed by a blank, so the strings of several calls can be joined and compared as
// one.
std::string Keys(const AnimationEffectQueue::EffectSet& effects) {
    std::string keys;
    for (const auto& [effect, hook] : effects)
        keys += std::to_string(effect) + " ";
    return keys;
}

TEST(EffectQueueTest, StartsEffectsOnceAndTakesThemBack) {
    AnimationEffectQueue queue;
    TestTrack track;
    track.firedEffects = {{.effect = 1, .time = 0.1f}, {.effect = 2, .time = 0.2f, .probability = 0}};
    queue.ApplyTrack(track);
    queue.ApplyTrack(track);
    // Applying the track twice starts nothing twice. Effect 2 with its probability of 0 is listed
    // as well, so that the dice are not thrown again with every update.
    EXPECT_EQ(Keys(queue.started), "1 2 ");
    EXPECT_EQ(queue.started.Find(2)->last, 0u) << "by chance, it does not happen";
    queue.Flush();
    queue.ApplyTrack(track);
    EXPECT_EQ(Keys(queue.started), "") << "they go on";

    // One is ended by its own movement, and begins again with the next cycle.
    track.firedEffects.push_back({.effect = 1, .stop = 1, .time = 0.5f});
    queue.ApplyTrack(track);
    EXPECT_EQ(Keys(queue.started) + Keys(queue.stopped), "1 ");
    queue.Flush();
    // Without a new cycle the ended effect would stay ended, although the track still names it.
    track.cycleCrossed = true;
    track.firedEffects = {{.effect = 1, .time = 0.1f}};
    queue.ApplyTrack(track);
    queue.ApplyTrack(track);
    EXPECT_EQ(Keys(queue.started), "1 ");
    // The start has not been flushed yet, so it is taken back along with the active effect.
    queue.RemoveTrack(track);
    EXPECT_TRUE(queue.active.IsEmpty() && queue.started.IsEmpty());

    // Hooks and impulses are told once, whatever becomes of the track.
    {
        TestTrack brief;
        brief.weenieHooks = {{.type = 3}};
        brief.impulses = {{.jump = 1}};
        queue.ApplyTrack(brief);
        // `brief` is gone after this block, so the queue has to keep the hook and the impulse by
        // itself.
        queue.ApplyTrack(brief);
    }
    ASSERT_EQ(queue.weenieHooks.size() + queue.impulses.size(), 2u);
    EXPECT_EQ(queue.weenieHooks[0].type, 3u);
    queue.Flush();
    EXPECT_TRUE(queue.IsEmpty());
}

TEST(EffectQueueTest, PlaysScriptsToTheirEnd) {
    MemoryDatabase database;
    Host host;
    FxScriptTrackList scripts(host);
    EXPECT_FALSE(scripts.Play(ScriptId));
    EffectScript script;
    script.duration = 2;
    // Times are shares of the duration: with two seconds, effect 2 begins after one second and
    // effect 3 would begin at the very end. Effect 1 is named twice and must begin once.
    script.hooks = {
        {.effect = 1, .time = 0}, {.effect = 1, .time = 0}, {.effect = 2, .time = 0.5f}, {.effect = 3, .time = 1}};
    script.impulses = {{.jump = 1, .time = 1}};
    database.Put(ScriptId, script);
    ASSERT_TRUE(scripts.Play(ScriptId));
    std::string begun, ended;
    size_t impulses = 0;
    // Reads the queue before Flush empties it, and adds up over all steps.
    const auto go = [&](float seconds) {
        scripts.Update(seconds);
        begun += Keys(host.queue.started);
        ended += Keys(host.queue.stopped);
        impulses += host.queue.impulses.size();
        host.queue.Flush();
    };
    for (int i = 0; i < 5; i++)
        go(0.5f);
    EXPECT_EQ(begun, "1 2 ") << "what comes with the end does not begin any more";
    EXPECT_EQ(ended, "1 2 ");
    EXPECT_EQ(impulses, 1u);
    EXPECT_EQ(scripts.Count(), 0u);

    script.duration = 0;
    database.Put(ScriptId, script);
    ASSERT_TRUE(scripts.Play(ScriptId));
    // A script without length is over with a single update of no time, and its impulse is still
    // told.
    go(0);
    EXPECT_EQ(impulses, 2u);
    EXPECT_EQ(scripts.Count(), 0u);
}

}  // namespace
