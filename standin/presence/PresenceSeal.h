#pragma once

// How posts travel, so that a listener learns neither who somebody is nor his proof, nor what he could say in his name:
// each is enciphered with a key of its own, which comes along for the service alone. The answer has the same key.

#include "platform/CipherKey.h"
#include "standin/presence/PresenceWire.h"

namespace standin {

// The client's end. Empty when there is no key to be had.
std::string SealPost(const PresencePost& post, platform::CipherKey& key);
// The service's end, with its pair of keys. False for what is no post.
[[nodiscard]] bool OpenPost(std::string_view sealed, const platform::CipherKey& pair, PresencePost& post,
                            platform::CipherKey& key);

std::string SealAnswer(const PresencePost& answer, platform::CipherKey& key);
[[nodiscard]] bool OpenAnswer(std::string_view sealed, PresencePost& answer, platform::CipherKey& key);

}  // namespace standin
