// What a land block answers about places and ways on it.

#include <algorithm>
#include <bit>

#include "client/data/FetchData.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/WtdData.h"
#include "client/scene/world/CellQuery.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

bool LandscapeBlock::IsOnRoad(const Vector& point) const {
    return Land() && Land()->IsOnRoad(point);
}

// The vertex is counted within this block. On failure x and y are left as they were.
bool LandscapeBlock::NearestVertex(const Vector& point, int32_t& x, int32_t& y) const {
    TerrainVertex vertex;
    if (!LandDefs::NearestVertex(blockId, point.x, point.y, vertex)) return false;
    x = vertex.localX;
    y = vertex.localY;
    return true;
}

DataID LandscapeBlock::SurfaceIdAt(const Vector& point) const {
    int32_t x, y;
    // The order matters: x and y have values only once NearestVertex has succeeded.
    if (!Land() || !NearestVertex(point, x, y)) return 0;
    return (IsOnRoad(point) ? Land()->roadSurfaceIds : Land()->terrainSurfaceIds)[Land()->VertexIndex(x, y)];
}

DataID LandscapeBlock::WaterTypeValue() const {
    const auto waters = FetchData<WtdData>(GetRegionWtdId());
    // No water, no table for the region and no active entry for this type all end in 0.
    const WaterTypeEntry* const water = HasWater() && waters ? waters->FindActive(GetWaterType()) : nullptr;
    return water ? water->physicsMaterial : 0;
}

uint32_t LandscapeBlock::FindIndoorCellAt(const Vector& point) const {
    if (!blockInfo) return 0;
    for (const uint32_t id : blockInfo->cellIds) {
        const WorldCell* const room = GetLoadedIndoorCell(id);
        // The point is carried over into the room's own block before the test. Rooms that aren't
        // loaded are passed over, and the first match in the order of the list wins.
        if (room && room->ContainsPoint(point + LandDefs::BlockOffset(id, blockId))) return id;
    }
    return 0;
}

// --- looks ----------------------------------------------------------------------------------------------------------

CellBase* LandscapeBlock::CollidePathAcross(LOSParameters& query) {
    using Result = LOSParameters::Result;
    const Ray whole = query.workingRay;
    // The ray is cut at the block's edge: inside is traced here, rest is kept for the next block.
    // The whole ray is kept too, because a way through a doorway goes on from it and not from the
    // cut piece.
    Ray rest = whole, inside = whole;
    uint32_t direction = 0;
    const bool leaves = LandDefs::CrossBlockEdge(rest, inside, direction);
    query.workingRay = inside;
    LandCell::Doorway doorway;
    const bool isHit = CollidePath(query, doorway);
    // A doorway counts only when it lies nearer than the ground that was hit. The returned cell is
    // where the trace goes on; null means that it has ended.
    if (doorway.room && doorway.fraction < query.scale) {
        // Fractions are of the inside piece. If 40 of a ray of 100 lie inside and the doorway is
        // at 0.5, the way is 20, and a ray of 80 goes on from there in the room's block.
        const float way = inside.length * doorway.fraction;
        const uint32_t room = doorway.room->GetCellId();
        query.workingRay = {whole.PointAt(way) + LandDefs::BlockOffset(room, blockId), whole.direction,
                            whole.length - way};
        query.workingCell = room;
        // The new ray is measured from its own start, so the old fraction no longer holds.
        query.scale = 1;
        return doorway.room;
    }

    int32_t stepX = 0, stepY = 0;
    LandscapeBlock* beyond = nullptr;
    if (!isHit && leaves && LandDefs::GetNeighborOffset(direction, stepX, stepY))
        beyond = LoadedWorld::Get()->landscape->FindBlock(LandDefs::LandBlockIdAtOffset(blockId, stepX, stepY));
    uint32_t endCell = blockId;
    if (beyond) {
        endCell = beyond->blockId;
        query.workingRay = rest;
        if (Position::AdjustToOutside(endCell, query.workingRay.origin)) {
            query.workingCell = endCell;
            return beyond->GetCell(endCell);
        }
    }
    // The last square, and not the one beyond the edge.
    Vector end = inside.PointAt(inside.length * query.scale);
    LandDefs::ClampToBlock(end);
    (void)Position::AdjustToOutside(endCell, end);
    // A ray that leaves for land that isn't in the window is Unknown and not Clear, since nobody
    // can tell what stands there.
    query.EndIn(endCell, isHit ? Result::Blocked : leaves ? Result::Unknown : Result::Clear);
    return nullptr;
}

// Walks the squares under the ray one by one in the order it crosses them, so it can stop as soon
// as nothing nearer can turn up.
bool LandscapeBlock::CollidePath(LOSParameters& query, LandCell::Doorway& doorway) const {
    const Ray ray = query.workingRay;
    const float side = LandDefs::CellLength();
    const int32_t last = LandDefs::CellsPerBlockSide() - 1;
    // A start right on the far edge still belongs to the last square: with 8 squares of 24, 192 /
    // 24 gives 8 and is clamped to 7.
    const auto squareOf = [&](float place) { return std::clamp(static_cast<int32_t>(place / side), 0, last); };
    // How long the ray takes to leave a column or a row.
    const auto wayOut = [&](float from, float direction, int32_t square) {
        if (direction == 0) return FLT_MAX;
        // The border ahead is the far one when going up and the near one when going down. With
        // squares of 24, from 30 in square 1, a direction of 0.6 gives (48 - 30) / 0.6 = 30, and
        // -0.6 gives (24 - 30) / -0.6 = 10.
        return (static_cast<float>(square + (direction > 0)) * side - from) / direction;
    };
    bool isHit = false;
    float from = 0;
    int32_t x = squareOf(ray.origin.x), y = squareOf(ray.origin.y);
    while (0 <= x && x <= last && 0 <= y && y <= last) {
        const float outX = wayOut(ray.origin.x, ray.direction.x, x), outY = wayOut(ray.origin.y, ray.direction.y, y);
        const float to = std::min({outX, outY, ray.length});
        // The ray is straight, so its lowest point in this square is at one of the two ends of the
        // stretch.
        const float lowest = ray.origin.z + std::min(ray.direction.z * from, ray.direction.z * to);
        isHit |= CellAt(x, y).TraceTriangles(query, lowest, doorway);
        // Enough once the walk has passed the end of the ray, the hit or the doorway, whichever is
        // nearest. Of a ray of 100 with a hit at 0.25, a stretch that reaches 30 is the last.
        if (to >= ray.length * std::min(query.scale, doorway.fraction)) break;
        // Steps over whichever border comes first. Through an exact corner it goes by x, and then
        // by y after a stretch without length.
        outX <= outY ? x += ray.direction.x > 0 ? 1 : -1 : y += ray.direction.y > 0 ? 1 : -1;
        from = to;
    }
    return isHit;
}

void LandscapeBlock::VisitCellsOfSphere(const Sphere& sphere, const DetectionParameters& query,
                                        DetectionProfiles& profiles, DetectionReportGroup* group) {
    CellArray cells;
    const uint32_t firstCell = (blockId & LandDefs::BlockMask) | LandDefs::FirstOutdoorCell;
    // The sphere is measured from the block's corner, so the first outdoor cell with a plain frame
    // serves as its origin.
    FindTouchedCellsForSpheres(Position(firstCell, Frame()), {&sphere, 1}, cells);
    for (const auto& pair : cells.pairs) {
        // Touched cells may come without data, and those have nothing to report.
        if (pair.data) static_cast<CellBase*>(pair.data)->ForEachDrawObject(query, profiles, group);
    }
}

void LandscapeBlock::ComputeOcclusion(const EtherealWeenieType& weenies, const EtherealPhysicsType& physics,
                                      PackableHashTable<InstanceID, IIDArrayRecord>& things) {
    for (auto& node : things) {
        const DynArray<IIDArrayRecord::Entry>& samples = node.value.entries;
        // Without samples there is no share to compute, and the division below would be by zero;
        // the counter stays as it is.
        if (samples.IsEmpty()) continue;
        // Made anew for each thing, so the id added to the filter doesn't carry over to the next
        // one.
        LOSParameters query;
        query.CopyFilters(weenies, physics);
        (void)query.weenieFilter.AddToFirst(node.key);
        uint32_t seen = 0;
        for (const IIDArrayRecord::Entry& sample : samples) {
            // The entries hold rays in their raw bits, so the layouts of Entry and Ray must stay
            // the same.
            const Ray ray = std::bit_cast<Ray>(sample);
            uint32_t cell = FindIndoorCellAt(ray.origin);
            // A copy, because finding the outdoor cell may shift the point, while the ray must
            // keep its start as measured from this block.
            Vector place = ray.origin;
            if (!cell) {
                cell = blockId;
                (void)Position::AdjustToOutside(cell, place);
            }
            Ray fromCell = ray;
            fromCell.origin += LandDefs::BlockOffset(cell, blockId);
            query.SetStartRay(fromCell, cell);
            // Only a trace that ends Clear counts as seen; one that fails or ends Unknown counts
            // as hidden.
            seen += TraceLineOfSight(query) && query.result == LOSParameters::Result::Clear;
        }
        const float hidden = 1 - static_cast<float>(seen) / static_cast<float>(samples.Count());
        // The counter carries the bits of a float, and readers have to turn them back. With 1 of 4
        // rays clear, it holds 0.75.
        node.value.counter = std::bit_cast<uint32_t>(hidden);
    }
}
