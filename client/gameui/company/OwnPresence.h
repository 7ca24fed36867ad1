#pragma once

#include "client/glue/game/GameServices.h"

// The presence service, where the player's friends and those who help him are; null without one.
inline Presence* OwnPresence() {
    const GameServices* const services = GameServices::OfGame();
    return services ? services->presence : nullptr;
}
