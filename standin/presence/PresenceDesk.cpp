#include "standin/presence/PresenceDesk.h"

#include <cstdio>

#include "standin/http/HttpServer.h"
#include "standin/login/Accounts.h"
#include "standin/presence/PresenceServer.h"

namespace standin {

namespace {

class PresenceDesk final : public Service {
public:
    PresenceDesk() {
        if (!accounts.Load(Accounts::FindFolder()))
            std::printf("presence: without accounts.ini there are no keepers\n");
        server.issueTicket = [this](const std::string& name, const std::string& proof) {
            if (proof.empty()) return accounts.IssueTicket({name, {}, {}}, false);
            const Account* const account = accounts.Check({Credentials::Ticket, name, proof});
            return account ? accounts.IssueTicket(*account) : std::string();
        };
        server.isTicketOf = Accounts::IsTicketOf;
        server.isKeeper = [this](const std::string& name, const std::string& ticket) {
            const Account* const account = accounts.Check({Credentials::Ticket, name, ticket});
            return account && account->isKeeper;
        };
        server.KeepListsIn(".run/friends.txt");
        server.tell = [](const std::string& what) { std::printf("presence: %s\n", what.c_str()); };
        http.Serve("/presence", [this](const HttpRequest& request) {
            PresencePost post;
            if (!post.Read(request.body)) return HttpReply{.status = 400};
            return HttpReply{.body = server.Answer(post, now).Write(), .type = "application/octet-stream"};
        });
    }
    bool Open(uint16_t port) { return http.Open(port); }
    void Turn(double time) override {
        now = time;
        http.Turn();
        server.Turn(now);
    }

private:
    Accounts accounts;
    PresenceServer server;
    HttpServer http;
    double now = 0;
};

}  // namespace

std::unique_ptr<Service> MakePresenceService(uint16_t gamePort) {
    const auto port = static_cast<uint16_t>(gamePort + PresencePort);
    auto service = std::make_unique<PresenceDesk>();
    if (!service->Open(port)) {
        std::fprintf(stderr, "presence: port %d cannot be had\n", port);
        return nullptr;
    }
    std::printf("presence: ready at port %d\n", port);
    return service;
}

}  // namespace standin
