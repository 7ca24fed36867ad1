#pragma once

// Carries what clients in the game have to do with the chat engine: their datagrams travel as messages of the game
// connection. To the engine each looks like one who speaks to it himself.

#include "standin/game/GameServer.h"

namespace standin {

class TalkRelay {
public:
    using PortMaker = std::function<std::unique_ptr<platform::DatagramPort>()>;

    // The server that gets the clients' chat messages must live as long. Each client is given a port of his own.
    TalkRelay(GameServer& gameServer, const platform::SocketAddress& chatEngine, PortMaker portMaker);
    TalkRelay(const TalkRelay&) = delete;
    TalkRelay& operator=(const TalkRelay&) = delete;

    // Whoever is connected is in the rooms that all players share.
    void Turn();
    // Under which name, for an account: it may be another one when he speaks the next time.
    std::function<std::string(const std::string& account)> nameOf = [](const std::string& account) { return account; };

    // For talk of all kinds, of trade, and of where one is.
    static constexpr int32_t CommonRoom = 1, LastRoom = 3;

private:
    struct Place {
        std::unique_ptr<platform::DatagramPort> port;
        std::string name;
    };

    // False for messages that are no chat.
    bool Hear(const Session& client, const Message& message);
    void Carry(platform::DatagramPort& port, Session& client);
    // Whoever speaks under that name.
    bool Ignores(const Session& listener, const std::u16string& speaker);
    void Enter(platform::DatagramPort& port, const std::string& name);  // without a name he leaves

    GameServer& server;
    const platform::SocketAddress engine;
    const PortMaker makePort;
    std::map<uint64_t, Place> places;  // by the cookies of the connections
    uint32_t messages = 0;
};

}  // namespace standin
