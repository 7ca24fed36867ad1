#pragma once

// One playing of a sound or a piece of music.
//
//     idle -> playing -> fading or stopping -> finished
//
// A voice is idle before it begins, and again while it is switched off, while its source is out of sight and while
// there is no sound at all; then it begins anew. A finished one is let go by the sound system.

#include "client/sound/AudioPath.h"
#include "client/sound/SoundDescriptor.h"
#include "client/sound/SoundSource.h"
#include "core/math/Position.h"

class SoundVoice : public LocallyCounted<SoundVoice> {
public:
    // What the info of its source and the descriptor come to.
    struct Parameters {
        bool isLooping = false;
        SoundKind kind = SoundKind::Effect;
        SoundPlayMode playMode = SoundPlayMode::Overlapping;
        uint32_t startBoundary = 0;
        uint32_t stopBoundary = 0;
        bool isControl = false;
        float priority = 0;
        float minDistance = 1;
        uint32_t pathType = 0;
    };

    SoundVoice(AudioEngine& engine, RefHandle<SoundSource> source, uint32_t handle, const SoundDescriptor& descriptor,
               const Parameters& parameters);
    SoundVoice(const SoundVoice&) = delete;
    SoundVoice& operator=(const SoundVoice&) = delete;
    ~SoundVoice();

    uint32_t GetHandle() const { return handle; }
    SoundSource& GetSource() const { return *source; }
    const IPositionSource* GetPositionSource() const { return place; }
    bool IsUnique() const { return what.kind == SoundKind::UniqueMusic || what.kind == SoundKind::UniqueEffect; }
    bool IsExclusive() const { return what.kind == SoundKind::Exclusive; }
    bool IsLimited() const {
        return what.kind == SoundKind::Effect || (what.kind == SoundKind::UniqueEffect && !isAbsent);
    }
    bool IsTrack() const { return what.playMode == SoundPlayMode::Track; }
    bool IsLooping() const { return what.isLooping; }
    // The smaller one is heard first.
    float GetPriorityKey() const { return priorityKey; }
    bool IsPlaying() const { return hasStarted && state <= State::Fading; }
    bool IsFinished() const { return state == State::Finished; }

    bool Start();
    // It always finishes: at once, after a fade, or at its stop boundary.
    bool Stop(float fadeSeconds, bool immediate);
    // One that is switched off is silent, and begins anew when it is switched on.
    bool SetActive(bool on);
    bool SetVolume(float newVolume, float fadeSeconds = 0);
    float GetVolume() const { return volume; }
    bool SetPitch(float ratio);
    float GetPitch() const { return pitch; }

    // For the engine.
    void UpdatePosition(const Position& listener, const Vector& listenerVelocity);
    void ApplyPosition();
    void ApplyVolume(float fadeSeconds = 0);
    void Update();
    void OnSegmentEnded() { ReleasePath(); }
    void OnEngineSwitched();
    // What sounds, where and how loud.
    PString Describe() const;

private:
    enum class State : uint8_t { Idle, Playing, Fading, Stopping, Finished };

    bool TakePath();
    void ReleasePath(bool isCut = false);
    void Silence(State next, bool isCut = false);
    void Finish();
    void SetExpiry();

    AudioEngine& engine;
    const RefHandle<SoundSource> source;
    const uint32_t handle;
    const Parameters what;
    const SoundGroup group;
    const IPositionSource* place;
    State state = State::Idle;

    bool hasStarted = false;
    bool isInactive = false;
    bool isAbsent = false;
    double startTime = 0;
    double fadeStart = 0;
    float fadeDuration = 0;
    float expiry = -1;  // seconds after the start; negative: none
    float priorityKey = 1;
    float volume;
    float pitch;
    Vector position;  // as the listener has it: to the right, up, ahead
    Vector velocity;
    RefHandle<AudioPath> path;
};
