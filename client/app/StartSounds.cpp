/*
 * Plays a fire, wind and music, and the steps and doors of a visitor who comes and goes without
 * end. Update calls Step when nextStep is due; Step derives the sound and its place from the
 * step's number alone and sets the next time.
 */
#include "client/app/StartSounds.h"

#include "client/data/FetchData.h"
#include "client/sound/IPositionSource.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/Random.h"

namespace {

constexpr uint32_t Sounds = 0x40FF0001;  // the id map of what is heard here
enum Key : uint32_t { Fire = 1, Wind, DoorOpens, DoorCloses, OnWood, OnEarth, Village };

// Somebody comes in, goes to the fire, and some time later goes out again. Metres to the right and ahead.
constexpr Vector Door{-6, 7, 0}, Hearth{-1.5f, 4, 0};
// 36 steps in all: 18 each way, of which 2 are for the door.
constexpr int StepsOutside = 9, StepsInside = 7, Visit = 2 * (StepsOutside + StepsInside + 2);

}  // namespace

// The sound system is given its address, so each is allocated by itself and stays put when the
// vector grows.
struct StartSounds::Thing final : IPositionSource {
    explicit Thing(const Vector& at) : place(0, Frame(at, {})) {}
    Position GetFollowPosition() const override { return place; }

    const Position place;
};

StartSounds::StartSounds(SoundSystem& system) : sound(system) {
    // Fire and wind must be the first two, since Play spares those places when it drops the
    // oldest.
    Play(Fire, {1.5f, 2.5f, -0.5f}, 1);
    Play(Wind, {0, 10, 3}, 0.1f);
    PlayMusic(Village);
    nextStep = GameClock::GameTime() + 6;
}

StartSounds::~StartSounds() {
    // Sounds are stopped before their sources are destroyed.
    for (const auto& thing : things)
        sound.StopSoundsOfSource(thing.get());
}

void StartSounds::PlayMusic(uint32_t key) {
    sound.PlaySound({.id = MapDataID(key, Sounds), .group = SoundGroup::Music});
}

void StartSounds::Play(uint32_t key, const Vector& place, float volume, float pitch) {
    constexpr size_t Remembered = 40;  // longer than anything of them is heard
    things.push_back(std::make_unique<Thing>(place));
    sound.PlaySound({.id = MapDataID(key, Sounds), .source = things.back().get(), .volume = volume, .pitch = pitch});
    if (things.size() <= Remembered) return;
    const auto oldest = things.begin() + 2;  // fire and wind stay
    sound.StopSoundsOfSource(oldest->get());
    things.erase(oldest);
}

void StartSounds::Update() {
    if (GameClock::GameTime() >= nextStep) Step();
}

void StartSounds::Step() {
    constexpr double Pace = 0.55, DoorTakes = 1.6, Rest = 25;
    const int half = Visit / 2, inHalf = step % half;
    const bool comesIn = step < half;
    // The way out is the way in reversed: step 18 gives 17, the hearth, and step 35 gives 0.
    const int outside = comesIn ? inHalf : half - 1 - inHalf;  // counted from far outside to the hearth
    nextStep = GameClock::GameTime() + Pace;
    if (outside < StepsOutside) {
        const float away = static_cast<float>(StepsOutside - outside) * 0.8f;
        Play(OnEarth, Door + Vector{-away, away / 2, 0}, 0.12f, RandomFloat(0.94f, 1.06f));
    } else if (outside == StepsOutside || outside == StepsOutside + 1) {
        // Coming in, 9 opens and 10 closes; going out, 10 is reached first and opens.
        const bool opens = comesIn == (outside == StepsOutside);
        Play(opens ? DoorOpens : DoorCloses, Door, 0.2f);
        nextStep += DoorTakes;
    } else {
        // Runs from 0 at the door to 1 at the hearth, in sixths.
        const float part = static_cast<float>(outside - StepsOutside - 2) / (StepsInside - 1);
        Play(OnWood, Door + (Hearth - Door) * part, 0.22f, RandomFloat(0.94f, 1.06f));
    }
    step = (step + 1) % Visit;
    // After either half there is a pause of 15 to 35 more, by the fire or away.
    if (step % half == 0) nextStep += Rest * RandomFloat(0.6f, 1.4f);
}
