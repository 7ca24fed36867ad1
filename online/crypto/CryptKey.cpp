/*
 * Makes, reads, writes and applies one cipher key, whose kind picks a row in a table that rules
 * what may be done with it. Create checks the algorithm with the provider; Generate or Import then
 * fills the key, and Encrypt and Decrypt refuse to work before that. Failures pass through Note,
 * which leaves the reason in the provider's lastError if the key has a provider.
 */
#include "online/crypto/CryptKey.h"

#include "online/crypto/CryptProvider.h"

namespace online {

using platform::Algorithm;
using platform::KeyForm;

namespace {

struct KindRow {
    Algorithm algorithm;  // that is made, or needed
    bool canGenerate;
    bool usesWrappingKey;
    KeyForm form;
};
// In the order of KeyKind.
constexpr KindRow Kinds[] = {
    {Algorithm::None, false, true, KeyForm::Wrapped},        {Algorithm::TripleDes, true, true, KeyForm::Wrapped},
    {Algorithm::StreamCipher, true, true, KeyForm::Wrapped}, {Algorithm::RsaExchange, true, false, KeyForm::Private},
    {Algorithm::RsaExchange, false, false, KeyForm::Public},
};

// The kind is the index, so a new KeyKind needs its row at the same place in the table.
constexpr const KindRow& RowOf(KeyKind kind) {
    return Kinds[static_cast<size_t>(kind)];
}

}  // namespace

Ref<CryptKey> CryptKey::Create(KeyKind kind, const Ref<CryptProvider>& provider) {
    const KindRow& row = RowOf(kind);
    if (!provider) return {};
    if (row.algorithm != Algorithm::None && !provider->SupportsAlgorithm(row.algorithm)) {
        provider->lastError = CryptProvider::BadAlgorithm;
        return {};
    }
    // Kinds without a wrapping key get no provider, so for them Note returns the failure but
    // records no error.
    return Ref(new CryptKey(kind, row.usesWrappingKey ? provider : Ref<CryptProvider>()));
}

// The key held counts as well as the kind: an Any key that has read an RSA key is no longer
// wrapped.
bool CryptKey::UsesWrappingKey() const {
    return RowOf(kind).usesWrappingKey && key.GetAlgorithm() != Algorithm::RsaExchange;
}

KeyForm CryptKey::BlobType() const {
    return RowOf(kind).form;
}

const platform::CipherKey* CryptKey::WrappingKey() const {
    const CryptKey* const wrapping = provider && UsesWrappingKey() ? provider->WrappingKey() : nullptr;
    return wrapping ? &wrapping->key : nullptr;
}

bool CryptKey::Note(bool isDone, Result error) const {
    if (!isDone && provider) provider->lastError = error;
    return isDone;
}

bool CryptKey::Generate() {
    const KindRow& row = RowOf(kind);
    return Note(row.canGenerate && key.Generate(row.algorithm), CryptProvider::BadAlgorithm);
}

bool CryptKey::Import(std::span<const std::byte> blob) {
    // Read aside first, so a blob that fails or holds another algorithm leaves the present key as
    // it was.
    platform::CipherKey read;
    const Algorithm wanted = RowOf(kind).algorithm;
    const bool fits = read.Import(blob, WrappingKey()) && (wanted == Algorithm::None || wanted == read.GetAlgorithm());
    if (fits) key = std::move(read);
    return Note(fits, CryptProvider::BadKey);
}

bool CryptKey::Encrypt(SmartBuffer& buffer, uint32_t length, CryptHash* hash) {
    if (buffer.Size() == 0) return true;
    if (!HasKey()) return false;
    // Of 100 bytes with length 10, ten are hashed and enciphered and the other 90 are cut off;
    // length 0 or 500 takes all 100.
    size_t size = length ? std::min(length, buffer.Size()) : buffer.Size();
    if (hash && !hash->HashBuffer(buffer, static_cast<uint32_t>(size))) return Note(false, CryptProvider::BadData);
    const size_t padded = key.PaddedSize(size);
    if (padded > UINT32_MAX || !buffer.Resize(static_cast<uint32_t>(padded)))
        return Note(false, CryptProvider::NoMemory);
    if (!key.Encrypt(buffer.Bytes(), size)) return Note(false, CryptProvider::BadData);
    buffer = buffer.Slice(0, static_cast<uint32_t>(size));
    return true;
}

bool CryptKey::Decrypt(SmartBuffer& buffer, CryptHash* hash) {
    if (buffer.Size() == 0) return true;
    if (!HasKey()) return false;
    size_t size = buffer.Size();
    if (!key.Decrypt(buffer.Bytes(), size)) return Note(false, CryptProvider::BadData);
    buffer = buffer.Slice(0, static_cast<uint32_t>(size));
    return !hash || Note(hash->HashBuffer(buffer), CryptProvider::BadData);
}

void CryptKey::Serialize(OrvelleArchive& archive) {
    constexpr uint32_t Most = 16 * 1024;
    std::vector<std::byte> blob;
    if (archive.IsWriting() && HasKey()) {
        blob = key.Export(BlobType(), WrappingKey());
        if (!Note(!blob.empty(), CryptProvider::BadKey)) return archive.Fail();
    }
    auto size = static_cast<uint32_t>(blob.size());
    archive.SerializeU32(size);
    if (archive.HasFailed()) return;
    if (archive.IsWriting()) {
        std::byte* const place = archive.Take(size);
        if (place) std::copy(blob.begin(), blob.end(), place);
        return;
    }
    // The old key goes before the new one is read. A failed read thus leaves none, and WrappingKey
    // judges by the kind alone, not by an RSA key held before.
    DestroyKey();
    if (size == 0) return;
    // The size is checked before Take, so a stated 16385 bytes fails without being asked for.
    const std::byte* const place = size <= Most ? archive.Take(size) : nullptr;
    if (!place || !Import({place, size})) archive.Fail();
}

}  // namespace online
