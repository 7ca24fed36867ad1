#pragma once

// What the server of the world tells each player who comes into it: the same messages, one after the other, from the moment at
// which he asked for it. Whoever asks again for an object is told once more how it appeared.

#include <map>
#include <string>
#include <vector>

#include "standin/game/GameServer.h"

namespace standin {

struct TaleMessage {
    double pause = 0;   // before it, in seconds
    uint32_t kind = 0;  // the upper half of the message's id
    std::vector<uint8_t> data;
};

class WorldTale {
public:
    // Both servers must live as long.
    WorldTale(GameServer& characterServer, GameServer& worldServer, std::vector<TaleMessage> told);
    WorldTale(const WorldTale&) = delete;
    WorldTale& operator=(const WorldTale&) = delete;

    void Turn(double now);

private:
    struct Listener {
        size_t heard = 0;  // messages
        double nextTime;
    };

    void Send(Session& client, const TaleMessage& message);
    void Repeat(Session& client, uint64_t object);

    GameServer& world;
    const std::vector<TaleMessage> messages;
    std::set<std::string> players;           // accounts that have asked
    std::map<uint64_t, Listener> listeners;  // by the cookies of their connections to the world
    uint32_t sent = 0;
};

}  // namespace standin
