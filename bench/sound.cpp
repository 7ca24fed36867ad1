// 64 voices that move round the listener, ten seconds of them, beside OpenAL used directly. Both mix into memory on
// this thread, so all that they cost is measured.

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <cmath>

#include "bench/Bench.h"
#include "client/sound/IPositionSource.h"
#include "client/sound/SifData.h"
#include "client/sound/SoundSystem.h"
#include "client/sound/WaveDataObject.h"
#include "tests/core/FakeTime.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// 600 frames of 16 ms come to 9.6 seconds, and both sides run through the same frames.
constexpr int Voices = 64, Frames = 600, Rate = 22050;
constexpr uint32_t FrameMilliseconds = 16;

// Two seconds of mono noise, 44,100 samples. The seed is fixed, so both sides play the same
// samples in every round.
std::vector<int16_t> Noise() {
    std::vector<int16_t> samples(2 * Rate);
    uint32_t random = 1;
    for (int16_t& sample : samples) {
        // The product wraps at 32 bits, which unsigned arithmetic allows. From the seed 1 the
        // first value is 1,015,568,748.
        random = random * 1664525 + 1013904223;
        // The signed shift leaves the top twelve bits, so a sample lies between -2048 and 2047.
        // The first one is 968.
        sample = static_cast<int16_t>(static_cast<int32_t>(random) >> 20);
    }
    return samples;
}

// Each on a circle of its own.
struct Place {
    float x, y;
};
// The place depends on nothing but voice and frame, so both sides follow the same paths. The
// radius grows from 2 for voice 0 to 20.9 for voice 63. Each frame adds 0.02 radians, so 600
// frames make 12 radians, a little under two turns.
Place PlaceOf(int voice, int frame) {
    const float angle = static_cast<float>(voice) + static_cast<float>(frame) * 0.02f;
    const float distance = 2 + static_cast<float>(voice) * 0.3f;
    return {distance * std::sin(angle), distance * std::cos(angle)};
}

// The frame is read through the pointer at each call, so whoever advances that one number moves
// the voice. The pointer must be set before the first call.
struct Mover final : IPositionSource {
    Position GetFollowPosition() const override {
        const Place at = PlaceOf(voice, *frame);
        return {0, Frame({at.x, at.y, 0}, {})};
    }
    int voice = 0;
    const int* frame = nullptr;
};

class Ours {
public:
    Ours() {
        const std::vector<int16_t> samples = Noise();
        const platform::WaveFormat format{1, 1, Rate, 2 * Rate, 2, 16};
        WaveDataObject wave;
        // Both parts go in as bytes, so the 44,100 samples are counted as 88,200.
        wave.SetSamples({reinterpret_cast<const uint8_t*>(&format), sizeof(format)},
                        {reinterpret_cast<const uint8_t*>(samples.data()), samples.size() * 2});
        database.Put(0x0C000001, wave);
        SifData info;
        // The wave lasts two seconds and the run almost ten, so without the loop the voices would
        // fall silent early.
        info.flags = SifData::Loops | SifData::Positioned;
        info.wave = 0x0C000001;
        database.Put(0x2A000001, info);
        // This must come before Init, so that the setting is in place when the sound starts.
        platform::WriteEnvironment("PLATFORM_SOUND", "/dev/null");
        if (!sound.Init()) std::abort();
        for (int voice = 0; voice < Voices; voice++) {
            movers[voice].voice = voice;
            // All the movers share the one counter that Listen advances.
            movers[voice].frame = &frame;
            sound.PlaySound({.id = 0x2A000001, .source = &movers[voice], .kind = SoundKind::Music});
        }
        // One whole run goes by in the constructor, outside the timing, so the measured run starts
        // with voices that already play.
        Listen();
        if (sound.Engine()->PathsInUse() != Voices) std::abort();  // not all are heard
    }
    void Listen() {
        // The loop counts in the member and not in a local, because the movers read it. Each call
        // starts again from 0, so every run covers the same paths.
        for (frame = 0; frame < Frames; frame++) {
            // Time has to pass before the clock is updated, and the clock before the sound, so
            // that each update of the sound comes 16 ms after the last without any waiting.
            time.Pass(FrameMilliseconds);
            GameClock::Update();
            database.Service();
            sound.Update({}, {});
        }
    }

private:
    // Members are destroyed from the last to the first, so the sound system goes before the movers
    // and the counter to which it was led by pointers. Keep it declared after them.
    FakeTime time;
    MemoryDatabase database;
    int frame = 0;
    Mover movers[Voices];
    SoundSystem sound;
};

class Peer {
public:
    Peer() {
        // The loopback functions belong to an extension and have to be looked up by name. This one
        // is asked of no device, since none is open yet.
        const auto open =
            reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
        device = open(nullptr);
        render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(device, "alcRenderSamplesSOFT"));
        // Pairs of name and value, ended by 0. A loopback device plays nothing itself and must be
        // told the form of its output: stereo shorts at 44,100 Hz, which is how Listen lays out
        // its buffer.
        constexpr ALCint Attributes[] = {ALC_FORMAT_CHANNELS_SOFT,
                                         ALC_STEREO_SOFT,
                                         ALC_FORMAT_TYPE_SOFT,
                                         ALC_SHORT_SOFT,
                                         ALC_FREQUENCY,
                                         44100,
                                         ALC_HRTF_SOFT,
                                         ALC_FALSE,
                                         0};
        context = alcCreateContext(device, Attributes);
        // The al functions work on the current context, so this precedes all of them.
        alcMakeContextCurrent(context);
        const std::vector<int16_t> samples = Noise();
        alGenBuffers(1, &buffer);
        alBufferData(buffer, AL_FORMAT_MONO16, samples.data(), static_cast<ALsizei>(samples.size() * 2), Rate);
        alGenSources(Voices, sources);
        // All sources share one buffer. A loopback device moves on only when it is rendered, so
        // none gets ahead while the others are started.
        for (const ALuint source : sources) {
            alSourcei(source, AL_BUFFER, static_cast<ALint>(buffer));
            alSourcei(source, AL_LOOPING, AL_TRUE);
            alSourcePlay(source);
        }
    }
    // The order matters: a buffer can't be deleted while a source uses it, the al calls need the
    // context to be current, and a device can't be closed while it has a context.
    ~Peer() {
        alDeleteSources(Voices, sources);
        alDeleteBuffers(1, &buffer);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(context);
        alcCloseDevice(device);
    }
    void Listen() {
        // 705.6 is cut to 705 samples a frame, and the buffer holds two shorts for each, 1,410 in
        // all.
        constexpr ALCsizei Samples = 44100 * FrameMilliseconds / 1000;
        int16_t mixed[2 * Samples];
        for (int frame = 0; frame < Frames; frame++) {
            for (int voice = 0; voice < Voices; voice++) {
                const Place at = PlaceOf(voice, frame);
                // OpenAL has y upwards and looks along negative z, so the y of the place becomes
                // -z. Voice 0 starts at (0, 2), which is (0, 0, -2) here: straight ahead.
                alSource3f(sources[voice], AL_POSITION, at.x, 0, -at.y);
            }
            render(device, mixed, Samples);
        }
        bench::Keep(mixed);
    }

private:
    ALCdevice* device;
    ALCcontext* context;
    LPALCRENDERSAMPLESSOFT render;
    ALuint buffer = 0, sources[Voices] = {};
};

// OpenAL has one device at a time, so each side makes its own anew in every round; only the listening is measured.
template <class Side>
double Measure() {
    Side side;
    return bench::Seconds([&] { side.Listen(); });
}

}  // namespace

int main() {
    std::vector<double> ours, peer;
    // The sides take turns, so a machine that slows down or speeds up during the run affects both.
    for (int round = 0; round < 9; round++) {
        ours.push_back(Measure<Ours>());
        peer.push_back(Measure<Peer>());
    }
    bench::Print("64 voices moving for ten seconds", bench::Median(ours), bench::Median(peer));
}
