#pragma once

// The client's sounds and music. Without an audio engine it is silent, and the client runs all the same.

class Position;
struct Vector;

class SoundSystem {
public:
    // There is one at a time.
    SoundSystem() { current = this; }
    SoundSystem(const SoundSystem&) = delete;
    SoundSystem& operator=(const SoundSystem&) = delete;
    ~SoundSystem() { current = nullptr; }

    // Null when there is none.
    static SoundSystem* Get() { return current; }

    // False when there is no engine.
    bool Init();
    // Also anew, when the data files have changed.
    bool StartEngine();
    // Once a frame, with the camera's place and speed.
    void Update(const Position& listener, const Vector& velocity);
    void Shutdown();

private:
    static inline SoundSystem* current = nullptr;
};
