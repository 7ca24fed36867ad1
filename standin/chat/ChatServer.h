#pragma once

// The chat engine: rooms in which everybody hears what one says. Whoever enters tells his name, and nobody asks for a
// proof of it.

#include <map>
#include <memory>

#include "platform/UdpSocket.h"
#include "standin/chat/ChatWire.h"

namespace standin {

class ChatServer {
public:
    // Results besides 0.
    static constexpr uint32_t TooLong = 0xC1120005, NotInRoom = 0xC1121800, RoomIsFull = 0xC1121803;

    explicit ChatServer(std::unique_ptr<platform::DatagramPort> ownPort) : port(std::move(ownPort)) {}

    // Hears what came, and answers it.
    void Turn();

private:
    using Place = std::pair<int32_t, platform::SocketAddress>;  // a room, and who is in it

    uint32_t Say(const Place& place, const ChatRequest& request);
    uint32_t Enter(const platform::SocketAddress& from, Reader block);
    // Answers how many there are.
    size_t TellOthers(const Place& speaker, const Bytes& notice);
    size_t TellOthers(const Place& about, const std::u16string& what) {
        return TellOthers(about, WriteNotice(about.first, {}, what, {}));
    }

    const std::unique_ptr<platform::DatagramPort> port;
    std::map<Place, std::u16string> names;
};

}  // namespace standin
