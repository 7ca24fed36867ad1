#pragma once

// Hears how the game connection fares.

#include "client/net/NetErrorRecord.h"
#include "transport/NetStatistics.h"

enum class NetEvent : uint32_t {
    LoginSent = 1,         // a: which attempt, b: of how many
    ConfirmationSent = 2,  // a: which
    Connected = 3,
    ConnectFailed = 4,  // or the character's server said farewell; the record says why
    ServerLeft = 5,     // the game's server said farewell, or one that we were referred to never answered
};

class NetworkListener {
public:
    virtual ~NetworkListener() = default;

    virtual void OnStatistics(const transport::NetStatistics& /*statistics*/) {}
    virtual void OnNetEvent(NetEvent /*event*/, uint32_t /*a*/, uint32_t /*b*/, const NetErrorRecord& /*why*/) {}
    // Right before the server is asked to let the player in: what it sends from now on belongs to his world.
    virtual void OnEnterWorld() {}
    // What was connected no longer is, and the network object with it: a new connection needs a new one.
    virtual void OnConnectionLost() {}
};
