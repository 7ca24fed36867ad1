// Music: bars, tracks that follow one another, and damaged pieces.

#include <random>

#include "client/data/FetchData.h"
#include "client/sound/SegmentReader.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Plays short pieces from MakePiece and checks where they begin, change and end, first through the
// sound system and then with the reader, the segment and the music thread on their own. PlayMusic
// puts a piece into the music group; Pass then moves the time, and the recording tells what was
// heard. A request to stop or change mostly takes effect at a later place in the music, so the
// numbers in the tests are sums of the times passed. One bar is two seconds, four beats of 768
// ticks.
class MusicTest : public SoundStage {
protected:
    static constexpr uint32_t AtMeasure = MifData::Loops | MifData::StartsAtMeasure | MifData::StopsAtMeasure;

    uint32_t PlayMusic(DataID id) { return Play({.id = id, .group = SoundGroup::Music}); }
};

// Bars take two seconds.
TEST_F(MusicTest, ChangesWhereABarEnds) {
    // Four bars last 8 seconds, so at 9 the piece is in the first bar of its second round, which
    // ends at 10. The stop asked for at 9 has no effect at 9.7 and has happened by 10.2.
    const uint32_t land = PlayMusic(AddMusic(1, 4, AtMeasure));
    Pass(9);  // it has begun again
    const uint32_t village = PlayMusic(AddMusic(2, 4, AtMeasure));
    sound->StopSound(land, 0);
    Pass(0.7);
    EXPECT_TRUE(IsHeard(land));
    Pass(0.5);
    EXPECT_FALSE(IsHeard(land));
    EXPECT_NEAR(TimeOf("ends", land), 10, 0.15);
    Pass(2);
    EXPECT_TRUE(IsHeard(village));
    EXPECT_GT(Loudness(10.02, 10.2).left, 1e-4) << "its first note follows at once";
    // At 12.2 the village is in the bar from 12 to 14, so it ends well before 16.2.
    sound->StopSound(village, 0);
    Pass(4);
    EXPECT_FALSE(IsHeard(village));
    Pass(6);
    EXPECT_LT(Loudness(21, 22).left, 1e-4);
}

TEST_F(MusicTest, WhatIsPlayedOnceAlsoGoesOnToWhereItStops) {
    const uint32_t music = PlayMusic(AddMusic(1, 4, MifData::StopsAtEnd));
    Pass(1);
    sound->StopSound(music, 0);
    Pass(9);
    EXPECT_FALSE(IsHeard(music));
    // Both stretches hold whole beats, four and two of them, and so may be compared. The piece
    // runs its full 8 seconds although the stop came at 1.
    EXPECT_NEAR(Loudness(6, 8).left, Loudness(0, 1).left, 0.002);
    EXPECT_LT(Loudness(9.5, 10).left, 1e-3);
}

TEST_F(MusicTest, VoicesFallSilentWhereNothingIsLively) {
    // The piece asks for a liveliness of 10. It is silent at the level it starts with, sounds from
    // second 4 at level 12 and falls silent again from second 8 at level 9, while it goes on
    // playing throughout.
    const uint32_t music = PlayMusic(AddMusic(1, 4, AtMeasure, 10));
    Pass(4);
    EXPECT_TRUE(IsHeard(music));
    sound->SetGrooveLevel(12);
    Pass(4);
    sound->SetGrooveLevel(9);
    Pass(6);
    EXPECT_LT(Loudness(1, 4).left, 1e-4);
    EXPECT_GT(Loudness(5, 8).left, 1e-4);
    EXPECT_LT(Loudness(11, 13).left, 1e-4);
}

TEST_F(MusicTest, TracksWaitForOneAnother) {
    // Tracks of one bar, 2 seconds. The first is in its third round at 5 and gives way when that
    // ends, at 6.
    const DataID one = AddMusic(1, 1, MifData::Track), two = AddMusic(2, 1, MifData::Track);
    const uint32_t first = PlayMusic(one);
    Pass(5);
    EXPECT_TRUE(IsHeard(first)) << "it is played again, as nobody has another one";
    const uint32_t replaced = PlayMusic(two), second = PlayMusic(two);
    Pass(0.3);
    EXPECT_FALSE(IsHeard(replaced)) << "of those that wait the last one counts";
    EXPECT_TRUE(IsHeard(first) && IsHeard(second));
    Pass(1);
    EXPECT_FALSE(IsHeard(first));
    EXPECT_NEAR(TimeOf("ends", first), 6, 0.15);
    Pass(3);
    EXPECT_TRUE(IsHeard(second));
    sound->StopSound(second, 0);
    // The comma lets Pass run before Loudness reads the file; as two arguments of a call their
    // order would be open.
    EXPECT_GT((Pass(0.3), Loudness(9.3, 9.5)).left, 1e-4) << "it is not cut";
    Pass(8);
    EXPECT_FALSE(IsHeard(second));
    EXPECT_LT(Loudness(16, 17).left, 1e-4);
}

TEST_F(MusicTest, AFadedTrackMakesRoom) {
    // 50 bars last 100 seconds, so without the fade the second track would not be heard within
    // this test. The fade ends at 2 and lets it in.
    const uint32_t first = PlayMusic(AddMusic(1, 50, MifData::Track));
    Pass(1);
    const uint32_t second = PlayMusic(AddMusic(2, 1, MifData::Track));
    sound->StopSound(first, 1);
    Pass(1.3);
    EXPECT_FALSE(IsHeard(first));
    Pass(1);
    EXPECT_TRUE(IsHeard(second));
    EXPECT_GT(Loudness(2.8, 3.2).left, 1e-4);
}

TEST_F(MusicTest, FindsPlacesInTime) {
    Segment piece;
    // The piece is 15360 ticks long. Until 7680 the usual meter holds, with bars of 3072, beats of
    // 768 and a grid of 192; from there bars have 1152 and beats 384.
    piece.length = 20 * 768;
    piece.markers = {5000};
    piece.meters.push_back({10 * 768, 384, 96, 3 * 384});  // from there on in eighths, three a bar
    // A place that is itself a boundary is found at once, as with 3072. From 7681 the next bar is
    // at 7680 + 1152 = 8832. From 15300 it would be at 15744, behind the end, so the end is found,
    // as it is when no marker is left. Without flags the place itself is the answer.
    constexpr struct {
        int32_t from;
        uint32_t flags;
        int32_t found;
    } Cases[] = {
        {0, boundary::Measure, 0},         {1, boundary::Measure, 3072},
        {3072, boundary::Measure, 3072},   {6145, boundary::Measure, 7680},  // the new time cuts the bar
        {7681, boundary::Measure, 8832},   {1, boundary::Beat, 768},
        {7681, boundary::Beat, 8064},      {1, boundary::Grid, 192},
        {100, boundary::Marker, 5000},     {5001, boundary::Marker, 15360},
        {100, boundary::End, 15360},       {100, 0, 100},
        {15300, boundary::Measure, 15360},
    };
    for (const auto& [from, flags, found] : Cases)
        EXPECT_EQ(piece.FindBoundary(from, flags), found) << from << " " << std::hex << flags;
}

TEST_F(MusicTest, DamagedPiecesAreRefusedOrPlayed) {
    const auto read = [](std::span<const uint8_t> form) {
        return SegmentReader([](const PString&) { return nullptr; }).Read(form);
    };
    std::vector<uint8_t> form = MakePiece(2);
    const RefHandle<Segment> whole = read(form);
    ASSERT_TRUE(whole);
    EXPECT_EQ(whole->length, 8 * 768);
    EXPECT_EQ(whole->events.size(), 16u) << "each key is struck and let go";
    // However much is missing from the end, the piece is refused and not played in part.
    for (size_t size = 0; size < form.size(); size++)
        EXPECT_FALSE(read(std::span(form).first(size))) << size;
    std::mt19937 chance(5);
    for (int i = 0; i < 3000; i++) {
        std::vector<uint8_t> damaged = form;
        for (int hits = 0; hits < 3; hits++)
            damaged[chance() % damaged.size()] = static_cast<uint8_t>(chance());
        const RefHandle<Segment> piece = read(damaged);
        // A changed byte may do no harm, so both answers will do; but a piece that is accepted
        // must have its events in the order of time.
        EXPECT_TRUE(!piece || std::ranges::is_sorted(piece->events, {}, &SegmentEvent::tick));
    }
}

TEST_F(MusicTest, WavesInAPieceAreUnpackedOnce) {
    using namespace segment_form;
    RiffWriter form;
    std::vector<size_t> open;
    // The places of open chunks form a stack, and the last one begun is closed first, as their
    // nesting demands.
    const auto begin = [&](const char(&kind)[5], const char(&name)[5]) {
        open.push_back(form.Begin(RiffName(kind), RiffName(name)));
    };
    const auto end = [&](int lists) {
        for (; lists > 0; lists--, open.pop_back())
            form.End(open.back());
    };
    begin("RIFF", "DMSG");
    form.Add(RiffName("segh"), Header{.length = 3072});
    begin("LIST", "trkl");
    begin("RIFF", "DMTK");
    // RiffName wants an array of five characters and not a pointer, so the name is put together
    // again with its closing zero.
    for (const char* const list : {"wavt", "wavp", "wavi"})
        open.push_back(form.Begin(RiffName("LIST"), RiffName({list[0], list[1], list[2], list[3], 0})));
    for (const char16_t name : {u'a', u'a', u'b', u'?'}) {
        const char16_t text[] = {name, 0};
        begin("LIST", "wave");
        form.Add(RiffName("waih"), WaveItem{.time = 768});
        begin("LIST", "DMRF");
        form.Add(RiffName("file"), text, sizeof(text));
        end(2);
    }
    // The three outer chunks and the three lists are still open.
    end(6);

    (void)AddSound(1, 0.5f);
    const SharedBytes a = FetchReadyData<WaveDataObject>(0x0C000001)->Image();
    // The same bytes in a buffer of their own, so that b is another wave than a.
    const auto b = std::make_shared<const std::vector<uint8_t>>(*a);
    SegmentReader reader([&](const PString& name) { return name == "a" ? a : name == "b" ? b : nullptr; });
    const RefHandle<Segment> piece = reader.Read(form.bytes);
    ASSERT_TRUE(piece);
    EXPECT_EQ(reader.Unplayed(), "?");
    ASSERT_EQ(piece->waves.size(), 2u);
    ASSERT_EQ(piece->events.size(), 3u);
    // Events 0 and 1 share wave 0, as both name a, and event 2 has wave 1. What names ? gets no
    // event and is listed as unplayed.
    for (uint32_t i = 0; i < 3; i++)
        EXPECT_EQ(piece->events[i].wave, i / 2);
    sound.reset();
    std::string problem;
    piece->Prepare(*platform::AudioDevice::Record(In("own.wav"), problem));
    // The tone was made for one ear at 8000 samples a second; prepared for the device, half a
    // second is 0.5 * 44100 * 2 = 44100 samples.
    for (const Segment::Wave& wave : piece->waves)
        EXPECT_NEAR(static_cast<double>(wave.samples.size()), 44100, 20) << "half a second for two ears";
}

// The thread plays while the main thread asks for more.
TEST_F(MusicTest, PlaysOnItsOwnThread) {
    struct Sink final : SegmentSink {
        void OnSegmentStarted(uint32_t) override { started++; }
        void OnSegmentAlmostEnded(uint32_t) override {}
        void OnSegmentEnded(uint32_t) override { ended++; }
        int started = 0, ended = 0;
    } sink;
    sound.reset();
    std::string problem;
    const auto device = platform::AudioDevice::Record(In("own.wav"), problem);
    ASSERT_TRUE(device) << problem;
    const RefHandle<Segment> music = SegmentReader({}).Read(MakePiece(1));
    constexpr uint32_t Count = 30;
    MusicThread thread;
    // The performance is given before the thread starts and taken away after it has been joined,
    // so it is not changed while the thread uses it.
    thread.SetPerformance(std::make_unique<Performance>(*device), &sink);
    ASSERT_TRUE(thread.Start());
    for (uint32_t handle = 1; handle <= Count; handle++) {
        const auto path = MakeRef<AudioPath>(device->MakeVoice(), true);
        EXPECT_TRUE(thread.Play({.segment = music, .path = path, .handle = handle}));
        // Every third piece is stopped as soon as it is asked for; the others run out their two
        // seconds.
        EXPECT_TRUE(handle % 3 != 0 || thread.Stop(handle, 0));
        device->Pass(0.01);
        thread.Pump();
    }
    // The device's time moves only with Pass, so the loop has to turn it for the pieces to end,
    // and yields so that the thread gets its turn.
    while (sink.ended < static_cast<int>(Count)) {
        device->Pass(0.02);
        thread.Pump();
        platform::YieldThread();
    }
    // Ten of the 30 were stopped at once and may end without having started; the other 20 must
    // have started.
    EXPECT_GE(sink.started, 2 * sink.ended / 3);
    thread.RequestStop();
    EXPECT_TRUE(thread.Join());
    thread.SetPerformance(nullptr, nullptr);
}

}  // namespace
