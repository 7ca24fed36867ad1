// The game connection beside ENet, and beside a plain loop that sends and receives datagrams of the same sizes. Judged
// is the processor time for a datagram, both ends together; how long a transfer takes follows from the protocol's own
// pauses, and is told beside it.

#include <ctime>
#include <enet/enet.h>
#include <malloc.h>
#include <unistd.h>

#include "bench/Bench.h"
#include "platform/File.h"
#include "tests/support/ClientPair.h"

namespace {

// Measures the processor time per datagram for one load sent three ways within this process: by a
// connected pair of game connections, by ENet, and by bare UDP sockets. In each round the game
// pair runs first, because the plain loop takes its number of datagrams and their mean size from
// that result. ENet gets the load itself and counts its own datagrams. The processor times are
// printed as medians over the rounds with their ratio, while the durations and counts come from
// the last round.
struct Load {
    const char* name;
    uint32_t count;
    size_t size;
    uint32_t lost;  // of a thousand datagrams
};

// Ours fills in all of it. Plain gives only the processor time and leaves the rest at zero.
struct Result {
    double processor = 0;  // microseconds a datagram
    double duration = 0;   // seconds
    uint64_t datagrams = 0;
    uint64_t bytes = 0;
};

// Counts the time of all threads of the process, so both ends are included, while time spent
// asleep is not.
double ProcessorSeconds() {
    timespec now;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

// The second of two equal transfers, as of a connection that runs.
Result Ours(const Load& load) {
    ClientPair pair;
    if (!pair.Connect()) std::abort();
    const auto transfer = [&] {
        // The loss is set only once the connection stands, and the counters restart here, so the
        // second transfer counts nothing of the first.
        for (ClientPair::End* const each : {&pair.a, &pair.b}) {
            each->port->lost = load.lost;
            each->port->sent = each->port->bytes = 0;
        }
        const double start = ProcessorSeconds(), begin = GameClock::LocalTime();
        for (uint32_t i = 0; i < load.count; i++) {
            // The shift binds before the or: message 5 gets 0x0300000000000005. The second
            // transfer uses the same numbers again.
            const auto blob = MakeRef<NetBlob>(std::vector<uint8_t>(load.size), queue_id::Glue, uint64_t{3} << 56 | i);
            if (!pair.a.packets.SendBlob(blob, 1)) std::abort();
        }
        // One turn may bring no message or several, so the queue is emptied after each.
        for (uint32_t received = 0; received < load.count;) {
            pair.Turn();
            while (pair.b.received.TakeFirst())
                received++;
        }
        const uint64_t datagrams = pair.a.port->sent + pair.b.port->sent;
        // Datagrams of both directions are the divisor: 0.05 s of processor time for 20,000 of
        // them gives 2.5 us.
        return Result{(ProcessorSeconds() - start) * 1e6 / static_cast<double>(datagrams),
                      GameClock::LocalTime() - begin, datagrams, pair.a.port->bytes + pair.b.port->bytes};
    };
    transfer();
    return transfer();
}

Result Plain(const Result& same) {
    platform::UdpSocket from, to;
    // Port 0 lets the system choose, so the port can be asked for only after binding.
    if (!from.Open() || !to.Open() || !to.Bind({platform::LocalHost, 0})) std::abort();
    const platform::SocketAddress address{platform::LocalHost, to.Port()};
    // The division drops the remainder: 1,000,500 bytes in 1,000 datagrams make datagrams of 1,000
    // bytes.
    const std::vector<uint8_t> datagram(same.bytes / same.datagrams);
    std::vector<uint8_t> room(65504);
    const double start = ProcessorSeconds();
    for (uint64_t sent = 0; sent < same.datagrams;) {
        // Short bursts keep the receiving socket from filling up. 150 datagrams go out as 64, 64
        // and 22.
        for (int i = 0; i < 64 && sent < same.datagrams; i++, sent++)
            from.Send(address, datagram);
        size_t size;
        platform::SocketAddress source;
        // Arrivals are not counted, so a datagram that never comes cannot hold up the loop.
        while (to.Receive(room, size, source) == platform::Arrival::Datagram) {
        }
    }
    return {(ProcessorSeconds() - start) * 1e6 / static_cast<double>(same.datagrams)};
}

// Kept outside the function because ENet takes a plain function pointer, and a lambda with
// captures does not convert to one.
uint32_t enetLost = 0;
std::minstd_rand enetChance;

Result Enet(const Load& load) {
    ENetAddress address{ENET_HOST_ANY, 0};
    ENetHost* const server = enet_host_create(&address, 1, 1, 0, 0);
    ENetHost* const client = enet_host_create(nullptr, 1, 1, 0, 0);
    // This fetches the port that the system chose. The host is still the wildcard, which the next
    // line replaces by one that can be connected to.
    enet_socket_get_address(server->socket, &address);
    enet_address_set_host(&address, "127.0.0.1");
    server->mtu = client->mtu = ENET_PROTOCOL_MINIMUM_MTU;  // 576, the nearest to ours
    ENetPeer* const peer = enet_host_connect(client, &address, 1, 0);
    uint32_t received = 0;
    bool isConnected = false;
    const auto turn = [&] {
        const auto moved = [&] { return client->totalSentPackets + server->totalSentPackets; };
        const uint32_t before = moved();
        for (ENetHost* const host : {client, server}) {
            for (ENetEvent event; enet_host_service(host, &event, 0) > 0;) {
                // The server reports a connection as well, but it is the client that sends, so
                // only its event counts.
                isConnected |= host == client && event.type == ENET_EVENT_TYPE_CONNECT;
                if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
                received++;
                enet_packet_destroy(event.packet);
            }
        }
        // A turn that sent nothing sleeps. Spinning until the next resend would be charged as
        // processor time.
        if (moved() == before) usleep(500);
    };
    while (!isConnected)
        turn();
    enetLost = load.lost;
    // Returning 1 tells ENet that the datagram is dealt with, which drops it. With 20, the
    // remainders 0 to 19 of 1,000 are dropped, or 2%.
    const auto lose = [](ENetHost*, ENetEvent*) { return enetLost > 0 && enetChance() % 1000 < enetLost ? 1 : 0; };
    server->intercept = client->intercept = lose;
    // Without this the datagrams of the handshake would count as part of the load.
    server->totalSentPackets = client->totalSentPackets = 0;

    Result result;
    const double start = ProcessorSeconds();
    result.duration = bench::Seconds([&] {
        const std::vector<uint8_t> data(load.size);
        for (uint32_t i = 0; i < load.count; i++)
            enet_peer_send(peer, 0, enet_packet_create(data.data(), data.size(), ENET_PACKET_FLAG_RELIABLE));
        while (received < load.count)
            turn();
    });
    result.datagrams = client->totalSentPackets + server->totalSentPackets;
    result.processor = (ProcessorSeconds() - start) * 1e6 / static_cast<double>(result.datagrams);
    enet_host_destroy(client);
    enet_host_destroy(server);
    return result;
}

}  // namespace

int main() {
    // Memory that was used stays with the program, as it does in the client. New pages would cost more than datagrams.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    // Set before any connection exists, so that a look-up of the user's configuration folder leads
    // to the temporary one.
    platform::WriteEnvironment("XDG_CONFIG_HOME", platform::TemporaryFolder().c_str());
    enet_initialize();
    constexpr int Rounds = 5;
    constexpr Load Loads[] = {
        {"a message of 20 MB", 1, 20'000'000, 0},
        {"100,000 messages of 100 bytes", 100'000, 100, 0},
        {"a message of 20 MB, 2% lost", 1, 20'000'000, 20},
        {"100,000 messages of 100 bytes, 2% lost", 100'000, 100, 20},
    };
    for (const Load& load : Loads) {
        std::vector<double> ours, plain, enet;
        Result last, lastEnet;
        for (int round = 0; round < Rounds; round++) {
            last = Ours(load);
            lastEnet = Enet(load);
            ours.push_back(last.processor);
            plain.push_back(Plain(last).processor);
            enet.push_back(lastEnet.processor);
        }
        for (const auto& [peer, times] : {std::pair("plain loop", plain), {"ENet", enet}}) {
            // The last column is ours divided by the peer: 3 us beside 2 us prints 1.50, and below
            // 1 ours is cheaper.
            std::printf("%-40s %-11s %8.2f us %8.2f us %8.2f\n", load.name, peer, bench::Median(ours),
                        bench::Median(times), bench::Median(ours) / bench::Median(times));
        }
        std::printf("%-40s takes %.1f s in %lu datagrams; ENet %.1f s in %lu\n", "", last.duration, last.datagrams,
                    lastEnet.duration, lastEnet.datagrams);
        std::fflush(stdout);
    }
}
