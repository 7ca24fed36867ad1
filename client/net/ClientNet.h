#pragma once

// The client's end of the game connection. A new one is made for each log-in.

#include <memory>

#include "client/net/NetAuthenticator.h"

// Why something failed, as a text for the player: a token of a string table. All zero is success.
struct NetErrorRecord {
    uint32_t token = 0;
    uint32_t table = 0;

    bool IsSuccess() const { return token == 0 && table == 0; }
    bool operator==(const NetErrorRecord&) const = default;
};

// Where the client's own end of the connection lies.
struct LocalBinding {
    wpstring addressMask;      // chooses among the computer's addresses; empty for any
    bool searchesPort = true;  // for a free one, in place of `port`
    uint16_t port = 0;
};

class ClientNet {
public:
    ClientNet() = default;
    ClientNet(const ClientNet&) = delete;
    ClientNet& operator=(const ClientNet&) = delete;

    // Success means that the connection is being made, by Tick.
    [[nodiscard]] NetErrorRecord Connect(uint16_t port, const wpstring& host,
                                         std::unique_ptr<NetAuthenticator> authenticator, const LocalBinding& binding);
    // Once a frame.
    void Tick();
    // Tells every server.
    void DisconnectAll();

    // The system's number for what went wrong with the connection's keys; 0 when nothing did.
    uint32_t GetCryptoErrorCode() const { return cryptoErrorCode; }

private:
    uint32_t cryptoErrorCode = 0;
};
