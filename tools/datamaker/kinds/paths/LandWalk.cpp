/*
 * Finds out where people can walk on the land blocks and turns that into path maps. Go takes the
 * blocks one by one: houses, ground and water become nodes, while edge spots and doorsteps are
 * kept aside to join nodes of different nets and blocks at the end. Corners and islands are then
 * left out, and MakeMaps, to be called after Go, writes the maps. Passages, edges and doors name
 * nodes by index, so nodes are marked as left out rather than removed. isNearThings belongs to the
 * block at hand.
 */
#include "tools/datamaker/kinds/paths/LandWalk.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <set>

#include "client/data/FetchData.h"
#include "client/render/meshes/Mesh.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/WorldCell.h"

namespace {

constexpr float Spacing = 0.8f;  // of the net outside: no more than a body is wide
constexpr float SameFloor = 0.6f;
constexpr float Wading = 0.7f;  // how deep people go into water

// Rounded, since a quotient of floats may come out just below the whole number. Spacing must
// divide a field's side evenly, so that spots lie on its edges.
int32_t SpotsPerField() {
    return static_cast<int32_t>(std::lround(LandDefs::CellLength() / Spacing));
}
int32_t SpotsPerBlock() {
    return SpotsPerField() * LandDefs::CellsPerBlockSide();
}
// One more than the spots per block, because both edges belong to the net: with 4 per block, a row
// has 5, and (1, 2) is number 7.
size_t IndexOf(int32_t x, int32_t y) {
    return static_cast<size_t>(x) * static_cast<size_t>(SpotsPerBlock() + 1) + static_cast<size_t>(y);
}
// The spot at the block's south-west corner, in the net of all land.
void FindCorner(uint32_t block, int32_t& x, int32_t& y) {
    (void)LandDefs::GetBlockCellXY(block, x, y);
    // Counted over all land, spots on the common edge of two blocks get the same numbers from both
    // sides, which is how JoinFields finds them.
    x *= SpotsPerField();
    y *= SpotsPerField();
}

// Ground that is flat and dry enough; false where there is none. Spots at the far edges belong to the block, too.
bool FindOpenGround(const LandBlock& land, int32_t x, int32_t y, Vector& place) {
    // The ground is looked up a little inside the far edge, since a place on it would already lie
    // in the next block. Afterwards x and y become exact again; the height stays that of the point
    // looked up.
    const float last = LandDefs::BlockLength() - 0.001f;
    place = {std::min(static_cast<float>(x) * Spacing, last), std::min(static_cast<float>(y) * Spacing, last), 0};
    Plane ground;
    if (!land.FindGround(place, ground) || ground.normal.z < Feeler::WalkableZ) return false;
    ground.SolveZ(place);
    place.x = static_cast<float>(x) * Spacing;
    place.y = static_cast<float>(y) * Spacing;
    return !land.hasWater || place.z > land.WaterLevel() - Wading;
}

// Water to swim in. It begins where one can still stand, so that swimmers come ashore.
bool FindOpenWater(const LandBlock& land, int32_t x, int32_t y, Vector& place) {
    constexpr float Shallow = 0.3f;
    const float last = LandDefs::BlockLength() - 0.001f;
    place = {std::min(static_cast<float>(x) * Spacing, last), std::min(static_cast<float>(y) * Spacing, last), 0};
    Plane ground;
    if (!land.hasWater || !land.FindGround(place, ground)) return false;
    ground.SolveZ(place);
    // With the water at 10, ground at 9.5 is deep enough, as it lies below 9.7, and also dry
    // enough for FindOpenGround, as it lies above 9.3. Over ground at 5, the swimmer's place is
    // 9.3.
    const bool isDeep = place.z < land.WaterLevel() - Shallow;
    place = {static_cast<float>(x) * Spacing, static_cast<float>(y) * Spacing,
             std::max(place.z, land.WaterLevel() - Wading)};
    return isDeep;
}

// `place` is a copy, so adjusting it does not move the caller's spot. The result is 0 when no cell
// is found, and for spots on the far edge it may lie in another block.
uint32_t OutdoorCellAt(uint32_t block, Vector place) {
    uint32_t cell = block | LandDefs::FirstOutdoorCell;
    return Position::AdjustToOutside(cell, place) ? cell : 0;
}

}  // namespace

LandWalk::LandWalk() {
    world.objects = &objects;
    world.landscape = &grid;
}

LandWalk::~LandWalk() {
    grid.Shutdown();
    world.DropReleasedCells();
    world.landscape = nullptr;
    world.objects = nullptr;
}

void LandWalk::Go() {
    grid.Rebuild();
    for (int32_t x = 0; x < LandDefs::BlocksX(); x++) {
        for (int32_t y = 0; y < LandDefs::BlocksY(); y++) {
            const uint32_t block = static_cast<uint32_t>(x << LandDefs::BlockXShift | y) << LandDefs::BlockShift;
            const auto land = FetchData<LandBlock>(block | LandDefs::LandBlockIndex);
            if (!land) continue;
            land->PrepareScenes();
            if (land->mayBeEntered == 0) continue;  // nobody may go there
            grid.SetCenter(block | LandDefs::FirstOutdoorCell);
            grid.PrepareAllBlocks();
            const LandscapeBlock* const loaded = grid.FindBlock(block | LandDefs::FirstOutdoorCell);
            if (!loaded) continue;
            // WalkGround gets only the doorsteps of this block's houses. The span stays valid
            // because ground areas add no doors; AddWater does add some, and so comes after.
            const size_t doorsBefore = doors.size();
            WalkHouses(*loaded);
            WalkGround(*loaded, std::span(doors).subspan(doorsBefore));
            if (land->hasWater) AddWater(*land);
        }
    }
    // Order matters: joining needs the nodes of all blocks, corners are judged by all passages,
    // and islands are told by the passages that remain.
    JoinFields();
    JoinDoors();
    LeaveOutCorners();
    LeaveOutIslands();
}

// --- on the ground --------------------------------------------------------------------------------------------------

void LandWalk::WalkGround(const LandscapeBlock& land, std::span<const DoorSpot> doorsteps) {
    // Fields without things in the way become one node each. The rest of the block gets a net of
    // spots: those clear of things are opened by their ground alone, and those near things have to
    // be felt. Needs the block and its neighbours loaded, and leaves isNearThings behind for
    // AddWater.
    const LandBlock& ground = *land.Land();
    const uint32_t block = land.BlockId() & LandDefs::BlockMask;
    const int32_t last = SpotsPerBlock(), perField = SpotsPerField();
    isNearThings.assign(IndexOf(last, last) + 1, 0);
    for (const LandscapeBlock* const each : grid.Window()) {
        if (each) MarkThings(*each, block);
    }

    MarkRooms(land);

    WalkNet net(outside, block, Frame(), Spacing, {0, 0, last, last});
    const int32_t fields = LandDefs::CellsPerBlockSide();
    std::vector<uint8_t> isOpen(static_cast<size_t>(fields * fields));
    for (int32_t column = 0; column < fields; column++) {
        for (int32_t row = 0; row < fields; row++) {
            uint8_t& isFieldOpen = isOpen[static_cast<size_t>(column * fields + row)];
            isFieldOpen = IsOpenField(ground, column, row, FindOpenGround);
            if (isFieldOpen) AddOpenField(ground, column, row, Kind::Ground);
        }
    }
    // At the edges of fields, spots lie in several.
    const auto isInField = [&](int32_t x, int32_t y, bool open) {
        // With 30 spots a field, x 30 gives columns 0 and 1, x 31 only 1. At x 0, -1 / 30 is cut
        // to 0, so no column lies below the first.
        for (int32_t column = (x - 1) / perField; column <= std::min(x / perField, fields - 1); column++) {
            for (int32_t row = (y - 1) / perField; row <= std::min(y / perField, fields - 1); row++) {
                if (isOpen[static_cast<size_t>(column * fields + row)] == open) return true;
            }
        }
        return false;
    };
    for (int32_t x = 0; x <= last; x++) {
        for (int32_t y = 0; y <= last; y++) {
            Vector place;
            // A spot on the edge between an open field and another one goes into the net as well,
            // so that the net's areas and the field share it.
            if (!isNearThings[IndexOf(x, y)] && isInField(x, y, false) && FindOpenGround(ground, x, y, place))
                net.AddOpenSpot(x, y, place, OutdoorCellAt(block, place));
        }
    }
    // Only spots near things are left to the feeler. What he reaches must be outdoors and no
    // deeper than people wade; rooms are left to WalkHouse.
    net.Explore([this](int32_t x, int32_t y) { return isNearThings[IndexOf(x, y)] != 0; },
                [&](const Stand& stand) {
                    return LandDefs::IsOutdoor(stand.place.cellId) &&
                           (!ground.hasWater || stand.place.frame.origin.z > ground.WaterLevel() - Wading);
                });
    net.FindAreas(perField);
    const auto isBeforeDoor = [&](const WalkNet::Spot& spot) {
        return std::ranges::any_of(doorsteps, [&](const DoorSpot& step) {
            return (step.place.frame.origin - spot.place).HorizontalLengthSquared() < Spacing * Spacing;
        });
    };
    // The test names areas with a way out of this net: at the block's edge, where x or y is 0 or
    // `last`, beside an open field, or within one spacing of a doorstep.
    net.Prune(16, 3, [&](const WalkArea& area) {
        return std::ranges::any_of(area.spots, [&](uint32_t index) {
            const WalkNet::Spot& spot = net.Spots()[index];
            return spot.x % last == 0 || spot.y % last == 0 || isInField(spot.x, spot.y, true) || isBeforeDoor(spot);
        });
    });
    AddAreas(block, net, Kind::Ground);
}

// Swimmers are not felt for: water nodes rest on depth and on isNearThings, which WalkGround must
// have filled for the same block just before.
void LandWalk::AddWater(const LandBlock& land) {
    const uint32_t block = land.GetID() & LandDefs::BlockMask;
    const int32_t last = SpotsPerBlock(), perField = SpotsPerField();
    WalkNet net(outside, block, Frame(), Spacing, {0, 0, last, last});
    std::vector<uint8_t> isInNet(isNearThings.size());
    for (int32_t column = 0; column < LandDefs::CellsPerBlockSide(); column++) {
        for (int32_t row = 0; row < LandDefs::CellsPerBlockSide(); row++) {
            if (IsOpenField(land, column, row, FindOpenWater)) {
                AddOpenField(land, column, row, Kind::Water);
                continue;
            }
            for (int32_t x = column * perField; x <= (column + 1) * perField; x++) {
                for (int32_t y = row * perField; y <= (row + 1) * perField; y++) {
                    Vector place;
                    // Fields share their edge spots, so each is marked when first seen, and goes
                    // into the net once.
                    if (isNearThings[IndexOf(x, y)] || std::exchange(isInNet[IndexOf(x, y)], 1)) continue;
                    if (FindOpenWater(land, x, y, place)) net.AddOpenSpot(x, y, place, OutdoorCellAt(block, place));
                }
            }
        }
    }
    net.FindAreas(perField);
    AddAreas(block, net, Kind::Water);
}

bool LandWalk::IsOpenField(const LandBlock& land, int32_t column, int32_t row, FindOpenPlace* find) const {
    const int32_t perField = SpotsPerField();
    for (int32_t x = column * perField; x <= (column + 1) * perField; x++) {
        for (int32_t y = row * perField; y <= (row + 1) * perField; y++) {
            if (isNearThings[IndexOf(x, y)]) return false;
        }
    }
    // Between its vertices the ground is flat.
    const int32_t step = std::max(perField / LandDefs::CellVertexIntervals() / 3, 1);
    // A few probes between two vertices are enough: 24 spots and 4 intervals a field give a step
    // of 2. It is at least 1, or the loops would not end.
    for (int32_t x = column * perField; x <= (column + 1) * perField; x += step) {
        for (int32_t y = row * perField; y <= (row + 1) * perField; y += step) {
            Vector place;
            if (!find(land, x, y, place)) return false;
        }
    }
    return true;
}

void LandWalk::AddOpenField(const LandBlock& land, int32_t column, int32_t row, Kind kind) {
    const uint32_t block = land.GetID() & LandDefs::BlockMask;
    const int32_t perField = SpotsPerField(), west = column * perField, south = row * perField;
    const auto index = static_cast<uint32_t>(nodes.size());
    Node& node = nodes.emplace_back();
    node.block = block;
    node.kind = kind;
    node.ground.lowest = FLT_MAX;
    node.ground.highest = -FLT_MAX;
    int32_t cornerX, cornerY;
    FindCorner(block, cornerX, cornerY);
    const auto visit = [&](int32_t x, int32_t y) {
        Vector place;
        (void)(kind == Kind::Water ? FindOpenWater : FindOpenGround)(land, x, y, place);
        node.ground.lowest = std::min(node.ground.lowest, place.z);
        node.ground.highest = std::max(node.ground.highest, place.z);
        return place;
    };
    // Once around from the south-west corner, over the south, east, north and west side, meeting
    // each edge spot once. With 10 spots a field, i 25 is side 2 and 5 along: x 5, y 10, halfway
    // back on the north side. Each side's first spot is a corner.
    for (int32_t i = 0; i < 4 * perField; i++) {  // around it
        const int32_t side = i / perField, along = i % perField;
        const int32_t x = west + (side == 0 ? along : side == 1 ? perField : side == 2 ? perField - along : 0);
        const int32_t y = south + (side == 1 ? along : side == 2 ? perField : side == 3 ? perField - along : 0);
        const Vector place = visit(x, y);
        edges.push_back({cornerX + x, cornerY + y, place.z, index});
        if (along == 0) node.ground.corners.push_back(place);
    }
    node.middle = visit(west + perField / 2, south + perField / 2);
    node.cell = OutdoorCellAt(block, node.middle);
    node.cells = {node.cell};
}

// --- things ---------------------------------------------------------------------------------------------------------

// Their surfaces, in their own axes.
const std::vector<LandWalk::Outline>& LandWalk::ShapeOf(uint32_t setupId) {
    // Each shape is worked out once. One that cannot be fetched keeps its empty list, and is not
    // asked for again.
    const auto [known, isNew] = shapes.try_emplace(setupId);
    const auto setup =
        isNew && TypeOfDataID(setupId) == SetupData::Type ? FetchData<SetupData>(setupId) : RefHandle<SetupData>();
    if (!setup) return known->second;
    const SetupData::PlacementTrack* const rest = setup->FindPlacementTrack(SetupData::PlacementTrack::Rest);
    for (uint32_t part = 0; part < setup->parts.size(); part++) {
        const RefHandle<Mesh> mesh = setup->hasMeshes ? GetMeshData(setup->parts[part]) : RefHandle<Mesh>();
        if (!mesh) continue;
        for (const Polygon& polygon : mesh->data->polygons) {
            Outline& outline = known->second.emplace_back(polygon.Corners());
            for (Vector& corner : outline) {
                // From the part up to its root, each rest key scales, turns and shifts the corner
                // into the axes of the next one up. Without a rest track the corner stays in the
                // part's own axes.
                for (auto at = static_cast<int32_t>(part); rest && at != SetupData::Joint::NoParent;
                     at = setup->GetParentIndex(static_cast<uint32_t>(at))) {
                    const AnimTransform& key = rest->keys[static_cast<size_t>(at)];
                    corner = key.origin + key.rotation.Rotate(corner.ScaledBy(key.scale));
                }
            }
        }
    }
    for (const Cylinder& shape : setup->cylinders) {
        const Vector reach{shape.radius, 0, 0}, across{0, shape.radius, 0};
        known->second.push_back({shape.base + reach, shape.base + across, shape.base - reach, shape.base - across});
    }
    return known->second;
}

// Spots where one might touch something on the way to the next. From others one passes by at a distance.
void LandWalk::MarkThings(const LandscapeBlock& land, uint32_t block) {
    // A body midway between two spots is Spacing / 2 from either, and touches what lies `radius`
    // aside. With a radius of 0.4 that is hypot(0.4, 0.4), or 0.57, and 0.63 with the margin.
    const float reach = std::hypot(outside.radius, Spacing / 2) + 0.06f;
    constexpr float Head = 2.2f, Deep = 1;
    const Vector offset = LandDefs::BlockOffset(block, land.BlockId());
    const float length = LandDefs::BlockLength();
    for (const SceneryInstance& instance : land.GetScenery().Instances()) {
        if (instance.isPlacementRecord) continue;
        PathGround outline{.lowest = -FLT_MAX, .highest = FLT_MAX, .corners = {}};
        for (const Outline& surface : ShapeOf(instance.desc ? instance.desc->sourceId : instance.objectId)) {
            BBox box;
            outline.corners.clear();
            for (const Vector& corner : surface) {
                outline.corners.push_back(instance.frame.LocalToGlobal(corner.ScaledBy(instance.scale)) + offset);
                box.AddPoint(outline.corners.back());
            }
            if (box.max.x < -reach || box.max.y < -reach || box.min.x > length + reach || box.min.y > length + reach)
                continue;
            Plane ground;
            // Back in the axes of the thing's own block, whose ground is asked. What lies wholly
            // more than 2.2 above it or more than 1 below it stops nobody. Where no ground is
            // found, the surface counts.
            Vector below = box.GetCenter() - offset;
            if (land.Land()->FindGround(below, ground)) {
                ground.SolveZ(below);
                if (box.min.z > below.z + Head || box.max.z < below.z - Deep) continue;
            }
            const auto first = [reach](float at) { return std::max(static_cast<int32_t>((at - reach) / Spacing), 0); };
            const auto last = [reach](float at) {
                return std::min(static_cast<int32_t>((at + reach) / Spacing), SpotsPerBlock());
            };
            for (int32_t x = first(box.min.x); x <= last(box.max.x); x++) {
                for (int32_t y = first(box.min.y); y <= last(box.max.y); y++) {
                    uint8_t& isNear = isNearThings[IndexOf(x, y)];
                    if (isNear) continue;
                    isNear = outline.DistanceTo({static_cast<float>(x) * Spacing, static_cast<float>(y) * Spacing, 0}) <
                             reach;
                }
            }
        }
    }
}

// Under a floor there may be ground that nobody comes to.
void LandWalk::MarkRooms(const LandscapeBlock& land) {
    // Such spots are marked like those near things, so WalkGround does not open them by the ground
    // alone but leaves them to the feeler. The test is made 1 above the ground, in the axes of the
    // room's own block.
    for (const auto& entry : world.loadedCells) {
        const WorldCell& room = *entry.value;
        const Vector offset = LandDefs::BlockOffset(land.BlockId(), room.GetCellId());
        const auto first = [](float at) { return std::max(static_cast<int32_t>(at / Spacing), 0); };
        const auto last = [](float at) { return std::min(static_cast<int32_t>(at / Spacing) + 1, SpotsPerBlock()); };
        for (int32_t x = first(room.bounds.min.x + offset.x); x <= last(room.bounds.max.x + offset.x); x++) {
            for (int32_t y = first(room.bounds.min.y + offset.y); y <= last(room.bounds.max.y + offset.y); y++) {
                Vector place;
                if (FindOpenGround(*land.Land(), x, y, place) && room.ContainsPoint(place + Vector{0, 0, 1} - offset))
                    isNearThings[IndexOf(x, y)] = 1;
            }
        }
    }
}

// --- in houses ------------------------------------------------------------------------------------------------------

void LandWalk::WalkHouses(const LandscapeBlock& land) {
    if (!land.BlockInfo()) return;
    std::map<std::pair<float, float>, std::vector<const WorldCell*>> houses;  // by where their axes stand
    for (const uint32_t id : land.BlockInfo()->cellIds) {
        const WorldCell* const room = LandDefs::SameBlock(id, land.BlockId()) ? GetLoadedIndoorCell(id) : nullptr;
        if (!room) continue;
        const Vector& origin = room->position.frame.origin;
        houses[{origin.x, origin.y}].push_back(room);
    }
    for (const auto& [place, rooms] : houses)
        WalkHouse(land.BlockId() & LandDefs::BlockMask, rooms);
}

// Walks one house from before the doors that lead outdoors, on a net finer than the one outside
// and laid in the axes of the first room.
void LandWalk::WalkHouse(uint32_t block, const std::vector<const WorldCell*>& rooms) {
    constexpr float Fine = 0.2f, Before = 0.9f, AroundDoors = 2.4f, DoorHeight = 1.7f, Large = 40;
    const Frame& axes = rooms.front()->position.frame;
    std::vector<Vector> thresholds;
    BBox box;
    for (const WorldCell* const room : rooms) {
        for (int corner = 0; corner < 8; corner++)
            box.AddPoint(axes.GlobalToLocal(room->bounds.GetCorner(corner)));
    }
    // Floor, not a cast, which would go towards 0: -0.1 / 0.2 is -0.5 and belongs to spot -1.
    const auto spotAt = [](float place) { return static_cast<int32_t>(std::floor(place / Fine)); };
    WalkNet net(inside, block, axes, Fine,
                {spotAt(box.min.x - AroundDoors), spotAt(box.min.y - AroundDoors), spotAt(box.max.x + AroundDoors),
                 spotAt(box.max.y + AroundDoors)});
    for (const WorldCell* const room : rooms) {
        for (const CellPortal& portal : room->portals) {
            if (portal.otherCell != CellPortal::Outdoors || !portal.opening) continue;
            BBox opening;
            for (const Vector& corner : portal.opening->Corners())
                opening.AddPoint(corner);
            if (opening.max.z - opening.min.z < DoorHeight) continue;  // a window
            Vector threshold = opening.GetCenter();
            threshold.z = opening.min.z;
            thresholds.push_back(room->position.frame.LocalToGlobal(threshold));
            // The normal is taken to point into the room, so its reverse leads out: the start lies
            // 0.9 before the door and 0.1 above the threshold.
            const Vector out = room->position.frame.LocalToGlobalVec(portal.opening->plane.normal) * -Before;
            Position place(block | LandDefs::FirstOutdoorCell, Frame(thresholds.back() + out + Vector{0, 0, 0.1f}, {}));
            if (place.AdjustToOutside()) (void)net.Begin(place);
        }
    }
    net.Explore([](int32_t, int32_t) { return true; },
                [&](const Stand& stand) {
                    // Indoors he may go anywhere. Outdoors he has to stay within 2.4 of a
                    // threshold, which is enough to overlap with the ground nodes that JoinDoors
                    // looks for.
                    if (!LandDefs::IsOutdoor(stand.place.cellId)) return true;
                    const Vector place = stand.place.frame.origin + LandDefs::BlockOffset(block, stand.place.cellId);
                    return std::ranges::any_of(thresholds, [&](const Vector& each) {
                        return (each - place).LengthSquared() < AroundDoors * AroundDoors;
                    });
                });
    net.FindAreas(SpotsPerField());
    net.MergeAreas(Large);
    net.Prune(2, 1, [&net](const WalkArea& area) {
        return std::ranges::any_of(area.spots,
                                   [&](uint32_t spot) { return LandDefs::IsOutdoor(net.Spots()[spot].cellId); });
    });
    AddAreas(block, net, Kind::Room);
}

// --- nodes ----------------------------------------------------------------------------------------------------------

void LandWalk::AddAreas(uint32_t block, WalkNet& net, Kind kind) {
    // Makes each area of a net a node and joins those that share spots. Rooms and water leave
    // their outdoor spots in `doors`, ground and water their spots on field edges in `edges`, for
    // JoinDoors and JoinFields.
    const std::vector<WalkNet::Spot>& spots = net.Spots();
    const int32_t perField = SpotsPerField();
    int32_t cornerX, cornerY;
    FindCorner(block, cornerX, cornerY);
    std::vector<std::vector<uint32_t>> bySpot(spots.size());
    for (const WalkArea& area : net.Areas()) {
        const auto index = static_cast<uint32_t>(nodes.size());
        Node& node = nodes.emplace_back();
        node.block = block;
        node.kind = kind;
        node.ground.lowest = FLT_MAX;
        node.ground.highest = -FLT_MAX;
        for (const uint32_t corner : area.corners) {
            node.ground.corners.push_back(spots[corner].place);
            node.middle += spots[corner].place * (1 / static_cast<float>(area.corners.size()));
        }
        // On the ground, which need not be as even as that.
        if (const int32_t spot = net.FindNearest(node.middle); spot != WalkNet::None)
            node.middle = spots[static_cast<size_t>(spot)].place;
        std::set<uint32_t> cells;
        for (const uint32_t each : area.spots) {
            const WalkNet::Spot& spot = spots[each];
            bySpot[each].push_back(index);
            node.ground.lowest = std::min(node.ground.lowest, spot.place.z);
            node.ground.highest = std::max(node.ground.highest, spot.place.z);
            // Spots at the block's edge may have a neighbour's cell; such a cell is not listed,
            // since the maps are made by block.
            if (LandDefs::SameBlock(spot.cellId, block)) cells.insert(spot.cellId);
            if (kind != Kind::Ground && LandDefs::IsOutdoor(spot.cellId))
                doors.push_back({index, Position(block | LandDefs::FirstOutdoorCell, Frame(spot.place, {}))});
            if (kind != Kind::Room && (spot.x % perField == 0 || spot.y % perField == 0)) {
                edges.push_back({cornerX + spot.x, cornerY + spot.y, spot.place.z, index});
            }
        }
        node.cells.assign(cells.begin(), cells.end());
        // Of the cell at its middle, as long as that lies in the block.
        node.cell = block | LandDefs::FirstOutdoorCell;
        float least = FLT_MAX;
        for (const uint32_t each : area.spots) {
            const float away = (spots[each].place - node.middle).LengthSquared();
            if (away >= least || !LandDefs::SameBlock(spots[each].cellId, block)) continue;
            least = away;
            node.cell = spots[each].cellId;
        }
    }
    // Within the net, they touch where they share spots.
    std::map<std::pair<uint32_t, uint32_t>, std::vector<Vector>> shared;
    for (uint32_t spot = 0; spot < spots.size(); spot++) {
        for (const uint32_t a : bySpot[spot]) {
            for (const uint32_t b : bySpot[spot]) {
                if (a < b) shared[{a, b}].push_back(spots[spot].place);
            }
        }
    }
    for (const auto& [pair, places] : shared)
        AddPassage(pair.first, pair.second, places);
}

// Both ways, where both have these places. They lie in a line, which may lead over a ridge, or a step. Whoever crosses
// it does so in its middle, so there the passage lies on the ground.
void LandWalk::AddPassage(uint32_t from, uint32_t to, const std::vector<Vector>& places) {
    // The place farthest from the first is one end of the line, and the one farthest from that is
    // the other. From x 1, 0, 3 and 2, the ends are 3 and 0. `places` must not be empty; a single
    // one makes a passage without length.
    const auto farthestFrom = [&places](const Vector& place) {
        return *std::ranges::max_element(places, {},
                                         [&](const Vector& each) { return (each - place).HorizontalLengthSquared(); });
    };
    Vector begin = farthestFrom(places.front()), end = farthestFrom(begin);
    const Vector middle = (begin + end) * 0.5f;
    // The nearest on both sides of it.
    Vector before = begin, after = end;
    for (const Vector& place : places) {
        const float ahead = (place - middle).Horizontal().Dot((end - begin).Horizontal());
        Vector& nearest = ahead > 0 ? after : before;
        if ((place - middle).HorizontalLengthSquared() < (nearest - middle).HorizontalLengthSquared()) nearest = place;
    }
    const float length = (after - before).HorizontalLength();
    const float share = length > 0 ? (middle - before).HorizontalLength() / length : 0;
    // Height of the ground at the middle, between its two neighbours, less that of the straight
    // line. Over a ridge with both ends at 0 and 1 at the middle, the whole passage is lifted by
    // 1.
    const float above = before.z + (after.z - before.z) * share - middle.z;
    begin.z += above;
    end.z += above;
    // Places are in the block of `from`; the way back needs them as seen from the block of `to`.
    const Vector offset = LandDefs::BlockOffset(nodes[to].block, nodes[from].block);
    passages.push_back({from, to, begin, end});
    passages.push_back({to, from, begin + offset, end + offset});
}

// Fields meet at their edges, where they have the same spots.
void LandWalk::JoinFields() {
    // Sorting puts equal spots side by side, and their nodes in rising order, so a pair comes out
    // as (a, b) but not also as (b, a).
    std::ranges::sort(edges, {}, [](const EdgeSpot& spot) { return std::tuple(spot.x, spot.y, spot.node); });
    struct Shared {
        uint32_t a, b;
        EdgeSpot spot;
    };
    std::vector<Shared> shared;
    for (size_t i = 0; i < edges.size(); i++) {
        for (size_t j = i + 1; j < edges.size() && edges[j].x == edges[i].x && edges[j].y == edges[i].y; j++) {
            if (std::fabs(edges[i].height - edges[j].height) < SameFloor && edges[i].node != edges[j].node)
                shared.push_back({edges[i].node, edges[j].node, edges[i]});
        }
    }
    std::ranges::stable_sort(shared, {}, [](const Shared& each) { return std::pair(each.a, each.b); });
    // Passages exist in both directions by now, so one lookup is enough. Pairs that AddAreas has
    // joined are not joined again; the loop itself handles each pair once, as equal ones lie
    // together.
    std::set<std::pair<uint32_t, uint32_t>> known;  // within their nets
    for (const Passage& each : passages)
        known.insert({each.from, each.to});
    for (size_t first = 0, next; first < shared.size(); first = next) {
        for (next = first;
             next < shared.size() && shared[next].a == shared[first].a && shared[next].b == shared[first].b;)
            next++;
        const uint32_t a = shared[first].a, b = shared[first].b;
        if (known.contains({a, b})) continue;
        int32_t cornerX, cornerY;
        FindCorner(nodes[a].block, cornerX, cornerY);
        std::vector<Vector> places;
        for (size_t i = first; i < next; i++) {
            // Back from the count over all land into the block of `a`, as AddPassage wants: spot
            // 65 with the corner at 60 is 5 * 0.8, or 4 from it.
            const EdgeSpot& spot = shared[i].spot;
            places.push_back({static_cast<float>(spot.x - cornerX) * Spacing,
                              static_cast<float>(spot.y - cornerY) * Spacing, spot.height});
        }
        AddPassage(a, b, places);
    }
}

// Before a door, nodes of the house lie on the ground of those outside; at a shore, those of the water.
void LandWalk::JoinDoors() {
    constexpr float Inside = 0.01f, Above = 0.5f;
    std::map<uint32_t, std::vector<uint32_t>> byCell;
    for (uint32_t node = 0; node < nodes.size(); node++) {
        for (const uint32_t cell : nodes[node].cells) {
            if (nodes[node].kind == Kind::Ground) byCell[cell].push_back(node);
        }
    }
    std::map<std::pair<uint32_t, uint32_t>, std::vector<Vector>> shared;
    for (const DoorSpot& door : doors) {
        Position place = door.place;
        if (!place.AdjustToOutside()) continue;
        // A cell without ground nodes gives an empty list. The node's ground is copied and made
        // 0.5 taller both ways, since the two nets need not agree in height.
        for (const uint32_t node : byCell[place.cellId]) {
            const Vector seen = place.frame.origin + LandDefs::BlockOffset(nodes[node].block, place.cellId);
            PathGround ground = nodes[node].ground;
            ground.lowest -= Above;
            ground.highest += Above;
            // Kept in the axes of the door's own block, since its node is the `from` of the
            // passage.
            if (ground.DistanceTo(seen) < Inside) shared[{door.node, node}].push_back(door.place.frame.origin);
        }
    }
    for (const auto& [pair, places] : shared)
        AddPassage(pair.first, pair.second, places);
}

// Nobody needs to squeeze through where two nodes touch by little more than their corners, when both lie beside a third
// one. In houses there is little room anywhere.
void LandWalk::LeaveOutCorners() {
    // Shorter than 1.2: two spots side by side are 0.8 apart and count as a corner, three make 1.6
    // and do not.
    const auto isCorner = [this](const Passage& each) {
        return nodes[each.from].kind != Kind::Room && nodes[each.to].kind != Kind::Room &&
               (each.end - each.begin).Length() < 1.5f * Spacing;
    };
    std::vector<std::vector<uint32_t>> beside(nodes.size());
    for (const Passage& each : passages) {
        // Ways into water do not count as a way round, as MakeMaps guards water nodes against
        // walkers.
        const bool isWayIn = nodes[each.to].kind == Kind::Water && nodes[each.from].kind != Kind::Water;
        if (!isCorner(each) && !isWayIn) beside[each.from].push_back(each.to);
    }
    std::erase_if(passages, [&](const Passage& each) {
        return isCorner(each) &&
               std::ranges::find_first_of(beside[each.from], beside[each.to]) != beside[each.from].end();
    });
}

// Ground between walls or on top of rocks, which nobody comes to.
void LandWalk::LeaveOutIslands() {
    constexpr size_t Few = 100;
    std::vector<std::vector<uint32_t>> beside(nodes.size());
    for (const Passage& each : passages)
        beside[each.from].push_back(each.to);
    std::vector<uint8_t> isKnown(nodes.size());
    for (uint32_t first = 0; first < nodes.size(); first++) {
        if (std::exchange(isKnown[first], 1)) continue;
        std::vector<uint32_t> island = {first};
        // The list grows while it is read, so the loop goes by index and ends when no new
        // neighbour turns up. As passages run both ways, it holds the whole connected piece; with
        // 99 nodes it is left out, with 100 it stays.
        for (size_t next = 0; next < island.size(); next++) {
            for (const uint32_t each : beside[island[next]]) {
                if (!std::exchange(isKnown[each], 1)) island.push_back(each);
            }
        }
        for (const uint32_t each : island)
            nodes[each].isOnIsland = island.size() < Few;
    }
    // Both ends of a passage lie on the same island, so looking at one is enough. MakeMaps relies
    // on these being gone.
    std::erase_if(passages, [this](const Passage& each) { return nodes[each.from].isOnIsland; });
}

// --- maps -----------------------------------------------------------------------------------------------------------

std::vector<std::unique_ptr<PathMap>> LandWalk::MakeMaps() {
    constexpr float Stout = 1;  // whoever is no stouter than that gets through everywhere
    constexpr float RoomHeight = 2;
    // What a metre costs. Searches guess what is left by the metre, so they run ahead to the goal, and reach half a
    // kilometre within their own limits. The ways that they find are some hundredths longer than the shortest.
    constexpr float Eager = 0.4f;
    constexpr float Climb = 4;  // metres, for one up or down
    std::vector<std::unique_ptr<PathMap>> maps;
    // Nodes are gone through by index below, with one iterator moving along the passages, so these
    // must be in order of `from`. A passage of a node that is skipped would hold it up for all
    // later ones; LeaveOutIslands has removed those.
    std::ranges::stable_sort(passages, {}, &Passage::from);
    std::map<uint32_t, uint32_t> counts;
    // All ids are given before any link is made, since links also lead to later nodes. Within a
    // block they count from 1.
    for (Node& node : nodes) {
        if (node.isOnIsland) continue;
        node.ground.nodeId = node.block | ++counts[node.block];
        if (node.kind == Kind::Water) node.ground.lowest = 0;  // also for who dives
    }
    std::map<uint32_t, PathGrounds> byCell;
    auto passage = passages.begin();
    std::map<uint32_t, PathMap*> byBlock;
    for (uint32_t index = 0; index < nodes.size(); index++) {
        const Node& node = nodes[index];
        if (node.isOnIsland) continue;
        PathMap*& map = byBlock[node.block];
        if (!map) {
            map = maps.emplace_back(std::make_unique<PathMap>()).get();
            map->SetID(PathMap::IdForCell(node.block));
        }
        PathMapNode made;
        made.id = node.ground.nodeId;
        made.location = {node.cell, node.middle};
        const bool isRoom = node.kind == Kind::Room;
        made.data.nodeClass = isRoom;
        made.data.isGuarded = node.kind == Kind::Water;  // who walks does not go in, who swims may come out
        made.data.clearance = made.data.clearance2 = isRoom ? RoomHeight : PathNodeData::NoLimit;
        for (; passage != passages.end() && passage->from == index; ++passage) {
            const Node& to = nodes[passage->to];
            PathLink& link = made.links.emplace_back();
            link.targetId = to.ground.nodeId;
            // The other middle as seen from this block, or links across a block's edge would get a
            // wrong length.
            const Vector next = to.middle + LandDefs::BlockOffset(node.block, to.block);
            link.cost = Eager * (next - node.middle).Length();
            link.portalBegin = passage->begin;
            link.portalEnd = passage->end;
            // Between walls one goes round stones rather than over them.
            if (isRoom) {
                // Counts the climb to the passage and on from it. From 0 over a passage at 1 down
                // to 0 adds 0.4 * 4 * 2, or 3.2, to a way that costs 0.4 a metre.
                const float at = (passage->begin.z + passage->end.z) / 2;
                link.cost += Eager * Climb * (std::fabs(at - node.middle.z) + std::fabs(next.z - at));
            }
            link.widthStart = link.widthEnd = Stout;
            link.widthMid = Stout + (passage->end - passage->begin).Length();
            link.height = made.data.clearance;
        }
        for (const uint32_t cell : node.cells)
            byCell[cell].grounds.push_back(node.ground);
        (void)map->AddNode(std::move(made));
    }
    for (auto& [cell, grounds] : byCell) {
        const auto map = byBlock.find(cell & LandDefs::BlockMask);
        if (map == byBlock.end()) continue;
        // The id is set on the list and handed to the map before the list itself is moved away.
        grounds.id = cell & LandDefs::CellMask;
        (void)map->second->SetGroundsOfCell(cell, grounds.id);
        (void)map->second->AddGrounds(std::move(grounds));
    }
    return maps;
}
