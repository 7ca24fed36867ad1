#include "standin/presence/PresenceSeal.h"

#include "online/crypto/Constants.h"

namespace standin {

std::string SealPost(const PresencePost& post, platform::CipherKey& key) {
    platform::CipherKey service;
    if (!service.Import(std::as_bytes(std::span(online::OnlineServerKey))) ||
        !key.Generate(platform::Algorithm::TripleDes)) {
        return {};
    }
    const std::vector<std::byte> wrapped = key.Export(platform::KeyForm::Wrapped, &service);
    const std::string text = SealAnswer(post, key);
    if (wrapped.empty() || text.empty()) return {};
    Writer writer;
    writer.Put(static_cast<uint32_t>(wrapped.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(wrapped.data()), wrapped.size()});
    return std::string(writer.bytes.begin(), writer.bytes.end()) + text;
}

bool OpenPost(std::string_view sealed, const platform::CipherKey& pair, PresencePost& post, platform::CipherKey& key) {
    Reader reader({reinterpret_cast<const uint8_t*>(sealed.data()), sealed.size()});
    const std::span<const uint8_t> wrapped = reader.TakeBytes(reader.Take<uint32_t>());
    return !reader.HasFailed() && key.Import(std::as_bytes(wrapped), &pair) &&
           OpenAnswer(sealed.substr(sealed.size() - reader.Left()), post, key);
}

std::string SealAnswer(const PresencePost& answer, platform::CipherKey& key) {
    std::string text = answer.Write();
    size_t size = text.size();
    text.resize(key.PaddedSize(size));
    if (!key.Encrypt(std::as_writable_bytes(std::span(text)), size)) return {};
    text.resize(size);
    return text;
}

bool OpenAnswer(std::string_view sealed, PresencePost& answer, platform::CipherKey& key) {
    std::string text(sealed);
    size_t size = text.size();
    return key.Decrypt(std::as_writable_bytes(std::span(text)), size) &&
           answer.Read(std::string_view(text).substr(0, size));
}

}  // namespace standin
