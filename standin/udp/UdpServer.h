#pragma once

// A server that clients log in to, or are sent to by another one. What the messages mean is its derived classes'
// affair.

#include <memory>

#include "standin/udp/Session.h"

namespace standin {

class UdpServer {
public:
    // Clients know it by `ownId`, and send their confirmations to the second port if there is one.
    UdpServer(Speech speech, uint16_t ownId, std::unique_ptr<platform::DatagramPort> port,
              std::unique_ptr<platform::DatagramPort> confirmationPort = nullptr);
    virtual ~UdpServer() = default;

    // Reads what came, and sends what is due.
    void Turn(double now);

    // Sends a client on to another server, which lies at `address`. Answers the cookie that he will have there.
    uint64_t Refer(Session& client, UdpServer& other, const platform::SocketAddress& address);
    // Whoever shows this cookie is taken in.
    void Expect(uint64_t cookie) { expected.insert(cookie); }
    void Dismiss(Session& client, uint32_t token);  // with a text for the player
    // As if so many connections had been made before.
    void StartAt(uint16_t iteration) { iterations = iteration; }
    const std::map<uint16_t, std::unique_ptr<Session>>& Clients() const { return clients; }

    uint32_t badPackets = 0;

protected:
    // The token of a text for the player, if he may not come in; else 0. The reader stands before the log-in data.
    virtual uint32_t OnLogin(Session& client, std::span<const uint8_t> version, Reader data) = 0;
    virtual void OnConnected(Session& /*client*/) {}
    virtual void OnMessage(Session& client, Message& message) = 0;
    virtual void OnLeft(Session& /*client*/) {}

    const Speech speech;

private:
    void Read(platform::DatagramPort& from);
    void HearStranger(const Packet& packet, const platform::SocketAddress& from);
    void HandleLogin(const Bytes& body, const platform::SocketAddress& from);
    // Null when there is no room.
    Session* Welcome(const platform::SocketAddress& from);
    void Forget(Session& client);
    void Respond(const Session& client);
    Bytes ErrorOf(uint32_t token) const;
    void SendAlone(uint32_t kind, const Bytes& body, const platform::SocketAddress& to, uint16_t iteration = 0);

    const uint16_t ownId;
    const std::unique_ptr<platform::DatagramPort> port, confirmationPort;
    double now = 0;
    std::map<uint16_t, std::unique_ptr<Session>> clients;
    std::map<uint16_t, Bytes> logins;  // what each client came with, to know its repetitions
    std::set<uint64_t> expected;       // cookies of those who were sent here
    uint16_t lastId = 0;
    uint16_t iterations = 0;
};

}  // namespace standin
