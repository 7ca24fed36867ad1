#include "platform/SessionKey.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>
#include <utility>

#include "platform/RandomBytes.h"

namespace platform {

namespace {

// Numbers in key blobs are little-endian, the library's are big-endian.

constexpr uint32_t RsaExchange = 0xA400, StreamCipher = 0x6801;
constexpr uint8_t WrappedKey = 1, PublicKey = 6, PrivateKey = 7, BlobVersion = 2;

struct BlobHead {
    uint8_t type;
    uint8_t version;
    uint16_t reserved;
    uint32_t algorithm;
};
struct RsaHead {
    char mark[4];  // "RSA1", "RSA2" with the private half
    uint32_t bits;
    uint32_t exponent;
};

template <auto release>
struct Releaser {
    void operator()(auto* object) const { release(object); }
};
using Key = std::unique_ptr<EVP_PKEY, Releaser<EVP_PKEY_free>>;
using Context = std::unique_ptr<EVP_PKEY_CTX, Releaser<EVP_PKEY_CTX_free>>;
using Number = std::unique_ptr<BIGNUM, Releaser<BN_free>>;

template <class Head>
bool Take(std::span<const uint8_t>& blob, Head& head) {
    if (blob.size() < sizeof(head)) return false;
    std::memcpy(&head, blob.data(), sizeof(head));
    blob = blob.subspan(sizeof(head));
    return true;
}

Key ReadRsaKey(std::span<const uint8_t> blob, uint8_t type) {
    constexpr uint32_t MostBits = 16384;
    BlobHead head;
    RsaHead rsa;
    if (!Take(blob, head) || !Take(blob, rsa) || head.type != type || rsa.bits % 16 != 0 || rsa.bits > MostBits ||
        rsa.bits == 0) {
        return {};
    }
    // The modulus; in a private key five numbers of half its size, then the private exponent.
    const size_t size = rsa.bits / 8, privateAt = size + size / 2 * 5;
    if (blob.size() < (type == PrivateKey ? privateAt + size : size)) return {};
    const Number modulus(BN_lebin2bn(blob.data(), static_cast<int>(size), nullptr)), exponent(BN_new());
    Number secret;
    BN_set_word(exponent.get(), rsa.exponent);

    const std::unique_ptr<OSSL_PARAM_BLD, Releaser<OSSL_PARAM_BLD_free>> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, modulus.get());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, exponent.get());
    if (type == PrivateKey) {
        secret.reset(BN_lebin2bn(blob.data() + privateAt, static_cast<int>(size), nullptr));
        OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_D, secret.get());
    }
    const std::unique_ptr<OSSL_PARAM, Releaser<OSSL_PARAM_free>> numbers(OSSL_PARAM_BLD_to_param(builder.get()));
    const Context context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    EVP_PKEY* key = nullptr;
    if (!numbers || !context || EVP_PKEY_fromdata_init(context.get()) <= 0 ||
        EVP_PKEY_fromdata(context.get(), &key, type == PrivateKey ? EVP_PKEY_KEYPAIR : EVP_PKEY_PUBLIC_KEY,
                          numbers.get()) <= 0) {
        return {};
    }
    return Key(key);
}

// One block by the key, with `begin` and `run` either to encrypt or to decrypt.
std::vector<uint8_t> RunRsa(const Key& key, std::span<const uint8_t> in, auto begin, auto run) {
    const Context context(key ? EVP_PKEY_CTX_new(key.get(), nullptr) : nullptr);
    if (!context || begin(context.get()) <= 0 || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0) {
        return {};
    }
    std::vector<uint8_t> out(static_cast<size_t>(EVP_PKEY_get_size(key.get())));
    size_t size = out.size();
    if (run(context.get(), out.data(), &size, in.data(), in.size()) <= 0) return {};
    out.resize(size);
    return out;
}

}  // namespace

bool SessionKey::Generate() {
    return RandomBytes(std::as_writable_bytes(std::span(secret)));
}

std::vector<uint8_t> SessionKey::Export(std::span<const uint8_t> publicKeyBlob) const {
    std::array<uint8_t, SecretSize> reversed;
    std::reverse_copy(secret.begin(), secret.end(), reversed.begin());
    std::vector<uint8_t> wrapped =
        RunRsa(ReadRsaKey(publicKeyBlob, PublicKey), reversed, EVP_PKEY_encrypt_init, EVP_PKEY_encrypt);
    if (wrapped.empty()) return {};
    std::reverse(wrapped.begin(), wrapped.end());

    const BlobHead head{WrappedKey, BlobVersion, 0, StreamCipher};
    std::vector<uint8_t> blob(sizeof(head) + sizeof(RsaExchange));
    std::memcpy(blob.data(), &head, sizeof(head));
    std::memcpy(blob.data() + sizeof(head), &RsaExchange, sizeof(RsaExchange));
    blob.insert(blob.end(), wrapped.begin(), wrapped.end());
    return blob;
}

bool SessionKey::Import(std::span<const uint8_t> wrapped, std::span<const uint8_t> privateKeyBlob) {
    BlobHead head;
    uint32_t wrapping;
    if (!Take(wrapped, head) || !Take(wrapped, wrapping) || head.type != WrappedKey || head.algorithm != StreamCipher ||
        wrapping != RsaExchange) {
        return false;
    }
    const std::vector<uint8_t> block(wrapped.rbegin(), wrapped.rend());
    const std::vector<uint8_t> unwrapped =
        RunRsa(ReadRsaKey(privateKeyBlob, PrivateKey), block, EVP_PKEY_decrypt_init, EVP_PKEY_decrypt);
    if (unwrapped.size() != secret.size()) return false;
    std::reverse_copy(unwrapped.begin(), unwrapped.end(), secret.begin());
    return true;
}

// The cipher is written out here: the library keeps it among things of the past, which not every system installs.
void SessionKey::Apply(std::span<uint8_t> data) const {
    constexpr size_t KeySize = 16;
    std::array<uint8_t, 256> state;
    for (size_t i = 0; i < state.size(); i++)
        state[i] = static_cast<uint8_t>(i);
    uint8_t j = 0;
    for (size_t i = 0; i < state.size(); i++) {
        const size_t at = i % KeySize;
        j = static_cast<uint8_t>(j + state[i] + (at < secret.size() ? secret[at] : 0));
        std::swap(state[i], state[j]);
    }
    uint8_t i = j = 0;
    for (uint8_t& byte : data) {
        j = static_cast<uint8_t>(j + state[++i]);
        std::swap(state[i], state[j]);
        byte ^= state[static_cast<uint8_t>(state[i] + state[j])];
    }
}

}  // namespace platform
