#pragma once

// What a client of the online libraries sends to log in, taken apart as the protocol's tables tell it.

#include <optional>

#include "platform/CipherKey.h"
#include "standin/login/Accounts.h"
#include "standin/udp/Wire.h"

namespace standin {

struct LoginData {
    Credentials credentials;
    platform::CipherKey key;  // of the connection, when it has one
};

const platform::CipherKey& ServerPair();
// The session key that was sealed for the owner of the pair. What holds none gives one as well, which nobody knows and
// which is the same each time: if answers, or their time, told which blocks hold keys, they would open those of others.
void UnwrapKey(std::span<const uint8_t> sealed, const platform::CipherKey& pair, platform::CipherKey& key);
// The key that comes with an enciphered text, for the service alone. False when it was here before: clients have a new
// one for each text, and who asks about texts that he has heard, or has made of them, would learn what they say.
[[nodiscard]] bool TakeKey(std::span<const uint8_t> sealed, platform::CipherKey& key);

// A block is a length and so many bytes.
std::span<const uint8_t> TakeBlock(Reader& reader);
// Nothing when the data make no sense.
std::optional<LoginData> ReadLoginData(Reader& reader);
// The same form, with a ticket.
void PutLoginData(Writer& writer, const std::string& name, const std::string& ticket);

}  // namespace standin
