#pragma once

// A server for the online libraries, beside those of the game.

#include <cstdint>
#include <memory>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakeOnlineService(uint16_t port);

}  // namespace standin
