/*
 * Drives one person through the land frame by frame, with a clock that moves only when told. Open
 * has to succeed first, as it makes the person and chooses the region. ArriveAt then loads the
 * surroundings and sets him down, and WalkTowards or Stand give him input and let frames pass.
 * Each frame ends in Follow, which holds everything up until the scene has loaded, so results do
 * not depend on the speed of the disk.
 */
#include "tools/show/world/Tour.h"

#include <algorithm>
#include <cstdio>

#include "client/scene/world/WorldCell.h"
#include "core/GameClock.h"
#include "tools/show/land/RegionReader.h"

namespace {

constexpr uint32_t CornerCell = 0x09090001;
constexpr int Frames = 3;  // at a time

}  // namespace

bool Tour::Open(const std::string& dataFolder, uint32_t region) {
    GameClock::Restart();
    if (!OpenData(database, dataFolder) || !scene.Init(makers)) return false;
    person = MakeLocalPlayer();
    if (person && scene.SetRegion(region)) return true;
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
    // Runs at least once, even with nothing to load. Only the first pass reports an arrival; the
    // others just let the loading go on.
    do {
        database.Service(true);
        scene.UpdateViewer(viewer, std::exchange(hasArrived, false));
        scene.Update();
    } while (scene.IsLoading());
}

bool Tour::ArriveAt(const Vector& place) {
    Position position = PlaceAt(place);
    // The block can be looked up only after this.
    Follow(position, true);
    const LandscapeBlock* const block = scene.Landscape().FindBlock(position.cellId);
    if (!block) return false;
    // A height of 0 or less means the ground, even where a room lies there.
    if (const uint32_t room = place.z > 0 ? block->FindIndoorCellAt(position.frame.origin) : 0) {
        // The room may belong to another block, so the origin is moved into that block's
        // coordinates before the cell changes.
        position.frame.origin += LandDefs::BlockOffset(room, position.cellId);
        position.cellId = room;
    } else {
        const LandCell* const cell = block->GetCell(position.cellId);
        const Polygon* const ground = cell ? cell->FindTriangleAt(position.frame.origin) : nullptr;
        if (!ground) return false;
        ground->plane.SolveZ(position.frame.origin);
    }
    return person->PlaceAt(position, true);
}

void Tour::PassFrame(double seconds) {
    // The standing clock goes first, since the game clock takes its time from it.
    clock.Pass(seconds);
    GameClock::Update();
    Follow(person->GetPosition(), false);
}

void Tour::Stand() {
    person->GetMovementController()->SetMotionInput({});
    for (int i = 0; i < Frames; i++)
        PassFrame(Frame60);
}

void Tour::WalkTowards(const Vector& place, double frame) {
    constexpr float Near = 0.5f;  // where he slows down
    for (int i = 0; i < Frames; i++) {
        const Vector way = (place - Seen(person->GetPosition())).Horizontal();
        person->FaceAtOnce(Heading::FromOffset(way));
        // Full speed from half a metre on, less below it: 0.25 m away gives 0.5. The way is
        // measured anew in each frame, so he does not run past the goal at full speed.
        person->GetMovementController()->SetMotionInput({0, std::min(way.Length() / Near, 1.0f), 0});
        person->SetUpdateMotion(true);
        PassFrame(frame);
    }
}
