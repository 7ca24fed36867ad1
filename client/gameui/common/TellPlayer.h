#pragma once

// What the program itself has to say to somebody who plays: it stands in his chat, and for a while over the picture.

#include "client/data/text/StringInfo.h"
#include "client/events/GameEvents.h"
#include "client/gameui/common/Player.h"

inline void TellPlayer(const StringInfo& text) {
    constexpr uint32_t Error = 1;  // of the channels
    if (WeenieObject* const player = PlayerWeenie())
        player->Events().Fire(game_event::ChatArrived, *player, Error, text);
}
