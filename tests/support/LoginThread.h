/*
 * Answers log-ins over HTTP and UDP from the same accounts and desk. Posts to /stateless go to
 * door on the thread of HttpThread, while a second thread turns the LoginServer. Both take lock
 * for their work, and under it they append what passes to line, which Overheard copies out.
 */
#pragma once

// The whole log-in service of standin, on threads that end with it. All that goes over the line is overheard.

#include <mutex>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/UdpSocket.h"
#include "standin/login/LoginServer.h"
#include "standin/login/StatelessDoor.h"
#include "tests/support/HttpThread.h"

class LoginThread {
public:
    explicit LoginThread(const std::string& patchAddress = {}) : door(accounts, desk) {
        desk.patchAddress = patchAddress;
        EXPECT_TRUE(accounts.Load(standin::Accounts::FindFolder()));
        http.Serve("/stateless", [this](const auto& request) {
            // Junk goes out before anything else: such a request is neither counted in posts nor
            // overheard.
            if (isBroken) return standin::HttpReply{.body = "junk"};
            // Counts the request once, then waits while the count is above mostPosts. With
            // mostPosts at 2 the third post stays here until a test raises it to 3. The lock is
            // not held yet, so the UDP side goes on meanwhile.
            for (posts++; posts > mostPosts;)
                platform::YieldThread();
            const std::lock_guard guard(lock);
            const standin::HttpReply reply = door.Answer(request);
            line += request.body + reply.body;
            return reply;
        });
        http.Start();
        auto port = std::make_unique<Port>(*this);
        EXPECT_TRUE(port->socket.Open() && port->socket.Bind({platform::LocalHost, 0}));
        // Read now, since the port moves into the server on the next line.
        udpPort = port->socket.Port();
        server = std::make_unique<standin::LoginServer>(1, std::move(port), accounts, desk);
        thread = std::thread([this] {
            // The server's time is a count of turns and not a clock: 2000 turns add 1 to it.
            for (double now = 1; !isStopped; now += 0.0005) {
                Turn(now);
                platform::Sleep(1);
            }
        });
    }
    ~LoginThread() { Stop(); }
    void Stop() {
        http.Stop();
        isStopped = true;
        if (thread.joinable()) thread.join();
    }
    uint16_t HttpPort() const { return http.Port(); }
    uint16_t UdpPort() const { return udpPort; }
    std::string Overheard() {
        const std::lock_guard guard(lock);
        return line;
    }

    std::mutex lock;  // held while the service works, and by whoever changes it then
    standin::Accounts accounts;
    standin::Desk desk{accounts};
    standin::StatelessDoor door;
    std::atomic<uint32_t> posts = 0, mostPosts = 1'000'000;  // further ones wait
    std::atomic<bool> isBroken = false, leaves = false;

private:
    struct Port final : platform::DatagramPort {
        explicit Port(LoginThread& portsOwner) : owner(portsOwner) {}
        bool Send(const platform::SocketAddress& to, std::span<const uint8_t> datagram) override {
            // Called from within Turn, which holds the lock already. To take it again here would
            // lock a std::mutex twice on one thread.
            owner.line.append(datagram.begin(), datagram.end());
            return socket.Send(to, datagram);
        }
        platform::Arrival Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) override {
            const platform::Arrival arrival = socket.Receive(room, size, from);
            if (arrival == platform::Arrival::Datagram) owner.line.append(room.begin(), room.begin() + size);
            return arrival;
        }
        LoginThread& owner;
        platform::UdpSocket socket;
    };
    void Turn(double now) {
        const std::lock_guard guard(lock);
        server->Turn(now);
        // The exchange takes the wish back as it reads it, so setting leaves once sends one
        // Disconnect to each client there is at that turn.
        if (!leaves.exchange(false)) return;
        for (const auto& [id, client] : server->Clients())
            client->Send(standin::kind::Disconnect, {});
    }

    HttpThread http;
    std::unique_ptr<standin::LoginServer> server;
    uint16_t udpPort = 0;
    std::atomic<bool> isStopped = false;
    std::thread thread;
    std::string line;
};
