/*
 * Couples two ClientNet objects back to back. Connect has both log in to the other's port, sends
 * each a connect response made by hand through the other's socket, and gives them 500 turns, which
 * is 5 seconds, to take it. From then on Turn moves the one clock and lets both ends work, and
 * what one sends through its Port arrives at the other's socket.
 */
#pragma once

// Two clients that take each other for their servers, over the loopback, in a time that the caller turns. Datagrams can
// be lost on the way out.

#include <memory>
#include <random>

#include "client/net/ClientNet.h"
#include "client/net/PacketController.h"
#include "platform/UdpSocket.h"
#include "tests/core/FakeTime.h"

class ClientPair {
public:
    // Sends what its owner sends, all but some of a thousand.
    class Port final : public platform::DatagramPort {
    public:
        Port() { isOpen = socket.Open() && socket.Bind({platform::LocalHost, 0}); }

        bool Send(const platform::SocketAddress& to, std::span<const uint8_t> datagram) override {
            sent++;
            bytes += datagram.size();
            // A lost datagram still counts in sent and bytes and is reported as sent, so the
            // caller learns nothing of the loss. With lost at 250, draws that leave 0 to 249 are
            // dropped; at 0 nothing is drawn.
            return (lost > 0 && chance() % 1000 < lost) || socket.Send(to, datagram);
        }
        platform::Arrival Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) override {
            return socket.Receive(room, size, from);
        }

        platform::UdpSocket socket;
        bool isOpen = false;
        uint32_t lost = 0;
        uint64_t sent = 0, bytes = 0;

    private:
        std::minstd_rand chance;
    };

    struct End {
        // Owned by net through the unique_ptr, and declared before it because members are made in
        // that order.
        Port* port = new Port;
        ClientNet net{std::unique_ptr<platform::DatagramPort>(port)};
        PacketController packets{net};
        ReceiverData received;
    };

    // The user's key container is made where it is missing.
    [[nodiscard]] bool Connect() {
        for (End* const each : {&a, &b}) {
            const uint16_t other = (each == &a ? b : a).port->socket.Port();
            auto login = std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, "x");
            if (!each->port->isOpen || !each->packets.RegisterReceiver(queue_id::Glue, each->received) ||
                !each->net.Connect(other, PString("127.0.0.1").ToWide(), std::move(login), {}).IsSuccess()) {
                return false;
            }
        }
        // The seeds are crossed: b receives with 5, with which a sends, and a receives with 6,
        // with which b sends.
        Welcome(a, b, 5, 6);
        Welcome(b, a, 6, 5);
        for (int i = 0; i < 500; i++)
            Turn();
        return a.net.ServerA() == 1 && b.net.ServerA() == 1;
    }

    // A hundred make a second.
    void Turn() {
        time.Pass(10);
        GameClock::Update();
        for (End* const each : {&a, &b}) {
            each->net.Tick();
            each->packets.Service();
        }
    }

    FakeTime time;
    End a, b;

private:
    static void Welcome(End& from, End& to, uint32_t receiveSeed, uint32_t sendSeed) {
        transport::ConnectResponse response{};
        response.ownId = 1;
        response.receiveSeed = receiveSeed;
        response.sendSeed = sendSeed;
        transport::PacketHeader header;
        header.flags = transport::BitOf(transport::HeaderKind::ConnectResponse);
        header.recipientId = header.iteration = 1;
        header.bodySize = sizeof(response);
        header.checksum = header.OwnSum() + BlockChecksum(&response, sizeof(response), true);
        std::array<uint8_t, sizeof(header) + sizeof(response)> datagram;
        std::memcpy(datagram.data(), &header, sizeof(header));
        std::memcpy(datagram.data() + sizeof(header), &response, sizeof(response));
        // Leaves by the sender's own socket, so that it comes from the address to which the
        // receiver has connected.
        from.port->Send({platform::LocalHost, to.port->socket.Port()}, datagram);
    }
};
