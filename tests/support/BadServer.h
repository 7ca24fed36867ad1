#pragma once

// What reaches clients and servers that should not: damaged and foreign datagrams, and those of another end that turned
// hostile.

#include <random>

#include "standin/udp/Session.h"
#include "tests/support/SimulatedNet.h"
#include "transport/HeaderKinds.h"

// Copies of what a server sent: some damaged in one place or cut short, others whole but from another host. (Damage in
// several places may cancel out in a sum.)
class Garbage {
public:
    Garbage(SimulatedNet& network, uint32_t serverHost)
        : fromServer(network.Attach({serverHost, 9999})), fromStranger(network.Attach({serverHost + 5, 9999})) {}

    void Collect(std::span<const uint8_t> datagram) {
        if (real.size() < 500) real.emplace_back(datagram.begin(), datagram.end());
    }
    void Send(const platform::SocketAddress& client) {
        std::vector<uint8_t> bytes = real[chance() % real.size()];
        switch (chance() % 8) {
            case 0: fromStranger->Send(client, bytes); return;
            case 1: bytes.resize(chance() % bytes.size()); break;
            default: bytes[chance() % bytes.size()] ^= static_cast<uint8_t>(1 + chance() % 255); break;
        }
        fromServer->Send(client, bytes);
    }

private:
    std::unique_ptr<platform::DatagramPort> fromServer, fromStranger;
    std::vector<std::vector<uint8_t>> real;
    std::mt19937 chance{7};
};

// Speaks to a server as a client that it has let in. Each packet has its number, its sum and its key.
class ForgedClient {
public:
    ForgedClient(const standin::Session& asKnown, platform::DatagramPort& ownPort, const platform::SocketAddress& where)
        : speech(asKnown.speech),
          id(asKnown.id),
          iteration(asKnown.iteration),
          port(ownPort),
          server(where),
          keys(asKnown.inSeed) {
        Send(standin::kind::ConnectAck, standin::Writer().Put(asKnown.cookie).bytes);
    }

    void Send(uint32_t kind, const standin::Bytes& body) { Send(kind, body, standin::Sum(body)); }
    void Send(const standin::Piece& piece) {
        Send(standin::flag::Fragments, standin::Writer().PutBytes(piece.header).PutBytes(piece.data).bytes,
             standin::Sum(piece.header) + standin::Sum(piece.data));
    }

    const standin::Speech speech;

private:
    void Send(uint32_t flags, const standin::Bytes& content, uint32_t sum) {
        standin::Packet packet;
        packet.flags = flags | standin::flag::Sequenced;
        packet.sequence = ++last;
        packet.recipient = id;
        packet.iteration = iteration;
        port.Send(server, standin::Write(packet, content, sum ^ keys.Word(last - 2)));
    }

    const uint16_t id, iteration;
    platform::DatagramPort& port;
    const platform::SocketAddress server;
    standin::KeyBook keys;
    uint32_t last = 1;
};

// Headers and fragments with any content, in packets whose sums and keys are right.
class Hostility {
public:
    void SendTo(auto& client) {
        standin::Writer bytes;
        if (chance() % 2) {
            const auto row = chance() % std::size(transport::HeaderRows);
            const uint8_t size = transport::HeaderRows[row].size[static_cast<size_t>(client.speech)];
            const uint32_t count = size == transport::Counted ? chance() % 115 : size % transport::WithTexts / 4;
            if (size == transport::Counted) bytes.Put(count);
            for (uint32_t word = 0; word < count; word++)
                bytes.Put(Number());
            if (size % 4 == 2) bytes.Put(uint16_t{1});
            return client.Send(0x100u << row, std::move(bytes.bytes));
        }
        const bool isOnline = client.speech == standin::Speech::Online;
        const uint32_t most = isOnline ? 432 : 448, size = chance() % 3 ? most : chance() % (most + 1);
        const auto small = [this] { return static_cast<uint16_t>(Number()); };
        if (isOnline) {
            const auto type = static_cast<uint8_t>(1 + chance() % 4);
            const bool isPartial = chance() % 2;
            bytes.Put(type).Put(static_cast<uint8_t>((chance() % 16 & ~0x10u) | (isPartial ? 0x10 : 0)));
            if (type == 3) bytes.PutCompact(small());
            if (type >= 3) bytes.Put(small());
            if (type % 2 == 0 || (type == 1 && isPartial)) bytes.Put(small());
            const uint32_t index = isPartial ? Number() >> 2 : 0;
            if (isPartial) bytes.PutCompact(index).PutCompact(Number() >> 2);
            bytes.Put(uint64_t{Number() % 4});
            if (index == 0) bytes.PutCompact(5);
            bytes.PutCompact(size);
            if (bytes.bytes.size() % 2) bytes.Put(uint8_t{0});
        } else {
            bytes.Put(uint64_t{Number()} << chance() % 33).Put(small()).Put(static_cast<uint16_t>(16 + size));
            bytes.Put(small()).Put(static_cast<uint16_t>(chance() % 12));
        }
        client.Send(standin::Piece{{}, std::move(bytes.bytes), standin::Bytes(size)});
    }

private:
    // Mostly small, as real ones are.
    uint32_t Number() { return static_cast<uint32_t>(chance() >> chance() % 32); }

    std::mt19937 chance{3};
};
