/*
 * Plays a sound for each step that the player's body reports, chosen by the ground beneath it.
 * Update is meant to be called regularly: it fetches the player, notes the position and asks for a
 * step, and GroundUnder then picks the key by which the sound is looked up. A slightly random
 * pitch keeps the steps from sounding all alike.
 */
#include "client/app/PlayerSteps.h"

#include "client/data/FetchData.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/LandscapeBlock.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/sound/SoundSystem.h"
#include "core/Random.h"

namespace {

// A map from the land's kinds of ground to sounds, and what is heard where there is none.
constexpr uint32_t Steps = 0x40FF0003, OnFloor = 0x100, InWater = 0x101, OnLand = 0x200;

uint32_t GroundUnder(const Position& place) {
    CellBase* const cell = GetCell(place.cellId);
    LandCell* const square = cell ? cell->AsOutdoorCell() : nullptr;
    // Indoors, or where the land is not loaded, it counts as a floor.
    if (!square || !square->owner) return OnFloor;
    Plane water;
    if (square->GetWaterPlane(water) && water.Distance(place.frame.origin) < 0) return InWater;
    int32_t x, y;
    const bool isKnown = square->owner->NearestVertex(place.frame.origin, x, y);
    // Ground of type 5 gives 0x205; without a known vertex it is type 0, thus 0x200.
    return OnLand + (isKnown ? square->owner->Land()->GetTerrainType(x, y) : 0);
}

}  // namespace

PlayerSteps::~PlayerSteps() {
    // The sounds carry this object's address as their source, so they must end with it.
    sound.StopSoundsOfSource(this);
}

void PlayerSteps::Update() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    PlayerBody* const body = objects ? objects->Player() : nullptr;
    if (!body || !body->IsInWorld()) return;
    // Noted before the question about the step, so it stays current between steps too.
    place = body->GetPosition();
    if (!body->TakeStep()) return;
    (void)sound.PlaySound({.id = MapDataID(GroundUnder(place), Steps),
                           .source = this,
                           .volume = 0.3f,
                           .pitch = RandomFloat(0.94f, 1.06f)});
}
