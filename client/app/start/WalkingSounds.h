#pragma once

// The map of what is heard of somebody who walks: on each kind of ground, and in each kind of room.

#include "client/data/FetchData.h"
#include "client/scene/hearing/WorldSound.h"
#include "core/ids/Maps.h"

namespace walking_sounds {

// Keys of the map. All but water are the first of a row.
enum Key : uint32_t { InWater = 0x101, OnLand = 0x200, DoorOpens = 0x300, DoorCloses = 0x400, OnFloor = 0x500 };

// 0 when nothing is heard.
inline DataID Find(uint32_t key) {
    return MapDataID(key, id_map::Steps);
}
inline DataID FindInRoom(Key row, uint32_t cellId) {
    constexpr uint32_t KindMask = 0xFF;
    return Find(row + (WorldSound::KindOfRoom(cellId) & KindMask));
}

}  // namespace walking_sounds
