#pragma once

// Who logs in: an account's name and what proves it, as it travels in a log-in. The texts may be enciphered with a key
// of their own, which goes with them for the server alone.

#include "online/crypto/CryptProvider.h"

namespace online {

class OEAuthenticator : public Counted {
public:
    enum Kind : uint32_t { AccountOnly = 1, AccountWithPassword = 0x40000001, AccountWithTicket = 0x40000002 };

    explicit OEAuthenticator(Ref<CryptProvider> keysProvider = {}) : provider(std::move(keysProvider)) {}

    void SetAccount(uint32_t newKind, const PSWideString& name) {
        kind = newKind;
        account = name;
    }
    // Each once.
    bool SetBlock(const SmartBuffer& proof);
    bool EnableEncryption(const Ref<CryptKey>& newKey);

    void Serialize(OrvelleArchive& archive);

    uint32_t GetKind() const { return kind; }
    const PSWideString& Account() const { return account; }
    const SmartBuffer& Block() const { return block; }
    const Ref<CryptKey>& Key() const { return key; }

private:
    enum Flag : uint32_t { IsEncrypted = 1, HasSecondText = 2, HasBlock = 4 };

    void SerializeTexts(OrvelleArchive& archive);

    uint32_t kind = 0;
    uint32_t flags = 0;
    uint32_t time = 0;  // when a connection began, where one tells
    PSWideString account;
    PSWideString secondText;
    SmartBuffer block;
    Ref<CryptKey> key;
    const Ref<CryptProvider> provider;
};

}  // namespace online
