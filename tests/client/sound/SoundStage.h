/*
 * Lets a test put sounds and music into a database, play them and measure the recording. AddSound
 * and AddMusic store the data under one id and an info that refers to it under another, and return
 * the id of the info for Play. Nothing moves until Pass turns the clock, serves the database and
 * updates the sound system, frame by frame. TimeOf and Loudness then read the recording's files,
 * so they know only what has already passed.
 */
#pragma once

// The sound system on a recording device, with data from memory, in a time that the test turns. What was heard can be
// asked afterwards: the list of voices, and how loud each ear was.

#include <cmath>
#include <sstream>

#include "client/sound/IPositionSource.h"
#include "client/sound/MifData.h"
#include "client/sound/MusicDataObject.h"
#include "client/sound/SegmentForm.h"
#include "client/sound/SifData.h"
#include "client/sound/SoundSystem.h"
#include "client/sound/WaveDataObject.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/MemoryDatabase.h"

// The sound system is handed a pointer to it, so it has to live as long as Pass may still update a
// sound that is played there.
struct Source final : IPositionSource {
    explicit Source(const Vector& at = {}) : place(0, Frame(at, {})) {}
    Position GetFollowPosition() const override { return place; }
    bool IsInactive() const override { return isInactive; }

    Position place;
    bool isInactive = false;
};

class SoundStage : public Sandbox {
protected:
    // The rate of the tones that AddSound makes; the recording itself has 44100.
    static constexpr uint32_t Rate = 8000;

    void SetUp() override {
        Sandbox::SetUp();
        // Has to be set before the sound system is made, so that it records into the sandbox.
        SetVariable("PLATFORM_SOUND", In("sound.wav"));
        sound = std::make_unique<SoundSystem>();
        ASSERT_TRUE(sound->Init());
    }
    void TearDown() override {
        // The sound system goes while the sandbox, where its files lie, is still there.
        sound.reset();
        Sandbox::TearDown();
    }

    // A tone of that length, with its info.
    DataID AddSound(uint32_t number, float seconds, uint32_t flags = 0, float minDistance = 1) {
        const platform::WaveFormat format{1, 1, Rate, 2 * Rate, 2, 16};
        // Half a second gives 4000 samples. The wave swings to 8000 of 32768, which Loudness would
        // measure as about 0.17 if it were played unchanged.
        std::vector<int16_t> samples(static_cast<size_t>(seconds * Rate));
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = static_cast<int16_t>(8000 * std::sin(static_cast<double>(i) * 0.3));
        WaveDataObject wave;
        wave.SetSamples({reinterpret_cast<const uint8_t*>(&format), sizeof(format)},
                        {reinterpret_cast<const uint8_t*>(samples.data()), samples.size() * 2});
        database.Put(0x0C000000 + number, wave);
        SifData info;
        info.flags = flags;
        info.minDistance = minDistance;
        info.wave = 0x0C000000 + number;
        database.Put(0x2A000000 + number, info);
        return 0x2A000000 + number;
    }

    // Bars of two seconds, with a note at each beat.
    static std::vector<uint8_t> MakePiece(int32_t bars, uint8_t lively = 0) {
        using namespace segment_form;
        constexpr int32_t Beat = Segment::TicksPerQuarter;
        std::vector<Note> notes;
        // A liveliness of 0 writes no control at all, so the piece then asks for nothing.
        if (lively) notes.push_back({0, 0, 0, 0, 0xB0, Performance::LivelinessControl, lively, {}});
        for (int32_t beat = 0; beat < 4 * bars; beat++)
            notes.push_back({beat * Beat, Beat / 2, 0, 0, 0x90, 60, 100, {}});
        // The list of events begins with the size of one item, and the items follow without gaps.
        const uint32_t size = sizeof(Note);
        std::vector<uint8_t> events(sizeof(size) + notes.size() * size);
        std::memcpy(events.data(), &size, sizeof(size));
        std::memcpy(events.data() + sizeof(size), notes.data(), notes.size() * size);

        RiffWriter form, list;
        // The list is built in a writer of its own, as it has to go into the track as the content
        // of one chunk.
        list.Add(RiffName("evtl"), events.data(), events.size());
        const size_t piece = form.Begin(RiffName("RIFF"), RiffName("DMSG"));
        form.Add(RiffName("segh"), Header{.length = 4 * bars * Beat});
        const size_t tracks = form.Begin(RiffName("LIST"), RiffName("trkl"));
        const size_t track = form.Begin(RiffName("RIFF"), RiffName("DMTK"));
        form.Add(RiffName("trkh"), TrackHeader());
        form.Add(RiffName("seqt"), list.bytes.data(), list.bytes.size());
        // From the inside out, as an outer chunk contains the inner ones.
        for (const size_t open : {track, tracks, piece})
            form.End(open);
        // A member of a local object is not moved by itself, so without this the bytes would be
        // copied.
        return std::move(form.bytes);
    }
    DataID AddMusic(uint32_t number, int32_t bars, uint32_t flags, uint8_t lively = 0) {
        MusicDataObject music;
        music.kind = MusicDataObject::Kind::Segment;
        music.SetBytes(MakePiece(bars, lively));
        database.Put(0x24000000 + number, music);
        MifData info;
        info.flags = flags;
        info.music = 0x24000000 + number;
        database.Put(0x2C000000 + number, info);
        return 0x2C000000 + number;
    }

    // Answers the handle, 0 when it is refused.
    uint32_t Play(const SoundDescriptor& what) {
        uint32_t handle = 0;
        // A unique sound that is already playing also gives 0, as PlaySound then succeeds without
        // setting the handle.
        return sound->PlaySound(what, &handle) ? handle : 0;
    }
    void Pass(double seconds) {
        constexpr uint32_t Frame = 20;
        // Rounded to whole frames of 20 milliseconds: 0.7 seconds are 35 frames, and less than
        // 0.01 is none.
        for (int frames = static_cast<int>(std::lround(seconds * 1000 / Frame)); frames > 0; frames--) {
            // The clock goes first and the sound last, so that the sound system sees the new time
            // and whatever data the database has just delivered.
            time.Pass(Frame);
            GameClock::Update();
            database.Service(true);
            sound->Update(listener, {});
        }
    }
    bool IsHeard(uint32_t handle) { return !sound->IsHandleDone(handle); }

    // When a voice began or ended for the first time; negative: never.
    double TimeOf(const char* event, uint32_t handle) const {
        std::istringstream notes(Contents("sound.wav.txt"));
        for (std::string line; std::getline(notes, line);) {
            std::istringstream words(line);
            double when = 0;
            std::string what;
            uint32_t who = 0;
            // A line has the time, the event and the handle; the first one that fits counts, and
            // others are passed over.
            if (words >> when >> what >> who && what == event && who == handle) return when;
        }
        return -1;
    }
    // The average of that time; 1 is as loud as can be.
    struct Ears {
        double left, right;
    };
    Ears Loudness(double from, double to) const {
        constexpr size_t Header = 44, FrameBytes = 4;
        const std::string file = Contents("sound.wav");
        double sums[2] = {};
        const auto first = static_cast<size_t>(from * 44100), last = static_cast<size_t>(to * 44100);
        // Even places are the left ear, odd ones the right. Second 1 begins at frame 44100, which
        // is byte 44 + 44100 * 4 = 176444.
        for (size_t i = 2 * first; i < 2 * last; i++) {
            int16_t sample = 0;
            const size_t at = Header + i / 2 * FrameBytes + i % 2 * 2;
            // What lies behind the end of the file counts as silence and lowers the result.
            if (at + 2 <= file.size()) std::memcpy(&sample, &file[at], 2);
            sums[i % 2] += sample / 32768.0 * sample / 32768.0;
        }
        const auto count = static_cast<double>(last - first);
        // The root of the mean square. The end must lie after the beginning, or the count is 0.
        return {std::sqrt(sums[0] / count), std::sqrt(sums[1] / count)};
    }

    FakeTime time;
    MemoryDatabase database;
    Position listener;
    std::unique_ptr<SoundSystem> sound;
};
