/*
 * Makes one region current and answers which data it names. SetCurrent lets the old region go
 * together with its land description and time, fetches the new one, then opens its cell file and
 * applies landscape and sky. If the fetch fails, it goes back to the region before. The free
 * functions read from whichever region is current, so their answers change with each switch.
 */
#include "client/scene/land/RgnData.h"

#include "client/data/Database.h"
#include "client/scene/land/LndData.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/PackedColor.h"
#include "client/scene/sky/SkdData.h"
#include "core/ids/Maps.h"

static const DataClass rgnData(RgnData::Type, NewDataObject<RgnData>);

static DataID SelectedOfRegion(RegionList list) {
    const auto& region = RgnData::CurrentRegion();
    return region ? region->Selected(list) : 0;
}

DataID GetRegionMapPictureId() {
    return RgnData::CurrentRegion() ? RgnData::CurrentRegion()->mapPicture : 0;
}
DataID GetRegionAmbientSoundId() {
    return SelectedOfRegion(RegionList::AmbientSounds);
}
DataID GetRegionSceneId() {
    return SelectedOfRegion(RegionList::Scenes);
}
DataID GetRegionTerrainId() {
    return SelectedOfRegion(RegionList::Terrains);
}
DataID GetRegionSurfaceId() {
    return SelectedOfRegion(RegionList::Surfaces);
}
DataID GetRegionDetailMapId() {
    return SelectedOfRegion(RegionList::DetailMaps);
}
DataID GetRegionSkyId() {
    return SelectedOfRegion(RegionList::SkySchedules);
}
DataID GetRegionWtdId() {
    return SelectedOfRegion(RegionList::Waters);
}
DataID GetRegionFgdId() {
    return SelectedOfRegion(RegionList::FogProfiles);
}
DataID GetRegionPrdId() {
    return SelectedOfRegion(RegionList::PropertyRegions);
}

bool RgnData::SetCurrentByNumber(uint32_t wanted) {
    return wanted != 0 && SetCurrent(MapDataID(wanted, id_map::Regions));
}

bool RgnData::SetCurrent(DataID id) {
    if (id == 0) return false;
    // Has to be read before ClearCurrent releases the region.
    const DataID before = current ? current->GetID() : 0;
    ClearCurrent();
    current = FetchData<RgnData>(id);
    if (!current) {
        // In the inner call nothing is current, so it has no id to fall back on and the recursion
        // ends there. The same id is not tried twice.
        if (before && before != id) (void)SetCurrent(before);
        return false;
    }
    // A cell file that cannot be opened does not undo the switch: landscape and sky are still
    // applied, the region stays current, and only the result tells.
    const bool isOpen = current->OpenLand();
    current->ApplyLandscape();
    current->ApplySky();
    return isOpen;
}

void RgnData::ClearCurrent() {
    if (!current) return;
    GameTime::SetCurrent({});
    LndData::ClearCurrent();
    current.Release();
}

// Blocks have the same ids in every region: nothing of the old one may be left to answer for the new.
bool RgnData::OpenLand() const {
    Database* const database = GetDatabase();
    if (!database) return false;
    // Runs before the cell data are forgotten, so that blocks and cells go first. By then
    // CurrentRegion() already gives the new region.
    if (leaveHandler) leaveHandler();
    database->ForgetCellData();
    return database->OpenCellDat(number);
}

void RgnData::ApplyLandscape() const {
    // A default description stands in for one that cannot be loaded. The grid's size comes from
    // the region in both cases.
    if (!LndData::LoadCurrent(landscape)) (void)LndData::SetCurrent(MakeRef<LndData>());
    LndData::SetGridDimensions(blocksY, blocksX);
}

void RgnData::ApplySky() const {
    const auto schedule = FetchData<SkdData>(Selected(RegionList::SkySchedules));
    if (schedule) (void)GameTime::LoadCurrent(schedule->gameTime);
    // A time that is still there was set while no region was current, since ClearCurrent drops
    // that of a region. It is kept.
    if (!schedule && !GameTime::Current()) GameTime::SetCurrent(MakeRef<GameTime>());
}

// --- packing ---

// Ids first, then the words. A record that is cut short has neither at its end.
static bool PackChoices(PackCursor& cursor, std::vector<RgnData::Choice>& choices) {
    auto count = static_cast<uint32_t>(choices.size());
    PackIfThere(cursor, count);
    if (cursor.IsUnPacking()) {
        // The count comes from the record and is checked before memory is taken for it: with 40
        // left to read, 41 is refused.
        if (count > cursor.Remaining()) return false;
        choices.assign(count, {});
    }
    for (RgnData::Choice& each : choices)
        PackIfThere(cursor, each.id);
    for (RgnData::Choice& each : choices)
        PackIfThere(cursor, each.word);
    return true;
}

bool RgnData::Serialize(PackCursor& cursor) {
    // Fields that a short record lacks then have their defaults and not what was read before.
    if (cursor.IsUnPacking()) Reset();
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, number);
    if (!PackField(cursor, name)) return false;
    PackIfThere(cursor, mapPicture, wordA, referenceB, wordC, landscape, blocksY, blocksX);
    // Packed in the order of RegionList, the spare ones included: moving an enumerator changes
    // what is read.
    for (std::vector<Choice>& choices : lists) {
        if (!PackChoices(cursor, choices)) return false;
    }
    return true;
}

void RgnData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DataID id : {mapPicture, referenceB, landscape})
        out.Add(id);
    for (const std::vector<Choice>& choices : lists) {
        for (const Choice& each : choices)
            out.Add(each.id);
    }
}

void RgnData::Reset() {
    number = wordA = wordC = 0;
    name.Clear();
    mapPicture = referenceB = landscape = 0;
    blocksY = blocksX = 0;
    lists = {};
}
