#pragma once

// Who logs in, and with what proof. It goes to the server with every attempt.

#include <cstdint>
#include <span>
#include <vector>

#include "core/PString.h"

class NetAuthenticator {
public:
    enum class Kind : uint32_t { AccountOnly = 1, LauncherTicket = 0x40000002, ServiceTicket = 0x41000001 };

    NetAuthenticator(Kind proofKind, const PString& accountName, std::span<const uint8_t> proof = {})
        : kind(proofKind), account(accountName), ticket(proof.begin(), proof.end()) {}

    Kind GetKind() const { return kind; }
    const PString& GetAccount() const { return account; }
    std::span<const uint8_t> GetTicket() const { return ticket; }

private:
    Kind kind;
    PString account;
    std::vector<uint8_t> ticket;
};
