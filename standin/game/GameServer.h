#pragma once

// The game's side of the game connection: lets everybody in who speaks the right version, and keeps his session's key.
// Whoever shows a ticket must show his own; without one a client can be tried alone. One such server keeps the
// characters; it sends clients on to one that runs the world.

#include <functional>
#include <string>

#include "platform/SessionKey.h"
#include "standin/udp/UdpServer.h"

namespace standin {

class GameServer final : public UdpServer {
public:
    enum class Role : uint32_t { World = 0, Characters = 1 };

    GameServer(Role ownRole, std::unique_ptr<platform::DatagramPort> port,
               std::unique_ptr<platform::DatagramPort> confirmationPort)
        : UdpServer(Speech::Game, ownRole == Role::Characters ? 1 : 2, std::move(port), std::move(confirmationPort)),
          role(ownRole) {}

    // To whom clients are sent on when they want to play.
    void SetWorld(GameServer& server, const platform::SocketAddress& address) {
        world = &server, worldAddress = address;
    }

    std::function<bool(const std::string& account, const std::string& ticket)> isTicketOf =
        [](const auto&, const auto&) { return true; };
    const std::string& AccountOf(const Session& client) { return players[client.cookie].account; }
    // Whether he does not want to hear the other one. Both by their accounts.
    std::function<bool(const std::string& listener, const std::string& speaker)> ignores =
        [](const auto&, const auto&) { return false; };
    // He has gone back to his characters.
    std::function<void(const std::string& account)> hasLeftWorld = [](const auto&) {};
    // Answers the cookie that he will have there; 0 without a world.
    uint64_t SendIntoWorld(Session& client);
    // Of his last connection to the server of the world; 0 without one.
    uint64_t CookieInWorld(const Session& client) { return players[client.cookie].cookieInWorld; }

    // What happens, for whoever keeps a log.
    std::function<void(const std::string& account, const std::string& what)> tell = [](const auto&, const auto&) {};
    // Messages arrive deciphered. What is not heard otherwise goes back to its sender.
    std::function<void(Session& client, Message& message)> hear = [](Session& client, Message& message) {
        client.Send(message);
    };

    // He has come. What he is told here does not reach him before he knows who tells it.
    std::function<void(Session& client)> entered = [](Session&) {};
    // He goes, or has gone.
    std::function<void(Session& client)> left = [](Session&) {};

private:
    struct Player {
        std::string account;
        uint64_t cookieInWorld = 0;
        platform::SessionKey key;
    };

    uint32_t OnLogin(Session& client, std::span<const uint8_t> version, Reader data) override;
    void OnConnected(Session& client) override;
    void OnMessage(Session& client, Message& message) override;
    void OnLeft(Session& client) override;

    const Role role;
    GameServer* world = nullptr;
    platform::SocketAddress worldAddress;
    std::map<uint64_t, Player> players;  // by the cookies of their connections
    uint32_t announcements = 0;
};

}  // namespace standin
