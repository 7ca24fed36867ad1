#pragma once

// The client's sounds and music: whoever wants to hear something asks here, and gets a handle by which to stop it.
//
// Nobody waits for data: what is not in memory begins in a later frame. Effects are limited in number, the nearest go
// first; unique ones are heard once at a time; exclusive ones silence all others. Without an audio engine all is
// silent, and the client runs all the same.

#include <map>
#include <memory>
#include <set>

#include "client/data/RequestCallback.h"
#include "client/sound/AudioEngine.h"
#include "client/sound/SoundVoice.h"
#include "core/HashTable.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"

class SoundSystem final : private VoiceLookup, private RequestCallback, private PreferenceListener {
public:
    // There is one at a time.
    SoundSystem();
    SoundSystem(const SoundSystem&) = delete;
    SoundSystem& operator=(const SoundSystem&) = delete;
    ~SoundSystem();

    // Null when there is none.
    static SoundSystem* Get() { return current; }

    // False when there is no engine.
    bool Init();
    // Also anew, when the data files have changed.
    bool StartEngine() { return engine && engine->Start(); }
    // Once a frame, with the camera's place and speed.
    void Update(const Position& listener, const Vector& velocity);
    void Shutdown();

    // False when there is nothing to be heard. A unique sound that is heard already is left alone, and so is `handle`.
    bool PlaySound(const SoundDescriptor& what, uint32_t* handle = nullptr) { return Play(what, 0, handle); }
    // Null for a sound that is over, or has still to be loaded.
    SoundVoice* FindVoice(uint32_t handle) override;
    bool IsHandleDone(uint32_t handle);
    void StopSound(uint32_t handle, float fadeSeconds);
    // The same for what goes on and on. What ends by itself may.
    void StopLoop(uint32_t handle, float fadeSeconds);
    // What has still to be loaded is not played any more.
    void CancelPending(uint32_t handle);
    // For things that go away. How many sounds they had.
    uint32_t StopSoundsOfSource(const IPositionSource* source);

    enum KindMask : uint32_t {
        Music = 1,
        PositionedMusic = 2,
        Sounds = 4,
        PositionedSounds = 8,
        AllMusic = Music | PositionedMusic,
    };
    uint32_t StopSoundsByKind(uint32_t mask);
    // How the place where the listener is answers to what sounds there. Null: not at all.
    void SetEnvironment(RefHandle<SoundEnvironment> answering) {
        if (engine) engine->SetEnvironment(std::move(answering));
    }
    // How lively music is, where it can change.
    void SetGrooveLevel(int32_t level);

    // Of the one movie that is shown: its sound, a piece after the other.
    void AddMovieSound(std::span<const int16_t> stereo) {
        if (engine) engine->AddMovieSound(stereo);
    }
    void EndMovieSound() {
        if (engine) engine->EndMovieSound();
    }

    const AudioEngine* Engine() const { return engine.get(); }

private:
    struct CachedSource {
        RefHandle<SoundSource> source;
        double lastUse;
    };
    struct Pending {
        SoundDescriptor what;
        uint32_t handle;
        bool isCancelled = false;
        bool isLoopOver = false;  // should it be one
    };

    bool Play(const SoundDescriptor& what, uint32_t handle, uint32_t* handleOut);
    bool IsAdmitted(const SoundDescriptor& what, const SifData* info) const;
    RefHandle<SoundSource> FindSource(const SoundDescriptor& what, bool mayLoad, bool& isMissing);
    void Keep(DataID id, const RefHandle<SoundSource>& source);
    uint32_t TakeHandle();

    void Schedule(bool starts);
    void FlushVoices(bool onlyFinished);
    void SetMusicVolume(float volume);

    void OnComplete(uint32_t request, RequestStatus status, uint32_t userValue) override;
    void OnPreferencesChanged(const OptionList& options) override;
    void OnOptionAnnounced(const Option& option) override;

    static inline SoundSystem* current = nullptr;

    std::unique_ptr<AudioEngine> engine;  // outlives sources and voices
    HashTable<DataID, CachedSource> sources{32};
    std::map<uint32_t, Pending> pending;  // by the database's requests
    std::vector<RefHandle<SoundVoice>> playing;
    HashTable<uint32_t, SoundVoice*> byHandle{32};
    std::set<DataID> uniqueIds;  // of infos that have a unique voice now
    uint32_t limitedCount = 0;   // effects that the last frame let play
    uint32_t maxPlaying = 32;
    uint32_t nextHandle = 1;
    float musicLoudness = 1;  // as the player chooses it, which he hears before he applies it

    const FloatOption fxVolume{OptionNamed("FXVolume")};
    const FloatOption musicVolume{OptionNamed("MusicVolume")};
    const FloatOption playerMusic{OptionNamed("PlayerMusic")};
    const FloatOption ambientVolume{OptionNamed("AmbientVolume")};
    const ChoiceOption soundFeatures{OptionNamed("SoundFeatures")};
    const FloatOption numPlayingSounds{OptionNamed("NumPlayingSounds")};
    const BoolOption disableSound{OptionNamed("DisableSound")};
    const BoolOption disableMusic{OptionNamed("DisableMusic")};
    const Option* const options[8] = {&fxVolume,      &musicVolume,      &playerMusic,  &ambientVolume,
                                      &soundFeatures, &numPlayingSounds, &disableSound, &disableMusic};
};

// By the sound system that there is. False when there is none.
bool StopSoundByHandle(uint32_t handle, float fadeSeconds);
