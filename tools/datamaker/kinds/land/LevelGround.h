#pragma once

// Where a thing has rooms, the ground is level: a floor lies just above it, and nothing grows through the boards.

#include "tools/datamaker/kinds/land/LandField.h"
#include "tools/datamaker/kinds/land/Things.h"

// `heights` are indices into the landscape's table, by vertex.
void LevelGround(const std::vector<Thing>& things, const LandGrid& grid, std::vector<uint8_t>& heights);
