/*
 * Passes datagrams on between a client and a server and prints what it can read of them. Two
 * sockets face the client and a third faces the server; RelayPackets empties them in turn, without
 * end. Each datagram is sent on first and only then parsed, in one packet that is used again for
 * all, which Print splits into headers and fragments. The client's address is learned from what it
 * sends, so answers find their way only after it has spoken.
 */
#include "tools/show/transport/PacketRelay.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/Clock.h"
#include "transport/ClientSocket.h"
#include "transport/Constants.h"
#include "transport/HeaderBodies.h"
#include "transport/ReceivedPacket.h"

using namespace transport;

namespace {

void PrintBody(const OptionalHeader& header, const Dialect& dialect) {
    std::printf("    %s", RowOf(header.kind).name);
    switch (header.kind) {
        case HeaderKind::TimeSync: std::printf(" %.3f s", ReadBody<double>(header.body)); break;
        case HeaderKind::EchoRequest:
        case HeaderKind::EchoResponse:
            // A row of numbers of four bytes, whole milliseconds or seconds as a float, as the
            // dialect has it: 1500 milliseconds are printed as 1.500 s.
            for (auto rest = header.body; !rest.empty(); rest = rest.subspan(4))
                std::printf(" %.3f s", dialect.echoesMilliseconds ? ReadBody<uint32_t>(rest) * 0.001
                                                                  : static_cast<double>(ReadBody<float>(rest)));
            break;
        case HeaderKind::ServerAddress:
            std::printf(" %s", platform::ToText(ReadBody<WireAddress>(header.body).Address()).c_str());
            break;
        case HeaderKind::Referral: {
            const auto referral = ReadBody<Referral>(header.body);
            std::printf(" to server %d at %s", referral.recipientId,
                        platform::ToText(referral.address.Address()).c_str());
            break;
        }
        case HeaderKind::LoginRequest: std::printf(" of %zu bytes", header.body.size()); break;  // it holds secrets
        case HeaderKind::ConnectResponse:
            std::printf(" as client %u", ReadBody<ConnectResponse>(header.body).ownId);
            break;
        case HeaderKind::ReferralConnect:
        case HeaderKind::ConnectAck: break;  // they show what nobody else may know
        default:
            // Whatever has no form of its own is shown as whole numbers; of 10 bytes the last two
            // are left out.
            for (auto rest = header.body; rest.size() >= 4; rest = rest.subspan(4))
                std::printf(" %u", ReadBody<uint32_t>(rest));
            break;
    }
    std::printf("\n");
}

void Print(const char* sender, ReceivedPacket& packet, const Dialect& dialect, PrintFragment printFragment) {
    // In the order of PacketFault, whose value is the index. The first stands for no fault and is
    // not printed.
    constexpr const char* Faults[] = {"",
                                      "an optional header is unknown or cut short",
                                      "a fragment is damaged",
                                      "there is more than was told",
                                      "an exclusive header has company",
                                      "it is numbered without need, or should be"};
    const PacketHeader& header = packet.Header();
    std::printf("%s to %d, packet %u%s%s, half second %d, connection %d\n", sender, header.recipientId, header.sequence,
                packet.IsSequenced() ? "" : " and none of its own",
                header.flags & packet_flag::Retransmission ? " again" : "", header.flowInterval, header.iteration);
    // Splitting comes before Headers and Fragments are asked for. Of a damaged packet only the
    // first line and the fault are told.
    if (const PacketFault fault = packet.Split(dialect); fault != PacketFault::None) {
        std::printf("    damaged: %s\n", Faults[static_cast<size_t>(fault)]);
        return;
    }
    for (const OptionalHeader& each : packet.Headers())
        PrintBody(each, dialect);
    // Fragments lie one behind the other, and the dialect measures the one in front to find the
    // next.
    for (auto rest = packet.Fragments(); !rest.empty(); rest = rest.subspan(dialect.measure(rest).Whole()))
        printFragment(rest);
}

}  // namespace

int RelayPackets(Verb::Arguments arguments, const Dialect& dialect, PrintFragment printFragment) {
    if (arguments.size() != 2) return Verb::Misused;
    const auto port = static_cast<uint16_t>(std::atoi(arguments[0]));
    platform::SocketAddress server, client;
    if (FindServer(arguments[1], GamePort, GamePort, server) != SocketFault::None) {
        std::fprintf(stderr, "There is no host %s\n", arguments[1]);
        return 1;
    }
    // The port itself, and the one behind it for confirmations.
    platform::UdpSocket sockets[2], away;
    // With port 9000 these are 9000 and 9001. What comes in at the second goes to the server's
    // second port as well.
    for (uint16_t i = 0; i < 2; i++) {
        if (sockets[i].Open() && sockets[i].Bind({0, static_cast<uint16_t>(port + i)})) continue;
        std::fprintf(stderr, "Port %d cannot be had\n", port + i);
        return 1;
    }
    if (!away.Open()) return 1;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);

    const auto packet = std::make_unique<ReceivedPacket>();
    // Takes everything that waits at one socket. Sending comes before Received, so the bytes leave
    // as they came, and a datagram that it refuses is passed on all the same, only not printed.
    const auto pass = [&](platform::UdpSocket& from, const char* sender, auto send) {
        size_t size = 0;
        platform::SocketAddress source;
        while (from.Receive(packet->Room(), size, source) == platform::Arrival::Datagram) {
            send(packet->Room().first(size), source);
            if (packet->Received(size, source)) Print(sender, *packet, dialect, printFragment);
        }
    };
    for (;;) {
        for (uint16_t i = 0; i < 2; i++) {
            pass(sockets[i], "client", [&](std::span<const uint8_t> datagram, const platform::SocketAddress& source) {
                // Whoever sent last is the client, so the relay serves one at a time.
                client = source;
                away.Send({server.host, static_cast<uint16_t>(server.port + i)}, datagram);
            });
        }
        // All answers leave from the first port, whichever of the server's ports they came from.
        pass(away, "server", [&](std::span<const uint8_t> datagram, const platform::SocketAddress&) {
            sockets[0].Send(client, datagram);
        });
        // Nothing above waits for a datagram, so without this pause the loop would keep a
        // processor busy.
        platform::Sleep(1);
    }
}
