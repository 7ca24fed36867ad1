#pragma once

// What the launcher knows of worlds by their names: where their people come from, and whether these fight each other.

#include <vector>

#include "launcher/app/agent/LWorldCandidate.h"

namespace launcher {

enum class Continent : uint8_t { America = 0, Europe = 1, Test = 2 };

bool IsWorldOf(Continent continent, const std::u16string& world);

// Leaves the worlds of a continent, each with its description, by name and the hostile ones last. `hints` has the
// descriptions: worlds where players fight players, where kingdoms fight kingdoms, of German and of French speakers.
void DecorateWorlds(std::vector<LWorldCandidate>& worlds, Continent continent, const std::u16string (&hints)[4]);

}  // namespace launcher
