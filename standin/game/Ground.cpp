/*
 * Turns coordinates from texts into positions in the world, and answers what the land is like at a
 * position. PlaceAt finds the outdoor cell and lets Settle set the height; PlaceInRoom looks the
 * room up in a map that FindRooms makes from the whole region. A position with cell 0 means that
 * there is no such place, so callers must look at the cell first.
 */
#include "standin/game/Ground.h"

#include <algorithm>
#include <map>

#include "client/data/FetchData.h"
#include "client/physics/paths/PathMap.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/world/WorldCell.h"

namespace standin::ground {

namespace {

// Those of the whole region, by their meshes.
std::map<DataID, Position> FindRooms() {
    std::map<DataID, Position> rooms;
    const RefHandle<RgnData>& region = RgnData::CurrentRegion();
    for (int32_t block = 0; region && block < region->blocksX * region->blocksY; block++) {
        // Blocks are counted row by row: with 10 in a row, block 23 has x 3 and y 2. Without a
        // region the loop does not begin, and the map stays empty.
        const int32_t x = block % region->blocksX, y = block / region->blocksX;
        const auto id = static_cast<DataID>(x << LandDefs::BlockXShift | y) << LandDefs::BlockShift;
        const auto land = FetchData<LandBlock>(id | LandDefs::LandBlockIndex);
        const auto info =
            land && land->blockInfoId ? FetchData<LandBlockInfo>(land->blockInfoId) : RefHandle<LandBlockInfo>();
        for (const DataID cell : info ? info->cellIds : std::vector<DataID>()) {
            const auto found = FetchData<WorldCell>(cell);
            // When several cells use the same mesh, the first one found keeps its place.
            if (found) rooms.try_emplace(found->meshId, found->position);
        }
    }
    return rooms;
}

}  // namespace

Position PlaceAt(float x, float y, float heading, float above) {
    constexpr uint32_t Corner = 0x09090001;
    Position place(Corner, Frame({x, y, 0}, Quaternion::Identity));
    // Must come before Settle, which fetches the land by the cell. The corner is merely where the
    // search begins.
    if (!place.AdjustToOutside()) return {};
    place.SetHeading(Heading(heading));
    Settle(place);
    // Added last, because Settle replaces the height.
    place.frame.origin.z += above;
    return place;
}

Position PlaceInRoom(DataID room, const Vector& point, float heading) {
    // Made at the first call and kept until the program ends, so the region must be there by then.
    static const std::map<DataID, Position> rooms = FindRooms();
    const auto found = rooms.find(room);
    if (found == rooms.end()) return {};
    Position place = found->second;
    place.frame.origin = found->second.frame.LocalToGlobal(point);
    // The heading counts from the room's own: 45 in a room that is turned by 90 gives 135.
    place.SetHeading(Heading(found->second.frame.GetHeading().GetDegrees() + heading));
    return place;
}

void Settle(Position& place) {
    if (!LandDefs::IsOutdoor(place.cellId)) return;
    const auto land = FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex);
    Plane below;
    Vector& origin = place.frame.origin;
    // Solves the plane's equation for z: the normal 0, 0, 1 with d -12 gives the height 12. An
    // upright plane has no single height and would divide by zero.
    if (land && land->FindGround(origin, below) && below.normal.z > 0)
        origin.z = -(below.normal.x * origin.x + below.normal.y * origin.y + below.d) / below.normal.z;
}

float DepthAt(const Position& place) {
    const auto land = LandDefs::IsOutdoor(place.cellId) ? FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex)
                                                        : RefHandle<LandBlock>();
    if (!land) return 0;
    land->PrepareSurfaces();
    // With the water at 10, a place at 8 is 2 deep, and one at 11 is dry.
    return land->hasWater ? std::max(land->WaterLevel() - place.frame.origin.z, 0.0f) : 0;
}

bool IsOpen(const Position& place) {
    constexpr float Near = 0.2f;
    const auto map = FetchData<PathMap>(PathMap::IdForCell(place.cellId));
    // Where there is no map, or the cell has no grounds in it, nobody can stand.
    const PathGrounds* const here = map ? map->GroundsOfCell(place.cellId) : nullptr;
    return here && std::ranges::any_of(here->grounds, [&](const PathGround& ground) {
               return ground.DistanceTo(place.frame.origin) < Near;
           });
}

}  // namespace standin::ground
