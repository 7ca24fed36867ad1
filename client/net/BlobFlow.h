#pragma once

// The messages to and from one server: those that wait are cut into fragments, those that arrive are handed on whole.

#include "client/net/FragmentAssembler.h"
#include "client/net/NetCounter.h"
#include "core/MinHeap.h"
#include "transport/MessageFlow.h"

class BlobReceiver {
public:
    virtual ~BlobReceiver() = default;
    virtual void Deliver(RefHandle<NetBlob> blob) = 0;
};

class BlobFlow final : public transport::MessageFlow {
public:
    // The pointer may change; null drops what arrives.
    BlobFlow(uint16_t peerId, BlobReceiver* const& whoReceives, NetCounter& takenBlobs)
        : peer(peerId), receiver(whoReceives), taken(takenBlobs) {}

    void Enqueue(RefHandle<NetBlob> blob);

    uint32_t NextSize() override;
    void WriteNext(uint8_t* place) override;
    bool IsSuperseded(std::span<const uint8_t> fragment) const override;
    void Receive(std::span<const uint8_t> fragments) override;

private:
    const uint16_t peer;
    BlobReceiver* const& receiver;
    NetCounter& taken;
    FragmentAssembler assembler;

    MinHeap<uint64_t, RefHandle<NetBlob>> waiting;  // by their priorities, then as they came
    uint32_t enqueued = 0;
    RefHandle<NetBlob> cut;  // the one that is being sent
    uint32_t nextIndex = 0;
    NewestBlobs newestSent{60};
};
