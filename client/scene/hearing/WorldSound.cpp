/*
 * Turns the listener's place, the room he is in, the time of day and the rain into what is heard.
 * Once a frame Update follows the region, notes what has changed since the last frame, and gathers
 * the sources around him anew when something did; then the parts in `heard` are updated and the
 * music is chosen. The kept room id, kind of room, land count and fair-day flag serve both to find
 * changes and as input to the later steps, so they are set before those run. Without a sound
 * system or a region nothing is done.
 */
#include "client/scene/hearing/WorldSound.h"

#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldCell.h"
#include "client/sound/SoundSystem.h"
#include "core/ids/Maps.h"

namespace {

// Id maps. Of music by what surrounds one, or by the kind of room; of the walls' answer by the kind of room.
constexpr uint32_t Anywhere = 0x40FF0001, Night = 0x40FF0002;  // keys of music

constexpr float Dawn = 0.2f, Sunset = 0.88f, Dusk = 0.95f;

// Both ends belong to the range, and it cannot pass midnight: `from` must not be above `to`.
// Without a game time the hour is 0.5, which counts as day in both ranges asked for here.
bool IsBetween(float from, float to) {
    const float hour = GameTime::Current() ? GameTime::Current()->DayFraction() : 0.5f;
    return from <= hour && hour <= to;
}

}  // namespace

WorldSound::WorldSound(const SceneBase& world) : scene(world) {
    // The lookup reads `entries` at each call and not now, so it follows when FollowRegion puts
    // another region's data there, and finds nothing while there is none.
    if (SoundSystem* const sound = SoundSystem::Get())
        heard.emplace(*sound, [this](uint32_t key) { return entries ? entries->FindEntry(key) : nullptr; });
}

// This lasts until the region changes, since FollowRegion turns the surroundings on again.
void WorldSound::SetAmbientValue(bool on) {
    if (heard) heard->surroundings.SetEnabled(on);
}

void WorldSound::Clear() {
    if (!heard || !region) return;
    heard->music.Stop();
    heard->things.Clear();
    heard->surroundings.Clear();
    heard->sound.SetEnvironment({});
    entries = {};
    // With the region at 0 a second Clear returns at once, and the next Update takes up the
    // current region as a new one.
    region = roomId = kindOfRoom = landChanges = 0;
    openness = 1;
}

// Another land begins anew, whatever was unknown in the one before.
void WorldSound::FollowRegion() {
    // No region counts as 0. Going from a region to none therefore clears once, and Update stops
    // after it.
    const DataID current = RgnData::CurrentRegion() ? RgnData::CurrentRegion()->GetID() : 0;
    if (current == region) return;
    Clear();
    region = current;
    entries = FetchData<SodData>(GetRegionAmbientSoundId());
    SetAmbientValue(true);
}

void WorldSound::Update(const Position& listener, const WorldCell* room, bool isRaining) {
    if (!heard) return;
    FollowRegion();
    if (!region) return;
    constexpr float LongestStep = 30;  // metres; farther away somebody has put him, or a story
    const Position before = std::exchange(last, listener);
    // A previous cell id of 0 means there is no earlier place to measure from, so the first
    // position is not taken for a leap.
    if (before.cellId != 0 && before.Distance(listener) > LongestStep) heard->music.Arrive();
    const uint32_t id = room ? room->GetCellId() : 0;
    const LandscapeGrid::Counts& land = scene.Landscape().GetCounts();
    // The sum serves just to show that the window of land has changed; its size means nothing
    // here.
    const uint32_t changes = land.loaded + land.reused + land.released;
    const bool isElsewhere = std::exchange(roomId, id) != id;
    const bool isOtherLand = std::exchange(landChanges, changes) != changes;
    // This needs the new roomId from above, and sets the kind of room that ChooseMusic reads
    // below.
    if (isElsewhere) EnterRoom(room);
    // Rain ends a fair day at any hour. At 0.9, after sunset but before dusk, it is no longer
    // fair, while the night's music has not begun. The flag must be set before ListenAround,
    // because FindSilent reads it.
    const bool isFair = !isRaining && IsBetween(Dawn, Sunset), isOtherTime = std::exchange(isFairDay, isFair) != isFair;
    // ListenerMoved stands first so that it is called in each frame, even when another reason is
    // enough.
    if (heard->surroundings.ListenerMoved(listener) || isElsewhere || isOtherLand || isOtherTime)
        ListenAround(listener, room);
    heard->surroundings.SetFairDay(isFairDay);
    heard->surroundings.Update();
    heard->things.Update();
    heard->doors.Update(listener);
    if (hasMusic) {
        heard->music.Update(ChooseMusic(room != nullptr));
    } else {
        heard->music.Stop();
    }
}

uint32_t WorldSound::KindOfRoom(uint32_t cellId) {
    // The upper part of the cell id names the block, and the index of its info is put in the place
    // of the cell's. Where that cannot be fetched, the kind a new LandBlockInfo has is used.
    const auto info = FetchData<LandBlockInfo>((cellId & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
    return static_cast<uint32_t>(info ? info->environmentKind : LandBlockInfo().environmentKind);
}

void WorldSound::EnterRoom(const WorldCell* room) {
    kindOfRoom = room ? KindOfRoom(roomId) : 0;
    // Outdoors, and for a kind without an entry, the id is 0 and an empty environment is set,
    // which takes away that of the room before.
    const DataID walls = room ? MapDataID(kindOfRoom, id_map::Walls) : 0;
    heard->sound.SetEnvironment(walls ? FetchData<SoundEnvironment>(walls) : RefHandle<SoundEnvironment>());
}

void WorldSound::ListenAround(const Position& listener, const WorldCell* room) {
    constexpr float Indoors = 0.5f;
    // Outdoors gives 1, a room that sees outside 0.5, and a closed one 0.
    openness = !room ? 1 : room->seesOutside ? Indoors : 0;
    AmbientSoundManager& surroundings = heard->surroundings;
    // Old strengths go first, or sources would be counted again on top of them; the choice comes
    // last, when the strengths and the scale are known.
    surroundings.ResetStrength();
    scene.Loader().CollectAmbientSources(
        [&](uint32_t key, const Position& place) { surroundings.AddSourceStrength(key, place, room != nullptr); });
    surroundings.SetVolumeScale(openness);
    surroundings.SelectEnvironment();

    heard->things.Begin(listener, FindSilent());
    if (room) {
        heard->things.Add(room->entities, roomId, false);
        for (const uint32_t id : room->stabList) {
            if (const WorldCell* const other = GetLoadedIndoorCell(id)) heard->things.Add(other->entities, id, true);
        }
    }
    // From a closed room the things of the landscape are not even gathered.
    if (openness == 0) return;
    for (const LandscapeBlock* const block : scene.Landscape().Window()) {
        if (block && block->BlockInfo())
            heard->things.Add(block->BlockInfo()->entities, block->BlockId(), room != nullptr);
    }
}

// What is heard around only on fair days. At other times it does not sound where it stands, either: hens sleep.
std::set<DataID> WorldSound::FindSilent() const {
    std::set<DataID> silent;
    if (isFairDay || !entries) return silent;
    for (const AmbientSoundEntry& entry : entries->entries) {
        for (const AmbientSoundEntry::Point& point : entry.points) {
            if (point.flags & ambient_flag::FairDay) silent.insert(point.sound);
        }
    }
    return silent;
}

// Rooms without music of their own have what was heard outside.
DataID WorldSound::ChooseMusic(bool isInRoom) const {
    const DataID anywhere = MapDataID(Anywhere, id_map::PlaceMusic), current = heard->music.Current();
    if (isInRoom) {
        const DataID own = MapDataID(kindOfRoom, id_map::PlaceMusic);
        // A room without music keeps what plays now; when nothing does, the music for anywhere
        // begins.
        return own ? own : current ? current : anywhere;
    }
    // Before 0.2 and after 0.95 the night's music goes before that of the surroundings. If the
    // region has none for the night, the id is 0 and the choice goes on as by day.
    if (const DataID atNight = IsBetween(Dawn, Dusk) ? 0 : MapDataID(Night, id_map::PlaceMusic)) return atNight;
    const auto hasMusic = [](uint32_t key) { return MapDataID(key, id_map::PlaceMusic) != 0; };
    // Surroundings without music are passed over, so a weaker one that has some can still be
    // chosen.
    const std::optional<uint32_t> around = heard->surroundings.FindStrongest(hasMusic);
    return around ? MapDataID(*around, id_map::PlaceMusic) : anywhere;
}
