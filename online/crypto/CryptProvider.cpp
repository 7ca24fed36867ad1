/*
 * Holds the keys that wrap other keys, and makes keyed or plain digests. Open must succeed before
 * there is a pair to fall back on; SetWrappingKey puts another key in front of it.
 */
#include "online/crypto/CryptProvider.h"

#include "online/crypto/Constants.h"
#include "online/crypto/Uuid.h"
#include "platform/RandomBytes.h"

namespace online {

Ref<CryptProvider> CryptProvider::GetShared() {
    static const Ref<CryptProvider> shared = [] {
        Ref provider(new CryptProvider);
        if (provider && provider->Open()) provider->SetWrappingKey(provider->exchangePair);
        return provider;
    }();
    return shared;
}

bool CryptProvider::Open(const PSString& containerName) {
    container = containerName;
    Uuid id;
    if (container.IsEmpty() && Uuid::Create(id)) container = id.ToText();
    // The pair gets no provider: the provider owns the pair, and a reference back would keep both
    // alive for good.
    exchangePair = Ref(new CryptKey(KeyKind::KeyExchange, {}));
    if (exchangePair && exchangePair->Import(std::as_bytes(std::span(CarrierKey)))) return true;
    lastError = BadKey;
    Close();
    return false;
}

bool CryptProvider::Close() {
    exchangePair = {};
    wrappingKey = {};
    return true;
}

bool CryptProvider::GenRandom(std::span<std::byte> out) {
    return platform::RandomBytes(out);
}

const CryptKey* CryptProvider::WrappingKey() const {
    // A key that was set but is still empty does not count, and the pair stands in for it. After
    // Close the result is null.
    return wrappingKey && wrappingKey->HasKey() ? wrappingKey.Get() : exchangePair.Get();
}

Ref<CryptHash> CryptHash::Create(const Ref<CryptProvider>& provider, platform::Algorithm algorithm,
                                 const CryptKey* key) {
    if (!provider || !provider->SupportsAlgorithm(algorithm)) return {};
    // Cipher() is not const, hence the cast; the constructor takes the pointer as const again.
    return Ref(new CryptHash(algorithm, key ? &const_cast<CryptKey*>(key)->Cipher() : nullptr));
}

bool CryptHash::Finish(SmartBuffer& value) {
    const std::vector<std::byte> bytes = digest.Finish();
    if (bytes.empty() || !value.Resize(static_cast<uint32_t>(bytes.size()))) return false;
    value = value.Slice(0, static_cast<uint32_t>(bytes.size()));
    std::copy(bytes.begin(), bytes.end(), value.Data());
    return true;
}

}  // namespace online
