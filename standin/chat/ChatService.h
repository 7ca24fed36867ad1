#pragma once

// The chat engine, at a port of its own behind those of the game.

#include <cstdint>
#include <memory>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakeChatService(uint16_t gamePort);

}  // namespace standin
