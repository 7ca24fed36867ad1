#pragma once

// The keys by which the player goes from one to the next of those who are around him: things, people, foes and so on,
// each in the order of their distance.

#include "core/InstanceID.h"

class WeenieObject;

// False when the key has another meaning, or when there is nobody else.
[[nodiscard]] bool FindTarget(uint32_t action, const WeenieObject& player, InstanceID& target);
