#pragma once

// The presence service, at a port of its own behind those of the game.

#include <cstdint>
#include <memory>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakePresenceService(uint16_t gamePort);

}  // namespace standin
