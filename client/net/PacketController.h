#pragma once

// Hands each message that arrived whole to the receiver of its queue.

#include <array>

#include "client/net/ReceiverData.h"

class ClientNet;

class PacketController {
public:
    explicit PacketController(ClientNet& clientNet) : net(clientNet) {}
    PacketController(const PacketController&) = delete;
    PacketController& operator=(const PacketController&) = delete;

    // The receiver must stay as long as the controller. False when there is no such queue.
    [[nodiscard]] bool RegisterReceiver(uint16_t queueId, ReceiverData& receiver);
    // A message that nobody receives is dropped.
    void Deliver(RefHandle<NetBlob> blob);
    // Once a frame.
    void Service();

private:
    ClientNet& net;
    std::array<ReceiverData*, queue_id::Last + 1> receivers{};
};
