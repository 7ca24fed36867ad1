#pragma once

// The library's own network: datagrams to and from one chat engine. What is sent waits for the next Pump.

#include <array>
#include <memory>

#include "online/InterfaceObject.h"
#include "online/RingQueue.h"
#include "online/SmartBuffer.h"
#include "platform/UdpSocket.h"
#include "talkclient/ITalkClient.h"

namespace online {

class ChatNetwork final : public InterfaceObject<IChatNetwork> {
public:
    static constexpr uint32_t LongestDatagram = 16384;  // either way

    // Everything that arrives goes to the client, which must live longer.
    explicit ChatNetwork(ITalkClient& talkClient) : client(talkClient) {}

    // A dotted address. Failures stand in the log.
    [[nodiscard]] bool SetEngineAddress(const char* text, uint16_t port);
    [[nodiscard]] bool Open();
    // In the place of a socket.
    void Open(std::unique_ptr<platform::DatagramPort> link) { port = std::move(link); }

    Result Send(uint32_t length, const uint8_t* bytes) override;
    Result Pump() override;

private:
    bool SendQueued();
    bool ReceiveWaiting();

    ITalkClient& client;
    platform::SocketAddress engine;
    std::unique_ptr<platform::DatagramPort> port;
    RingQueue<SmartBuffer> queue{100};
    std::array<uint8_t, LongestDatagram + 1> room;  // with a byte that tells what is too long
};

}  // namespace online
