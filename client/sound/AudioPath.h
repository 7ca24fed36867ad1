#pragma once

// What one voice is heard through: a voice of the device, with a loudness that may fade. The main thread sets how it
// sounds, the music thread plays on it.

#include <algorithm>
#include <memory>

#include "core/RefCounted.h"
#include "platform/Audio.h"

class AudioPath : public RefCounted {
public:
    static constexpr int32_t Silence = -9600;  // hundredths of a decibel
    // Of a loudness from 0 to 1; above 1 there is nothing louder.
    static int32_t Attenuation(float loudness) {
        constexpr float Range = 2500;
        return loudness > 0 ? static_cast<int32_t>(Range * std::min(loudness, 1.0f)) - 2500 : Silence;
    }

    AudioPath(std::unique_ptr<platform::AudioVoice> through, bool hasPlace)
        : voice(std::move(through)), isPositioned(hasPlace) {}

    platform::AudioVoice& Voice() { return *voice; }
    bool IsPositioned() const { return isPositioned; }

    // What it is set to, be it reached or not.
    int32_t Volume() const { return target; }
    // Reached within that many seconds of game time.
    void SetVolume(int32_t attenuation, float fadeSeconds, double now) {
        from = volume;
        target = attenuation;
        fadeStart = now;
        fade = fadeSeconds;
        Update(now);
    }
    // Once a frame.
    void Update(double now) {
        if (volume == target && isSet) return;
        const double part = fade > 0 ? std::min((now - fadeStart) / fade, 1.0) : 1;
        volume = part < 1 ? from + static_cast<int32_t>((target - from) * part) : target;
        voice->SetAttenuation(volume);
        isSet = true;
    }

private:
    const std::unique_ptr<platform::AudioVoice> voice;
    const bool isPositioned;
    bool isSet = false;
    int32_t volume = 0, from = 0, target = 0;
    double fadeStart = 0;
    float fade = 0;
};
