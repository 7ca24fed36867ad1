#pragma once

// Which ground the hills leave in the sun. The client knows eight places of the sun, and shows the shadows of the one
// that is nearest to where it stands; each place gets those of the hours in which it is shown.

#include "client/scene/sky/DydData.h"
#include "tools/datamaker/kinds/land/LandField.h"

// A bit for each place of the sun, set where the ground is lit.
std::vector<uint8_t> FindSunlight(const LandField& heights, const DydData& day);
