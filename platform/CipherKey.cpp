/*
 * Keeps symmetric secrets and RSA pairs, moves them in and out of binary key blobs, and encrypts,
 * decrypts and digests with OpenSSL's help. A secret enters through SetSecret, be it given,
 * generated or unwrapped. A pair is held as its blob, which Export copies, and mostly also as a
 * library key, which Wrap and Unwrap use. Encrypt and Decrypt work in place and piece by piece:
 * the chaining block or the stream's state stays in the key between calls until isLast ends the
 * message. Digest also takes pieces, and gives its value once.
 */
#include "platform/CipherKey.h"

#include <algorithm>
#include <cstring>
#include <openssl/core_names.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>
#include <string>
#include <utility>

#include "platform/RandomBytes.h"

namespace platform {

namespace {

// Numbers in key blobs are little-endian, the library's are big-endian.

constexpr uint8_t BlobVersion = 2;
constexpr uint32_t PairBits = 1024, LeastBits = 384, MostBits = 16384;

// Take and Put copy the heads as raw memory, so the order and width of these fields are the blob
// format itself.
struct BlobHead {
    KeyForm form;
    uint8_t version;
    uint16_t reserved;
    uint32_t algorithm;
};
struct RsaHead {
    char mark[4];  // "RSA1", "RSA2" with the private half
    uint32_t bits;
    uint32_t exponent;
};

// Turns a library free function into a stateless deleter, so that each early return below releases
// what was made up to there.
template <auto release>
struct Releaser {
    void operator()(auto* object) const { release(object); }
};
using Key = std::unique_ptr<EVP_PKEY, Releaser<EVP_PKEY_free>>;
using KeyContext = std::unique_ptr<EVP_PKEY_CTX, Releaser<EVP_PKEY_CTX_free>>;
using CipherContext = std::unique_ptr<EVP_CIPHER_CTX, Releaser<EVP_CIPHER_CTX_free>>;
using DigestContext = std::unique_ptr<EVP_MD_CTX, Releaser<EVP_MD_CTX_free>>;
using Number = std::unique_ptr<BIGNUM, Releaser<BN_clear_free>>;

const unsigned char* Bytes(const std::byte* bytes) {
    return reinterpret_cast<const unsigned char*>(bytes);
}
unsigned char* Bytes(std::byte* bytes) {
    return reinterpret_cast<unsigned char*>(bytes);
}

// Moves blob past the head it has read, so that calls in a row walk through the fields. When too
// few bytes are left, both arguments stay as they were.
template <class Head>
bool Take(std::span<const std::byte>& blob, Head& head) {
    if (blob.size() < sizeof(head)) return false;
    std::memcpy(&head, blob.data(), sizeof(head));
    blob = blob.subspan(sizeof(head));
    return true;
}
template <class Head>
void Put(std::vector<std::byte>& blob, const Head& head) {
    const auto* const bytes = reinterpret_cast<const std::byte*>(&head);
    blob.insert(blob.end(), bytes, bytes + sizeof(head));
}

// Behind the modulus, a private blob has five numbers of half its size and the private exponent.
constexpr const char* PrivateNumbers[] = {OSSL_PKEY_PARAM_RSA_FACTOR1, OSSL_PKEY_PARAM_RSA_FACTOR2,
                                          OSSL_PKEY_PARAM_RSA_EXPONENT1, OSSL_PKEY_PARAM_RSA_EXPONENT2,
                                          OSSL_PKEY_PARAM_RSA_COEFFICIENT1};

}  // namespace

// A pair whose exponents are one only looks like a cipher: what it "encrypts" stays as it is. Peers use it to carry
// keys in the usual form, and the library would not work with it.
struct CipherKey::Rsa {
    // Export hands out copies of this, so for a private pair it holds the private numbers too.
    std::vector<std::byte> blob;  // as it was read, or would be
    size_t size;                  // of the modulus
    bool isPrivate;
    Key key;  // none when the exponent is one

    static std::unique_ptr<Rsa> Read(std::span<const std::byte> blob);
    static std::unique_ptr<Rsa> Generate();
    // One block, the size of the modulus; little-endian both
    std::vector<std::byte> Wrap(std::span<const std::byte> secret) const;
    std::vector<std::byte> Unwrap(std::span<const std::byte> block) const;

private:
    std::vector<std::byte> Run(std::span<const std::byte> in, auto begin, auto run) const;
};

std::unique_ptr<CipherKey::Rsa> CipherKey::Rsa::Read(std::span<const std::byte> blob) {
    const std::span<const std::byte> all = blob;
    BlobHead head;
    RsaHead rsa;
    // Bits have to be a multiple of 16 because the modulus and the numbers of half its size must
    // both fill whole bytes.
    if (!Take(blob, head) || !Take(blob, rsa) || rsa.bits % 16 != 0 || rsa.bits < LeastBits || rsa.bits > MostBits ||
        (head.form != KeyForm::Public && head.form != KeyForm::Private)) {
        return {};
    }
    const bool isPrivate = head.form == KeyForm::Private;
    // With 1024 bits, size is 128. Five numbers of 64 bytes follow the modulus, so the private
    // exponent begins at 128 + 320 = 448 and a private blob needs 576 bytes behind its heads.
    const size_t size = rsa.bits / 8, secretAt = size + size / 2 * std::size(PrivateNumbers);
    const size_t needed = isPrivate ? secretAt + size : size;
    if (blob.size() < needed) return {};
    auto read = std::make_unique<Rsa>();
    // Bytes beyond the needed ones are dropped, so the stored blob has exactly the length that its
    // heads call for.
    read->blob.assign(all.begin(), all.begin() + static_cast<ptrdiff_t>(sizeof(head) + sizeof(rsa) + needed));
    read->size = size;
    read->isPrivate = isPrivate;
    // Without a library key, Wrap and Unwrap do the padding themselves and leave out the
    // arithmetic.
    if (rsa.exponent == 1) return read;

    const auto number = [&](size_t at, size_t length) {
        return Number(BN_lebin2bn(Bytes(blob.data() + at), static_cast<int>(length), nullptr));
    };
    const Number modulus = number(0, size), exponent(BN_new());
    Number secret, halves[std::size(PrivateNumbers)];
    BN_set_word(exponent.get(), rsa.exponent);
    const std::unique_ptr<OSSL_PARAM_BLD, Releaser<OSSL_PARAM_BLD_free>> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, modulus.get());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, exponent.get());
    if (isPrivate) {
        secret = number(secretAt, size);
        OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_D, secret.get());
        for (size_t i = 0; i < std::size(halves); i++) {
            // For a size of 128 the halves begin at 128, 192, 256, 320 and 384, in the order of
            // PrivateNumbers.
            halves[i] = number(size + i * size / 2, size / 2);
            OSSL_PARAM_BLD_push_BN(builder.get(), PrivateNumbers[i], halves[i].get());
        }
    }
    // The builder refers to the numbers pushed into it until this call, so they have to live at
    // least as long.
    const std::unique_ptr<OSSL_PARAM, Releaser<OSSL_PARAM_free>> numbers(OSSL_PARAM_BLD_to_param(builder.get()));
    const KeyContext context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    EVP_PKEY* key = nullptr;
    if (!numbers || !context || EVP_PKEY_fromdata_init(context.get()) <= 0 ||
        EVP_PKEY_fromdata(context.get(), &key, isPrivate ? EVP_PKEY_KEYPAIR : EVP_PKEY_PUBLIC_KEY, numbers.get()) <=
            0) {
        return {};
    }
    read->key.reset(key);
    return read;
}

// Writes the new pair out in the layout that Read expects, so that Export can treat generated and
// imported pairs alike.
std::unique_ptr<CipherKey::Rsa> CipherKey::Rsa::Generate() {
    auto made = std::make_unique<Rsa>();
    made->key.reset(EVP_RSA_gen(PairBits));
    if (!made->key) return {};
    made->size = PairBits / 8;
    made->isPrivate = true;
    // Null makes the library allocate the number, which then has to be freed here.
    BIGNUM* exponent = nullptr;
    EVP_PKEY_get_bn_param(made->key.get(), OSSL_PKEY_PARAM_RSA_E, &exponent);
    Put(made->blob, BlobHead{KeyForm::Private, BlobVersion, 0, static_cast<uint32_t>(Algorithm::RsaExchange)});
    Put(made->blob, RsaHead{{'R', 'S', 'A', '2'}, PairBits, static_cast<uint32_t>(BN_get_word(exponent))});
    BN_free(exponent);
    const auto put = [&made](const char* name, size_t size) {
        BIGNUM* number = nullptr;
        EVP_PKEY_get_bn_param(made->key.get(), name, &number);
        const size_t at = made->blob.size();
        made->blob.resize(at + size);
        // Pads with zeros up to the fixed width. A number that happens to be short would otherwise
        // shift everything behind it.
        BN_bn2lebinpad(number, Bytes(made->blob.data() + at), static_cast<int>(size));
        BN_clear_free(number);
    };
    put(OSSL_PKEY_PARAM_RSA_N, made->size);
    for (const char* const name : PrivateNumbers)
        put(name, made->size / 2);
    put(OSSL_PKEY_PARAM_RSA_D, made->size);
    return made;
}

// The secret stands at the end of the block, behind padding that never is zero.
std::vector<std::byte> CipherKey::Rsa::Wrap(std::span<const std::byte> secret) const {
    constexpr size_t LeastPadding = 11;
    std::vector<std::byte> block;
    if (key) {
        block = Run(secret, EVP_PKEY_encrypt_init, EVP_PKEY_encrypt);
    } else if (secret.size() + LeastPadding <= size) {
        // The block is built big-endian: 0, 2, padding, 0, secret. With a size of 64 and a secret
        // of 16 bytes, padding fills 2 to 46, the zero stands at 47 and the secret at 48 to 63.
        // The limit of 11 leaves at least eight bytes of padding.
        block.resize(size);
        if (!RandomBytes(block)) return {};
        // Unwrap takes the first zero behind the mark for the end of the padding, so none may
        // occur within it.
        std::ranges::replace(block, std::byte{0}, std::byte{1});
        block[0] = std::byte{0};
        block[1] = std::byte{2};
        std::copy(secret.begin(), secret.end(), block.end() - static_cast<ptrdiff_t>(secret.size()));
        block[size - secret.size() - 1] = std::byte{0};
    }
    // From the library's order to that of the blobs. A block that could not be made is empty and
    // stays so.
    std::ranges::reverse(block);
    return block;
}

std::vector<std::byte> CipherKey::Rsa::Unwrap(std::span<const std::byte> block) const {
    if (!isPrivate || block.size() != size) return {};
    // Copying from back to front gives the big-endian order that both branches work on.
    std::vector<std::byte> secret(block.rbegin(), block.rend());
    if (key) {
        secret = Run(secret, EVP_PKEY_decrypt_init, EVP_PKEY_decrypt);
    } else {
        if (secret[0] != std::byte{0} || secret[1] != std::byte{2}) return {};
        const auto end = std::find(secret.begin() + 2, secret.end(), std::byte{0});
        // Drops the mark, the padding and the zero behind it. Where no zero is found, everything
        // goes and the result is empty, which callers take as failure.
        secret.erase(secret.begin(), end == secret.end() ? end : end + 1);
    }
    return secret;
}

// `begin` and `run` must be the two matching library functions, both for encrypting or both for
// decrypting. The result never exceeds the modulus, so out starts at that size and is cut to what
// was written; decryption gives less. Empty means failure.
std::vector<std::byte> CipherKey::Rsa::Run(std::span<const std::byte> in, auto begin, auto run) const {
    const KeyContext context(EVP_PKEY_CTX_new(key.get(), nullptr));
    if (!context || begin(context.get()) <= 0 || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0)
        return {};
    std::vector<std::byte> out(size);
    size_t written = out.size();
    if (run(context.get(), Bytes(out.data()), &written, Bytes(in.data()), in.size()) <= 0) return {};
    out.resize(written);
    return out;
}

// --- keys ---

bool IsSupported(Algorithm algorithm) {
    constexpr Algorithm Known[] = {Algorithm::Md5,       Algorithm::Sha1,         Algorithm::Hmac,
                                   Algorithm::TripleDes, Algorithm::StreamCipher, Algorithm::RsaExchange};
    return std::ranges::find(Known, algorithm) != std::end(Known);
}

CipherKey::CipherKey() = default;
CipherKey::CipherKey(Algorithm ofAlgorithm, std::span<const std::byte> bytes) {
    (void)SetSecret(ofAlgorithm, bytes);
}
CipherKey::CipherKey(CipherKey&& other) noexcept {
    *this = std::move(other);
}
// The secret is copied, not moved, so the source is wiped by hand. It is left with no algorithm
// and a secretSize of 0, which makes its Encrypt and Decrypt refuse. The chain and the stream come
// along, so a message under way can go on in the new key.
CipherKey& CipherKey::operator=(CipherKey&& other) noexcept {
    algorithm = std::exchange(other.algorithm, Algorithm::None);
    secret = other.secret;
    OPENSSL_cleanse(other.secret.data(), other.secret.size());
    secretSize = std::exchange(other.secretSize, 0);
    rsa = std::move(other.rsa);
    chain = other.chain;
    stream = std::exchange(other.stream, std::nullopt);
    return *this;
}
CipherKey::~CipherKey() {
    // A plain memset before the end of an object's life may be optimized away; this call is not.
    OPENSSL_cleanse(secret.data(), secret.size());
}

// TripleDes needs exactly MostSecret bytes, StreamCipher from one up to that many; other
// algorithms are refused. All checks come before the key is reset, so a refused secret leaves the
// old key in use. An accepted one also ends any message under way.
bool CipherKey::SetSecret(Algorithm ofAlgorithm, std::span<const std::byte> bytes) {
    const bool fits =
        ofAlgorithm == Algorithm::TripleDes ? bytes.size() == MostSecret : !bytes.empty() && bytes.size() <= MostSecret;
    if (!fits || (ofAlgorithm != Algorithm::TripleDes && ofAlgorithm != Algorithm::StreamCipher)) return false;
    *this = CipherKey();
    algorithm = ofAlgorithm;
    secretSize = bytes.size();
    std::copy(bytes.begin(), bytes.end(), secret.begin());
    return true;
}

bool CipherKey::Generate(Algorithm wanted) {
    constexpr size_t StreamKeySize = 16;
    std::array<std::byte, MostSecret> bytes;
    if (wanted == Algorithm::RsaExchange) {
        // Made before the old key is given up, so that a failure leaves that one as it was.
        auto pair = Rsa::Generate();
        if (!pair) return false;
        *this = CipherKey();
        algorithm = wanted;
        rsa = std::move(pair);
        return true;
    }
    // Both ciphers draw MostSecret random bytes, of which the stream cipher uses the first 16.
    return RandomBytes(bytes) &&
           SetSecret(wanted, std::span(bytes).first(wanted == Algorithm::TripleDes ? MostSecret : StreamKeySize));
}

// The first byte tells the form. A wrapped secret needs `pair` to open it; anything else is read
// as an RSA pair or its public half, which needs none. The present key changes only on success.
bool CipherKey::Import(std::span<const std::byte> blob, const CipherKey* pair) {
    if (blob.empty()) return false;
    if (static_cast<KeyForm>(blob[0]) == KeyForm::Wrapped) return pair && ImportWrapped(blob, *pair);
    auto read = Rsa::Read(blob);
    if (!read) return false;
    *this = CipherKey();
    algorithm = Algorithm::RsaExchange;
    rsa = std::move(read);
    return true;
}

bool CipherKey::ImportWrapped(std::span<const std::byte> blob, const CipherKey& pair) {
    BlobHead head;
    uint32_t wrapping;
    if (!Take(blob, head) || !Take(blob, wrapping) || wrapping != static_cast<uint32_t>(Algorithm::RsaExchange))
        return false;
    // What is left of blob must be exactly one block of the pair's size. Otherwise Unwrap returns
    // nothing, and SetSecret refuses an empty secret. It also refuses a head that names anything
    // but the two ciphers.
    return pair.rsa && SetSecret(static_cast<Algorithm>(head.algorithm), pair.rsa->Unwrap(blob));
}

std::vector<std::byte> CipherKey::Export(KeyForm form, const CipherKey* pair) const {
    std::vector<std::byte> blob;
    if (form == KeyForm::Wrapped) {
        if (secretSize == 0 || !pair || !pair->rsa) return {};
        const std::vector<std::byte> block = pair->rsa->Wrap(Secret());
        if (block.empty()) return {};
        Put(blob, BlobHead{form, BlobVersion, 0, static_cast<uint32_t>(algorithm)});
        // Written as the enum itself, so Algorithm has to stay as wide as the uint32_t that
        // ImportWrapped takes at this place.
        Put(blob, Algorithm::RsaExchange);
        blob.insert(blob.end(), block.begin(), block.end());
        return blob;
    }
    if (!rsa || (form == KeyForm::Private && !rsa->isPrivate)) return {};
    blob = rsa->blob;
    if (form == KeyForm::Public) {
        // The modulus comes first behind the heads, so cutting the blob there removes all the
        // private numbers.
        blob.resize(sizeof(BlobHead) + sizeof(RsaHead) + rsa->size);
        blob[0] = static_cast<std::byte>(form);
        // The last letter of the mark, which makes "RSA2" into "RSA1".
        blob[sizeof(BlobHead) + 3] = std::byte{'1'};
    }
    return blob;
}

// --- ciphers ---

size_t CipherKey::PaddedSize(size_t size) const {
    // There is always padding, even behind full blocks: with blocks of 8, 13 bytes become 16 and
    // 16 become 24.
    return algorithm == Algorithm::TripleDes ? (size / Block + 1) * Block : size;
}

// Runs whole blocks in place, starting from chain and leaving there what the next piece has to
// start from.
bool CipherKey::RunBlocks(std::span<std::byte> data, bool encrypts) {
    static const EVP_CIPHER* const cipher = EVP_CIPHER_fetch(nullptr, "DES-EDE3-CBC", nullptr);
    thread_local const CipherContext context(EVP_CIPHER_CTX_new());
    // The library takes the length as an int.
    if (data.size() % Block != 0 || data.size() > INT32_MAX) return false;
    if (data.empty()) return true;
    std::array<std::byte, Block> last;
    // The next piece chains on the last encrypted block. Decrypting in place overwrites that
    // block, so it is saved first; when encrypting, it exists only afterwards and is taken below.
    std::copy_n(data.end() - Block, Block, last.begin());
    int size = 0;
    const bool isDone =
        cipher && context &&
        EVP_CipherInit_ex2(context.get(), cipher, Bytes(secret.data()), Bytes(chain.data()), encrypts, nullptr) > 0 &&
        EVP_CIPHER_CTX_set_padding(context.get(), 0) > 0 &&
        EVP_CipherUpdate(context.get(), Bytes(data.data()), &size, Bytes(data.data()), static_cast<int>(data.size())) >
            0;
    if (encrypts) std::copy_n(data.end() - Block, Block, last.begin());
    chain = last;
    return isDone;
}

// Written out here: the library keeps it among things of the past, which not every system installs.
void CipherKey::RunStream(std::span<std::byte> data, bool isLast) {
    // The first piece of a message mixes the secret into the state; later pieces go on from where
    // the last one stopped. Since the output is XORed in, the same run encrypts and decrypts.
    if (!stream) {
        stream.emplace(Stream{});
        auto& state = stream->state;
        for (size_t i = 0; i < state.size(); i++)
            state[i] = static_cast<uint8_t>(i);
        uint8_t j = 0;
        for (size_t i = 0; i < state.size(); i++) {
            // A secret shorter than the state is used over and over. It must not be empty, or the
            // remainder would divide by zero; Encrypt and Decrypt see to that.
            j = static_cast<uint8_t>(j + state[i] + static_cast<uint8_t>(secret[i % secretSize]));
            std::swap(state[i], state[j]);
        }
    }
    auto& [state, i, j] = *stream;
    for (std::byte& each : data) {
        j = static_cast<uint8_t>(j + state[++i]);
        std::swap(state[i], state[j]);
        each ^= std::byte{state[static_cast<uint8_t>(state[i] + state[j])]};
    }
    // The next message then starts again from the secret.
    if (isLast) stream.reset();
}

// `size` is the length of the data on the way in and of the result on the way out; `room` needs
// space for the padding of the last piece. Earlier pieces of a block cipher must be whole blocks,
// or RunBlocks refuses them.
bool CipherKey::Encrypt(std::span<std::byte> room, size_t& size, bool isLast) {
    if (secretSize == 0 || size > room.size()) return false;
    if (algorithm == Algorithm::StreamCipher) {
        RunStream(room.first(size), isLast);
        return true;
    }
    if (isLast) {
        const size_t padded = PaddedSize(size);
        if (padded > room.size()) return false;
        // Each byte of padding holds their number: behind 13 bytes come three of value 3, behind
        // 16 come eight of value 8.
        std::fill(room.begin() + static_cast<ptrdiff_t>(size), room.begin() + static_cast<ptrdiff_t>(padded),
                  static_cast<std::byte>(padded - size));
        size = padded;
    }
    const bool isDone = RunBlocks(room.first(size), true);
    // A new message starts from a chain of zeros, also after a failure.
    if (isLast) chain = {};
    return isDone;
}

bool CipherKey::Decrypt(std::span<std::byte> data, size_t& size, bool isLast) {
    if (secretSize == 0 || size > data.size()) return false;
    data = data.first(size);
    if (algorithm == Algorithm::StreamCipher) {
        RunStream(data, isLast);
        return true;
    }
    // A last piece always carries padding, so an empty one is an error. This also makes sure that
    // data.back() exists below.
    const bool isDone = (!isLast || size > 0) && RunBlocks(data, false);
    if (!isLast) return isDone;
    chain = {};
    if (!isDone) return false;
    // The last byte gives the length of the padding, and all of its bytes must agree. After three
    // bytes of value 3, size falls by 3; on a mismatch it stays, though the data has been
    // decrypted already.
    const auto padding = static_cast<size_t>(data.back());
    if (padding == 0 || padding > Block) return false;
    const auto isPadding = [&](std::byte each) { return each == data.back(); };
    if (!std::ranges::all_of(data.last(padding), isPadding)) return false;
    size -= padding;
    return true;
}

// --- digests ---

struct Digest::State {
    DigestContext context{EVP_MD_CTX_new()};
    // Null once the digest could not start or has been finished; Add then returns false and Finish
    // nothing.
    const EVP_MD* kind = nullptr;
    std::vector<std::byte> outerKey{};  // what goes before the inner value, when there is a key
};

// With a key this computes an HMAC: the secret XORed with Inner is hashed ahead of the data, and
// the one XORed with Outer is kept for Finish. KeyBlock is the block size of MD5 and SHA-1, and
// the secret must not be longer.
Digest::Digest(Algorithm algorithm, const CipherKey* key) : state(new State) {
    constexpr size_t KeyBlock = 64;
    constexpr std::byte Inner{0x36}, Outer{0x5C};
    if (algorithm == Algorithm::Md5) state->kind = EVP_md5();
    if (algorithm == Algorithm::Sha1) state->kind = EVP_sha1();
    if (!state->kind || EVP_DigestInit_ex(state->context.get(), state->kind, nullptr) <= 0) {
        state->kind = nullptr;
    } else if (key) {
        // Places beyond the secret keep the plain constant, just as if the secret were filled up
        // with zeros.
        std::vector<std::byte> innerKey(KeyBlock, Inner);
        state->outerKey.assign(KeyBlock, Outer);
        const std::span<const std::byte> secret = key->Secret();
        for (size_t i = 0; i < secret.size(); i++) {
            innerKey[i] ^= secret[i];
            state->outerKey[i] ^= secret[i];
        }
        (void)Add(innerKey);
    }
}

Digest::~Digest() = default;

bool Digest::Add(std::span<const std::byte> data) {
    return state->kind && EVP_DigestUpdate(state->context.get(), data.data(), data.size()) > 0;
}

std::vector<std::byte> Digest::Finish() {
    // Taking the kind away lets the value be fetched once only, whether or not the rest succeeds.
    const EVP_MD* const kind = std::exchange(state->kind, nullptr);
    if (!kind) return {};
    std::vector<std::byte> value(static_cast<size_t>(EVP_MD_get_size(kind)));
    if (EVP_DigestFinal_ex(state->context.get(), Bytes(value.data()), nullptr) <= 0) return {};
    if (state->outerKey.empty()) return value;
    // The second pass reuses the context, whose first hash is complete, and digests the outer key
    // followed by the inner value. The result has the same length, so it can replace that value.
    const bool isDone = EVP_DigestInit_ex(state->context.get(), kind, nullptr) > 0 &&
                        EVP_DigestUpdate(state->context.get(), state->outerKey.data(), state->outerKey.size()) > 0 &&
                        EVP_DigestUpdate(state->context.get(), value.data(), value.size()) > 0 &&
                        EVP_DigestFinal_ex(state->context.get(), Bytes(value.data()), nullptr) > 0;
    return isDone ? value : std::vector<std::byte>();
}

}  // namespace platform
