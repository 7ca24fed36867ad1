#pragma once

// What keys have in common: the key that wraps others, and why the last operation failed.
//
// Every provider has the carrier pair, so that any two can exchange keys; one that talks to a server replaces it by the
// server's public key.

#include "online/crypto/CryptKey.h"

namespace online {

class CryptProvider : public Counted {
public:
    static constexpr Result BadAlgorithm = 0x80090008, BadKey = 0x80090003, BadData = 0x80090005, NoMemory = 0x8009000E;

    // The library's own, made at the first use.
    static Ref<CryptProvider> GetShared();

    // The container goes by this name, or by a new one. Nothing is kept in it beyond Close.
    bool Open(const PSString& containerName = {});
    bool Close();
    const PSString& ContainerName() const { return container; }

    bool SupportsAlgorithm(platform::Algorithm algorithm) const { return platform::IsSupported(algorithm); }
    bool GenRandom(std::span<std::byte> out);

    void SetWrappingKey(Ref<CryptKey> key) { wrappingKey = std::move(key); }
    // Null when there is none.
    const CryptKey* WrappingKey() const;

    Result lastError = Ok;

private:
    PSString container;
    Ref<CryptKey> exchangePair;
    Ref<CryptKey> wrappingKey;
};

// The value that stands for data; with a session key only its owner can tell it.
class CryptHash : public Counted {
public:
    // Null when the provider does not know the algorithm.
    static Ref<CryptHash> Create(const Ref<CryptProvider>& provider, platform::Algorithm algorithm,
                                 const CryptKey* key = nullptr);

    bool HashData(std::span<const std::byte> data) { return digest.Add(data); }
    bool HashBuffer(const SmartBuffer& buffer, uint32_t length = 0) {
        return HashData(buffer.Slice(0, length ? length : buffer.Size()).Bytes());
    }
    bool Finish(SmartBuffer& value);  // once

private:
    CryptHash(platform::Algorithm algorithm, const platform::CipherKey* key) : digest(algorithm, key) {}

    platform::Digest digest;
};

}  // namespace online
