#pragma once

// What stands between the sound system and the device: sources, voices and the paths through which voices are heard,
// the loudness of the groups, and the listener.
//
// It can be switched off and on. Without a device, sources and voices live on, and time passes for them. One that is
// lost is replaced as soon as there is another.

#include <array>
#include <vector>

#include "client/sound/MusicThread.h"
#include "client/sound/SoundDataLoader.h"
#include "client/sound/SoundDescriptor.h"
#include "client/sound/SoundEnvironment.h"
#include "client/sound/SoundSource.h"
#include "core/math/Position.h"

class SoundVoice;

namespace path_type {
constexpr uint32_t Music = 0;
constexpr uint32_t PositionedMusic = 1;
constexpr uint32_t Sound = 2;
constexpr uint32_t PositionedSound = 3;
constexpr uint32_t Count = 4;
}  // namespace path_type

class VoiceLookup {
public:
    // Null when there is none.
    virtual SoundVoice* FindVoice(uint32_t handle) = 0;

protected:
    ~VoiceLookup() = default;
};

class AudioEngine final : private SegmentSink {
public:
    enum class Mode : uint32_t { Software = 0, Hardware = 1, EAX = 2 };
    static constexpr uint32_t Groups = 4;

    explicit AudioEngine(VoiceLookup& voices) : lookup(voices) {}
    AudioEngine(const AudioEngine&) = delete;
    AudioEngine& operator=(const AudioEngine&) = delete;
    ~AudioEngine() { Shutdown(); }

    // False without a device, though one is wanted.
    [[nodiscard]] bool Init(bool enabled, Mode mode, uint32_t voicesPerPool);
    // Makes the paths as the data files have them. Until then, and when it fails, all are alike.
    [[nodiscard]] bool Start();
    void Shutdown();
    [[nodiscard]] bool SetEnabled(bool on);
    bool SetMode(Mode newMode);
    bool IsEnabled() const { return isEnabled; }

    // Null when there is nothing to be played.
    RefHandle<SoundSource> CreateMusicSource(RefHandle<MifData> info);
    RefHandle<SoundSource> CreateSoundSource(RefHandle<SifData> info);

    bool SetGrooveLevel(int32_t level);
    // Once a frame, both. The listener takes all voices along.
    void SetListener(const Position& listener, const Vector& velocity);
    void Update();
    // False for what is no volume.
    bool SetGroupVolume(SoundGroup group, float volume);
    // What is left of a voice's loudness in its group.
    float Loudness(SoundGroup group) const;
    // How the walls around the listener answer to sounds that have a place; null: there are none. Software leaves it
    // out.
    void SetEnvironment(RefHandle<SoundEnvironment> answering);
    uint32_t GetVoiceCapacity() const { return voiceCapacity; }

    void AddMovieSound(std::span<const int16_t> stereo);
    void EndMovieSound();

    // For sources and voices.
    SoundDataLoader& Loader() { return loader; }
    MusicThread& Music() { return music; }
    RefHandle<AudioPath> AcquirePath(uint32_t type);
    void ReturnPath(uint32_t type, RefHandle<AudioPath> path, bool isCut);
    uint32_t PathsInUse() const { return pathsInUse; }
    void Add(SoundSource& source) { sources.push_back(&source); }
    void Remove(SoundSource& source) { std::erase(sources, &source); }
    void Add(SoundVoice& voice) { voices.push_back(&voice); }
    void Remove(SoundVoice& voice) { std::erase(voices, &voice); }
    // Into the list of what sounded, when the sound is recorded.
    void Note(const char* event, const SoundVoice& voice);

private:
    bool Switch(bool on);
    void ReplaceLostDevice();
    bool CreateDevices();
    void ReleaseDevices();
    bool BuildPools();
    RefHandle<AudioPath> MakePath(bool isPositioned);
    void StopQuietPaths();
    void PassRecordedTime();
    void ApplyEnvironment();

    void OnSegmentStarted(uint32_t) override {}
    void OnSegmentAlmostEnded(uint32_t) override {}
    void OnSegmentEnded(uint32_t handle) override;

    VoiceLookup& lookup;
    SoundDataLoader loader;
    Mode mode = Mode::Software;
    bool isEnabled = true;
    bool isStarted = false;
    bool lacksDevice = false;  // though one is wanted
    double nextTry = 0;        // to find one
    uint32_t voiceCapacity = 32;
    uint32_t voicesPerPool = 0;
    std::optional<int32_t> grooveLevel;
    std::array<float, Groups> groupVolumes{1, 1, 1, 1};
    RefHandle<SoundEnvironment> environment;

    std::unique_ptr<platform::AudioDevice> device;  // outlives all that follows
    MusicThread music;
    struct Pool {
        bool isPositioned = true;
        std::vector<RefHandle<AudioPath>> paths;
    };
    std::array<Pool, path_type::Count> pools;
    uint32_t pathsInUse = 0;
    struct QuietPath {
        uint32_t type;
        RefHandle<AudioPath> path;
        double stopsAt;
    };
    std::vector<QuietPath> quietPaths;              // which go back into their pools in a moment
    std::vector<RefHandle<AudioPath>> endingMusic;  // which no voice has any more
    RefHandle<AudioPath> moviePath;
    std::vector<SoundSource*> sources;
    std::vector<SoundVoice*> voices;
    double lastCommit = 0;
    double lastUpdate = 0;
};
