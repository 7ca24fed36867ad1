/*
 * Hears posts over HTTP at a port of its own and hands them to the presence server, while the
 * accounts decide who gets a ticket and who is a keeper. MakePresenceService builds it and opens
 * the port, and gives null when that fails. From then on the owner has to call Turn again and
 * again: it sets the clock, lets the HTTP side work, and then has the server write its lists and
 * drop the silent.
 */
#include "standin/presence/PresenceDesk.h"

#include <cstdio>

#include "standin/http/HttpServer.h"
#include "standin/login/Accounts.h"
#include "standin/presence/PresenceServer.h"

namespace standin {

namespace {

class PresenceDesk final : public PresenceService {
public:
    PresenceDesk() {
        if (!accounts.Load(Accounts::FindFolder()))
            std::printf("presence: without accounts.ini there are no keepers\n");
        // Players show their tickets to the game's server, where others may hear them: so these prove nothing here, and
        // tell no more than a name.
        server.issueTicket = [this](const std::string& name, const std::string& proof) {
            // Refusal is an empty string. The server opens a session even then, but ShowTicket
            // fails in it, so he stays unknown.
            const bool isWelcome = proof.empty() || accounts.Check({Credentials::Password, name, proof});
            return isWelcome ? accounts.IssueTicket({name, {}, {}}, false) : std::string();
        };
        server.isKeeper = [this](const std::string& name, const std::string& proof) {
            const Account* const account = accounts.Check({Credentials::Password, name, proof});
            return account && account->isKeeper;
        };
        server.KeepListsIn(".run/friends.txt");
        server.tell = [](const std::string& what) { std::printf("presence: %s\n", what.c_str()); };
        http.Serve("/presence", [this](const HttpRequest& request) {
            const std::string answer = server.Hear(request.body, now);
            if (answer.empty()) return HttpReply{.status = 400};
            return HttpReply{.body = answer, .type = "application/octet-stream"};
        });
    }
    bool Open(uint16_t port) { return http.Open(port, true); }
    void Turn(double time) override {
        // Set first, as the handler of posts passes this time on to the server.
        now = time;
        http.Turn();
        server.Turn(now);
    }
    bool Ignores(const std::string& listener, const std::string& speaker) const override {
        return server.Ignores(listener, speaker);
    }
    void LeaveWorld(const std::string& account) override { server.LeaveWorld(account); }

private:
    Accounts accounts;
    PresenceServer server;
    // Declared after what its handler reaches through this, so it is destroyed before them.
    HttpServer http;
    double now = 0;
};

}  // namespace

std::unique_ptr<PresenceService> MakePresenceService(uint16_t gamePort) {
    // PresencePort is a distance from the game's port, not a port itself.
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
