/*
 * Loads what surrounds the viewer in a chain of database requests, and moves the grid and the
 * viewer's cell along once the chain has ended. UpdateViewer starts a chain through RequestArea;
 * RequestNext then keeps a single request open, and OnComplete asks for the next, since later
 * phases read what earlier ones have fetched. While a chain runs, the former area's requests are
 * held and the viewer's cell stays as it was. A new chain begins only when the phase is Done
 * again.
 */
#include "client/scene/world/LandscapeLoader.h"

#include "client/data/Database.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"

// Once a frame.
void LandscapeLoader::UpdateViewer(const Position& viewer, bool hasArrived) {
    if (viewer.cellId == 0) return Clear();
    isBusy |= hasArrived;
    // Outdoors, a step into another cell of the requested block asks for nothing; indoors, another
    // room is enough to ask anew.
    const bool isElsewhere = !LandDefs::IsOutdoor(viewer.cellId) || !LandDefs::SameBlock(viewer.cellId, requestedCell);
    if (phase == Phase::Done && viewer.cellId != requestedCell && isElsewhere) RequestArea(viewer.cellId);
    if (phase != Phase::Done) return;
    // Not before the new requests are through, so that what both areas need is held all the while.
    Cancel(formerRequests);
    SetViewerCell(viewer);
    // Once an arrival has set isBusy, it lasts over the frames until nothing is left to prepare.
    if (!PrepareBlocks()) isBusy = false;
}

// Takes no time that a player would notice, and more while he waits. False when all is done.
bool LandscapeLoader::PrepareBlocks() {
    constexpr double Unnoticed = 0.001, Waiting = 0.02;
    const double end = GameClock::Now() + (isBusy ? Waiting : Unnoticed);
    while (grid.PrepareSome()) {
        // The clock is read after a step, so there is progress in each frame even when one step
        // takes longer than the limit.
        if (GameClock::Now() > end) return true;
    }
    return false;
}

// --- requests -------------------------------------------------------------------------------------------------------

void LandscapeLoader::RequestArea(uint32_t cellId) {
    requestedCell = cellId;
    phase = LandDefs::IsOutdoor(cellId) ? Phase::Rings : Phase::Room;
    next = 0;
    // Appended, not assigned: a chain may end between two frames while the viewer is already
    // elsewhere. Then the requests of area A are still in here when those of B join them and C is
    // asked for.
    formerRequests.insert(formerRequests.end(), requests.begin(), requests.end());
    requests.clear();
    RequestNext();
}

void LandscapeLoader::RequestNext() {
    while (phase != Phase::Done) {
        QualifiedDataIDSet ids;
        const uint32_t kind = CollectNext(ids);
        const uint32_t handle = GetDatabase() ? GetDatabase()->RequestSet(kind, ids, this) : 0;
        // With handle 0 nothing is waited for. CollectNext has already moved the phase or its
        // counter on, so the loop takes the next set and ends at Done.
        if (handle == 0) continue;
        requests.push_back(handle);
        return;
    }
}

void LandscapeLoader::OnComplete(uint32_t handle, RequestStatus, uint32_t) {
    // Only the newest handle carries the chain on; an answer to a former request, or one after
    // Clear, changes nothing. The status is not looked at, so a failed set does not hold up the
    // rest.
    if (!requests.empty() && requests.back() == handle) RequestNext();
}

void LandscapeLoader::Cancel(std::vector<uint32_t>& handles) {
    // The list is emptied before the first handle is cancelled, so a call back into the loader
    // meanwhile finds none of them.
    for (const uint32_t handle : std::exchange(handles, {})) {
        if (GetDatabase()) GetDatabase()->CancelHandle(handle);
    }
}

uint32_t LandscapeLoader::CollectNext(QualifiedDataIDSet& ids) {
    const auto goOn = [this](int32_t count, Phase then) {
        // With a count of 25, next runs from 0 to 24, and the 25th call sets the following phase
        // and starts it at 0.
        if (++next < count) return;
        phase = then;
        next = 0;
    };
    switch (phase) {
        case Phase::Room:
            ids.Add(requestedCell, WorldCell::Type);
            goOn(1, Phase::Neighbours);
            break;
        case Phase::Neighbours: CollectNeighbours(ids); break;
        case Phase::Rings:
            // Normals at the rim of what is drawn need one more.
            CollectRing(next, ids);
            // A draw radius of 5 and a grid radius of 2 make 9 rings, 0 to 8. They come before
            // Information, which reads blockInfoId from the blocks.
            goOn(grid.DrawRadius() + grid.Radius() + 2, Phase::Information);
            return request_kind::WithoutPostLoad;
        case Phase::Information:
            if (const auto land = BlockAround(next)) ids.Add(land->blockInfoId, LandBlockInfo::Type);
            goOn(grid.Side() * grid.Side(), Phase::Things);
            break;
        case Phase::Things:
            if (const auto land = BlockAround(next)) CollectThings(*land, ids);
            goOn(grid.Side() * grid.Side(), Phase::Done);
            break;
        case Phase::Done: break;
    }
    return request_kind::Ordinary;
}

void LandscapeLoader::CollectNeighbours(QualifiedDataIDSet& ids) {
    const auto room = FetchData<WorldCell>(requestedCell);
    const bool seesLand = outdoorOverride || (room && room->seesOutside);
    if (room) room->CollectStabDependencies(ids);
    // The phase is chosen here and not by goOn, as the chain may end at this point. A room that
    // could not be fetched counts as one without a view, unless outdoorOverride is set.
    phase = seesLand ? Phase::Rings : Phase::Done;
    next = 0;
}

// A square ring of blocks, that far around the viewer's.
void LandscapeLoader::CollectRing(int32_t distance, QualifiedDataIDSet& ids) const {
    for (int32_t x = -distance; x <= distance; x++) {
        const bool isSide = x == -distance || x == distance;
        // Distance 2 gives 5 blocks each for x = -2 and x = 2, and only y = -2 and y = 2 for the
        // three columns between: 16 in all. Distance 0 has to step by 1, because a step of 0 would
        // not end the loop.
        for (int32_t y = -distance; y <= distance; y += isSide || distance == 0 ? 1 : 2 * distance)
            ids.Add(LandDefs::LandBlockIdAtOffset(requestedCell, x, y), LandBlock::Type);
    }
}

RefHandle<LandBlock> LandscapeLoader::BlockAround(int32_t index) const {
    // With a side of 5 and a radius of 2, index 7 gives x = 7 / 5 - 2 = -1 and y = 7 % 5 - 2 = 0.
    const int32_t x = index / grid.Side() - grid.Radius(), y = index % grid.Side() - grid.Radius();
    return FetchData<LandBlock>(LandDefs::LandBlockIdAtOffset(requestedCell, x, y));
}

void LandscapeLoader::CollectThings(LandBlock& land, QualifiedDataIDSet& ids) {
    land.PrepareScenes();
    land.CollectSceneDependencies(ids);
    if (const auto info = FetchData<LandBlockInfo>(land.blockInfoId)) info->CollectCellDependencies(ids);
}

// --- the viewer -----------------------------------------------------------------------------------------------------

void LandscapeLoader::SetViewerCell(const Position& viewer) {
    // Without a viewerCell even an unchanged id goes on, so a cell that could not be had is looked
    // up again in the next frame.
    const bool isSameCell = viewerCell && viewer.cellId == viewerPosition.cellId;
    viewerPosition = viewer;
    if (isSameCell) return;
    if (observer) observer->BeforeViewerCell();
    if (viewerCell) viewerCell->ReleaseNeighbours();
    viewerCell.Release();
    Position outside = viewer;
    const bool isOutdoors = LandDefs::IsOutdoor(viewer.cellId);
    // The grid moves first, because FetchCell only looks a land cell up and does not load it.
    // Indoors it is the other way round: the room has to be there to tell whether the grid gets a
    // centre or 0.
    if (isOutdoors) grid.SetCenter(viewer.cellId);
    viewerCell = FetchCell(viewer.cellId);
    if (!isOutdoors) {
        const bool seesLand = outdoorOverride || (viewerCell && viewerCell->AsIndoorCell()->seesOutside);
        grid.SetCenter(seesLand && outside.AdjustToOutside() ? outside.cellId : 0);
    }
    if (viewerCell) viewerCell->LoadNeighbours();
    // Comes after LoadNeighbours, so that a released room which GetOrLoadIndoorCell has taken back
    // is no longer among those dropped here.
    if (LoadedWorld::Get()) LoadedWorld::Get()->UpdateLoadedCells();
    if (observer) observer->AfterViewerCell();
}

void LandscapeLoader::Clear() {
    if (viewerCell) {
        viewerCell->ReleaseNeighbours();
        viewerCell.Release();
        if (LoadedWorld::Get()) LoadedWorld::Get()->UpdateLoadedCells();
    }
    grid.Clear();
    Cancel(requests);
    Cancel(formerRequests);
    phase = Phase::Done;
    requestedCell = 0;
    viewerPosition = Position();
    isBusy = false;
}

void LandscapeLoader::Reset() {
    Clear();
    grid.Shutdown();
}

void LandscapeLoader::CollectAmbientSources(
    const std::function<void(uint32_t key, const Position& place)>& tell) const {
    if (const LoadedWorld* const world = LoadedWorld::Get(); world && world->objects)
        world->objects->CollectSoundEmitters(tell);
    const WorldCell* const room = viewerCell ? viewerCell->AsIndoorCell() : nullptr;
    // A null room means that the viewer is on the land or has no cell yet; the land is heard then
    // too.
    if (!room || room->seesOutside) grid.CollectAmbientSources(tell);
}
