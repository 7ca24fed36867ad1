#pragma once

// What one environment sounds like: single sounds, heard now and then from somewhere around, and sets, which go on as
// long as one is there and come from where their sources lie.

#include <memory>

#include "client/scene/hearing/DirectionSectors.h"
#include "client/scene/land/SodData.h"
#include "client/sound/IPositionSource.h"

class SoundSystem;

namespace ambient_flag {
constexpr uint32_t SoundInfo = 1;
constexpr uint32_t MusicInfo = 2;
constexpr uint32_t ActiveOnly = 4;  // only while the environment is the strongest
constexpr uint32_t KeepsOn = 8;     // is not stopped with its environment
constexpr uint32_t FourWays = 16;   // a voice for each quarter of the horizon
constexpr uint32_t FairDay = 32;    // only by day, and not while it rains
}  // namespace ambient_flag

class AmbientPointSound final : public IPositionSource {
public:
    AmbientPointSound(SoundSystem& system, const AmbientSoundEntry::Point& description)
        : sound(system), what(description) {}
    AmbientPointSound(const AmbientPointSound&) = delete;
    AmbientPointSound& operator=(const AmbientPointSound&) = delete;
    ~AmbientPointSound() override;

    DirectionSectors sectors;

    // True when its time has come, and chance is for it. `mayPlay`: otherwise it has another try soon.
    bool IsDue(double now, float share, bool mayPlay);
    bool IsActiveOnly() const { return (what.flags & ambient_flag::ActiveOnly) != 0; }
    bool IsForFairDays() const { return (what.flags & ambient_flag::FairDay) != 0; }
    // Somewhere around the listener, where it then stays.
    void Play(const Position& around, float volumeScale);

    Position GetFollowPosition() const override { return place; }

private:
    SoundSystem& sound;
    const AmbientSoundEntry::Point what;
    Position place;
    double nextTime = -1;
    uint32_t handle = 0;
};

class AmbientSoundSet {
public:
    AmbientSoundSet(SoundSystem& system, const AmbientSoundEntry::Set& description);

    DirectionSectors sectors;

    // As loud as the sectors say, and from there. `isActive`: the environment is the strongest.
    void Place(bool isActive, float volumeScale);
    // With the environment, or when that is no more the strongest.
    void Fade();
    // Once a frame: it goes along with the listener.
    void Update(const Position& listener, double now);

private:
    struct Entry final : IPositionSource {
        explicit Entry(SoundSystem& system) : sound(system) {}
        Entry(const Entry&) = delete;
        Entry& operator=(const Entry&) = delete;
        ~Entry() override;
        Position GetFollowPosition() const override { return place; }

        SoundSystem& sound;
        Vector offset;  // from the listener
        Position place;
        float volume = 0;
        double nextTry = 0;
        uint32_t handle = 0;
    };

    SoundSystem& sound;
    const AmbientSoundEntry::Set what;
    std::vector<std::unique_ptr<Entry>> entries;
};
