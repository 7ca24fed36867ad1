#pragma once

// The game's two servers: the one that keeps the characters, and behind it the one that runs the world.

#include <cstdint>
#include <memory>

#include "standin/Service.h"
#include "standin/game/WorldTale.h"

namespace standin {

// The tale is what happens in the world.
std::unique_ptr<Service> MakeGameService(uint16_t port, std::vector<TaleMessage> tale = {});

}  // namespace standin
