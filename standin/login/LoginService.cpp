#include "standin/login/LoginService.h"

#include <cstdio>

#include "platform/File.h"
#include "standin/login/LoginServer.h"
#include "standin/login/StatelessDoor.h"

namespace standin {

namespace {

class LoginService final : public Service {
public:
    explicit LoginService(std::unique_ptr<platform::DatagramPort> port) : server(1, std::move(port), accounts, desk) {
        http.Serve("/stateless", [this](const HttpRequest& request) { return door.Answer(request); });
        http.Serve("/news/", [this](const HttpRequest&) {
            HttpReply reply{.type = "text/html; charset=utf-8"};
            if (!platform::ReadWholeFile(folder + "/news/index.html", reply.body)) reply.status = 404;
            return reply;
        });
    }
    bool Open(uint16_t port) {
        desk.patchAddress = "127.0.0.1:" + std::to_string(port);
        return accounts.Load(folder) && http.Open(port);
    }
    void Turn(double now) override {
        http.Turn();
        server.Turn(now);
    }

private:
    const std::string folder = Accounts::FindFolder();
    Accounts accounts;
    Desk desk{accounts};
    StatelessDoor door{accounts, desk};
    HttpServer http;
    LoginServer server;
};

}  // namespace

std::unique_ptr<Service> MakeLoginService(uint16_t gamePort) {
    const auto port = static_cast<uint16_t>(gamePort + 6);
    auto socket = std::make_unique<platform::UdpSocket>();
    if (socket->Open() && socket->Bind({0, port})) {
        auto service = std::make_unique<LoginService>(std::move(socket));
        if (service->Open(port)) {
            std::printf("login: ready at port %d\n", port);
            return service;
        }
    }
    std::fprintf(stderr, "login: port %d cannot be had, or there are no accounts in sample/online\n", port);
    return nullptr;
}

}  // namespace standin
