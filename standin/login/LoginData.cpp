/*
 * Takes a log-in apart and writes one in the same form. It begins with three 32-bit words, and
 * then come the name and the proof, either plain or behind a sealed key and enciphered with it. In
 * the second case ReadLoginData gets the key through TakeKey, which refuses one that it has seen,
 * and both cases end in ReadTexts. The record of seen keys is one for the whole process, so
 * log-ins and the posts of StatelessDoor share it.
 */
#include "standin/login/LoginData.h"

#include <set>

#include "platform/CodePage.h"
#include "standin/login/ServerKey.h"

namespace standin {

namespace {

enum Flag : uint32_t { IsEnciphered = 1, HasSecondText = 2, HasProof = 4 };

std::string TakeWide(Reader& reader, size_t length) {
    const std::span<const uint8_t> bytes = reader.TakeBytes(2 * length);
    std::u16string text(bytes.size() / 2, u'\0');
    // An empty span may have no address, and memcpy must not be given a null pointer even for no
    // bytes.
    if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
    return platform::ToUtf8(text);
}

// A password is a count and wide characters, a ticket a compact count and narrow ones.
std::string ReadProof(uint32_t kind, std::span<const uint8_t> bytes) {
    Reader reader(bytes);
    if (kind == Credentials::Password) {
        const auto length = reader.Take<uint32_t>();
        // What is left is halved rather than the length doubled, which cannot overflow: with 10
        // bytes left, 5 characters pass and 6 give an empty password.
        return length <= reader.Left() / 2 ? TakeWide(reader, length) : std::string();
    }
    const std::span<const uint8_t> ticket = reader.TakeBytes(reader.TakeCompact());
    return {ticket.begin(), ticket.end()};
}

// The kind must be in the credentials already, as it decides how the proof is read.
void ReadTexts(Reader& reader, uint32_t flags, Credentials& credentials) {
    credentials.name = TakeWide(reader, reader.TakeCompact());
    // Read only to get past it to the proof.
    if (flags & HasSecondText) TakeWide(reader, reader.TakeCompact());
    if (flags & HasProof) credentials.proof = ReadProof(credentials.kind, TakeBlock(reader));
}

}  // namespace

const platform::CipherKey& ServerPair() {
    static const platform::CipherKey pair = [] {
        platform::CipherKey read;
        (void)read.Import(std::as_bytes(std::span(OnlineServerPair)));
        return read;
    }();
    return pair;
}

void UnwrapKey(std::span<const uint8_t> sealed, const platform::CipherKey& pair, platform::CipherKey& key) {
    constexpr platform::Algorithm Wanted = platform::Algorithm::TripleDes;
    constexpr size_t SecretSize = 24;
    static const platform::CipherKey own = [] {
        platform::CipherKey made;
        (void)made.Generate(platform::Algorithm::StreamCipher);
        return made;
    }();
    platform::Digest digest(platform::Algorithm::Sha1, &own);
    (void)digest.Add(std::as_bytes(sealed));
    std::vector<std::byte> secret = digest.Finish();
    // SHA-1 gives 20 bytes and Triple DES wants 24, so four zero bytes are added.
    secret.resize(SecretSize);
    platform::CipherKey instead(Wanted, secret);
    // A key of another algorithm counts as none, even if it could be imported.
    const bool isKey = key.Import(std::as_bytes(sealed), &pair) && key.GetAlgorithm() == Wanted;
    if (!isKey) key = std::move(instead);
}

bool TakeKey(std::span<const uint8_t> sealed, platform::CipherKey& key) {
    constexpr size_t MostKnown = 1'000'000;
    static std::set<std::vector<std::byte>> known;
    UnwrapKey(sealed, ServerPair(), key);
    if (known.size() >= MostKnown) known.clear();
    const std::span<const std::byte> secret = key.Secret();
    // A block without a key fares alike: its replacement is the same each time, so it too is
    // refused when it comes again.
    return known.emplace(secret.begin(), secret.end()).second;
}

std::span<const uint8_t> TakeBlock(Reader& reader) {
    return reader.TakeBytes(reader.Take<uint32_t>());
}

std::optional<LoginData> ReadLoginData(Reader& reader) {
    LoginData data;
    data.credentials.kind = reader.Take<uint32_t>();
    const auto flags = reader.Take<uint32_t>();
    reader.Take<uint32_t>();  // when the client began
    if (!(flags & IsEnciphered)) {
        ReadTexts(reader, flags, data.credentials);
    } else {
        if (!TakeKey(TakeBlock(reader), data.key)) return {};
        const std::span<const uint8_t> cipher = TakeBlock(reader);
        // A copy, because deciphering works in place and the reader's bytes are constant.
        Bytes texts(cipher.begin(), cipher.end());
        size_t size = texts.size();
        if (!data.key.Decrypt(std::as_writable_bytes(std::span(texts)), size)) return {};
        Reader inner({texts.data(), size});
        ReadTexts(inner, flags, data.credentials);
        if (inner.HasFailed()) return {};
    }
    if (reader.HasFailed()) return {};
    return data;
}

void PutLoginData(Writer& writer, const std::string& name, const std::string& ticket) {
    const std::u16string wide = platform::FromUtf8(name);
    writer.Put(uint32_t{Credentials::Ticket}).Put(uint32_t{HasProof}).Put(uint32_t{0});
    writer.PutCompact(static_cast<uint32_t>(wide.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(wide.data()), 2 * wide.size()});
    // Written apart first, because the block's length goes before it and includes the ticket's own
    // count.
    Writer proof;
    proof.PutCompact(static_cast<uint32_t>(ticket.size()));
    proof.PutBytes({reinterpret_cast<const uint8_t*>(ticket.data()), ticket.size()});
    writer.Put(static_cast<uint32_t>(proof.bytes.size())).PutBytes(proof.bytes);
}

}  // namespace standin
