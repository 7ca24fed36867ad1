#pragma once

// Hears what happens to the player, for as long as he is there.

#include "client/events/GameEvents.h"
#include "client/gameui/common/Player.h"
#include "client/objects/WeenieObject.h"

class PlayerListener : public GameEventListener {
protected:
    // Nothing is heard before the server has told of him.
    template <class... Events>
    void ListenToPlayer(const Events&... events) {
        WeenieObject* const player = PlayerWeenie();
        if (!player) return;
        (player->Events().Register(events, *this), ...);
        player->Events().Register(game_event::ObjectLeft, *this);
    }

private:
    void OnObjectLeft(WeenieObject& source, bool /*isKept*/) override { source.Events().UnregisterAll(*this); }
};
