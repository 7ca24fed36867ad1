/*
 * Plays a door's sound in the frame in which the player crosses between the land and a room.
 * Update compares his cell with that of the frame before, and FindDoor puts the nearest opening to
 * the outside into `door`, from where the sound is heard.
 */
#include "client/scene/hearing/DoorSounds.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/hearing/WorldSound.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"

namespace {

// Rows of the map of doors, by kinds of rooms.
enum Row : uint32_t { Opens = 0x300, Closes = 0x400 };

DataID FindSound(Row row, uint32_t cellId) {
    // Keeps the kind within its row: kind 5 makes 0x305 for opening and 0x405 for closing.
    constexpr uint32_t KindMask = 0xFF;
    return MapDataID(row + (WorldSound::KindOfRoom(cellId) & KindMask), id_map::Doors);
}

Vector MiddleOf(const Polygon& opening) {
    Vector sum;
    for (const Vector& corner : opening.Corners())
        sum += corner;
    // An opening without corners gives the zero vector instead of a division by zero.
    return sum / static_cast<float>(std::max(opening.Count(), 1u));
}

}  // namespace

DoorSounds::~DoorSounds() {
    sound.StopSoundsOfSource(this);
}

void DoorSounds::Update(const Position& player) {
    constexpr double Rest = 2;  // for who cannot make up his mind
    constexpr float LongestStep = 3;
    // Kept before any return, so a crossing during the rest is dropped and not made up for later.
    // A cell of 0 means that there is no former place yet.
    const Position former = std::exchange(last, player);
    const bool goesOut = LandDefs::IsOutdoor(player.cellId);
    const double now = GameClock::GameTime();
    if (former.cellId == 0 || LandDefs::IsOutdoor(former.cellId) == goesOut || now < nextTime) return;
    if (former.DistanceSquared(player) > LongestStep * LongestStep) return;  // somebody has set him there
    // The indoor side of the crossing: the room he left, or the one he entered.
    const WorldCell* const room = GetLoadedIndoorCell(goesOut ? former.cellId : player.cellId);
    if (!room || !FindDoor(*room, player)) return;
    const DataID id = FindSound(goesOut ? Closes : Opens, room->GetCellId());
    if (id == 0) return;  // mines have no doors
    nextTime = now + Rest;
    (void)sound.PlaySound({.id = id, .source = this, .volume = 0.2f});
}

bool DoorSounds::FindDoor(const WorldCell& room, const Position& player) {
    float nearest = std::numeric_limits<float>::max();
    for (const CellPortal& portal : room.portals) {
        if (portal.otherCell != CellPortal::Outdoors || !portal.opening) continue;
        const Vector middle = room.position.frame.LocalToGlobal(MiddleOf(*portal.opening));
        const Position place(room.GetCellId(), Frame(middle, {}));
        const float distance = player.DistanceSquared(place);
        // When no portal fits, `door` stays as it was.
        if (distance < nearest) nearest = distance, door = place;
    }
    return nearest < std::numeric_limits<float>::max();
}
