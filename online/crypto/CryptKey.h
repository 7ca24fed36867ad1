#pragma once

// Keys with which the online libraries encipher buffers and check data. They travel through archives in the published
// form: session keys wrapped for the other end, whose public key the provider holds.

#include "online/Counted.h"
#include "online/OrvelleArchive.h"
#include "online/SmartBuffer.h"
#include "platform/CipherKey.h"

namespace online {

class CryptHash;
class CryptProvider;

enum class KeyKind : uint8_t {
    Any,  // cannot be made, and takes whatever it reads
    TripleDes,
    Rc4,
    KeyExchange,  // a pair
    Public,       // half of one
};

class CryptKey : public Counted {
public:
    // Null, with BadAlgorithm as the provider's last error, when the provider cannot do this.
    static Ref<CryptKey> Create(KeyKind kind, const Ref<CryptProvider>& provider);

    // All false on failure.
    bool Generate();
    bool Import(std::span<const std::byte> blob);
    bool HasKey() const { return !key.IsEmpty(); }
    void DestroyKey() { key = {}; }

    // In place; the first `length` bytes or all, which become more. A hash takes in what is enciphered, before that.
    bool Encrypt(SmartBuffer& buffer, uint32_t length = 0, CryptHash* hash = nullptr);
    bool Decrypt(SmartBuffer& buffer, CryptHash* hash = nullptr);
    // For data that come in parts.
    platform::CipherKey& Cipher() { return key; }

    void Serialize(OrvelleArchive& archive);

    bool UsesWrappingKey() const;
    platform::KeyForm BlobType() const;

private:
    friend class CryptProvider;

    CryptKey(KeyKind keyKind, Ref<CryptProvider> keysProvider) : kind(keyKind), provider(std::move(keysProvider)) {}
    const platform::CipherKey* WrappingKey() const;
    bool Note(bool isDone, Result error) const;

    const KeyKind kind;
    const Ref<CryptProvider> provider;  // none for pairs, which need no other key
    platform::CipherKey key;
};

}  // namespace online
