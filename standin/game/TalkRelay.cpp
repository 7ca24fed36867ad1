/*
 * Relays chat between game connections and the chat engine, with a port for each confirmed client.
 * What a client says comes in through the server's hear handler and leaves through his port; what
 * the engine sends is fetched from the ports in Turn. Turn also makes the places and clears them
 * away, so it has to be called again and again, and what a client says before his first Turn is
 * dropped.
 */
#include "standin/game/TalkRelay.h"

#include <algorithm>

#include "platform/CodePage.h"
#include "standin/chat/ChatWire.h"
#include "standin/udp/SpokenNote.h"

namespace standin {

namespace {

constexpr uint16_t ChatQueue = 4;
constexpr uint32_t ChatMark = 0x000100D3;  // then the datagram's length and the datagram
constexpr uint64_t IdsOfServer = uint64_t{2} << 56;

}  // namespace

TalkRelay::TalkRelay(GameServer& gameServer, const platform::SocketAddress& chatEngine, PortMaker portMaker)
    : server(gameServer), engine(chatEngine), makePort(std::move(portMaker)) {
    // The earlier handler is copied into the closure before this one replaces it, so messages that
    // are no chat still reach it. The closure also holds this, so the relay must stay where it is.
    server.hear = [this, others = server.hear](Session& client, Message& message) {
        if (!Hear(client, message)) others(client, message);
    };
}

bool TalkRelay::Hear(const Session& client, const Message& message) {
    Reader reader(message.data);
    if (message.queue != ChatQueue || reader.Take<uint32_t>() != ChatMark) return false;
    const std::span<const uint8_t> datagram = reader.TakeBytes(reader.Take<uint32_t>());
    const auto found = places.find(client.cookie);
    ChatRequest request;
    // Still true: the message was chat, though nothing is sent on, and the other handlers must not
    // get it. Only requests of the kind Say pass.
    if (reader.HasFailed() || found == places.end() || !Read(datagram, request) || request.kind != ChatRequest::Say)
        return true;
    Place& place = found->second;
    // The name is asked for anew each time he speaks. If it has changed, he enters the rooms again
    // before his words are sent, so the engine hears of the new name first.
    if (std::string name = nameOf(server.AccountOf(client)); name != place.name) {
        place.name = std::move(name);
        Enter(*place.port, place.name);
    }
    request.block = WithoutName(request.block);
    place.port->Send(engine, Write(request));
    return true;
}

void TalkRelay::Turn() {
    std::set<uint64_t> present;
    for (const auto& [id, client] : server.Clients()) {
        if (!client->isConfirmed) continue;
        present.insert(client->cookie);
        Place& place = places[client->cookie];
        if (!place.port) {
            place.port = makePort();
            place.name = nameOf(server.AccountOf(*client));
            Enter(*place.port, place.name);
        }
        Carry(*place.port, *client);
    }
    // Those who were not among the confirmed clients this time leave the rooms. This has to happen
    // before the entry goes, since it is sent through the port that the entry owns.
    std::erase_if(places, [&](const auto& each) {
        const bool isGone = !present.contains(each.first);
        if (isGone) Enter(*each.second.port, {});
        return isGone;
    });
}

void TalkRelay::Carry(platform::DatagramPort& port, Session& client) {
    std::array<uint8_t, 16384> room;
    size_t size = 0;
    platform::SocketAddress from;
    while (port.Receive(room, size, from) == platform::Arrival::Datagram) {
        // Drops datagrams from any address but the engine's, and the words of speakers whom this
        // client ignores.
        if (from != engine || Ignores(client, SpeakerOf({room.data(), size}))) continue;
        Message message;
        // The counter fills the low bits below the mark of the server: the first id is
        // 0x0200000000000001.
        message.id = IdsOfServer | ++messages;
        message.queue = ChatQueue;
        message.data = Writer().Put(ChatMark).Put(static_cast<uint32_t>(size)).PutBytes({room.data(), size}).bytes;
        client.Send(message);
    }
}

// The engine knows speakers by name only, so the name is traced back through the places to a
// client and his account. A speaker who has no place here is not ignored.
bool TalkRelay::Ignores(const Session& listener, const std::u16string& speaker) {
    if (speaker.empty()) return false;
    return std::ranges::any_of(server.Clients(), [&](const auto& each) {
        const auto found = places.find(each.second->cookie);
        return found != places.end() && platform::FromUtf8(found->second.name) == speaker &&
               server.ignores(server.AccountOf(listener), server.AccountOf(*each.second));
    });
}

// The engine's answer goes to the client, who asked nothing with the number 0.
void TalkRelay::Enter(platform::DatagramPort& port, const std::string& name) {
    for (int32_t room = CommonRoom; room <= LastRoom; room++)
        port.Send(engine, Write(MakeEnter(0, room, platform::FromUtf8(name))));
}

}  // namespace standin
