#pragma once

// A sound or a piece of music that is ready to be played, by any number of voices.

#include "client/data/DataObject.h"
#include "client/sound/Segment.h"

class AudioEngine;
class MifData;
class SifData;
class SoundVoice;
struct SoundDescriptor;

class SoundSource : public LocallyCounted<SoundSource> {
public:
    explicit SoundSource(AudioEngine& engine);
    SoundSource(const SoundSource&) = delete;
    SoundSource& operator=(const SoundSource&) = delete;
    ~SoundSource();

    // One of the two. False when there is nothing to be played.
    [[nodiscard]] bool SetMusicInfo(RefHandle<MifData> info);
    [[nodiscard]] bool SetSoundInfo(RefHandle<SifData> info);
    // Null when the source has the other.
    const SifData* GetSoundInfo() const { return soundInfo.Get(); }
    const MifData* GetMusicInfo() const { return musicInfo.Get(); }
    DataID GetInfoID() const;

    // Null when the descriptor is not for this source.
    RefHandle<SoundVoice> CreateVoice(const SoundDescriptor& descriptor, uint32_t handle);

    // A segment holds memory of the device; Load makes it anew.
    bool Load();
    void Unload() { segment = {}; }
    const RefHandle<Segment>& GetSegment() const { return segment; }
    float GetDuration() const { return duration; }
    bool IsPositioned() const;

private:
    AudioEngine& engine;
    RefHandle<SifData> soundInfo;
    RefHandle<MifData> musicInfo;
    RefHandle<Segment> segment;
    float duration = 0;
};
