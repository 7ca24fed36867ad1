#pragma once

// What the player pays so that somebody else sells his wares.

#include <algorithm>
#include <cmath>

#include "client/gameui/common/Player.h"
#include "client/glue/calls/TradeCalls.h"

// At least one coin.
inline uint32_t ConsignmentFee(float price, uint32_t count) {
    const double fee = std::ceil(double{weenie_call::ConsignmentFee(PlayerWeenie())} * double{price} * count);
    return static_cast<uint32_t>(std::clamp(fee, 1.0, 4294967295.0));
}
