#pragma once

// What the surroundings sound like: wind, water, birds, a village. Things in the land name what is heard there. While
// the listener moves, the world tells where around him such things are; the environment with most of them near counts.
//
//     if (manager.ListenerMoved(camera)) {
//         manager.ResetStrength();
//         manager.AddSourceStrength(...) for each thing near by;
//         manager.SelectEnvironment();
//     }
//     manager.Update();

#include <functional>
#include <optional>

#include "client/scene/hearing/AmbientSounds.h"

class AmbientSoundManager {
public:
    // What is heard at a key; null when nobody knows.
    using FindEntry = std::function<const AmbientSoundEntry*(uint32_t key)>;

    AmbientSoundManager(SoundSystem& system, FindEntry find) : sound(system), findEntry(std::move(find)) {}
    AmbientSoundManager(const AmbientSoundManager&) = delete;
    AmbientSoundManager& operator=(const AmbientSoundManager&) = delete;

    // True when he is so far from where he was that all is to be told anew.
    bool ListenerMoved(const Position& listener);
    void ResetStrength();
    // `isHalved`: the listener is indoors. False when it is too far away. A key that nobody knows ends all ambience.
    bool AddSourceStrength(uint32_t key, const Position& source, bool isHalved);
    void SelectEnvironment();
    // Once a frame.
    void Update();
    // Another land.
    void Clear();
    void SetEnabled(bool on) { isEnabled = on; }
    void SetVolumeScale(float scale) { volumeScale = scale; }
    void SetFairDay(bool on) { isFairDay = on; }
    // The key of the environment that counts; nothing when there is none.
    std::optional<uint32_t> Current() const { return current ? std::optional(current->key) : std::nullopt; }
    // Of those that are heard.
    std::optional<uint32_t> FindStrongest(const std::function<bool(uint32_t key)>& isWanted) const;

private:
    struct Environment {
        Environment(SoundSystem& system, const AmbientSoundEntry& entry);

        float AddSource(const Vector& offset, bool isHalved);
        // Answers the share, or 0 below the threshold.
        float SetShare(float newShare, double now);

        const uint32_t key;
        std::vector<std::unique_ptr<AmbientPointSound>> points;
        std::vector<std::unique_ptr<AmbientSoundSet>> sets;
        float accumulated = 0;
        float share = 0;
        double fellSilentAt = 0;
        bool isHeard = false;
    };

    Environment* FindEnvironment(uint32_t key);
    void PlayPoints(Environment& environment, double now);

    SoundSystem& sound;
    const FindEntry findEntry;
    std::vector<std::unique_ptr<Environment>> environments;
    Environment* current = nullptr;
    Position accepted;
    Position newest;
    float totalStrength = 0;
    float volumeScale = 1;
    double nextCheck = 0;
    bool isEnabled = true;
    bool isFairDay = true;
    bool hasListener = false;
};
