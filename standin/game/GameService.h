#pragma once

// The game's two servers: the one that keeps the characters, and behind it the one that runs the world.

#include <cstdint>
#include <memory>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakeGameService(uint16_t port);

}  // namespace standin
