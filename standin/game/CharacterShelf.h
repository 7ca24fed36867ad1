#pragma once

// The characters of those who play: each account has the same ones, and may have some of them deleted and brought back. That
// lasts as long as the server.

#include "client/qualities/appearance/CharacterSet.h"
#include "standin/game/GameServer.h"

namespace standin {

class CharacterShelf {
public:
    // Those whom each account has in the beginning.
    explicit CharacterShelf(CharacterSet first) : characters(std::move(first)) {}
    CharacterShelf(const CharacterShelf&) = delete;
    CharacterShelf& operator=(const CharacterShelf&) = delete;

    // Some of what concerns them is sent to the server of the world. Both must live as long.
    void ListenTo(GameServer& server);

    // Null when the account has none of that id, or one that waits for its deletion.
    const CharacterEntry* Find(const std::string& account, InstanceID id);

private:
    // False for what does not concern them.
    bool Hear(GameServer& server, Session& client, const Message& message);
    // Null when there is no such character.
    CharacterEntry* Mark(GameServer& server, Session& client, InstanceID id, bool waitsForDeletion);
    CharacterSet& SetOf(const std::string& account);
    void TellSet(Session& client, const std::string& account) { Tell(client, 0x10055, SetOf(account)); }
    template <class... Fields>
    void Tell(Session& client, uint32_t message, Fields... fields);

    CharacterSet characters;
    std::map<std::string, CharacterSet> accounts;
    uint32_t messages = 0;
};

}  // namespace standin
