/*
 * Fills one block of the land with rooms, scenery and placed objects, and gives the picture what
 * is in view. SetBlock loads the land and calls Show; after that, repeated calls of PrepareSome do
 * the work in small portions, kept track of by counters, until it returns false. Hide parks the
 * contents for a later Show, while Unload throws them away. For a picture, UpdateVisibility stamps
 * what is seen with the frame's number, and CollectDrawables then compares these stamps, so it has
 * to come second with the same view.
 */
#include "client/scene/world/LandscapeBlock.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"
#include "core/ids/Properties.h"

LandscapeBlock::~LandscapeBlock() {
    Unload();
    // A cell that outlives the block must not reach back into it: its owner and its triangles both
    // belong to the block.
    for (const RefHandle<LandCell>& cell : Cells()) {  // somebody may hold one still
        cell->owner = nullptr;
        cell->SetTriangles({});
    }
}

template <class Visit>
void LandscapeBlock::ForEachObject(Visit&& visit) const {
    for (const auto* list : {&staticObjects, &sceneryObjects}) {
        for (const auto& object : *list)
            visit(*object);
    }
}

// --- its life -------------------------------------------------------------------------------------------------------

bool LandscapeBlock::SetBlock(DataID landBlockId) {
    if (!LandDefs::GetBlockCellXY(landBlockId, cornerCellX, cornerCellY) || !Load(landBlockId)) return false;
    // Set only once the land is loaded. Until then the id is 0, by which Unload and PrepareSome
    // know that there is nothing to do.
    blockId = landBlockId;
    for (const RefHandle<LandCell>& cell : Cells())
        cell->owner = this;
    if (Land()->blockInfoId) blockInfo = FetchData<LandBlockInfo>(Land()->blockInfoId);
    kindOfScenery = {};
    (void)kindOfScenery.SetBit(property::IsScenery, true);
    Show();
    return true;
}

void LandscapeBlock::Unload() {
    if (blockId == 0) return;
    // The objects go while the cells and the land under them are still there.
    ReleaseContents();
    for (const RefHandle<LandCell>& cell : Cells()) {
        cell->PrepareRelease();
        cell->EmptyObjects();
    }
    movingObjects.clear();
    vertexFeatures.clear();
    blockInfo.Release();
    ReleaseLand();
    // Comes last and makes a second Unload do nothing, such as the destructor's after an earlier
    // one.
    blockId = 0;
}

void LandscapeBlock::Show() {
    shownAt = GameClock::GameTime();
    ForEachObject([](IWorldObject& object) { object.ClearParked(); });
    // Rooms are gone through from the first again. The counters of scenery and made objects stay,
    // so what was only parked is not made twice.
    loadedRooms = 0;
    PrepareLinks();
}

// Everything stays as it is, but what moves belongs to the world around the viewer.
void LandscapeBlock::Hide() {
    // Has to run while loadedRooms still tells which rooms were asked for.
    ReleaseIndoorCells();
    for (const RefHandle<LandCell>& cell : Cells()) {
        cell->ReEnterObjects();
        cell->PrepareRelease();
    }
    ForEachObject([](IWorldObject& object) { object.SetParked(); });
}

bool LandscapeBlock::Reload() {
    // Kept aside, since Unload sets the block's id to 0.
    const DataID id = blockId;
    Unload();
    return SetBlock(id);
}

void LandscapeBlock::OnEvent(LandEdit kind) {
    // Edits that the base does not take, and these two kinds, leave the contents standing. After
    // others everything is grown again by PrepareSome, on the changed land.
    if (!LandscapeBlockBase::OnEvent(kind) || kind == LandEdit::C || kind == LandEdit::Tables) return;
    ReleaseContents();
    PrepareLinks();
}

void LandscapeBlock::ReleaseContents() {
    // The tree was built from the objects in the lists below, so it is emptied before they are
    // destroyed.
    objectTree.Clear();
    staticObjects.clear();
    sceneryObjects.clear();
    scenery.Clear();
    // With the counters back at their start, PrepareSome grows and makes everything from the
    // beginning.
    grownColumns = 0;
    madeInstances = 0;
    areObjectsMade = false;
    for (const RefHandle<LandCell>& cell : Cells())
        cell->placedRecords.clear();
}

// --- preparing ------------------------------------------------------------------------------------------------------

bool LandscapeBlock::PrepareSome() {
    // The first step that still has work does one portion and ends the call. The order matters:
    // objects are made from the full list of scenery, and linking counts on the final number of
    // objects.
    return blockId != 0 && (LoadNextRoom() || GrowNextColumn() || MakeNextObjects() || LinkNextObjects());
}

bool LandscapeBlock::LoadNextRoom() {
    if (!blockInfo || loadedRooms >= blockInfo->cellIds.size()) return false;
    // The counter moves on even if the room cannot be loaded, so one missing room does not hold up
    // the rest.
    if (WorldCell* const room = GetOrLoadIndoorCell(blockInfo->cellIds[loadedRooms++])) {
        room->CreateObjects();
        room->UpdateObjects();
        LinkBuildingCell(*room);
    }
    return true;
}

// Tells the squares under a room of it when there is a way out.
void LandscapeBlock::LinkBuildingCell(WorldCell& room) {
    if (!room.HasOutdoorPortal()) return;
    // A room may be measured from another block; its box is brought into the axes of this one
    // before squares are counted.
    const Vector offset = LandDefs::BlockOffset(blockId, room.GetCellId());
    const BBox box{room.bounds.min + offset, room.bounds.max + offset};
    const int32_t count = LandDefs::CellsPerBlockSide();
    // One beside the block stands for all there; a room without a mesh has no end.
    const auto square = [count](float place) {
        const float number = std::floor(place / LandDefs::CellLength());
        return static_cast<int32_t>(std::clamp(number, -1.0f, static_cast<float>(count)));
    };
    // If a cell were 10 wide and a side had 8, a box from -35 to 15 would give -1 and 1, and
    // squares 0 and 1 are told. One wholly beyond the far side gives 8 and 8, and the loop does
    // not run.
    for (int32_t x = std::max(square(box.min.x), 0); x <= std::min(square(box.max.x), count - 1); x++) {
        for (int32_t y = std::max(square(box.min.y), 0); y <= std::min(square(box.max.y), count - 1); y++) {
            std::vector<uint32_t>& connected = CellAt(x, y).connectedCells;
            // Listed once for each square, so that a ray does not ask the same room twice.
            if (std::ranges::find(connected, room.GetCellId()) == connected.end())
                connected.push_back(room.GetCellId());
        }
    }
}

void LandscapeBlock::LoadIndoorCells() {
    // Rooms that LoadNextRoom has not come to yet are left to it.
    if (blockInfo) LoadCellList({blockInfo->cellIds.data(), loadedRooms});
}

void LandscapeBlock::ReleaseIndoorCells() {
    if (blockInfo) ReleaseCellList({blockInfo->cellIds.data(), loadedRooms});
}

bool LandscapeBlock::GrowNextColumn() {
    if (grownColumns >= LandDefs::VerticesPerBlockSide()) return false;
    // What was placed by hand in the block's data is added once, before the first column grows.
    if (grownColumns == 0 && blockInfo) scenery.CreateInfoInstances(*blockInfo);
    scenery.GenerateScenery(*Land(), grownColumns++);
    return true;
}

bool LandscapeBlock::MakeNextObjects() {
    constexpr size_t AtOnce = 16;
    if (areObjectsMade) return false;
    const std::vector<SceneryInstance>& instances = scenery.Instances();
    // Of 40 instances, three calls make 16, 16 and 8. With none, the first call finishes at once
    // and builds an empty tree.
    const size_t end = std::min(madeInstances + AtOnce, instances.size());
    while (madeInstances < end)
        InstantiateObject(instances[madeInstances++]);
    areObjectsMade = end == instances.size();
    if (areObjectsMade) BuildObjectTree();
    return true;
}

void LandscapeBlock::InstantiateObject(const SceneryInstance& instance) {
    SceneObjects* const maker = LoadedWorld::Get() ? LoadedWorld::Get()->objects : nullptr;
    // Instances that are passed over here or below still count as made, so they are not tried
    // again.
    if (instance.isPlacementRecord || !maker) return;
    EntityDesc grown;
    // Grown things have no description of their own and get one from the instance's id, frame and
    // scale.
    if (!instance.desc) {
        grown.sourceId = instance.objectId;
        grown.frame = instance.frame;
        grown.scale = instance.scale;
    }
    Position place(blockId, instance.frame);
    // The cell is found from the place itself. What comes to lie in another block is dropped,
    // since GetCell looks only among this block's cells.
    if (!place.AdjustToOutside() || !LandDefs::SameBlock(place.cellId, blockId)) return;
    std::unique_ptr<IWorldObject> object = maker->CreateWorldObjectFromDesc(instance.desc ? *instance.desc : grown);
    if (!object) return;
    object->SetEtherealMask(kindOfScenery);
    object->EnterWorld(*GetCell(place.cellId), place.frame);
    (instance.isGenerated ? sceneryObjects : staticObjects).push_back(std::move(object));
}

void LandscapeBlock::BuildObjectTree() {
    objectTree.Clear();
    ForEachObject([this](IWorldObject& object) {
        BBox box;
        // The object's own position serves as the point of view too, which gives the box in the
        // axes of the block.
        box.SetFromTransformedBox(object.GetScaledBox(), object.GetPosition(), object.GetPosition());
        objectTree.AddEntry(object, box);
    });
    objectTree.Build(blockId, LandDefs::CellLength());
}

bool LandscapeBlock::LinkNextObjects() {
    constexpr size_t AtOnce = 200;
    if (areLinked) return false;
    const size_t end = std::min(linkedObjects + AtOnce, ObjectCount());
    for (; linkedObjects < end; linkedObjects++) {
        // One counter runs through both lists: with 30 static objects, number 35 is the sixth of
        // the scenery.
        IWorldObject& object = linkedObjects < staticObjects.size()
                                   ? *staticObjects[linkedObjects]
                                   : *sceneryObjects[linkedObjects - staticObjects.size()];
        // Some may have been linked on their own since they entered.
        if (!object.IsLinkedToCells()) object.RelinkByBox();
    }
    areLinked = end == ObjectCount();
    for (const RefHandle<LandCell>& cell : Cells()) {
        // The cells are brought up to date once, after the last portion, and not for each batch of
        // links.
        if (areLinked) cell->UpdateObjects();
    }
    return true;
}

// --- cells and objects ----------------------------------------------------------------------------------------------

LandCell* LandscapeBlock::GetCell(uint32_t cellId) const {
    // An id below the first outdoor cell wraps round to a huge number and fails the check, just as
    // one that is too high.
    const uint32_t index = (cellId & LandDefs::CellMask) - LandDefs::FirstOutdoorCell;
    return index < Cells().size() ? Cells()[index].Get() : nullptr;
}

void LandscapeBlock::AddMovingObject(IWorldObject& object) {
    movingObjects.push_back({&object});
}

void LandscapeBlock::RemoveMovingObject(IWorldObject& object) {
    const auto found = std::ranges::find(movingObjects, &object, &MovingObject::object);
    // An object that is not listed is passed over. Otherwise the last entry fills the gap, so the
    // order is not kept.
    if (found == movingObjects.end()) return;
    *found = movingObjects.back();
    movingObjects.pop_back();
}

// --- the picture ----------------------------------------------------------------------------------------------------

bool LandscapeBlock::IsShownOutdoors(const IWorldObject& object) const {
    return !object.IsHidden() && LandDefs::IsOutdoor(object.GetWorldPosition().cellId);
}

void LandscapeBlock::UpdateVisibility(const ViewedFrom& view) {
    // Stamps need no clearing: one from an earlier frame simply does not match the next number.
    if (objectTree.MarkVisible(view)) seenFrame = view.frameNumber;
    for (MovingObject& moving : movingObjects) {
        if (!IsShownOutdoors(*moving.object)) continue;
        BBox box = moving.object->GetScaledBox(), seen;
        box.Scale({2, 2, 2});  // it may move out of it before it is drawn
        const Position& place = moving.object->GetWorldPosition();
        seen.SetFromTransformedBox(box, place, view.viewer);
        if (view.frustum.ContainsPoints(seen) != ViewFrustum::Seen::Nothing) moving.seenFrame = view.frameNumber;
    }
}

void LandscapeBlock::CollectDrawables(DrawList& list, const ViewedFrom& view, bool withObjects, bool withMoving) {
    const double shown = GameClock::GameTime() - shownAt;
    // For one second after Show the block fades in: 0.25 at a quarter of it. Outside that time the
    // value is 1.
    const float fade = shown > 0 && shown < 1 ? static_cast<float>(shown) : 1;
    const auto add = [&](std::vector<DrawItem>& to, IWorldObject& object) {
        // When everything is drawn, an object is measured from its own place, so that distance
        // does not rule it out. One that refuses is left out of the list.
        if (object.UpdateViewDistance(list.drawsEverything ? object.GetWorldPosition() : view.viewer))
            to.push_back({blockId, &object, object.GetViewDistance(), false, fade});
    };
    if (withObjects) {
        // The tree is not asked when everything is drawn, since the loop below then adds each
        // object itself.
        if (seenFrame == view.frameNumber && !list.drawsEverything) objectTree.CollectVisible(list, view, fade);
        ForEachObject([&](IWorldObject& object) {
            if (list.drawsEverything) add(list.objects, object);
            if (object.HasActiveEffects()) add(list.effects, object);
        });
    }
    for (const MovingObject& moving : movingObjects) {
        if (!withMoving || !IsShownOutdoors(*moving.object)) continue;
        // Moving objects are not in the tree; each carries its own stamp from UpdateVisibility,
        // and some are drawn without one.
        const bool isSeen =
            moving.seenFrame == view.frameNumber || list.drawsEverything || moving.object->IsAlwaysDrawn();
        if (isSeen) {
            add(list.objects, *moving.object);
        } else if (moving.object->HasActiveEffects()) {
            add(list.effects, *moving.object);
        }
    }
}

const std::vector<LandscapeBlock::VertexFeature>& LandscapeBlock::GetVertexFeatures() {
    // Worked out when first asked for and kept until Unload. An empty result is not remembered and
    // is worked out again.
    if (!vertexFeatures.empty() || !Land()) return vertexFeatures;
    const auto terrains = FetchData<TrdData>(GetRegionTerrainId());
    if (!terrains) return vertexFeatures;
    const int32_t side = LandDefs::VerticesPerBlockSide();
    // Divided by the number of vertices, not of the gaps between them: with 9 to a side, the last
    // lies at eight ninths of the block.
    const float spacing = LandDefs::BlockLength() / static_cast<float>(side);  // all lie within the block
    for (int32_t x = 0; x < side; x++) {
        for (int32_t y = 0; y < side; y++) {
            uint32_t value;
            // Vertices whose terrain and scene have no value in the table give no feature.
            if (!terrains->SceneValueFor(Land()->GetTerrainType(x, y), Land()->GetSceneType(x, y), value)) continue;
            vertexFeatures.push_back({value,
                                      {static_cast<float>(x) * spacing, static_cast<float>(y) * spacing,
                                       LandDefs::LandHeightTable()[Land()->HeightIndex(x, y)]}});
        }
    }
    return vertexFeatures;
}
