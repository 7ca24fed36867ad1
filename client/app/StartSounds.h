#pragma once

// What is heard around the first screen, until there is a world with things that sound: an evening by the fire in
// Lanthorp, with somebody who comes and goes.

#include <memory>
#include <vector>

#include "core/math/Vector.h"

class SoundSystem;

class StartSounds {
public:
    explicit StartSounds(SoundSystem& system);
    StartSounds(const StartSounds&) = delete;
    StartSounds& operator=(const StartSounds&) = delete;
    ~StartSounds();

    // Once a frame.
    void Update();

private:
    struct Thing;

    void Play(uint32_t key, const Vector& place, float volume, float pitch = 1);
    void PlayMusic(uint32_t key);
    void Step();

    SoundSystem& sound;
    std::vector<std::unique_ptr<Thing>> things;
    double nextStep = 0;
    int step = 0;
};
