// Known answers of others, and keys on their way between two ends.

#include <gtest/gtest.h>
#include <string>

#include "online/TextTools.h"
#include "online/crypto/Constants.h"
#include "online/crypto/CryptProvider.h"
#include "online/crypto/Uuid.h"
#include "standin/login/ServerKey.h"

using namespace online;
using platform::Algorithm;
using platform::CipherKey;

namespace {

// Only the characters are copied, without a closing zero, so sizes in the tests are those of the
// text.
SmartBuffer BufferOf(std::string_view text) {
    SmartBuffer buffer;
    EXPECT_TRUE(buffer.Resize(static_cast<uint32_t>(text.size())));
    std::copy(text.begin(), text.end(), reinterpret_cast<char*>(buffer.Data()));
    return buffer;
}
std::string TextOf(const SmartBuffer& buffer) {
    return {reinterpret_cast<const char*>(buffer.Data()), buffer.Size()};
}

// A key of these bytes. It travels in the published form, whose padding the carrier pair leaves readable.
Ref<CryptKey> KeyOf(KeyKind kind, uint32_t algorithm, std::string_view secret) {
    // Twelve bytes of header come first, then a block of 64 with the secret stored last byte
    // first. For "Key" the block is 3 bytes of secret, a zero, 58 of filler and the two closing
    // bytes. The secret may have at most 61 bytes, or the filler's length would wrap around.
    // Lengths are given with the literals because these contain zeros.
    std::string blob = {1, 2, 0, 0};
    blob.append(reinterpret_cast<const char*>(&algorithm), 4).append("\0\xA4\0\0", 4);
    blob.append(secret.rbegin(), secret.rend()).append(1, '\0').append(64 - secret.size() - 3, 'x').append("\2\0", 2);
    Ref key = CryptKey::Create(kind, CryptProvider::GetShared());
    EXPECT_TRUE(key->Import(std::as_bytes(std::span(blob))));
    return key;
}

TEST(CryptTest, EnciphersAsOthersDo) {
    // Rc4 keeps the length of the text. TripleDes fills up to blocks of 8 bytes, so 5 bytes become
    // 8, and 22 become 24.
    const struct {
        KeyKind kind;
        uint32_t algorithm;
        std::string_view key, text;
        const char* cipher;
    } cases[] = {
        {KeyKind::Rc4, 0x6801, "Key", "Plaintext", "BBF316E8D940AF0AD3"},
        {KeyKind::Rc4, 0x6801, "Wiki", "pedia", "1021BF0420"},
        {KeyKind::TripleDes, 0x6603, "0123456789abcdefABCDEFGH", "hello", "F665E4E009F473CF"},
        {KeyKind::TripleDes, 0x6603, "0123456789abcdefABCDEFGH", "twelve bytes, and more",
         "F4FD077E5BF10851D09AD994D994F64E0E3A4997D8B15543"},
    };
    for (const auto& [kind, algorithm, secret, text, cipher] : cases) {
        const Ref<CryptKey> key = KeyOf(kind, algorithm, secret);
        // If the key stream went on from the first round, Rc4 would give other bytes in the
        // second.
        for (int round = 0; round < 2; round++) {  // each message begins anew
            SmartBuffer buffer = BufferOf(text);
            ASSERT_TRUE(key->Encrypt(buffer));
            EXPECT_EQ(HexText(buffer), cipher);
            ASSERT_TRUE(key->Decrypt(buffer));
            EXPECT_EQ(TextOf(buffer), text);
        }
    }
}

TEST(CryptTest, DeciphersInParts) {
    CipherKey key;
    ASSERT_TRUE(key.Generate(Algorithm::TripleDes));
    std::vector<std::byte> data(24, std::byte{'x'});
    // The size goes in as the length of the text and comes out as that of the cipher. The buffer
    // needs room for the padding from the start: 20 bytes become 24.
    size_t size = 20;
    ASSERT_TRUE(key.Encrypt(data, size));
    ASSERT_EQ(size, 24u);
    std::string text;
    for (size_t at = 0; at < 24; at += 8) {
        size = 8;
        // Only the last part is marked as the end, where the padding is taken off. The parts give
        // 8, 8 and 4 bytes, which makes the 20 again.
        ASSERT_TRUE(key.Decrypt(std::span(data).subspan(at, 8), size, at == 16));
        text.append(reinterpret_cast<const char*>(data.data()) + at, size);
    }
    EXPECT_EQ(text, std::string(20, 'x'));

    size = 20;
    ASSERT_TRUE(key.Encrypt(data, size));
    // Without the third block the text ends in 'x', which is 120 and cannot be a padding length in
    // a block of 8.
    size = 16;
    EXPECT_FALSE(key.Decrypt(data, size)) << "the end is missing";
}

TEST(CryptTest, HashesAsOthersDo) {
    const Ref<CryptProvider> provider = CryptProvider::GetShared();
    const Ref<CryptKey> key = KeyOf(KeyKind::Rc4, 0x6801, "key");
    const char* const fox = "The quick brown fox jumps over the lazy dog";
    const struct {
        Algorithm algorithm;
        // Null asks for a plain hash; with a key, the same text gives a keyed one (HMAC).
        const CryptKey* key;
        const char* value;
    } cases[] = {
        {Algorithm::Md5, nullptr, "9E107D9D372BB6826BD81D3542A419D6"},
        {Algorithm::Sha1, nullptr, "2FD4E1C67A2D28FCED849EE1BB76E7391B93EB12"},
        {Algorithm::Md5, key.Get(), "80070713463E7749B90C2DC24911E275"},
        {Algorithm::Sha1, key.Get(), "DE7C9B85B8B78AA6BC8A7A36F70A90701C9DB4D9"},
    };
    for (const auto& [algorithm, secret, value] : cases) {
        const Ref<CryptHash> hash = CryptHash::Create(provider, algorithm, secret);
        SmartBuffer out;
        // The text goes in as two pieces, its first 10 bytes and the rest, and must hash as if it
        // were whole.
        ASSERT_TRUE(hash->HashBuffer(BufferOf(fox), 10) && hash->HashBuffer(BufferOf(fox + 10)) && hash->Finish(out));
        EXPECT_EQ(HexText(out), value);
        // A hash can be finished only once.
        EXPECT_FALSE(hash->Finish(out));
    }
    // An algorithm that is not supported gives an empty reference.
    EXPECT_FALSE(CryptHash::Create(provider, static_cast<Algorithm>(0x8001)));
}

// The server's key wraps; only the server's own pair opens.
TEST(CryptTest, KeysTravelToTheServerAlone) {
    const auto provider = [](std::span<const uint8_t> key, KeyKind kind) {
        Ref made(new CryptProvider);
        EXPECT_TRUE(made->Open());
        Ref wrapping = CryptKey::Create(kind, made);
        // An empty span skips the import, so the stranger gets a wrapping key with nothing in it.
        EXPECT_TRUE(key.empty() || wrapping->Import(std::as_bytes(key)));
        made->SetWrappingKey(wrapping);
        return made;
    };
    const Ref client = provider(OnlineServerKey, KeyKind::Public);
    const Ref server = provider(standin::OnlineServerPair, KeyKind::KeyExchange);
    const Ref stranger = provider({}, KeyKind::Public);
    EXPECT_FALSE(client->ContainerName() == stranger->ContainerName());
    for (const KeyKind kind : {KeyKind::TripleDes, KeyKind::Rc4}) {
        const Ref key = CryptKey::Create(kind, client), read = CryptKey::Create(kind, server),
                  stolen = CryptKey::Create(kind, stranger);
        OrvelleArchive archive;
        archive.Write(*key);
        // A key not yet generated is written as a length of zero and nothing more.
        EXPECT_EQ(HexText(archive.Written()), "00000000") << "none yet";
        ASSERT_TRUE(key->Generate() && archive.Write(*key));
        const SmartBuffer travelling = archive.Written();
        // A length of 4 bytes, the header of 12 and a block as long as the server's key, 144 in
        // all. The four zeros written before are not among them, since each Write begins anew.
        EXPECT_EQ(travelling.Size(), 4u + 12 + 128);

        ASSERT_TRUE(archive.Read(*read, travelling));
        EXPECT_FALSE(archive.Read(*stolen, travelling));
        SmartBuffer text = BufferOf("a secret");
        // Neither side can be asked for its key here, so using one against the other shows that
        // they are equal.
        ASSERT_TRUE(key->Encrypt(text) && read->Decrypt(text));
        EXPECT_EQ(TextOf(text), "a secret");
    }
    // A pair travels as it is.
    const Ref pair = CryptKey::Create(KeyKind::KeyExchange, client),
              copy = CryptKey::Create(KeyKind::KeyExchange, server);
    // Once both ends hold the same pair, it can take the place of the server's key: the client
    // wraps with it and the server opens with its copy.
    OrvelleArchive archive;
    ASSERT_TRUE(pair->Generate() && archive.Write(*pair));
    EXPECT_TRUE(archive.Read(*copy, archive.Written()));
    client->SetWrappingKey(pair);
    server->SetWrappingKey(copy);
    const Ref key = CryptKey::Create(KeyKind::Rc4, client), read = CryptKey::Create(KeyKind::Rc4, server);
    ASSERT_TRUE(key->Generate() && archive.Write(*key));
    EXPECT_TRUE(archive.Read(*read, archive.Written()));
}

TEST(CryptTest, DamagedKeysAreRefused) {
    const Ref<CryptProvider> provider = CryptProvider::GetShared();
    const Ref<CryptKey> key = CryptKey::Create(KeyKind::TripleDes, provider);
    ASSERT_TRUE(key->Generate());
    OrvelleArchive archive;
    archive.Write(*key);
    const SmartBuffer whole = archive.Written();
    const Ref<CryptKey> read = CryptKey::Create(KeyKind::TripleDes, provider);
    // Every shorter beginning is refused, the empty one included.
    for (uint32_t size = 0; size < whole.Size(); size++)
        EXPECT_FALSE(archive.Read(*read, whole.Slice(0, size))) << size;
    uint32_t refused = 0;
    for (uint32_t i = 0; i < whole.Size(); i++) {
        // Works on a clone, so that only one byte is wrong at a time.
        const SmartBuffer damaged = whole.Clone();
        damaged.Data()[i] ^= std::byte{0x81};
        refused += !archive.Read(*read, damaged);
    }
    // Not every change can be noticed: other filler or other secret bytes may still make a
    // well-formed key. Hence a lower bound, not one refusal for each byte.
    EXPECT_GT(refused, 10u);
    const std::span<const std::byte> pair = std::as_bytes(std::span(standin::OnlineServerPair));
    // This kind accepts whatever kind of key the bytes hold. The same object takes the whole pair
    // at the end, so the failed imports before must not spoil it.
    const Ref<CryptKey> any = CryptKey::Create(KeyKind::Any, provider);
    for (size_t size = 0; size < pair.size(); size++)
        EXPECT_FALSE(any->Import(pair.first(size))) << size;
    EXPECT_TRUE(any->Import(pair));
}

}  // namespace
