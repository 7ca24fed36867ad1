#pragma once

// The messages for one server, from the oldest on. What comes from it goes to the assembler that all connections share.
//
// The numbers of ordered messages wrap at 65536, and the server takes one for an old one that lies half of that ahead
// of what it has. So they are sent in batches, each only when the server has the one before the last.

#include <array>
#include <deque>
#include <map>

#include "online/net/FragmentAssembler.h"
#include "online/net/PerfCounter.h"
#include "transport/Peer.h"

namespace online {

class BlobQueue final : public transport::MessageFlow {
public:
    // The clock is looked at whenever something is sent or received.
    BlobQueue(const transport::Peer& server, FragmentAssembler& joins, const double& currentTime,
              PerfCounter& takenBlobs)
        : peer(server), assembler(joins), now(currentTime), taken(takenBlobs) {}
    ~BlobQueue() override { assembler.Forget(peer.id, now); }

    void Enqueue(Ref<NetBlob> blob) { waiting.push_back(std::move(blob)); }

    uint32_t NextSize() override;
    void WriteNext(uint8_t* place) override;
    bool IsSuperseded(std::span<const uint8_t> fragment) const override;
    void Receive(std::span<const uint8_t> fragments) override;

private:
    using Value = std::pair<uint64_t, uint16_t>;  // target and stream of messages that replace each other
    struct Version {
        uint16_t epoch;
        double when;
    };

    bool MayBegin(const NetBlob& blob);
    bool Begin();
    void WriteHeader();
    bool NoteVersion(const NetBlob& blob);

    const transport::Peer& peer;
    FragmentAssembler& assembler;
    const double& now;
    PerfCounter& taken;

    std::deque<Ref<NetBlob>> waiting;
    Ref<NetBlob> cut;  // the one that is being sent
    BlobFragHeader next;
    std::array<uint8_t, BlobFragHeader::LargestHeader> header;  // of the next fragment
    uint32_t headerSize = 0;
    uint16_t counter = 0;  // numbers unordered messages of several fragments
    std::map<Value, Version> newest;
    uint32_t batchSize = 0;       // of ordered messages, so far
    uint32_t batchesEnd[2] = {};  // the packets with which the last two batches ended
};

}  // namespace online
