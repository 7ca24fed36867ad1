#pragma once

// Keys that encipher data or carry other keys, of the algorithms that peers know by published numbers, and in the
// published form of key blobs: a session key travels wrapped for the owner of an RSA pair, a pair or its public half as
// it is.

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace platform {

enum class Algorithm : uint32_t {
    None = 0,
    Md5 = 0x8003,
    Sha1 = 0x8004,
    Hmac = 0x8009,
    TripleDes = 0x6603,     // in blocks of 8 bytes, each mixed with the one before
    StreamCipher = 0x6801,  // RC4
    RsaExchange = 0xA400,   // carries other keys
};
bool IsSupported(Algorithm algorithm);

enum class KeyForm : uint8_t { Wrapped = 1, Public = 6, Private = 7 };

class CipherKey {
public:
    CipherKey();
    // A session key of the given bytes; empty when the algorithm takes no such key.
    CipherKey(Algorithm algorithm, std::span<const std::byte> secret);
    CipherKey(CipherKey&& other) noexcept;
    CipherKey& operator=(CipherKey&& other) noexcept;
    ~CipherKey();

    Algorithm GetAlgorithm() const { return algorithm; }
    bool IsEmpty() const { return algorithm == Algorithm::None; }

    [[nodiscard]] bool Generate(Algorithm wanted);
    // A wrapped key is opened by the pair that it was wrapped for.
    [[nodiscard]] bool Import(std::span<const std::byte> blob, const CipherKey* pair = nullptr);
    // Empty when this key has no such form. Wrapped needs the pair, or its public half.
    std::vector<std::byte> Export(KeyForm form, const CipherKey* pair = nullptr) const;

    // In place. The last part of a message is padded, so it needs room for PaddedSize; `size` becomes what there is
    // then. Parts before it must have the size of whole blocks. A message is followed by another.
    size_t PaddedSize(size_t size) const;
    [[nodiscard]] bool Encrypt(std::span<std::byte> room, size_t& size, bool isLast = true);
    [[nodiscard]] bool Decrypt(std::span<std::byte> data, size_t& size, bool isLast = true);
    // The bytes of a session key.
    std::span<const std::byte> Secret() const { return {secret.data(), secretSize}; }

private:
    static constexpr size_t MostSecret = 24, Block = 8;
    struct Rsa;
    struct Stream {
        std::array<uint8_t, 256> state;
        uint8_t i, j;
    };

    bool SetSecret(Algorithm ofAlgorithm, std::span<const std::byte> bytes);
    bool ImportWrapped(std::span<const std::byte> blob, const CipherKey& pair);
    bool RunBlocks(std::span<std::byte> data, bool encrypts);
    void RunStream(std::span<std::byte> data, bool isLast);

    Algorithm algorithm = Algorithm::None;
    std::array<std::byte, MostSecret> secret{};
    size_t secretSize = 0;
    std::unique_ptr<Rsa> rsa;
    // How far the present message is
    std::array<std::byte, Block> chain{};
    std::optional<Stream> stream;
};

// The value that stands for data, or with a key for data and key.
class Digest {
public:
    explicit Digest(Algorithm algorithm, const CipherKey* key = nullptr);
    Digest(const Digest&) = delete;
    Digest& operator=(const Digest&) = delete;
    ~Digest();

    [[nodiscard]] bool Add(std::span<const std::byte> data);
    // Once; empty afterwards and on failure.
    std::vector<std::byte> Finish();

private:
    struct State;
    const std::unique_ptr<State> state;
};

}  // namespace platform
