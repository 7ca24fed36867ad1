// The land blocks of a land, with all that stands on them. They belong into the region's cell file:
//
//     land [ lanthorp.land ]
//     things [ lanthorp.things ]     # Things.h

#include "client/data/properties/ColorValue.h"
#include "client/scene/land/LandBlock.h"
#include "core/ids/Properties.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/land/LandPlan.h"
#include "tools/datamaker/kinds/land/Things.h"
#include "tools/datamaker/kinds/world/PlacedRooms.h"

namespace {

// Both loops run up to and including `intervals`, so a block holds one vertex more than intervals
// to a side, and neighbours repeat their common edge. With 8 intervals, x = 8 of block 1 and x = 0
// of block 2 are both row 16 of the grid. Taking both from the same plan keeps the seams closed.
void FillBlock(const LandPlan& plan, int32_t blockX, int32_t blockY, LandBlock& block) {
    const int32_t intervals = plan.blocks.intervals;
    for (int32_t x = 0; x <= intervals; x++) {
        for (int32_t y = 0; y <= intervals; y++) {
            const size_t vertex = plan.grid.Index(blockX * intervals + x, blockY * intervals + y);
            block.SetHeightIndex(x, y, plan.heights[vertex]);
            block.SetField(TerrainField::Terrain, x, y, plan.cover.kinds[vertex]);
            block.SetField(TerrainField::Scene, x, y, plan.cover.growths[vertex]);
            block.SetField(TerrainField::Road, x, y, plan.cover.roads[vertex]);
            block.SetField(TerrainField::Layers, x, y, plan.sunlight[vertex]);
        }
    }
}

// This goes into the info of the block, not to the thing that asked for it. The high bit is set on
// top of the given kind, so 3 is stored as 0x80000003.
void SetEcho(LandBlockInfo& info, uint32_t kind) {
    constexpr uint32_t FirstKind = 0x80000000;
    BaseProperty property;
    if (property.InitFromName(property::EnvironmentKind) && property.Value().Set(EnumValue{FirstKind | kind}))
        info.properties.Set(property);
}

// Nothing grows where it stands.
void SetObstruction(EntityDesc& entity, float radius) {
    BaseProperty property;
    if (property.InitFromName(property::ObstructionRadius) && property.Value().Set(radius))
        entity.properties.Set(property);
}

void SetLift(EntityDesc& entity, const Vector& speed) {
    BaseProperty property;
    if (property.InitFromName(property::LiftSpeed) && property.Value().Set(speed)) entity.properties.Set(property);
}

void Paint(WorldCell& cell, const Thing& thing) {
    BaseProperty look, share;
    // Both values are made before either is set, so a cell gets the paint together with its share
    // or neither of them.
    const bool isSound = look.InitFromName(property::CellAppearance) &&
                         look.Value().Set(static_cast<int32_t>(thing.paint)) &&
                         share.InitFromName(property::CellAppearanceValue) && share.Value().Set(thing.paintShare);
    if (!isSound) return;
    cell.properties.Set(look);
    cell.properties.Set(share);
}

// Of the triangle that is drawn there. `x` and `y` are metres from the land's origin.
float GroundAt(const LandField& heights, float x, float y) {
    const float row = (x - heights.grid.corner.x) / heights.grid.spacing,
                column = (y - heights.grid.corner.y) / heights.grid.spacing;
    // The upper limit is the last row but one, since the corners at i + 1 and j + 1 are read too.
    // With 9 rows, a place right on the far edge has row 8, so i = 7 and u = 1. Places beyond the
    // edge carry on the slope of the outermost triangle.
    const int32_t i = std::clamp(static_cast<int32_t>(row), 0, heights.grid.rows - 2);
    const int32_t j = std::clamp(static_cast<int32_t>(column), 0, heights.grid.columns - 2);
    const float u = row - static_cast<float>(i), v = column - static_cast<float>(j);
    const float southWest = heights.At(i, j), southEast = heights.At(i + 1, j), northWest = heights.At(i, j + 1),
                northEast = heights.At(i + 1, j + 1);
    // Each square is cut into two triangles, and the flag tells along which diagonal: here from
    // south-west to north-east. It matters for the height: if only the south-east corner is
    // raised, by 1, the place u = 0.5, v = 0.25 lies at 0.5 - 0.25 = 0.25 with this cut, but at
    // 0.5 with the other.
    if (LandBlock::SplitFlagOf(static_cast<uint32_t>(i), static_cast<uint32_t>(j))) {
        return southWest + (u >= v ? u * (southEast - southWest) + v * (northEast - southEast)
                                   : v * (northWest - southWest) + u * (northEast - northWest));
    }
    // The cut from south-east to north-west. Beyond the diagonal the height is counted back from
    // the north-east corner, so u = v = 1 gives exactly that corner.
    return u + v <= 1 ? southWest + u * (southEast - southWest) + v * (northWest - southWest)
                      : northEast + (1 - u) * (northWest - northEast) + (1 - v) * (southEast - northEast);
}

// Whoever comes out of rooms that stand alone, as those of a mine do, finds land a few steps on. `frame` stands in a
// block, whose corner is told from the land's origin.
bool LeadsToGround(DataMaker& maker, const RoomSet& rooms, const Frame& frame, const Vector& corner,
                   const LandField& heights) {
    constexpr float Near = 2, Far = 6, HighestStep = 0.6f;
    bool isGood = true;
    rooms.ForWaysOut(frame, [&](const std::string& room, const Vector& threshold, const Vector& out) {
        float least = FLT_MAX;
        // Five samples, at 2, 3, 4, 5 and 6. One that is near enough will do: ground 1.5, 1 and
        // 0.4 below the threshold passes by the 0.4.
        for (float way = Near; way <= Far; way++) {
            const Vector place = corner + threshold + out * way;
            const float above = threshold.z - GroundAt(heights, place.x, place.y);
            // Compared without the sign but kept with it, since the message tells above from
            // below.
            if (std::fabs(above) < std::fabs(least)) least = above;
        }
        if (std::fabs(least) <= HighestStep) return;
        // The visit goes on after this, so every bad way out is told and not just the first.
        isGood = maker.Fail(platform::Format("%s leads out %.1f m %s the ground", room, std::fabs(least),
                                             least > 0 ? "above" : "below"));
    });
    return isGood;
}

// Places are told from the land's origin; a thing stands on the ground there, or as much higher as it says.
bool PlaceThings(DataMaker& maker, const LandPlan& plan, const std::vector<Thing>& things, StandingByBlock& standing) {
    // The plan keeps heights as one-byte indices. They are turned into real heights once, before
    // any thing asks for the ground under it.
    LandField ground(plan.grid);
    std::ranges::transform(plan.heights, ground.values.begin(),
                           [](uint8_t index) { return LandDefs::LandHeightTable()[index]; });
    const float length = LandDefs::BlockLength();
    for (const Thing& thing : things) {
        // Read once for each thing and then placed at each of its spots, since what Read works out
        // does not depend on the spot.
        RoomSet rooms;
        if (!thing.rooms.IsEmpty() && !rooms.Read(maker, thing.rooms.Text())) return false;
        for (const Thing::Spot& spot : thing.spots) {
            // Rounded down and not towards zero, so that a spot just west of the corner falls into
            // block -1 and is not taken for one of block 0. With blocks 192 long, a spot 200 from
            // the corner is in block 1.
            const auto blockX = static_cast<int32_t>(std::floor((spot.x - plan.grid.corner.x) / length));
            const auto blockY = static_cast<int32_t>(std::floor((spot.y - plan.grid.corner.y) / length));
            const uint32_t cellId = LandDefs::CellIdFromGlobalXY(blockX * LandDefs::CellsPerBlockSide(),
                                                                 blockY * LandDefs::CellsPerBlockSide());
            if (!cellId) return maker.Fail(platform::Format("%s stands outside of the land", thing.name));
            // This reference is held while rooms.Place may add entries for neighbouring blocks, so
            // the container must not move its elements when it grows.
            Standing& there = standing[cellId & LandDefs::BlockMask];
            EntityDesc entity;
            entity.kind = LandBlockInfo::Static;
            // Told from the corner of the block: 200 from the land's corner becomes 8 in a block
            // 192 long. The ground itself is asked with the spot as it is.
            entity.frame.origin = {spot.x - plan.grid.corner.x - static_cast<float>(blockX) * length,
                                   spot.y - plan.grid.corner.y - static_cast<float>(blockY) * length,
                                   GroundAt(ground, spot.x, spot.y) + spot.above};
            entity.frame.SetHeading(Heading(spot.heading));
            // Other rooms may stand in this block already. If it had 4 cells and this set adds 3,
            // just the cells 4 to 6 are painted.
            const size_t cellsBefore = there.cells.size();
            if (!thing.rooms.IsEmpty() && !rooms.Place(maker, Position(cellId, entity.frame), standing)) return false;
            for (size_t i = cellsBefore; thing.paint && i < there.cells.size(); i++)
                Paint(*there.cells[i], thing);
            // Taking the place in the block from the place in the land leaves the corner of the
            // block. Its height is 0, because the frame's height is already that of the land.
            const Vector corner{spot.x - entity.frame.origin.x, spot.y - entity.frame.origin.y, 0};
            if (thing.HasOnlyRooms() && !LeadsToGround(maker, rooms, entity.frame, corner, ground)) return false;
            if (thing.echo) SetEcho(there.info, thing.echo);
            // The echo comes before this, since things that are only rooms may have one; no entity
            // is made for them.
            if (thing.HasOnlyRooms()) continue;
            entity.name = thing.name.c_str();
            // Such a place keeps its name and frame but gets no source, and none of the steps
            // below apply to it.
            if (thing.IsPlaceAlone()) {
                entity.kind = 0;  // nobody makes it
                there.info.entities.entities.push_back(entity);
                continue;
            }
            entity.sourceId = maker.PlannedIdOf(thing.name);
            SetObstruction(entity, thing.trunk);
            if (!thing.lifts.IsNearZero()) SetLift(entity, thing.lifts);
            // This also changes the kind of the entity, so it must come before the copy into the
            // list below.
            if (!thing.plays.IsEmpty()) SetMovement(entity, maker.PlannedIdOf(thing.plays.Text()));
            there.info.entities.entities.push_back(entity);
            // Effects turn with the thing, as their places go through its frame. That frame is
            // read from the local entity, because adding to the list may move the elements in it.
            for (const Thing::Effect& effect : thing.effects) {
                EntityDesc& made = there.info.entities.entities.emplace_back();
                made.kind = LandBlockInfo::Static;
                made.sourceId = maker.PlannedIdOf(effect.name);
                made.name = effect.name.c_str();
                made.frame = entity.frame;
                made.frame.origin = entity.frame.LocalToGlobal(effect.place);
            }

            // The light is the last step for a spot. Anything added below this line would be left
            // out for things without light.
            if (thing.lightRange <= 0) continue;
            LightEntry& light = there.lights.lights.emplace_back();
            // Counted after the entry was added, so ids start at 1, as in RoomSet::AddLights,
            // which fills the same list.
            light.id = static_cast<uint32_t>(there.lights.lights.size());
            light.light->diffuse = light.light->specular = thing.lightColor;
            light.light->range.base = thing.lightRange;
            light.light->position = entity.frame.LocalToGlobal(thing.lightPlace);
        }
    }
    return true;
}

// What every corner of a room has, however far from lamps and windows.
void SetRoomLight(LandBlockInfo& info) {
    BaseProperty property;
    if (property.InitFromName(property::AmbientColor) && SetColor(property.Value(), {0.13f, 0.125f, 0.15f, 1}))
        info.properties.Set(property);
}

bool MakeBlocks(DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    PFileNode* const land = document ? document->FindChild("land") : nullptr;
    if (!land) return maker.Fail("whose land blocks?");
    const auto plan = LandPlan::Of(maker, land->GetChildString(0).Text());
    if (!plan) return maker.Fail("the land makes no sense");

    StandingByBlock standing;
    // Things may be left out, and then bare land is stored; the land itself may not.
    if (PFileNode* const source = document->FindChild("things")) {
        std::vector<Thing> things;
        if (!ReadThings(maker, source->GetChildString(0).Text(), things) ||
            !PlaceThings(maker, *plan, things, standing))
            return false;
    }
    bool isStored = true;
    for (int32_t x = 0; x < plan->blocks.rows; x++) {
        for (int32_t y = 0; y < plan->blocks.columns; y++) {
            // This must come out the same as the masked cell id by which PlaceThings files what
            // stands there, or the block would not find its things.
            const auto id = static_cast<DataID>(x << LandDefs::BlockXShift | y) << LandDefs::BlockShift;
            LandBlock block;
            FillBlock(*plan, x, y, block);
            // An entry need not hold cells or entities of its own: RoomSet::Place also makes one
            // for a neighbour from which rooms can be entered.
            if (const auto there = standing.find(id); there != standing.end()) {
                auto& [info, lights, cells] = there->second;
                if (!cells.empty()) SetRoomLight(info);
                block.blockInfoId = id | LandDefs::BlockInfoIndex;
                // Each id is set before the record that carries it is stored: the light's before
                // the info, and the info's before the block itself.
                if (!lights.lights.empty()) info.lightInfoId = id | LandDefs::LightInfoIndex;
                isStored &= maker.Store(block.blockInfoId, info);
                if (info.lightInfoId) isStored &= maker.Store(info.lightInfoId, lights);
                for (const auto& cell : cells)
                    isStored &= maker.Store(cell->GetCellId(), *cell);
            }
            isStored &= maker.Store(id | LandDefs::LandBlockIndex, block);
        }
    }
    return isStored;
}

const SourceKind landBlocks({".blocks"}, MakeBlocks, SourceKind::Results::Kept);

}  // namespace
