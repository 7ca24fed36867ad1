/*
 * Fills one list with what was put on a land block and what grows at its vertices, and tells
 * whether a point is taken by something in it. GenerateScenery takes one column, and ExpandScene,
 * PlaceEntry and PlaceDescriptor call one another from a vertex's scene down to single objects.
 * Places are tested against the list as it stands at that moment, so CreateInfoInstances has to
 * run first and columns have to come in the same order everywhere, or other things would grow. A
 * Spot carries seed and position by value, so a branch cannot disturb its siblings.
 */
#include "client/scene/world/Scenery.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/land/LandRandom.h"
#include "client/scene/world/LandscapeBlock.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"

namespace {

// How seeds go on from question to question. They belong to the world, like those of LandRandom.
constexpr uint32_t SceneSeed = 598961, NextEntry = 759283481, OwnPlacement = 58737417, Frequency = 18423399;
// At a vertex. Where each scene names the next one twice, they would double with every level.
constexpr uint32_t MostScenes = 100;

}  // namespace

// --- what was put there ---------------------------------------------------------------------------------------------

// A thing may tell boxes and cylinders that keep others away.
static void ReadObstructions(const PropertyCollection& properties, SceneryInstance& instance) {
    const PropertyGroup* const group = properties.FindGroup(property_group::Obstructions);
    if (!group) return;
    // A new box has two equal corners, and the list grows up to the index asked for. If the first
    // property names box 2, boxes 0 to 2 are made, and those that are told no corners stay equal,
    // which Obstructs skips. The reference holds only until the next resize, so it is used at
    // once.
    const auto box = [&](uint32_t index) -> BBox& {
        if (instance.boxes.size() <= index) instance.boxes.resize(index + 1, BBox{{}, {}});
        return instance.boxes[index];
    };
    const auto cylinder = [&](uint32_t index) -> Cylinder& {
        if (instance.cylinders.size() <= index) instance.cylinders.resize(index + 1);
        return instance.cylinders[index];
    };
    for (const BaseProperty& property : group->properties) {
        const BasePropertyValue& value = property.Value();
        const uint32_t id = property.GetName();
        // The index lies in the id itself: with a count of 4, first + 3 means the last box, and
        // first + 4 is something else.
        const auto isOneOf = [id](uint32_t first, uint32_t count) { return first <= id && id < first + count; };
        if (isOneOf(property::ObstructionMin, 4)) {
            (void)value.Get(box(id - property::ObstructionMin).min);
        } else if (isOneOf(property::ObstructionMax, 4)) {
            (void)value.Get(box(id - property::ObstructionMax).max);
        } else if (isOneOf(property::ObstructionRadius, 2)) {
            (void)value.Get(cylinder(id - property::ObstructionRadius).radius);
        } else if (isOneOf(property::ObstructionBase, 2)) {
            (void)value.Get(cylinder(id - property::ObstructionBase).base);
        } else if (isOneOf(property::ObstructionHeight, 2)) {
            (void)value.Get(cylinder(id - property::ObstructionHeight).height);
        }
    }
}

// The instances point into the entities of info, so info has to live until the list is cleared.
void Scenery::CreateInfoInstances(const LandBlockInfo& info) {
    for (const EntityDesc& entity : info.entities.entities) {
        if (entity.kind != LandBlockInfo::Static && entity.kind != LandBlockInfo::StaticToo) continue;
        SceneryInstance& instance = instances.emplace_back();
        instance.desc = &entity;
        instance.frame = entity.frame;
        instance.scale = entity.scale;
        ReadObstructions(entity.properties, instance);
    }
}

// --- what grows -----------------------------------------------------------------------------------------------------

void Scenery::GenerateScenery(const LandBlock& onLand, int32_t x) {
    int32_t cellX, cellY;
    if (!onLand.ScenesPrepared() || !LandDefs::GetBlockCellXY(onLand.GetID(), cellX, cellY)) return;
    land = &onLand;
    const float spacing = LandDefs::VertexSpacing() - Tolerance;  // the last one lies within the block
    const int32_t intervals = LandDefs::CellVertexIntervals();
    for (int32_t y = 0; y < LandDefs::VerticesPerBlockSide(); y++) {
        const DataID scene = land->scenes[land->VertexIndex(x, y)];
        if (scene == 0) continue;
        const Vector place{static_cast<float>(x) * spacing, static_cast<float>(y) * spacing, land->HeightAt(x, y)};
        // Vertices are counted through the world, so that blocks do not repeat each other's draws.
        // With 3 intervals to a cell and a cellX of 16, x = 2 becomes 50.
        const Spot spot{.x = static_cast<uint32_t>(x + intervals * cellX),
                        .y = static_cast<uint32_t>(y + intervals * cellY),
                        .seed = SceneSeed,
                        .position = Position(land->GetID(), Frame(place, {}))};
        uint32_t placed = 0;
        // Both budgets start anew here, so a crowded vertex takes nothing from the next one.
        scenesLeft = cellScenesLeft = MostScenes;
        (void)ExpandScene(spot, scene, placed);
    }
}

// Draws on the budget of its kind, then places the entries of the chosen variant, and last the
// scene's own placement. False goes up through PlaceEntry and ends the lists above it, too, up to
// the vertex or to a scene's own placement.
bool Scenery::ExpandScene(Spot spot, DataID sceneId, uint32_t& placed) {
    spot.seed *= SceneSeed;
    uint32_t& left = spot.isForCell ? cellScenesLeft : scenesLeft;
    if (++spot.depth > SceneEntry::MostLevels || left == 0) return false;  // it may name itself
    left--;
    const RefHandle<ScnData> scene = FetchData<ScnData>(sceneId);
    if (!scene) return false;
    if (const SceneVariant* const variant = scene->ChooseVariant(0)) {
        // The record goes in before the entries, but does not count as an obstacle until it is
        // ended; otherwise a scene would keep out its own things. When an entry fails, it stays
        // without effect.
        const size_t record = AddPlacementRecord(spot, nullptr);
        Spot each = spot;
        uint32_t placedByScene = 0;
        for (const SceneEntry& entry : variant->entries) {
            if (!PlaceEntry(each, entry, placed, placedByScene)) return false;
            // The seed moves on whether or not the entry found a place, so what an entry draws
            // depends on where it stands in the list and not on the luck of those before it.
            each.seed += NextEntry;
        }
        EndPlacementRecord(spot, record);
    }
    // Small things need a block with cells to keep them. They come after the entries and have a
    // seed and a budget of their own, so the entries turn out alike with or without a block.
    if (!scene->placement || !block) return true;
    spot.seed += OwnPlacement;
    spot.isForCell = true;
    (void)PlaceDescriptor(spot, *scene->placement);  // the rest grows without it, as it does afar
    return true;
}

// Objects count in `placed`, and those directly in a nested scene in `placedByScene`.
// PlaceDescriptor passes the same counter for both, so there they count together; a nested rule
// keeps a count of its own.
bool Scenery::PlaceEntry(const Spot& spot, const SceneEntry& entry, uint32_t& placed, uint32_t& placedByScene) {
    switch (entry.kind) {
        case SceneEntry::Kind::Object:
            AddObject(spot, entry.id);
            placed++;
            return true;
        case SceneEntry::Kind::Placement: return PlaceDescriptor(spot, entry.placement[0]);
        case SceneEntry::Kind::Scene: return ExpandScene(spot, entry.id, placedByScene);
        default: return true;
    }
}

// Asks in turn whether the rule applies, how large the thing is and where it fits, and then places
// the children from the spot that was found. A rule that is not drawn or does not fit returns
// true, so its siblings go on.
bool Scenery::PlaceDescriptor(Spot spot, const PlacementDesc& rule) {
    if (!(LandRandom(spot.x, spot.y, spot.seed + Frequency, 1) < rule.frequency)) return true;
    Vector scale = spot.scale;
    if (!rule.ApplyScale(spot.x, spot.y, scale, spot.seed)) return false;
    if (!TryPlace(spot, rule, scale)) return true;
    const size_t record = AddPlacementRecord(spot, &rule);
    Spot each = spot;
    uint32_t placed = 0;
    for (const SceneEntry& child : rule.children) {
        if (!PlaceEntry(each, child, placed, placed)) return false;
        each.seed += NextEntry;
        // Tested after each child: with a limit of 2 and three objects, the third is left out. A
        // child scene may still go past the limit, as its objects are counted together when it is
        // done.
        if (rule.childLimit != 0 && placed >= rule.childLimit) break;
    }
    EndPlacementRecord(spot, record);
    return true;
}

// Moves the spot to where the rule places it; false, and it stays, when that is no place for it.
bool Scenery::TryPlace(Spot& spot, const PlacementDesc& rule, const Vector& newScale) const {
    // Works on copies and hands them over at the end, so that a refusal halfway leaves the spot as
    // it was.
    Position place = spot.position;
    Vector scale = newScale;
    rule.OffsetPosition(spot.x, spot.y, spot.seed, place.frame, spot.scale, PlacementDesc::Draw::Random);
    // A reference, so the tests further down see the origin after the rule has moved the frame.
    // The radius and the end stay as they are computed here.
    const Vector& origin = place.frame.origin;
    const float radius = rule.PlacementRadius(scale), end = LandDefs::BlockLength() - radius;
    // The whole radius has to lie within the block: with a radius of 2, the origin may be from 2
    // up to, but not at, the block's length less 2.
    if (!(origin.x >= radius && origin.x < end && origin.y >= radius && origin.y < end)) return false;
    if (!rule.allowRoads && land->IsOnRoad(origin)) return false;

    Plane ground;
    if (!place.AdjustToOutside() || !land->FindGround(origin, ground) || !rule.SlopeAllowed(ground)) return false;
    if (!rule.Place(spot.x, spot.y, spot.seed, PlacementDesc::Draw::Random, ground,
                    land->hasWater ? &land->waterPlane : nullptr, place.frame, spot.scale, scale)) {
        return false;
    }
    if (rule.footprintRadius > 0 && !CheckFootprint(rule, place.frame, scale)) return false;
    // Comes last, with the final origin. A rule that allows roads skips this, too, and may stand
    // among other things.
    if (!rule.allowRoads && IsObstructed(origin, radius, rule.radiusUsesZ)) return false;
    spot.position = place;
    spot.scale = scale;
    return true;
}

// The same for the squares of a cell, where the land has none.
static bool IsFitAfar(const LandBlock& land, int32_t cellX, int32_t cellY, const LandCell::Footprint& footprint) {
    const int32_t squares = LandDefs::CellVertexIntervals();
    for (int32_t x = cellX * squares; x < (cellX + 1) * squares; x++) {
        for (int32_t y = cellY * squares; y < (cellY + 1) * squares; y++) {
            Polygon both[2];
            // A hole has no ground to judge, so it does not speak against the place.
            if (land.IsHole(x, y)) continue;
            LandscapeBlockBase::MakeTriangles(land, x, y, both);
            if (!footprint.Accepts(both[0]) || !footprint.Accepts(both[1])) return false;
        }
    }
    return true;
}

// Tests the land under a circle, cell by cell, for slope and, where the rule aligns to the ground,
// for heading. Without a heading range the full circle is accepted.
bool Scenery::CheckFootprint(const PlacementDesc& rule, const Frame& frame, const Vector& scale) const {
    LandCell::Footprint footprint{.center = frame.origin,
                                  .radius = rule.FootprintRadius(scale),
                                  .normalMax = rule.footprintNormalMax,
                                  .normalMin = rule.footprintNormalMin,
                                  .checksHeading = rule.alignToGround != 0};
    if (rule.alignToGround &&
        !rule.HeadingRange(frame.GetHeading().GetDegrees(), footprint.headingFrom, footprint.headingTo)) {
        footprint.headingFrom = 0;
        footprint.headingTo = 360;
    }
    const Vector reach{footprint.radius, footprint.radius, 0};
    const Vector low = frame.origin - reach, high = frame.origin + reach;
    // Has to come before the cells are counted, as their indices are not checked again. Were a
    // cell 24 long, a reach from 20 to 50 would touch cells 0 to 2.
    if (!LandDefs::InBlockBounds(low) || !LandDefs::InBlockBounds(high)) return false;
    const auto cellOf = [](float place) { return static_cast<int32_t>(place / LandDefs::CellLength()); };
    for (int32_t x = cellOf(low.x); x <= cellOf(high.x); x++) {
        for (int32_t y = cellOf(low.y); y <= cellOf(high.y); y++) {
            // Both ways have to judge alike, or a thing seen from afar would vanish or move when
            // the viewer comes near.
            if (block ? !block->CellAt(x, y).CheckTriangles(footprint) : !IsFitAfar(*land, x, y, footprint))
                return false;
        }
    }
    return true;
}

// --- records --------------------------------------------------------------------------------------------------------

size_t Scenery::AddPlacementRecord(const Spot& spot, const PlacementDesc* rule) {
    // Small things leave no record. The 0 returned is no real index, and EndPlacementRecord turns
    // back for the same spots before using it. Others get an index and not a reference, since
    // children added later may move the list in memory.
    if (spot.isForCell) return 0;
    SceneryInstance& record = instances.emplace_back();
    record.isPlacementRecord = true;
    record.frame = spot.position.frame;
    if (rule) {
        record.radius = rule->PlacementRadius(spot.scale);
        record.radiusUsesZ = rule->radiusUsesZ;
    }
    return instances.size() - 1;
}

void Scenery::EndPlacementRecord(const Spot& spot, size_t index) {
    if (spot.isForCell) return;
    instances[index].hasChildren = true;
}

void Scenery::AddObject(const Spot& spot, DataID objectId) {
    // Goes to the cell and not into the list, so small things are kept off by the others but keep
    // nobody off themselves. The flag is set only where there is a block, so the block is there.
    if (spot.isForCell) {
        if (LandCell* const cell = block->GetCell(spot.position.cellId))
            cell->placedRecords.push_back({objectId, spot.position.frame, spot.scale});
        return;
    }
    SceneryInstance& instance = instances.emplace_back();
    instance.isGenerated = true;
    instance.objectId = objectId;
    instance.frame = spot.position.frame;
    instance.scale = spot.scale;
}

// --- obstruction ----------------------------------------------------------------------------------------------------

namespace {

// To the nearest point of a box; along axes where the point lies inside, and along z when that does not count, there is
// no way.
float DistanceSquared(const BBox& box, const Vector& point, bool usesZ) {
    Vector away = point - box.ClampPoint(point);
    if (!usesZ) away.z = 0;
    return away.LengthSquared();
}

bool Obstructs(const SceneryInstance& instance, const Vector& point, float radius, bool usesZ) {
    const Vector local = instance.frame.GlobalToLocal(point);
    for (const BBox& corners : instance.boxes) {
        // Equal corners mean a box that was never told, made only to fill the list up to a higher
        // index.
        if (corners.min.IsEqual(corners.max)) continue;
        BBox box;  // the corners may be told in any order
        box.AddPoint(corners.min);
        box.AddPoint(corners.max);
        // Touching counts: a point 4 away from the box is obstructed at a radius of 4.
        if (DistanceSquared(box, local, usesZ) <= radius * radius) return true;
    }
    for (const Cylinder& cylinder : instance.cylinders) {
        const float reach = radius + cylinder.radius;
        if (usesZ ? cylinder.IntersectsSphere({local, radius})
                  : (local - cylinder.base).HorizontalLengthSquared() <= reach * reach) {
            return true;
        }
    }
    return false;
}

}  // namespace

bool Scenery::IsObstructed(const Vector& point, float radius, bool usesZ) const {
    return std::ranges::any_of(instances, [&](const SceneryInstance& instance) {
        // An open record belongs to a scene or rule whose children are being placed, or that
        // failed.
        if (instance.isPlacementRecord && !instance.hasChildren) return false;
        // Told shapes replace the plain radius; a thing that has them is not tested by its origin
        // as well.
        if (!instance.boxes.empty() || !instance.cylinders.empty()) return Obstructs(instance, point, radius, usesZ);
        const Vector away = instance.frame.origin - point;
        // A record of radius 3 keeps a thing of radius 2 off up to a distance of 5. Height counts
        // only if both sides want it; otherwise the room is an endless upright column.
        const float reach = radius + instance.radius;
        return (usesZ && instance.radiusUsesZ ? away.LengthSquared() : away.HorizontalLengthSquared()) <= reach * reach;
    });
}
