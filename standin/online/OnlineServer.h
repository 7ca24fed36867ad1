#pragma once

// The other side of the online libraries' connection: lets everybody in who speaks the right version.

#include <functional>

#include "standin/udp/UdpServer.h"

namespace standin {

class OnlineServer final : public UdpServer {
public:
    OnlineServer(uint16_t ownId, std::unique_ptr<platform::DatagramPort> port)
        : UdpServer(Speech::Online, ownId, std::move(port)) {}

    // What is not heard otherwise goes back to its sender.
    std::function<void(Session& client, Message& message)> hear = [](Session& client, Message& message) {
        client.Send(message);
    };

private:
    uint32_t OnLogin(Session& client, std::span<const uint8_t> version, Reader data) override;
    void OnConnected(Session& client) override;
    void OnMessage(Session& client, Message& message) override { hear(client, message); }

    static inline uint32_t switches = 0;  // of all servers, as the newest wins
};

}  // namespace standin
