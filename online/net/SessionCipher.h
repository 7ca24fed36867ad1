#pragma once

// What enciphers log-in data and messages. The keys are others' affair.

#include "online/Counted.h"
#include "online/SmartBuffer.h"

namespace online {

class SessionCipher : public Counted {
public:
    // All false on failure. The first comes before the others, with what the host gave for it.
    [[nodiscard]] virtual bool SetUp(const SmartBuffer& key) = 0;
    [[nodiscard]] virtual bool ApplyToLogin(SmartBuffer& loginData) = 0;
    [[nodiscard]] virtual bool Encipher(SmartBuffer& payload) = 0;
    [[nodiscard]] virtual bool Decipher(SmartBuffer& payload) = 0;
};

}  // namespace online
