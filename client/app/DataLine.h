/*
 * Carries the database's messages through the data queue: Send puts them on their way, and
 * TakeNext hands out what has arrived.
 */
#pragma once

// The road over which the database reaches the game's server.

#include "client/data/DataServer.h"
#include "client/net/ClientNet.h"
#include "client/net/GlueMessages.h"
#include "client/net/PacketController.h"
#include "client/net/ReceiverData.h"

class DataLine final : public DataServer {
public:
    explicit DataLine(ReceiverData& messages) : received(messages) {}

    bool IsConnected() const override {
        PacketController* const packets = PacketController::Get();
        return packets && packets->GetNet().FindPeer(packets->GetNet().ServerB());
    }
    bool Send(std::vector<uint8_t> message) override { return GlueMessageSender(std::move(message), queue_id::Data); }
    bool TakeNext(std::span<const uint8_t>& message) override {
        // The blob is held in current because message merely points into it; the next call ends
        // that view. When nothing waits, message stays untouched.
        current = received.TakeFirst();
        if (current) message = current->GetData();
        return static_cast<bool>(current);
    }

private:
    ReceiverData& received;
    RefHandle<NetBlob> current;
};
