#pragma once

// Everything that is heard of the world around the listener: the surroundings, things that sound where they stand,
// doors that he goes through, the music of the place, and how its walls answer. In rooms all that is outside is
// muffled, and where no land is seen it is silent.

#include <optional>

#include "client/scene/hearing/AmbientSoundManager.h"
#include "client/scene/hearing/DoorSounds.h"
#include "client/scene/hearing/PlaceMusic.h"
#include "client/scene/hearing/StandingSounds.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/SodData.h"

class SceneBase;
class WorldCell;

class WorldSound {
public:
    // Without a sound system it is silent.
    explicit WorldSound(const SceneBase& world);
    WorldSound(const WorldSound&) = delete;
    WorldSound& operator=(const WorldSound&) = delete;
    ~WorldSound() { Clear(); }

    // Once a frame, while the world around him is there; `room` is null when he is outdoors.
    void Update(const Position& listener, const WorldCell* room, bool isRaining = false);
    void SetAmbientValue(bool on);
    // Off while other music is heard in the place of the land's.
    void SetMusicEnabled(bool on) { hasMusic = on; }
    // How much he hears of what is outdoors, from 0 to 1.
    float Openness() const { return openness; }
    // By which its walls answer, and its music is chosen.
    static uint32_t KindOfRoom(uint32_t cellId);
    // The world goes.
    void Clear();

private:
    struct Heard {
        Heard(SoundSystem& system, AmbientSoundManager::FindEntry find)
            : sound(system), surroundings(system, std::move(find)), things(system), doors(system), music(system) {}

        SoundSystem& sound;
        AmbientSoundManager surroundings;
        StandingSounds things;
        DoorSounds doors;
        PlaceMusic music;
    };

    void FollowRegion();
    void EnterRoom(const WorldCell* room);
    void ListenAround(const Position& listener, const WorldCell* room);
    std::set<DataID> FindSilent() const;
    DataID ChooseMusic(bool isInRoom) const;

    const SceneBase& scene;
    std::optional<Heard> heard;
    DataID region = 0;
    RefHandle<SodData> entries;  // what is heard where
    uint32_t roomId = 0;         // 0: outdoors
    uint32_t kindOfRoom = 0;
    Position last;             // of the listener
    uint32_t landChanges = 0;  // of the window of land that was listened to
    float openness = 1;
    bool hasMusic = true;
    bool isFairDay = true;
};
