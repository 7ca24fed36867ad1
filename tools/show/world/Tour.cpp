#include "tools/show/world/Tour.h"

#include <cstdio>

#include "client/scene/world/WorldCell.h"
#include "tools/show/land/RegionReader.h"

namespace {

constexpr uint32_t CornerCell = 0x09090001;
constexpr float Speed = 4.6f, Acceleration = 16;  // in metres and seconds, as the player runs

}  // namespace

bool Tour::Open(const std::string& dataFolder, uint32_t region) {
    if (!OpenData(database, dataFolder) || !scene.Init(makers)) return false;
    if (scene.SetRegion(region)) return true;
    std::fprintf(stderr, "%s has no region %u\n", dataFolder.c_str(), region);
    return false;
}

Position Tour::PlaceAt(const Vector& place) const {
    Position position(CornerCell, Frame(place, {}));
    (void)position.AdjustToOutside();
    return position;
}

Vector Tour::Seen(const Position& place) const {
    return place.frame.origin + LandDefs::BlockOffset(CornerCell, place.cellId);
}

void Tour::Follow(const Position& viewer, bool hasArrived) {
    do {
        database.Service(true);
        scene.UpdateViewer(viewer, std::exchange(hasArrived, false));
        scene.Update();
    } while (scene.IsLoading());
}

bool Tour::ArriveAt(const Vector& place) {
    Position position = PlaceAt(place);
    Follow(position, true);
    const LandscapeBlock* const block = scene.Landscape().FindBlock(position.cellId);
    if (!block) return false;
    if (const uint32_t room = place.z > 0 ? block->FindIndoorCellAt(position.frame.origin) : 0) {
        position.frame.origin += LandDefs::BlockOffset(room, position.cellId);
        position.cellId = room;
    } else {
        const LandCell* const cell = block->GetCell(position.cellId);
        const Polygon* const ground = cell ? cell->FindTriangleAt(position.frame.origin) : nullptr;
        if (!ground) return false;
        ground->plane.SolveZ(position.frame.origin);
    }
    return walker.PutDown(position, GetCell(position.cellId));
}

void Tour::WalkTowards(const Vector& place, float frame) {
    constexpr int Steps = 3;
    for (int i = 0; i < Steps; i++) {
        const Vector way = (place - Seen(walker.Place())).Horizontal(), pace = walker.Velocity().Horizontal();
        const Vector change = (way.Length() > Speed * frame ? way.Normalized() * Speed : way / frame) - pace;
        const float most = Acceleration * frame;
        walker.Walk(pace + (change.Length() > most ? change.Normalized() * most : change), frame);
    }
    Follow(walker.Place(), false);
}
