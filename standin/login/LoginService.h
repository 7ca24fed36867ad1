#pragma once

// Log-in and what follows it, at one port: over posts to /stateless and over lasting connections, for the accounts in
// sample/online. The same port serves the launcher's pages.

#include <memory>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakeLoginService(uint16_t port);

}  // namespace standin
