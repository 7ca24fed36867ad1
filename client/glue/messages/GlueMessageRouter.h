#pragma once

// Brings the server's game messages to those whom they concern, once they may be handled. Before the player has asked
// to enter the world, none may, and they are dropped.

#include "client/glue/messages/GlueMessageTable.h"
#include "client/net/ReceiverData.h"

class GlueMessageRouter {
public:
    explicit GlueMessageRouter(ReceiverData& receivedBlobs) : received(receivedBlobs) {}
    GlueMessageRouter(const GlueMessageRouter&) = delete;
    GlueMessageRouter& operator=(const GlueMessageRouter&) = delete;
    virtual ~GlueMessageRouter() = default;

    // Once a frame, after the network.
    void Pump();

    // To the handler of the id that it begins with; one that is too short for an id has 0.
    bool DispatchBlob(NetBlob& blob);

private:
    ReceiverData& received;
    GlueMessageTable table;
};
