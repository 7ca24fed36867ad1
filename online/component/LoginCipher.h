#pragma once

// The key of one connection. The log-in carries it, for the server alone; from then on both ends encipher messages with
// it, each anew.

#include "online/crypto/CryptProvider.h"
#include "online/net/SessionCipher.h"

namespace online {

class LoginCipher final : public SessionCipher {
public:
    // With the server's public key.
    bool SetUp(const SmartBuffer& serverKey) override;
    // The log-in data are an authenticator.
    bool ApplyToLogin(SmartBuffer& loginData) override;
    bool Encipher(SmartBuffer& payload) override { return key && key->Encrypt(payload); }
    bool Decipher(SmartBuffer& payload) override { return key && key->Decrypt(payload); }

private:
    Ref<CryptProvider> provider;
    Ref<CryptKey> key;
};

}  // namespace online
