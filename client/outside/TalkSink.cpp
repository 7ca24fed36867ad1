/*
 * Packs chat datagrams for the game connection and unpacks them, and turns the chat library's
 * callbacks into calls on the listener or on the request that waits. What the library sends goes
 * through Send into a NetBlob on the chat queue. The sink counts its references and deletes itself
 * with the last.
 */
#include "client/outside/TalkSink.h"

#include <algorithm>
#include <cstring>

namespace {

struct TalkHeader {
    static constexpr uint32_t Mark = 0x000100D3;

    uint32_t mark;
    uint32_t length;
};

}  // namespace

std::vector<uint8_t> WrapTalkMessage(std::span<const uint8_t> message) {
    // The length leaves out the header's own 8 bytes: a message of 5 bytes gives 13 in all.
    const TalkHeader header{TalkHeader::Mark, static_cast<uint32_t>(message.size())};
    std::vector<uint8_t> bytes(sizeof(header) + message.size());
    std::memcpy(bytes.data(), &header, sizeof(header));
    std::copy(message.begin(), message.end(), bytes.begin() + sizeof(header));
    return bytes;
}

std::span<const uint8_t> UnwrapTalkMessage(std::span<const uint8_t> bytes) {
    TalkHeader header;
    if (bytes.size() < sizeof(header)) return {};
    // Copied out, because the bytes need not be aligned for a header.
    std::memcpy(&header, bytes.data(), sizeof(header));
    const auto rest = bytes.subspan(sizeof(header));
    // A length beyond what has come is refused. Bytes beyond the length are cut off: of 10 with a
    // length of 6, the first 6 are returned. The result points into the caller's bytes and lives
    // no longer than they do.
    if (header.mark != TalkHeader::Mark || header.length > rest.size()) return {};
    return rest.first(header.length);
}

uint32_t TalkSink::AddRef() {
    references.Add();
    return static_cast<uint32_t>(references.Owners());
}

uint32_t TalkSink::Release() {
    // Kept in a local, as no member may be read after the delete.
    const int32_t left = references.Release();
    if (left == 0) delete this;
    return static_cast<uint32_t>(left);
}

online::Result TalkSink::Send(uint32_t length, const uint8_t* bytes) {
    const auto blob = MakeRef<NetBlob>(WrapTalkMessage({bytes, length}), queue_id::Chat);
    return blob->EncryptAndSend() ? online::Ok : online::Unexpected;
}

void TalkSink::OnNotification(int32_t value, const char16_t* text1, const char16_t* text2, uint32_t payloadLength,
                              const uint8_t* payload) {
    if (listener) listener->OnRoomMessage(value, text1, text2, {payload, payloadLength});
}

void TalkSink::OnRequestExDone(online::Result result, int32_t, const char16_t*, uintptr_t request, uintptr_t) {
    if (!request) return;
    // Takes over the reference that the context carried and gives it back after OnDone, so a
    // request may be reported only once.
    const auto done = RefHandle<TalkRequest>::Adopt(reinterpret_cast<TalkRequest*>(request));
    done->OnDone(result);
}
