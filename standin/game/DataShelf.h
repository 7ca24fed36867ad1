#pragma once

// Changes of the clients' main data file, from a folder that has one for each: its number, and in it the objects as it
// left them, by their ids.
//
//     7/41000002     7/23000001     8/41000002
//
// Whoever connects is asked which of them he has, and gets the others. Whoever asks for one object gets the newest, or
// hears that there is none.

#include "standin/game/GameServer.h"

namespace standin {

class DataShelf {
public:
    // Numbers of changes that somebody has: runs, from the first to before the second.
    using History = std::vector<std::pair<int64_t, int64_t>>;

    // The server must live as long. A folder that is not there holds nothing.
    DataShelf(GameServer& gameServer, std::string changesFolder);
    DataShelf(const DataShelf&) = delete;
    DataShelf& operator=(const DataShelf&) = delete;

    void Turn();

private:
    using Objects = std::map<uint32_t, Bytes>;  // by their ids

    // The folder as it is now.
    std::map<int32_t, Objects> ReadChanges() const;
    void Hear(Session& client, Reader message);
    void SendChanges(Session& client, const History& known);
    void SendObject(Session& client, uint32_t id, const Bytes& object);
    void Say(Session& client, const Writer& message);

    GameServer& server;
    const std::string folder;
    std::set<uint64_t> asked;  // by the cookies of their connections
    uint32_t messages = 0;
};

}  // namespace standin
