#include "standin/presence/PresenceSeal.h"

#include "online/crypto/Constants.h"
#include "standin/login/LoginData.h"

namespace standin {

namespace {

constexpr size_t MarkSize = 20;

// It ends all that travels, and only who has the key can make it. So what was changed on the way is not even read, or
// the answers would tell what it says.
std::string MarkOf(std::string_view sealed, const platform::CipherKey& key) {
    platform::Digest digest(platform::Algorithm::Sha1, &key);
    (void)digest.Add(std::as_bytes(std::span(sealed)));
    const std::vector<std::byte> mark = digest.Finish();
    return {reinterpret_cast<const char*>(mark.data()), mark.size()};
}

// The head goes as it is. Answers have none, so nobody can send a post back as its own answer.
std::string Seal(const std::string& head, const PresencePost& post, platform::CipherKey& key) {
    std::string text = post.Write();
    size_t size = text.size();
    text.resize(key.PaddedSize(size));
    if (!key.Encrypt(std::as_writable_bytes(std::span(text)), size)) return {};
    text.resize(size);
    const std::string sealed = head + text;
    return sealed + MarkOf(sealed, key);
}

bool Open(std::string_view sealed, size_t headSize, PresencePost& post, platform::CipherKey& key) {
    if (sealed.size() < headSize + MarkSize) return false;
    const size_t end = sealed.size() - MarkSize;
    if (MarkOf(sealed.substr(0, end), key) != sealed.substr(end)) return false;
    std::string text(sealed.substr(headSize, end - headSize));
    size_t size = text.size();
    return key.Decrypt(std::as_writable_bytes(std::span(text)), size) &&
           post.Read(std::string_view(text).substr(0, size));
}

}  // namespace

std::string SealPost(const PresencePost& post, platform::CipherKey& key) {
    platform::CipherKey service;
    if (!service.Import(std::as_bytes(std::span(online::OnlineServerKey))) ||
        !key.Generate(platform::Algorithm::TripleDes)) {
        return {};
    }
    const std::vector<std::byte> wrapped = key.Export(platform::KeyForm::Wrapped, &service);
    if (wrapped.empty()) return {};
    Writer writer;
    writer.Put(static_cast<uint32_t>(wrapped.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(wrapped.data()), wrapped.size()});
    return Seal({writer.bytes.begin(), writer.bytes.end()}, post, key);
}

bool OpenPost(std::string_view sealed, const platform::CipherKey& pair, PresencePost& post, platform::CipherKey& key) {
    Reader reader({reinterpret_cast<const uint8_t*>(sealed.data()), sealed.size()});
    const std::span<const uint8_t> wrapped = reader.TakeBytes(reader.Take<uint32_t>());
    UnwrapKey(wrapped, pair, key);
    return !reader.HasFailed() && Open(sealed, sealed.size() - reader.Left(), post, key);
}

std::string SealAnswer(const PresencePost& answer, platform::CipherKey& key) {
    return Seal({}, answer, key);
}

bool OpenAnswer(std::string_view sealed, PresencePost& answer, platform::CipherKey& key) {
    return Open(sealed, 0, answer, key);
}

}  // namespace standin
