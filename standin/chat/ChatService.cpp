/*
 * Puts the chat server among the program's services: opens its socket, and hands each turn on to
 * it.
 */
#include "standin/chat/ChatService.h"

#include <cstdio>

#include "standin/chat/ChatServer.h"

namespace standin {

namespace {

// Owns the server, which in turn owns the socket. The time is not needed, since nothing in the
// chat runs by the clock.
class ChatService final : public Service {
public:
    explicit ChatService(std::unique_ptr<platform::DatagramPort> port) : server(std::move(port)) {}
    void Turn(double) override { server.Turn(); }

private:
    ChatServer server;
};

}  // namespace

std::unique_ptr<Service> MakeChatService(uint16_t gamePort) {
    // Counted from the game's port: 7304 gives 7312.
    const auto port = static_cast<uint16_t>(gamePort + ChatPort);
    auto socket = std::make_unique<platform::UdpSocket>();
    // Bound to the local host's address. On failure the reason goes to stderr, and null tells the
    // caller that there is no service.
    if (!socket->Open() || !socket->Bind({platform::LocalHost, port})) {
        std::fprintf(stderr, "chat: port %d cannot be had\n", port);
        return nullptr;
    }
    std::printf("chat: ready at port %d\n", port);
    return std::make_unique<ChatService>(std::move(socket));
}

}  // namespace standin
