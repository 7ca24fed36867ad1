/*
 * Joins one client to two game servers over a simulated network and gives tests a single time for
 * all of them. SetUp builds the client with a receiver for each queue, then the servers; Connect
 * starts a login, and Turn moves everything on, called directly or through Until and Wait. What
 * the client reports comes back through the listener methods into fields that tests read. Time
 * stands still between turns, so a test has to turn after Connect to see how the login ends.
 */
#pragma once

// A client and the game's two servers on a network in memory, all in a time that the test turns.

#include <gtest/gtest.h>

#include "client/net/ClientNet.h"
#include "client/net/PacketController.h"
#include "standin/game/GameServer.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/SimulatedNet.h"

class Stage : public Sandbox, protected NetworkListener {
protected:
    static constexpr uint32_t ServerHost = 0x0A000001, ClientHost = 0x0A000002;
    static constexpr uint16_t CharactersPort = 7304, WorldPort = 7306;

    void SetUp() override {
        Sandbox::SetUp();
        BeginClient();
        MakeServers();
    }
    void TearDown() override {
        // Members are destroyed in reverse order, which would take the queues before the
        // controller, so it is dropped here while its receivers still exist.
        packets.reset();
        client.reset();
        Sandbox::TearDown();
    }

    void BeginClient() {
        packets.reset();
        // The first client gets port 4001 and each later one the next, so a client begun anew has
        // a new address.
        client = std::make_unique<ClientNet>(network.Attach({ClientHost, ++clientPort}));
        client->AddListener(*this);
        packets = std::make_unique<PacketController>(*client);
        for (uint16_t queue = 1; queue <= queue_id::Last; queue++)
            ASSERT_TRUE(packets->RegisterReceiver(queue, queues[queue]));
    }
    std::unique_ptr<standin::GameServer> MakeServer(standin::GameServer::Role role, uint16_t port) {
        // A server takes two neighbouring ports, 7304 and 7305 or 7306 and 7307, so the bases have
        // to lie at least two apart.
        return std::make_unique<standin::GameServer>(role, network.Attach({ServerHost, port}),
                                                     network.Attach({ServerHost, static_cast<uint16_t>(port + 1)}));
    }
    void MakeServers() {
        characters = MakeServer(standin::GameServer::Role::Characters, CharactersPort);
        world = MakeServer(standin::GameServer::Role::World, WorldPort);
    }

    NetErrorRecord Connect(const PString& account = "traveller") {
        auto login = std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, account);
        return client->Connect(CharactersPort, PString("10.0.0.1").ToWide(), std::move(login), {});
    }
    void Turn(uint32_t milliseconds = 10) {
        // The network counts in seconds, the fake clock in milliseconds: 10 becomes 0.01 here. All
        // clocks move before client and servers act, so these see the same moment.
        network.Pass(milliseconds * 0.001);
        time.Pass(milliseconds);
        time.calendar = begin + static_cast<int64_t>(network.now);
        GameClock::Update();
        client->Tick();
        packets->Service();
        if (characters) characters->Turn(network.now);
        if (world) world->Turn(network.now);
    }
    // Until it holds, for so long at the most.
    template <class Condition>
    bool Until(Condition holds, double seconds = 60) {
        // The condition is asked before each turn and once more after the last, so what the final
        // turn brings about still counts.
        for (const double end = network.now + seconds; network.now < end;) {
            if (holds()) return true;
            Turn();
        }
        return holds();
    }
    void Wait(double seconds, uint32_t step = 10) {
        for (const double end = network.now + seconds; network.now < end;)
            Turn(step);
    }

    void OnNetEvent(NetEvent event, uint32_t a, uint32_t, const NetErrorRecord& why) override {
        if (event == NetEvent::LoginSent) attempts = a;
        // StartBoth sets the number back to 1, so this happens once for each time that a test sets
        // another.
        if (event == NetEvent::ConfirmationSent && firstSequence != 1) StartBoth();
        if (event == NetEvent::Connected) isConnected = true;
        if (event == NetEvent::ConnectFailed || event == NetEvent::ServerLeft) failures.push_back(why);
    }
    void OnConnectionLost() override { lost++; }
    // At numbers that are about to wrap.
    void StartBoth() {
        // Needs a client known to the server and a peer 1 on the client's side. Both ends have to
        // start from the same number, and the client receives with the seed that the session sends
        // with.
        standin::Session& session = *characters->Clients().begin()->second;
        session.StartAt(firstSequence);
        transport::Peer& peer = *client->FindPeer(1);
        peer.received.Start(session.outSeed, firstSequence);
        peer.lastSequence = firstSequence;
        peer.sent.Start(transport::NextSequence(firstSequence));
        peer.interval = 0xFFF0;
        firstSequence = 1;
    }

    FakeTime time;
    const int64_t begin = time.calendar;
    SimulatedNet network;
    std::unique_ptr<standin::GameServer> characters, world;
    std::unique_ptr<ClientNet> client;
    std::unique_ptr<PacketController> packets;
    // The queue's number is the index; 0 is no queue, so its slot stays unused.
    std::array<ReceiverData, queue_id::Last + 1> queues;
    uint16_t clientPort = 4000;

    uint32_t firstSequence = 1;
    uint32_t attempts = 0;
    bool isConnected = false;
    std::vector<NetErrorRecord> failures;
    int lost = 0;
};
