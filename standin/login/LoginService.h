#pragma once

// Log-in and what follows it, at one port: over posts to /stateless and over lasting connections, for the accounts in
// sample/online. The same port serves the launcher's pages.

#include <memory>
#include <string>

#include "standin/Service.h"

namespace standin {

std::unique_ptr<Service> MakeLoginService(uint16_t port);
// The same before there is a game: all worlds are offline until that file is there.
std::unique_ptr<Service> MakeEarlyLoginService(uint16_t port, const std::string& openedBy);

}  // namespace standin
