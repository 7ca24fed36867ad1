/*
 * Once a frame, copies the player's position, lets the doors look at it and, when the body has
 * taken a step, plays a sound chosen by the ground there. The object is itself the source of its
 * sounds and answers with the copied position. They are therefore stopped before it goes.
 */
#include "client/app/start/PlayerSteps.h"

#include "client/app/start/WalkingSounds.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/LandscapeBlock.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/sound/SoundSystem.h"
#include "core/Random.h"

namespace {

DataID StepOn(const Position& place) {
    using namespace walking_sounds;
    CellBase* const cell = GetCell(place.cellId);
    LandCell* const square = cell ? cell->AsOutdoorCell() : nullptr;
    if (!square) return FindInRoom(OnFloor, place.cellId);
    if (!square->owner || !square->owner->Land()) return 0;
    Plane water;
    // A negative distance means that the feet are below the water's surface, which goes before the
    // kind of ground.
    if (square->GetWaterPlane(water) && water.Distance(place.frame.origin) < 0) return Find(InWater);
    int32_t x, y;
    const bool isKnown = square->owner->NearestVertex(place.frame.origin, x, y);
    // Without a known vertex the sound of terrain type 0 serves.
    return Find(OnLand + (isKnown ? square->owner->Land()->GetTerrainType(x, y) : 0));
}

}  // namespace

PlayerSteps::~PlayerSteps() {
    sound.StopSoundsOfSource(this);
}

void PlayerSteps::Update() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    PlayerBody* const body = objects ? objects->Player() : nullptr;
    if (!body || !body->IsInWorld()) return;
    place = body->GetPosition();
    doors.Update(place);
    const DataID step = body->TakeStep() ? StepOn(place) : 0;
    if (step == 0) return;
    (void)sound.PlaySound({.id = step, .source = this, .volume = 0.3f, .pitch = RandomFloat(0.94f, 1.06f)});
}
