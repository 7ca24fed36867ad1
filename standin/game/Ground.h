#pragma once

// Places in metres from the south-west corner of the land that one can enter, as its texts have them (lanthorp.things),
// and where the ground lies there.

#include "client/data/DataID.h"
#include "core/math/Position.h"

namespace standin::ground {

// The way ahead in degrees. Cell 0 outside of the world.
Position PlaceAt(float x, float y, float heading, float above = 0);
// In a room of a house or a mine, known by its source, in metres as the rooms' texts have them. Cell 0 when it stands
// nowhere.
Position PlaceInRoom(DataID room, const Vector& point, float heading);
// Where there is none, or under a roof, the place stays.
void Settle(Position& place);
// Of the water above it, in metres. 0 where it is dry.
float DepthAt(const Position& place);
// Whether people can stand there, as the map of ways tells.
bool IsOpen(const Position& place);

}  // namespace standin::ground
