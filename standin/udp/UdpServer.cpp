#include "standin/udp/UdpServer.h"

#include <algorithm>

#include "core/ids/StringTables.h"
#include "platform/RandomBytes.h"

namespace standin {

namespace {

constexpr double LongestSilence = 150;  // a little longer than the clients themselves wait
constexpr size_t MostClients = 300;     // a program may have a thousand files open, and each player's talk takes two
constexpr size_t LongestLogin = 4096;
constexpr int MostInTurn = 1000;  // datagrams: whoever sends without end must not keep the server from all else
// So many messages of a client are heard in a second, and none while so many pieces wait for him. The rest waits, however
// much he says at once: the game's rules take room until they answer. Other services answer at once.
constexpr double MostToGame = 1000, MostToOthers = 100'000;
constexpr size_t MostAnswers = 20'000;

uint64_t NewCookie() {
    uint64_t cookie = 0;
    while (cookie == 0)
        (void)platform::RandomBytes(std::as_writable_bytes(std::span(&cookie, 1)));
    return cookie;
}

}  // namespace

UdpServer::UdpServer(Speech spoken, uint16_t id, std::unique_ptr<platform::DatagramPort> mainPort,
                     std::unique_ptr<platform::DatagramPort> secondPort)
    : speech(spoken), ownId(id), port(std::move(mainPort)), confirmationPort(std::move(secondPort)) {}

void UdpServer::Turn(double seconds) {
    constexpr double LongestTurn = 1;  // a server that stood still itself has not heard its clients, either
    const double passed = std::min(seconds - now, LongestTurn);
    const double most = speech == Speech::Game ? MostToGame : MostToOthers;
    now = seconds;
    for (const auto& [id, client] : clients) {
        client->silence += passed;
        client->mayAsk = std::min(client->mayAsk + passed * most, most);
    }
    Read(*port);
    if (confirmationPort) Read(*confirmationPort);
    for (const auto& [id, client] : clients) {
        for (; !client->received.empty() && client->mayAsk >= 1 && client->Waiting() < MostAnswers; client->mayAsk--) {
            OnMessage(*client, client->received.front());
            client->received.pop_front();
        }
        if (client->isConfirmed) client->Turn(now, *port);
    }
    for (auto each = clients.begin(); each != clients.end();) {
        Session& client = *(each++)->second;
        if (client.isLeaving || client.silence > LongestSilence) Forget(client);
    }
}

void UdpServer::Forget(Session& client) {
    OnLeft(client);
    logins.erase(client.id);
    clients.erase(client.id);
}

void UdpServer::Read(platform::DatagramPort& from) {
    std::array<uint8_t, 65536> room;
    size_t size = 0;
    platform::SocketAddress source;
    for (int left = MostInTurn; left > 0 && from.Receive(room, size, source) == platform::Arrival::Datagram; left--) {
        Packet packet;
        if (!standin::Read({room.data(), size}, speech, packet)) {
            badPackets++;
            continue;
        }
        const auto client = clients.find(packet.recipient);
        if (client == clients.end() || client->second->iteration != packet.iteration) {
            HearStranger(packet, source);
        } else if (client->second->address.host == source.host) {
            Session& session = *client->second;
            const bool wasConfirmed = session.isConfirmed;
            if (session.Accept(packet)) {
                session.silence = 0;
            } else {
                badPackets++;
            }
            if (!wasConfirmed && session.isConfirmed) OnConnected(session);
        }
    }
}

void UdpServer::HearStranger(const Packet& packet, const platform::SocketAddress& from) {
    // Whom a server knew that ran here before would wait for minutes; unless somebody may come back with a cookie.
    const bool isOfOthers = speech == Speech::Game && packet.recipient != 0 && packet.iteration > iterations;
    if (isOfOthers && expected.empty()) return SendAlone(kind::NetErrorReport, ErrorOf(0), from, packet.iteration);
    if (packet.headers.size() != 1 || packet.sequence != 0 || packet.givenSum != packet.contentSum) return;
    const Header& header = packet.headers.front();
    if (header.kind == kind::LoginRequest) return HandleLogin(header.body, from);
    if (header.kind != kind::ReferralConnect) return;
    const auto cookie = Reader(header.body).Take<uint64_t>();
    const auto known = std::ranges::find_if(clients, [&](const auto& each) { return each.second->cookie == cookie; });
    if (known != clients.end()) {
        if (!known->second->isConfirmed) Respond(*known->second);
    } else if (Session* const client = expected.contains(cookie) ? Welcome(from) : nullptr) {
        expected.erase(cookie);
        client->cookie = cookie;
        Respond(*client);
    }
}

void UdpServer::HandleLogin(const Bytes& body, const platform::SocketAddress& from) {
    if (body.size() > LongestLogin) return;
    for (const auto& [id, client] : clients) {
        if (client->address != from || logins[id] != body) continue;
        if (!client->isConfirmed) Respond(*client);
        return;
    }
    Reader reader(body);
    const size_t length = speech == Speech::Game ? reader.Take<uint16_t>() : reader.TakeCompact();
    const std::span<const uint8_t> version = reader.TakeBytes(length);
    if (speech == Speech::Game) reader.TakeBytes(-(length + 2) & 3);
    reader.TakeBytes(4);  // how much data there is

    Session* const client = Welcome(from);
    if (!client) return;
    if (const uint32_t token = OnLogin(*client, version, reader)) {
        SendAlone(kind::NetErrorReport, ErrorOf(token), from);
        clients.erase(client->id);
        return;
    }
    logins[client->id] = body;
    Respond(*client);
}

// For whoever comes, the oldest goes that has never confirmed: anybody can send log-ins from addresses that are not his.
Session* UdpServer::Welcome(const platform::SocketAddress& from) {
    if (clients.size() >= MostClients) {
        Session* oldest = nullptr;
        for (const auto& [id, client] : clients)
            if (!client->isConfirmed && (!oldest || client->silence > oldest->silence)) oldest = client.get();
        if (!oldest) return nullptr;
        Forget(*oldest);
    }
    while (++lastId == 0 || clients.contains(lastId)) {
    }
    auto client = std::make_unique<Session>(speech, lastId, from);
    client->ownId = ownId;
    client->iteration = ++iterations;
    client->cookie = NewCookie();
    return (clients[lastId] = std::move(client)).get();
}

void UdpServer::Respond(const Session& client) {
    const Bytes body = Writer()
                           .Put(uint64_t{0})
                           .Put(client.cookie)
                           .Put(uint32_t{client.id})
                           .Put(client.outSeed)
                           .Put(client.inSeed)
                           .Put(uint32_t{0})
                           .bytes;
    SendAlone(kind::ConnectResponse, body, client.address, client.iteration);
}

// A text for the player: the game also tells its table.
Bytes UdpServer::ErrorOf(uint32_t token) const {
    return Writer().Put(token).Put(speech == Speech::Game && token != 0 ? string_table::Network : 0).bytes;
}

void UdpServer::SendAlone(uint32_t kind, const Bytes& body, const platform::SocketAddress& to, uint16_t iteration) {
    Packet packet;
    packet.flags = kind;
    packet.recipient = iteration ? ownId : 0;
    packet.interval = iteration ? 1 : 0;
    packet.iteration = iteration;
    port->Send(to, Write(packet, body, Sum(body)));
}

uint64_t UdpServer::Refer(Session& client, UdpServer& other, const platform::SocketAddress& address) {
    const uint64_t cookie = NewCookie();
    other.Expect(cookie);
    Writer body;
    body.Put(cookie).Put(uint16_t{2});
    for (int shift = 8; shift >= 0; shift -= 8)
        body.Put(static_cast<uint8_t>(address.port >> shift));
    for (int shift = 24; shift >= 0; shift -= 8)
        body.Put(static_cast<uint8_t>(address.host >> shift));
    client.Send(kind::Referral, body.Put(uint64_t{0}).Put(uint32_t{other.ownId}).Put(uint32_t{0}).bytes);
    return cookie;
}

void UdpServer::Dismiss(Session& client, uint32_t token) {
    client.Send(kind::NetErrorDisconnect, ErrorOf(token));
}

}  // namespace standin
