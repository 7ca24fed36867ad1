#pragma once

// Messages between the game and its servers: each that arrived whole goes to the receiver of its queue, each that is
// sent to the server that its queue belongs to.

#include <array>

#include "client/net/BlobFlow.h"
#include "client/net/ReceiverData.h"

class ClientNet;

class PacketController final : public BlobReceiver {
public:
    explicit PacketController(ClientNet& clientNet);
    PacketController(const PacketController&) = delete;
    PacketController& operator=(const PacketController&) = delete;
    ~PacketController() override;

    // The one through which messages leave; null when there is none.
    static PacketController* Get() { return current; }

    // The receiver must stay as long as the controller. False when there is no such queue.
    [[nodiscard]] bool RegisterReceiver(uint16_t queueId, ReceiverData& receiver);
    // A message that nobody receives is dropped.
    void Deliver(RefHandle<NetBlob> blob) override;
    // Once a frame.
    void Service();

    // Fails without a connection to the server with this id. One that we take leave of gets nothing more.
    [[nodiscard]] bool SendBlob(RefHandle<NetBlob> blob, uint16_t recipient);
    // A number for the next message; they are never the same.
    uint64_t NextBlobStamp();

    ClientNet& GetNet() { return net; }

private:
    static inline PacketController* current = nullptr;

    ClientNet& net;
    std::array<ReceiverData*, queue_id::Last + 1> receivers{};
    uint32_t stamp = 0;
    RefHandle<NetCounter> sendCalls;
};
