// What is heard, when, and how loud.

#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Plays sounds under many conditions and checks from their handles, the list of voices and the
// loudness what became of them. Most tests set up a timeline with Play, Pass and a change in
// between, and measure stretches of the recording, sometimes only at the end. A handle counts as
// heard until its sound is done, even while it is loading or kept silent, so IsHeard alone does
// not prove that there was a tone; TimeOf and Loudness do that. Tests that need the player's
// options replace the sound system made in SetUp.
class SoundSystemTest : public SoundStage {};

TEST_F(SoundSystemTest, HearsWhereSomethingIs) {
    const DataID tone = AddSound(1, 1, SifData::Positioned);
    const Source right({4, 0, 0}), farRight({8, 0, 0}), ahead({0, 4, 0});
    const auto listen = [&](const Source* source) {
        // The game's clock and the recording start together here, so this is also the place in the
        // recording.
        const double begin = GameClock::GameTime();
        EXPECT_TRUE(Play({.id = tone, .source = source}));
        Pass(1.5);
        // Well inside the tone of one second, and the pause up to 1.5 keeps it apart from the next
        // one.
        return Loudness(begin + 0.2, begin + 0.8);
    };
    const Ears near = listen(&right), far = listen(&farRight), middle = listen(&ahead);
    EXPECT_GT(near.right, 3 * near.left);
    EXPECT_NEAR(near.right / far.right, 2, 0.1) << "half as loud at twice the distance";
    EXPECT_NEAR(middle.left, middle.right, 0.01 * middle.left);

    listener.SetHeading(Heading(180));
    const Ears turned = listen(&right);
    EXPECT_NEAR(turned.left, near.right, 0.05 * near.right) << "what was on the right is on the left";
}

TEST_F(SoundSystemTest, TellsWhenItIsOver) {
    const uint32_t once = Play({.id = AddSound(1, 1)});
    const uint32_t forever = Play({.id = AddSound(2, 0.5, SifData::Loops)});
    EXPECT_FALSE(Play({.id = 0}));
    EXPECT_FALSE(Play({.id = 0x28000000})) << "this is no sound";
    // Nothing is stored under this id. It is accepted all the same, as that shows only when it is
    // to be loaded.
    const uint32_t missing = Play({.id = 0x2A000009});
    EXPECT_TRUE(IsHeard(once) && IsHeard(forever) && IsHeard(missing)) << "they have still to be loaded";
    Pass(0.9);
    EXPECT_TRUE(IsHeard(once));
    EXPECT_FALSE(IsHeard(missing));
    Pass(3);
    EXPECT_FALSE(IsHeard(once));
    EXPECT_NEAR(TimeOf("ends", once), 1, 0.15);
    EXPECT_TRUE(IsHeard(forever));
    // The fade lasts a second from 3.9 on, so the loop is still there at 4.4 and gone at 5.1.
    sound->StopSound(forever, 1);
    Pass(0.5);
    EXPECT_TRUE(IsHeard(forever));
    Pass(0.7);
    EXPECT_FALSE(IsHeard(forever));
    Pass(0.5);
    EXPECT_LT(Loudness(5.5, 5.6).left, 1e-4);
}

TEST_F(SoundSystemTest, WhatIsStillLoadingCanBeCalledOff) {
    const DataID id = AddSound(1, 1);
    const Source thing;
    // Nothing passes before the stops, so none of the three has been loaded when they come.
    const uint32_t stopped = Play({.id = id}), orphan = Play({.id = id, .source = &thing}), kept = Play({.id = id});
    sound->StopSound(stopped, 0);
    EXPECT_EQ(sound->StopSoundsOfSource(&thing), 1u);
    Pass(0.2);
    // A negative time means that no voice was ever begun for it.
    EXPECT_LT(TimeOf("begins", stopped), 0);
    EXPECT_LT(TimeOf("begins", orphan), 0);
    EXPECT_GE(TimeOf("begins", kept), 0);
}

TEST_F(SoundSystemTest, LimitsEffectsAndKeepsTheNearest) {
    const DataID effect = AddSound(1, 5, SifData::Positioned), loop = AddSound(2, 5, SifData::Loops);
    std::vector<std::unique_ptr<Source>> sources;
    std::vector<uint32_t> handles;
    for (int i = 0; i < 40; i++) {
        // Source number i stands 40 - i away, so later ones are nearer. They are held by pointer,
        // as the sound system keeps their addresses while the vector grows.
        sources.push_back(std::make_unique<Source>(Vector{40.0f - static_cast<float>(i), 0, 0}));
        handles.push_back(Play({.id = effect, .source = sources.back().get()}));
    }
    Pass(0.5);
    // 32 sounds are left, those at a distance of 32 or less; the first eight had to make way.
    for (size_t i = 0; i < handles.size(); i++)
        EXPECT_EQ(IsHeard(handles[i]), i >= 8) << i;
    // The places are taken for a further effect, but neither a loop nor what is played as music
    // needs one of them.
    EXPECT_FALSE(Play({.id = effect}));
    EXPECT_TRUE(Play({.id = loop}));
    EXPECT_TRUE(Play({.id = effect, .kind = SoundKind::Music}));
    const Source lost({500, 0, 0});
    // Accepted at first, and ended with the next updates because it is out of reach.
    const uint32_t tooFar = Play({.id = effect, .source = &lost, .kind = SoundKind::Music});
    Pass(0.1);
    EXPECT_FALSE(IsHeard(tooFar));
}

// As when he leaves the land in the midst of a fight.
TEST_F(SoundSystemTest, WhenAllHaveEndedAtOnceThereIsRoomAgain) {
    const DataID effect = AddSound(1, 5);
    // More than the 32 that there is room for, so the places are surely full.
    for (int i = 0; i < 40; i++)
        Play({.id = effect});
    Pass(0.5);
    EXPECT_FALSE(Play({.id = effect}));
    sound->StopSoundsByKind(SoundSystem::Sounds);
    Pass(0.1);
    // What has been stopped no longer counts towards the limit.
    EXPECT_TRUE(Play({.id = effect}));
}

TEST_F(SoundSystemTest, UniqueSoundsAreHeardOnce) {
    const DataID id = AddSound(1, 1, SifData::Unique);
    const uint32_t first = Play({.id = id});
    Pass(0.1);
    // A value that shows whether PlaySound wrote a handle: while the first sound plays, the call
    // succeeds and leaves it alone.
    uint32_t second = 77;
    EXPECT_TRUE(sound->PlaySound({.id = id}, &second));
    EXPECT_EQ(second, 77u);
    Pass(1.5);
    EXPECT_FALSE(IsHeard(first));
    EXPECT_TRUE(sound->PlaySound({.id = id}, &second));
    EXPECT_NE(second, 77u);
}

TEST_F(SoundSystemTest, ExclusiveSoundsSilenceAllOthers) {
    const uint32_t loop = Play({.id = AddSound(1, 2, SifData::Loops)});
    const uint32_t music = Play({.id = AddMusic(1, 2, MifData::Loops), .group = SoundGroup::Music});
    Pass(1);
    // Quiet on purpose: if the loop and the music went on beside it, the loudness could not fall
    // below a quarter.
    const uint32_t alone = Play({.id = AddSound(2, 1), .volume = 0.1f, .kind = SoundKind::Exclusive});
    // With a volume of 0 it adds nothing to the measurement and serves only to show that a second
    // exclusive sound is not held back by the first.
    const uint32_t beside = Play({.id = AddSound(3, 1), .volume = 0, .kind = SoundKind::Exclusive});
    // Asked for while the exclusive ones hold the stage. It lasts 3 seconds and so would still be
    // playing at 3.3, yet it is dropped rather than begun late.
    const uint32_t unheard = Play({.id = AddSound(4, 3)});
    Pass(0.8);
    EXPECT_EQ(TimeOf("begins", beside), TimeOf("begins", alone)) << "they are heard together";
    const double others = Loudness(0.5, 0.9).left, only = Loudness(1.4, 1.8).left;
    EXPECT_LT(only, others / 4);
    Pass(1.5);
    EXPECT_FALSE(IsHeard(alone));
    EXPECT_LT(TimeOf("begins", unheard), 0) << "its time has passed";
    EXPECT_TRUE(IsHeard(loop) && IsHeard(music));
    // The exclusive sounds are over by about 2, and from then on the loop and the music should be
    // as loud as before. The stretches cut the beats differently, hence the wide tolerance.
    EXPECT_NEAR(Loudness(2.9, 3.2).left, others, 0.2 * others);
}

// A fire that is out of sight burns on, and begins anew when one comes back.
TEST_F(SoundSystemTest, ThingsOutOfSightAreSilent) {
    Source fire;
    const uint32_t handle = Play({.id = AddSound(1, 1, SifData::Loops), .source = &fire});
    Pass(0.5);
    // Silent from 0.5 to 1.0, but the handle stays valid, so the loop can return without another
    // Play.
    fire.isInactive = true;
    Pass(0.5);
    EXPECT_LT(Loudness(0.7, 0.9).left, 1e-4);
    EXPECT_TRUE(IsHeard(handle));
    fire.isInactive = false;
    Pass(0.5);
    EXPECT_GT(Loudness(1.3, 1.4).left, 0.05);
    EXPECT_EQ(sound->StopSoundsOfSource(&fire), 1u);
    Pass(0.2);
    EXPECT_FALSE(IsHeard(handle));
}

TEST_F(SoundSystemTest, WallsAnswerToWhatHasAPlace) {
    const auto hall = MakeRef<SoundEnvironment>();
    const int32_t loud = 0;
    const float decay = 4;
    ASSERT_TRUE(hall->SetField(SoundEnvironment::Room, &loud) && hall->SetField(SoundEnvironment::DecayTime, &decay));
    const Source there({0, 2, 0});
    // The tones last half a second, and the measured stretches begin at least half a second after
    // their ends, so that only the answer of the walls is in them.
    const DataID placed = AddSound(1, 0.5f, SifData::Positioned), other = AddSound(2, 0.5f);
    Play({.id = placed, .source = &there});
    Pass(2);
    sound->SetEnvironment(hall);
    Play({.id = placed, .source = &there});
    Pass(2);
    // Taken away at 4, while the decay of 4 seconds is still under way.
    sound->SetEnvironment({});
    // Long enough for the echo to die away before the tone in the open at 8.
    Pass(4);
    Play({.id = placed, .source = &there});
    Pass(2);
    sound->SetEnvironment(hall);
    Play({.id = other});
    Pass(2);
    EXPECT_LT(Loudness(1, 1.5).left, 1e-4);
    EXPECT_GT(Loudness(3, 3.5).left, 1e-3);
    // The stretches just after and just before the change; a cut at 4 would make the first one
    // silent.
    EXPECT_GT(Loudness(4, 4.2).left, Loudness(3.8, 4).left / 2) << "who goes out still hears the hall";
    EXPECT_LT(Loudness(9, 9.5).left, 1e-4) << "in the open there are no walls";
    EXPECT_LT(Loudness(11, 11.5).left, 1e-4) << "what comes from nowhere meets none";
}

TEST_F(SoundSystemTest, StopsByKind) {
    // All of them last far longer than the 0.4 seconds of a round, so that none ends by itself.
    const DataID plain = AddSound(1, 9), placed = AddSound(2, 9, SifData::Positioned);
    const DataID tune = AddMusic(3, 9, 0), street = AddMusic(4, 9, MifData::Positioned);
    const DataID ids[] = {tune, street, plain, placed};  // in the order of the bits
    for (uint32_t mask = 1; mask < 16; mask *= 2) {
        uint32_t handles[4];
        for (size_t i = 0; i < 4; i++)
            handles[i] = Play({.id = ids[i]});
        Pass(0.2);
        EXPECT_EQ(sound->StopSoundsByKind(mask), 1u);
        Pass(0.2);
        for (size_t i = 0; i < 4; i++)
            EXPECT_EQ(IsHeard(handles[i]), mask != 1u << i) << i;
        // All four bits clear the stage for the next round.
        sound->StopSoundsByKind(15);
        Pass(0.2);
    }
}

TEST_F(SoundSystemTest, FollowsThePlayersOptions) {
    // The sound system from SetUp was made before there were preferences. One made while they
    // exist takes its place, and at the end it goes before they are destroyed.
    sound.reset();
    Preferences::Create();
    sound = std::make_unique<SoundSystem>();
    ASSERT_TRUE(sound->Init());
    // Sets the option and commits it, which is what makes the sound system take it up.
    const auto choose = [](const OptionRow& row, const char* value) {
        Option* const option = Preferences::GetInstance()->FindOption(row.key);
        ASSERT_TRUE(option && option->SetValueFromText(value)) << value;
        Preferences::GetInstance()->CommitOption(*option);
    };
    const uint32_t loop = Play({.id = AddSound(1, 1, SifData::Loops)});
    const uint32_t once = Play({.id = AddSound(2, 1)});
    const uint32_t music = Play({.id = AddMusic(1, 2, MifData::Loops), .group = SoundGroup::Music});
    Pass(0.5);
    const double before = Loudness(0.3, 0.5).left;
    choose(OptionNamed("FXVolume"), "0.5");
    Pass(0.3);
    // Half on the scale is less than a third of the loudness, so the setting is not a plain
    // factor.
    EXPECT_LT(Loudness(0.6, 0.8).left, before / 3);
    choose(OptionNamed("DisableMusic"), "1");
    Pass(0.2);
    EXPECT_FALSE(IsHeard(music));
    EXPECT_FALSE(Play({.id = 0x2C000001, .group = SoundGroup::Music}));

    choose(OptionNamed("DisableSound"), "1");
    Pass(1);
    EXPECT_TRUE(IsHeard(loop)) << "it waits";
    EXPECT_FALSE(IsHeard(once)) << "its time has passed";
    // Loudness counts from the start of the new recording, so 0.2 to 0.4 lies after this moment.
    // The volume for effects is still at a half, hence the low bar.
    choose(OptionNamed("DisableSound"), "0");
    Pass(0.5);
    EXPECT_GT(Loudness(0.2, 0.4).left, before / 10) << "the recording begins anew, and the loop with it";
    sound.reset();
    Preferences::Destroy();
}

TEST_F(SoundSystemTest, MusicStaysAsLoudAsThePlayerTriesIt) {
    sound.reset();
    Preferences::Create();
    sound = std::make_unique<SoundSystem>();
    ASSERT_TRUE(sound->Init());
    EXPECT_TRUE(Play({.id = AddMusic(1, 8, MifData::Loops), .group = SoundGroup::Music}));
    Pass(1);
    // A copy is changed and only announced, not committed, so the stored option keeps its value.
    // The music must follow the announced one and stay there through the updates of a whole
    // second.
    const std::unique_ptr<Option> tried =
        Preferences::GetInstance()->FindOption(OptionNamed("MusicVolume").key)->Clone();
    ASSERT_TRUE(tried->SetValueFromText("0"));
    Preferences::GetInstance()->AnnounceOption(*tried);
    Pass(1);
    // The two stretches lie exactly two beats apart and so hold the same part of the music.
    EXPECT_LT(Loudness(1.2, 1.9).left, Loudness(0.2, 0.9).left / 10);
    sound.reset();
    Preferences::Destroy();
}

}  // namespace
