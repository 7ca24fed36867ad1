#pragma once

// Sound output. Voices play samples, or a stream, around a listener who stands at the origin and looks ahead along z;
// x leads to his right and y up, in metres.
//
// There is one device at a time, and it outlives its voices and samples. Any thread may use it, a voice one thread at a
// time.
//
// PLATFORM_SOUND names a WAV file that takes the place of the machine's own output, as for machines without any. Time
// then passes only as Pass says, so that the same program gives the same file. What is noted goes into a text beside
// it.

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

struct ALCcontext_struct;
struct ALCdevice_struct;

namespace platform {

// As wave files have it.
struct WaveFormat {
    uint16_t tag = 1;
    uint16_t channels = 1;
    uint32_t rate = 0;
    uint32_t bytesPerSecond = 0;
    uint16_t blockSize = 0;
    uint16_t bits = 0;
};
[[nodiscard]] bool ReadWaveFormat(std::span<const uint8_t> bytes, WaveFormat& out);

// What is to be played, in the device's memory.
class AudioSamples {
public:
    explicit AudioSamples(uint32_t name) : name(name) {}
    AudioSamples(const AudioSamples&) = delete;
    AudioSamples& operator=(const AudioSamples&) = delete;
    ~AudioSamples();

private:
    friend class AudioVoice;
    const uint32_t name;
};

struct AudioPlace {
    std::array<float, 3> position{};
    std::array<float, 3> velocity{};  // metres a second
    float nearest = 1;                // loudness falls from this distance on, to a half with each doubling
};

// How the walls around the listener answer. What lies outside of the device's range counts as not told.
struct Reverberation {
    float density = 1, diffusion = 1;
    float gain = 0.32f, gainHF = 0.89f, gainLF = 1;  // of all that is answered
    float decayTime = 1.49f, decayHFRatio = 0.83f, decayLFRatio = 1;
    float earlyGain = 0.05f, earlyDelay = 0.007f;
    float lateGain = 1.26f, lateDelay = 0.011f;
    float echoTime = 0.25f, echoDepth = 0;
    float modulationTime = 0.25f, modulationDepth = 0;
    float airAbsorption = 0.994f;
    float highPitch = 5000, lowPitch = 250;  // what HF and LF mean
    float rolloff = 0;
};

class AudioVoice {
public:
    static constexpr uint32_t StreamRate = 44100;

    // `walls`: which there are around the listener, told by the device at all times; null where it knows none.
    AudioVoice(uint32_t name, const uint32_t* walls) : name(name), walls(walls) {}
    AudioVoice(const AudioVoice&) = delete;
    AudioVoice& operator=(const AudioVoice&) = delete;
    ~AudioVoice();

    // Hundredths of a decibel, up to 0.
    void SetAttenuation(int32_t attenuation);
    void SetPitch(float ratio);
    // Null: heard as it was recorded, from nowhere, and no wall answers.
    void SetPlace(const AudioPlace* place);

    // From the beginning. The samples stay until Stop.
    void Play(const AudioSamples& samples, bool loops);
    // What repeats goes on to its end.
    void EndRepeating();
    bool IsPlaying() const;
    void Stop();

    // Goes on with the next piece of a stream: 16 bits, left and right in turn, StreamRate of each a second.
    void Append(std::span<const int16_t> stereo);
    // Pieces of the stream that are still to be heard.
    uint32_t Waiting() const;

private:
    void TakeBackPieces();

    const uint32_t name;
    const uint32_t* const walls;
    bool isStream = false;
};

class AudioDevice {
public:
    // Null when there is none; `problem` says why.
    static std::unique_ptr<AudioDevice> Open(std::string& problem);
    // The WAV file instead.
    static std::unique_ptr<AudioDevice> Record(const std::string& path, std::string& problem);
    AudioDevice(const AudioDevice&) = delete;
    AudioDevice& operator=(const AudioDevice&) = delete;
    ~AudioDevice();

    // It was unplugged, or what plays for it has ended. It takes all that it is given, and stays silent.
    bool IsLost() const;
    // How many voices it can sound at once.
    uint32_t VoiceCount() const;
    // Null when all voices are taken.
    std::unique_ptr<AudioVoice> MakeVoice();
    static bool CanPlay(const WaveFormat& format);
    // Null when the format is none that can be played.
    std::unique_ptr<AudioSamples> MakeSamples(const WaveFormat& format, std::span<const uint8_t> data);

    // Of everything that has a place. Null: there are no walls. A voice meets others when it is given its place again.
    void SetReverberation(const Reverberation* answer);

    // Changes made in between are heard together.
    void HoldChanges();
    void ApplyChanges();

    bool IsRecorder() const { return recorder != nullptr; }
    // Both do nothing on a machine's own output.
    void Pass(double seconds);
    void Note(const std::string& line);

private:
    struct Recorder;

    AudioDevice();
    bool Start(const int* attributes, std::string& problem);

    ALCdevice_struct* device = nullptr;
    ALCcontext_struct* context = nullptr;
    uint32_t room = 0, answers = 0;  // 0 where the device has no such thing
    uint32_t walls = 0;              // the room, while the listener is in one
    std::unique_ptr<Recorder> recorder;
};

}  // namespace platform
