/*
 * Cuts waiting messages into fragments for the packets, and takes received data apart for the
 * assembler. NextSize picks a message when none is being cut and answers the size of its next
 * fragment, or 0; WriteNext then writes that fragment and prepares the one after it. The header is
 * thus always ready before its size is asked for.
 */
#include "online/net/BlobQueue.h"

#include <algorithm>
#include <cstring>

#include "transport/PacketHeader.h"

namespace online {

namespace {

constexpr double Memory = 20;  // seconds

}  // namespace

uint32_t BlobQueue::NextSize() {
    while (!cut) {
        // A message that may not begin yet also holds back those behind it.
        if (waiting.empty() || !MayBegin(*waiting.front())) return 0;
        cut = std::move(waiting.front());
        waiting.pop_front();
        taken.Add(1);
        if (!Begin()) cut = {};
    }
    return headerSize + next.size;
}

// Counts a message when it lets it begin, so it is to be asked once for each; a refusal changes
// nothing. Starting with both ends at 0, the 8193rd and 16385th ordered messages pass freely, but
// the 24577th waits until the packets of the first batch are confirmed.
bool BlobQueue::MayBegin(const NetBlob& blob) {
    constexpr uint32_t LargestBatch = 8192;
    if (blob.id.type != BlobType::Ordered && blob.id.type != BlobType::OrderedInEpoch) return true;
    if (batchSize == LargestBatch) {
        const bool isConfirmed = peer.sent.Length() == 0 || transport::IsNewer(peer.sent.Oldest(), batchesEnd[0]);
        if (batchesEnd[0] != 0 && !isConfirmed) return false;
        // The packets that are being filled have no numbers yet.
        const auto filling = static_cast<uint32_t>(peer.pending.size());
        batchesEnd[0] = std::exchange(batchesEnd[1], peer.lastSequence + filling);
        batchSize = 0;
    }
    batchSize++;
    return true;
}

// False for a version that a newer one has overtaken.
bool BlobQueue::Begin() {
    if (cut->id.type == BlobType::NewestOnly && !NoteVersion(*cut)) return false;
    next = {cut->id, cut->target, cut->messageType, 0, 1, 0};
    constexpr uint32_t Whole = BlobFragHeader::FragmentSize;
    // 1000 bytes make (1000 + 431) / 432 = 3 fragments, of 432, 432 and 136 bytes. An empty
    // message still needs one, for its header.
    next.count = std::max((cut->payload.Size() + Whole - 1) / Whole, 1u);
    if (next.id.type == BlobType::Unordered && next.count > 1) {
        // Skips 0 when the counter wraps.
        if (++counter == 0) counter = 1;
        next.id.sequence = counter;
    }
    WriteHeader();
    return true;
}

void BlobQueue::WriteHeader() {
    next.size = std::min(cut->payload.Size() - next.index * BlobFragHeader::FragmentSize, BlobFragHeader::FragmentSize);
    headerSize = next.Write(header.data());
}

void BlobQueue::WriteNext(uint8_t* place) {
    std::memcpy(place, header.data(), headerSize);
    // An empty payload may have no data pointer, which memcpy must not get even for no bytes.
    if (next.size > 0) {
        std::memcpy(place + headerSize, cut->payload.Data() + next.index * BlobFragHeader::FragmentSize, next.size);
    }
    if (++next.index == next.count) {
        cut = {};
    } else {
        WriteHeader();
    }
}

bool BlobQueue::NoteVersion(const NetBlob& blob) {
    // Versions not renewed for 20 seconds are forgotten; after that, any version counts as the
    // first.
    std::erase_if(newest, [this](const auto& each) { return now - each.second.when > Memory; });
    const auto [entry, isNew] = newest.try_emplace({blob.target, blob.id.stream}, Version{blob.id.epoch, now});
    if (!isNew && !transport::IsNewer(blob.id.epoch, entry->second.epoch)) return false;
    entry->second = {blob.id.epoch, now};
    return true;
}

// Reads the header back from a fragment already written, so an old version can be recognized
// without its message.
bool BlobQueue::IsSuperseded(std::span<const uint8_t> fragment) const {
    BlobFragHeader sent;
    sent.Read(fragment);
    if (sent.id.type != BlobType::NewestOnly) return false;
    const auto entry = newest.find({sent.target, sent.id.stream});
    return entry != newest.end() && transport::IsNewer(entry->second.epoch, sent.id.epoch);
}

void BlobQueue::Receive(std::span<const uint8_t> fragments) {
    while (!fragments.empty()) {
        BlobFragHeader received;
        const uint32_t size = received.Read(fragments);
        assembler.ReceiveAddFragment(received, fragments.subspan(size, received.size), peer.id, now);
        // The next header begins behind this one's padding and data.
        fragments = fragments.subspan(size + received.size);
    }
}

}  // namespace online
