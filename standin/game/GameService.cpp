/*
 * Sets up the two game servers and what hangs on them, and turns it all from one place.
 * MakeGameService binds the ports, builds the servers with their functions, and hands them to
 * GameService, which connects the talk, the data changes and the kept characters to them. A realm
 * exists only when there are things; the rest works without it. Start must succeed before the
 * service is handed out.
 */
#include "standin/game/GameService.h"

#include <cstdio>

#include "platform/CodePage.h"
#include "standin/chat/ChatWire.h"
#include "standin/game/DataShelf.h"
#include "standin/game/Realm.h"
#include "standin/game/TalkRelay.h"
#include "standin/game/Visitor.h"
#include "standin/login/Accounts.h"

namespace standin {

namespace {

class GameService final : public Service {
public:
    // Moves both servers out of the caller's array: first the one of the characters, then the
    // world's.
    GameService(std::unique_ptr<GameServer> (&servers)[2], const platform::SocketAddress& chatEngine,
                const WorldText& text)
        : characters(std::move(servers[0])),
          world(std::move(servers[1])),
          talk(*characters, chatEngine, OpenPort),
          data(*characters, ".run/changes"),
          shelf(text.characters, text.shelf) {
        shelf.ListenTo(*characters);
        shelf.ListenTo(*world);
        // Without a realm nameOf stays as it was, since NameInWorld needs one.
        if (!text.things) return;
        realm = std::make_unique<Realm>(*characters, *world, shelf, *text.things);
        talk.nameOf = [this](const std::string& account) { return NameInWorld(account); };
    }
    ~GameService() override {
        if (realm) realm->KeepAll();
    }
    bool Start(const std::string& rules) { return !realm || realm->Start(ReadRules(rules)); }

    void Turn(double now) override {
        characters->Turn(now);
        world->Turn(now);
        talk.Turn();
        data.Turn();
        // A realm is turned in place of the shelf, not along with it.
        realm ? realm->Turn(now) : shelf.Turn();
    }

private:
    // As whom he plays, if he does.
    std::string NameInWorld(const std::string& account) const {
        // The account stands in for the name of somebody who has no being in the realm.
        std::string name = account;
        realm->ForEachBeing([&](Being& each) {
            const Visitor* const visitor = each.AsVisitor();
            if (visitor && visitor->character.account == account)
                name = platform::ToUtf8(visitor->character.entry.name.AsView());
        });
        return name;
    }
    // One that cannot be had is as good as a line on which everything gets lost.
    static std::unique_ptr<platform::DatagramPort> OpenPort() {
        // Port 0 lets the system choose a free one.
        auto socket = std::make_unique<platform::UdpSocket>();
        (void)(socket->Open() && socket->Bind({platform::LocalHost, 0}));
        return socket;
    }

    // The order matters: members are made from the top down and destroyed from the bottom up, so
    // the servers are there before, and go after, all that refers to them.
    const std::unique_ptr<GameServer> characters, world;
    TalkRelay talk;
    DataShelf data;
    CharacterShelf shelf;
    std::unique_ptr<Realm> realm;
};

}  // namespace

std::unique_ptr<Service> MakeGameService(uint16_t port, const WorldText& text) {
    std::unique_ptr<GameServer> servers[2];
    for (const GameServer::Role role : {GameServer::Role::Characters, GameServer::Role::World}) {
        const bool isWorld = role == GameServer::Role::World;
        std::unique_ptr<platform::UdpSocket> sockets[2];
        for (auto& each : sockets) {
            each = std::make_unique<platform::UdpSocket>();
            // From port 9000 the characters get 9000 and 9001, the world 9002 and 9003. The second
            // of a pair is for confirmations.
            const uint16_t place = static_cast<uint16_t>(port + 2 * isWorld + (&each != sockets));
            if (each->Open() && each->Bind({platform::LocalHost, place})) continue;
            std::fprintf(stderr, "game: port %d cannot be had\n", place);
            return nullptr;
        }
        std::unique_ptr<platform::DatagramPort> line = std::move(sockets[0]);
        // Faults are put on the first socket alone; confirmations keep a plain one.
        if (text.line) line = std::make_unique<BadLine>(std::move(line), *text.line);
        servers[isWorld] = std::make_unique<GameServer>(role, std::move(line), std::move(sockets[1]));
        servers[isWorld]->isTicketOf = Accounts::IsTicketOf;
        // An empty function would throw when called, so the server's own default stays unless
        // there is one to set.
        if (text.ignores) servers[isWorld]->ignores = text.ignores;
        if (text.hasLeftWorld) servers[isWorld]->hasLeftWorld = text.hasLeftWorld;
        servers[isWorld]->tell = [](const std::string& account, const std::string& what) {
            std::printf("game: %s %s\n", account.c_str(), what.c_str());
        };
    }
    // The pointer stays good when the servers are moved into the service, since that moves their
    // owners and not the servers. The port is the world's first one from above.
    servers[0]->SetWorld(*servers[1], {platform::LocalHost, static_cast<uint16_t>(port + 2)});
    const platform::SocketAddress chat{platform::LocalHost, static_cast<uint16_t>(port + ChatPort)};
    auto service = std::make_unique<GameService>(servers, chat, text);
    // When the rules do not start, the service is destroyed here, and its destructor still calls
    // KeepAll on the realm.
    if (!service->Start(text.rules)) return nullptr;
    std::printf("game: ready at port %d\n", port);
    return service;
}

}  // namespace standin
