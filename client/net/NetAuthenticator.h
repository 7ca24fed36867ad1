#pragma once

// Who logs in, and with what proof. It goes to the server with every attempt, and brings it the session's key.

#include <cstdint>
#include <span>
#include <vector>

#include "core/PackFields.h"

class NetAuthenticator {
public:
    enum class Kind : uint32_t { AccountOnly = 1, LauncherTicket = 0x40000002, ServiceTicket = 0x41000001 };

    NetAuthenticator(Kind proofKind, const PString& accountName, std::span<const uint8_t> proof = {})
        : kind(proofKind), account(accountName), ticket(proof.begin(), proof.end()) {}

    Kind GetKind() const { return kind; }
    const PString& GetAccount() const { return account; }
    std::span<const uint8_t> GetTicket() const { return ticket; }

    void SetTime(uint32_t seconds) { time = seconds; }
    // The session's key, wrapped for the server. It is set once.
    [[nodiscard]] bool SetKey(std::vector<uint8_t> wrapped) {
        if (flags & HasKey) return false;
        flags |= HasKey;
        key = std::move(wrapped);
        return true;
    }

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, kind, flags, time, account) &&
               (!(flags & HasSecondText) || PackString(cursor, secondText)) && PackFields(cursor, key, ticket);
    }

private:
    static constexpr uint32_t HasKey = 1, HasSecondText = 2;

    Kind kind;
    uint32_t flags = 0;
    uint32_t time = 0;  // of the connection's beginning, since 1970
    PString account;
    PString secondText;
    std::vector<uint8_t> key;
    std::vector<uint8_t> ticket;
};
