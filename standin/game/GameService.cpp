#include "standin/game/GameService.h"

#include <algorithm>
#include <cstdio>

#include "standin/chat/ChatWire.h"
#include "standin/game/CharacterShelf.h"
#include "standin/game/DataShelf.h"
#include "standin/game/TalkRelay.h"
#include "standin/login/Accounts.h"

namespace standin {

namespace {

class GameService final : public Service {
public:
    GameService(std::unique_ptr<GameServer> (&servers)[2], const platform::SocketAddress& chatEngine,
                const Bytes& characterSet, std::vector<TaleMessage> told)
        : characters(std::move(servers[0])),
          world(std::move(servers[1])),
          talk(*characters, chatEngine, OpenPort),
          data(*characters, ".run/changes"),
          shelf(characterSet),
          tale(*characters, *world, std::move(told)) {
        shelf.ListenTo(*characters);
        shelf.ListenTo(*world);
    }

    void Turn(double now) override {
        characters->Turn(now);
        world->Turn(now);
        talk.Turn();
        data.Turn();
        tale.Turn(now);
    }

private:
    // One that cannot be had is as good as a line on which everything gets lost.
    static std::unique_ptr<platform::DatagramPort> OpenPort() {
        auto socket = std::make_unique<platform::UdpSocket>();
        (void)socket->Open();
        return socket;
    }

    const std::unique_ptr<GameServer> characters, world;
    TalkRelay talk;
    DataShelf data;
    CharacterShelf shelf;
    WorldTale tale;
};

// What is told before anybody is in the world.
Bytes TakeCharacterSet(std::vector<TaleMessage>& tale) {
    constexpr uint32_t Characters = 0x10055;
    const auto found =
        std::ranges::find(tale, Characters, [](const TaleMessage& each) { return Reader(each.data).Take<uint32_t>(); });
    if (found == tale.end()) return {};
    Bytes message = std::move(found->data);
    tale.erase(found);
    return message;
}

}  // namespace

std::unique_ptr<Service> MakeGameService(uint16_t port, std::vector<TaleMessage> tale) {
    std::unique_ptr<GameServer> servers[2];
    for (const GameServer::Role role : {GameServer::Role::Characters, GameServer::Role::World}) {
        const bool isWorld = role == GameServer::Role::World;
        std::unique_ptr<platform::UdpSocket> sockets[2];
        for (auto& each : sockets) {
            each = std::make_unique<platform::UdpSocket>();
            const uint16_t place = static_cast<uint16_t>(port + 2 * isWorld + (&each != sockets));
            if (each->Open() && each->Bind({0, place})) continue;
            std::fprintf(stderr, "game: port %d cannot be had\n", place);
            return nullptr;
        }
        servers[isWorld] = std::make_unique<GameServer>(role, std::move(sockets[0]), std::move(sockets[1]));
        servers[isWorld]->isTicketOf = Accounts::IsTicketOf;
        servers[isWorld]->tell = [](const std::string& account, const std::string& what) {
            std::printf("game: %s %s\n", account.c_str(), what.c_str());
        };
    }
    servers[0]->SetWorld(*servers[1], {platform::LocalHost, static_cast<uint16_t>(port + 2)});
    std::printf("game: ready at port %d\n", port);
    const Bytes characterSet = TakeCharacterSet(tale);
    return std::make_unique<GameService>(
        servers, platform::SocketAddress{platform::LocalHost, static_cast<uint16_t>(port + ChatPort)}, characterSet,
        std::move(tale));
}

}  // namespace standin
