#pragma once

// The presence service, at a port of its own behind those of the game.

#include <cstdint>
#include <memory>
#include <string>

#include "standin/Service.h"

namespace standin {

class PresenceService : public Service {
public:
    // Whether he does not want to hear the other one. Both by their accounts.
    virtual bool Ignores(const std::string& listener, const std::string& speaker) const = 0;
    virtual void LeaveWorld(const std::string& account) = 0;
};

std::unique_ptr<PresenceService> MakePresenceService(uint16_t gamePort);

}  // namespace standin
