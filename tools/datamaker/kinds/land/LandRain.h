#pragma once

// Rain that shapes a land: drops run downhill, carry earth off steep ground and leave it where they slow down. Valleys,
// spurs and fans come of it.

#include "tools/datamaker/kinds/land/LandField.h"

// The same number lets the same drops fall.
void LetItRain(LandField& heights, uint32_t drops, uint32_t seed);
