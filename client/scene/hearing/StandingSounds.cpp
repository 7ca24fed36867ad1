/*
 * Keeps an object for each sounding place in earshot, found again by sound and position. Begin
 * sets the volumes to 0, Add raises those that still count or creates new ones, and Update plays,
 * fades and removes. An Update between Begin and the Adds would start to fade everything.
 */
#include "client/scene/hearing/StandingSounds.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/sound/SifData.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/Random.h"

namespace {

constexpr float Earshot = 100;  // metres
constexpr float Near = 0.18f, BehindWalls = 0.08f;
constexpr float VoiceFade = 1;

}  // namespace

// Who arrives somewhere does not hear everything at once.
StandingSounds::Thing::Thing(SoundSystem& system, DataID soundId, const Position& where)
    : sound(system), id(soundId), place(where) {
    constexpr float LongestWait = 15;
    // Loops begin within a second; other sounds, and those whose data is not found, wait up to 15.
    const auto info = FetchData<SifData>(id);
    nextTime = GameClock::GameTime() + RandomFloat(0, info && info->Test(SifData::Loops) ? 1 : LongestWait);
}

StandingSounds::Thing::~Thing() {
    sound.StopSoundsOfSource(this);
}

bool StandingSounds::Thing::Is(DataID soundId, const Position& where) const {
    return id == soundId && place.cellId == where.cellId && place.frame.origin == where.frame.origin;
}

bool StandingSounds::Thing::Update(double now) {
    if (volume <= 0) {
        // The handle moves to `fading`, so the fade is ordered once, and the thing stays until it
        // is over, as its destructor would cut it off. Back in earshot, it starts a new voice.
        if (handle) sound.StopSound(handle, VoiceFade);
        if (handle) fading = std::exchange(handle, 0);
        return !sound.IsHandleDone(fading);
    }
    if (handle && sound.IsHandleDone(handle)) {
        constexpr float ShortestRest = 5;
        const auto length = static_cast<float>(now - begun);
        // A sound of 2 seconds rests for 12 to 40, one of half a second for 5 to 10.
        nextTime = now + std::max(length * RandomFloat(6, 20), ShortestRest);
        handle = 0;
    }
    if (handle) {
        SoundVoice* const voice = sound.FindVoice(handle);
        if (voice && voice->IsPlaying()) voice->SetVolume(volume, VoiceFade);
    } else if (now >= nextTime) {
        begun = now;
        nextTime = now + 1;  // another try, should it not be to be had
        sound.PlaySound({.id = id, .source = this, .volume = volume, .group = SoundGroup::Ambient}, &handle);
    }
    return true;
}

void StandingSounds::Begin(const Position& listener, std::set<DataID> silentSounds) {
    ear = listener;
    silent = std::move(silentSounds);
    for (const auto& thing : things)
        thing->volume = 0;
}

void StandingSounds::Add(const EntityGroupDesc& group, uint32_t cellId, bool isMuffled) {
    for (const EntityDesc& entity : group.entities) {
        if (TypeOfDataID(entity.sourceId) != SifData::Type || silent.contains(entity.sourceId)) continue;
        const Position place(cellId, entity.frame);
        if (ear.DistanceSquared(place) > Earshot * Earshot) continue;
        // What is known already goes on sounding instead of beginning anew.
        auto known = std::ranges::find_if(things, [&](const auto& each) { return each->Is(entity.sourceId, place); });
        if (known == things.end())
            known = things.insert(things.end(), std::make_unique<Thing>(sound, entity.sourceId, place));
        (*known)->volume = isMuffled ? BehindWalls : Near;
    }
}

void StandingSounds::Update() {
    const double now = GameClock::GameTime();
    // The predicate runs once for each thing, so it serves as the update of the frame as well.
    std::erase_if(things, [now](const auto& thing) { return !thing->Update(now); });
}
