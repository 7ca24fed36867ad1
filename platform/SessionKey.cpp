#include "platform/SessionKey.h"

#include <algorithm>

#include "platform/CipherKey.h"
#include "platform/RandomBytes.h"

namespace platform {

bool SessionKey::Generate() {
    return RandomBytes(std::as_writable_bytes(std::span(secret)));
}

std::vector<uint8_t> SessionKey::Export(std::span<const uint8_t> publicKeyBlob) const {
    CipherKey wrapping;
    if (!wrapping.Import(std::as_bytes(publicKeyBlob))) return {};
    const CipherKey key(Algorithm::StreamCipher, std::as_bytes(std::span(secret)));
    const std::vector<std::byte> blob = key.Export(KeyForm::Wrapped, &wrapping);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(blob.data());
    return {bytes, bytes + blob.size()};
}

bool SessionKey::Import(std::span<const uint8_t> wrapped, std::span<const uint8_t> privateKeyBlob) {
    CipherKey pair, key;
    if (!pair.Import(std::as_bytes(privateKeyBlob)) || !key.Import(std::as_bytes(wrapped), &pair)) return false;
    const std::span<const std::byte> read = key.Secret();
    if (key.GetAlgorithm() != Algorithm::StreamCipher || read.size() != secret.size()) return false;
    std::ranges::copy(read, std::as_writable_bytes(std::span(secret)).begin());
    return true;
}

void SessionKey::Apply(std::span<uint8_t> data) const {
    constexpr size_t KeySize = 16;
    std::array<std::byte, KeySize> filled{};
    std::ranges::copy(std::as_bytes(std::span(secret)), filled.begin());
    CipherKey cipher(Algorithm::StreamCipher, filled);
    size_t size = data.size();
    (void)cipher.Encrypt(std::as_writable_bytes(data), size);
}

}  // namespace platform
