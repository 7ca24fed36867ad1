#pragma once

// By which road the register hands on the server's messages that it has kept, and asks for what it lacks. The router of
// game messages implements it.

#include "core/InstanceID.h"

class NetBlob;

class IMessageRouter {
public:
    // As if it had just come.
    virtual void Route(NetBlob& message) = 0;
    // To its handler, at once.
    virtual bool DispatchBlob(NetBlob& message) = 0;
    // Forgets what it holds itself, and that the player is in the world.
    virtual void ClearHeld() = 0;
    // The server is to tell of that object anew.
    virtual void AskForObject(InstanceID id) = 0;

protected:
    ~IMessageRouter() = default;
};
