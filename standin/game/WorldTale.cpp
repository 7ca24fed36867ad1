/*
 * Plays one list of messages to each client of the world server whose account has asked the
 * character server to enter. The constructor wraps the hear callback of both servers: one notes
 * the account, the other catches requests for an object, and whatever is neither goes on to the
 * callback that was there before. Turn then sends what is due, from a place in the list kept by
 * connection cookie.
 */
#include "standin/game/WorldTale.h"

namespace standin {

namespace {

constexpr uint16_t WorldQueue = 1;
constexpr uint32_t EnterWorld = 0x1002B, CreateObject = 0x10058, AskForObject = 0x1008F, DeleteObject = 0x100C2;

}  // namespace

WorldTale::WorldTale(GameServer& characterServer, GameServer& worldServer, std::vector<TaleMessage> told)
    : world(worldServer), messages(std::move(told)) {
    characterServer.hear = [&characterServer, this, others = characterServer.hear](Session& client, Message& message) {
        if (Reader(message.data).Take<uint32_t>() != EnterWorld) return others(client, message);
        const std::string& account = characterServer.AccountOf(client);
        characterServer.tell(account, "enters the world");
        players.insert(account);
        // Without its listener, a connection still open from an earlier visit would hear the list
        // from the start again.
        for (const auto& [id, before] : world.Clients()) {
            if (world.AccountOf(*before) == account) listeners.erase(before->cookie);
        }
    };
    world.hear = [this, others = world.hear](Session& client, Message& message) {
        Reader reader(message.data);
        if (reader.Take<uint32_t>() != AskForObject) return others(client, message);
        Repeat(client, reader.Take<uint64_t>());
    };
}

void WorldTale::Turn(double now) {
    for (const auto& [id, client] : world.Clients()) {
        if (!client->isConfirmed || !players.contains(world.AccountOf(*client))) continue;
        auto& [heard, nextTime] = listeners.try_emplace(client->cookie, 0, now).first->second;
        // Pauses add up from the time planned, not from now, so a late Turn catches up: from 10,
        // pauses of 1 and 2 fall due at 11 and 13, and a Turn at 14 sends both.
        while (heard < messages.size() && nextTime + messages[heard].pause <= now) {
            nextTime += messages[heard].pause;
            Send(*client, messages[heard++]);
        }
    }
}

void WorldTale::Send(Session& client, const TaleMessage& message) {
    Message copy;
    copy.id = uint64_t{message.kind} << 32 | ++sent;
    copy.queue = WorldQueue;
    copy.data = message.data;
    client.Send(copy);
}

// Only what the player has heard of, and what is still there.
void WorldTale::Repeat(Session& client, uint64_t object) {
    const TaleMessage* appearance = nullptr;
    // The last word on the object counts: a deletion clears what an earlier creation had set.
    for (size_t i = 0; i < listeners[client.cookie].heard; i++) {
        Reader reader(messages[i].data);
        const auto id = reader.Take<uint32_t>();
        if ((id != CreateObject && id != DeleteObject) || reader.Take<uint64_t>() != object) continue;
        appearance = id == CreateObject ? &messages[i] : nullptr;
    }
    if (appearance) Send(client, *appearance);
}

}  // namespace standin
