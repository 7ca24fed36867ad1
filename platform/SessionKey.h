#pragma once

// The key of one session: a stream cipher that both ends begin anew for each message. Whoever makes it hands it to the
// other end wrapped, in the published form of such keys, for the owner of an RSA key pair.

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace platform {

class SessionKey {
public:
    // From the system's own source of chance.
    [[nodiscard]] bool Generate();
    // Empty when the blob holds no public key.
    std::vector<uint8_t> Export(std::span<const uint8_t> publicKeyBlob) const;
    [[nodiscard]] bool Import(std::span<const uint8_t> wrapped, std::span<const uint8_t> privateKeyBlob);

    // In place, either way.
    void Apply(std::span<uint8_t> data) const;

private:
    static constexpr size_t SecretSize = 5;  // the cipher is keyed with these bytes and eleven zeros

    std::array<uint8_t, SecretSize> secret{};
};

}  // namespace platform
