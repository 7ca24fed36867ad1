/*
 * Binds a datagram socket of the local host four above the game's port, so 9000 gives 9004, and
 * runs an OnlineServer on it; the server only works while Turn is called, and a port that cannot
 * be had gives null.
 */
#include "standin/online/OnlineService.h"

#include <cstdio>

#include "standin/online/OnlineServer.h"

namespace standin {

namespace {

class OnlineService final : public Service {
public:
    explicit OnlineService(std::unique_ptr<platform::DatagramPort> port) : server(1, std::move(port)) {}
    void Turn(double now) override { server.Turn(now); }

private:
    OnlineServer server;
};

}  // namespace

std::unique_ptr<Service> MakeOnlineService(uint16_t gamePort) {
    const auto port = static_cast<uint16_t>(gamePort + 4);
    auto socket = std::make_unique<platform::UdpSocket>();
    if (!socket->Open() || !socket->Bind({platform::LocalHost, port})) {
        std::fprintf(stderr, "online: port %d cannot be had\n", port);
        return nullptr;
    }
    std::printf("online: ready at port %d\n", port);
    return std::make_unique<OnlineService>(std::move(socket));
}

}  // namespace standin
