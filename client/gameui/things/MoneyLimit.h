#pragma once

// How much money the player can move at once.

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/script/ScriptHost.h"
#include "core/ids/IntProperties.h"

// The rules have a limit for everybody; the other one is his own.
inline uint32_t MostMovableMoney() {
    const WeenieObject* const player = PlayerWeenie();
    const int32_t own = player ? player->GetInt(int_property::Money) : 0;
    return std::min(system_call::MostMoney(ScriptHost::Machine()), static_cast<uint32_t>(std::max(own, 0)));
}
