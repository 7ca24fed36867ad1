/*
 * Cuts waiting blobs into fragments for sending and joins arriving fragments into blobs for the
 * receiver. NextSize picks the blob to send and measures its next fragment, and WriteNext writes
 * that fragment and moves on.
 */
#include "client/net/BlobFlow.h"

#include <algorithm>

#include "core/GameClock.h"

using namespace blob_id;

void BlobFlow::Enqueue(RefHandle<NetBlob> blob) {
    // Priority in the upper half, running number in the lower: priority 2 as the eighth blob gives
    // 0x0000000200000007, ahead of any priority 3.
    const uint64_t place = uint64_t{blob->GetPriority()} << 32 | enqueued++;
    waiting.Push(place, std::move(blob));
}

uint32_t BlobFlow::NextSize() {
    // Until WriteNext advances the index, repeated calls answer the same size.
    while (!cut || nextIndex == cut->FragmentCount()) {
        cut.Release();
        if (waiting.IsEmpty()) return 0;
        cut = waiting.Pop().value;
        taken.Add(1);
        const bool isStale = IsOrderedBlob(cut->GetID()) && !newestSent.Note(cut->GetID(), GameClock::LocalTime());
        // An ordered blob that is no longer the newest starts at its end, so the loop passes over
        // it unsent.
        nextIndex = isStale ? cut->FragmentCount() : 0;
        cut->SetState(NetBlob::State::Cut);
    }
    const size_t left = cut->GetData().size() - size_t{nextIndex} * NetBlob::FragmentSize;
    return static_cast<uint32_t>(sizeof(BlobFragHeader) + std::min<size_t>(left, NetBlob::FragmentSize));
}

// Needs a fragment to be waiting, that is, NextSize above 0; otherwise there is no `cut` to read.
void BlobFlow::WriteNext(uint8_t* place) {
    const auto size = static_cast<uint16_t>(NextSize());
    const BlobFragHeader header{cut->GetID(), static_cast<uint16_t>(cut->FragmentCount()), size,
                                static_cast<uint16_t>(nextIndex), cut->GetQueueID()};
    std::memcpy(place, &header, sizeof(header));
    std::memcpy(place + sizeof(header), cut->GetData().data() + size_t{nextIndex} * NetBlob::FragmentSize,
                size - sizeof(header));
    nextIndex++;
}

bool BlobFlow::IsSuperseded(std::span<const uint8_t> fragment) const {
    BlobID id;
    std::memcpy(&id, fragment.data(), sizeof(id));
    return IsOrderedBlob(id) && newestSent.KnowsNewer(id);
}

void BlobFlow::Receive(std::span<const uint8_t> fragments) {
    while (!fragments.empty()) {
        BlobFragHeader header;
        std::memcpy(&header, fragments.data(), sizeof(header));
        // The header's size counts the header itself.
        const auto data = fragments.subspan(sizeof(header), header.size - sizeof(header));
        RefHandle<NetBlob> blob = assembler.ReceiveAddFragment(header, data, peer, GameClock::LocalTime());
        // Without a receiver the fragments are still joined, and the finished blob is dropped.
        if (blob && receiver) receiver->Deliver(std::move(blob));
        fragments = fragments.subspan(header.size);
    }
}
