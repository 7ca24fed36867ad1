/*
 * Logs clients in over datagrams and has the desk answer their messages. OnLogin keeps a visitor
 * under the connection's cookie, OnConnected tells him the verdict, OnMessage deciphers and
 * answers with his key, and OnLeft forgets him.
 */
#pragma once

// The same service over a lasting connection.

#include "standin/login/Desk.h"
#include "standin/login/LoginData.h"
#include "standin/udp/UdpServer.h"

namespace standin {

class LoginServer final : public UdpServer {
public:
    LoginServer(uint16_t ownId, std::unique_ptr<platform::DatagramPort> port, const Accounts& knownAccounts,
                const Desk& requestsDesk)
        : UdpServer(Speech::Online, ownId, std::move(port)), accounts(knownAccounts), desk(requestsDesk) {}

private:
    struct Visitor {
        // Null when the log-in was refused or a message could not be deciphered; nothing is
        // answered from then on.
        const Account* account;
        platform::CipherKey key;
    };

    uint32_t OnLogin(Session& client, std::span<const uint8_t> version, Reader data) override;
    void OnConnected(Session& client) override;
    void OnMessage(Session& client, Message& message) override;
    void OnLeft(Session& client) override { visitors.erase(client.cookie); }
    void Send(Session& client, const Note& note, platform::CipherKey* key = nullptr);

    const Accounts& accounts;
    const Desk& desk;
    std::map<uint64_t, Visitor> visitors;  // by the cookies of their connections
    uint32_t switches = 0;
    // Counts over all clients and leaves out 0: after 65535 comes 1.
    uint16_t sequence = 0;
};

}  // namespace standin
