#pragma once

// The packets that a peer has not yet confirmed, by their numbers: a ring, in which each number has its place.

#include <memory>
#include <utility>
#include <vector>

#include "platform/Require.h"
#include "transport/OutgoingPacket.h"

namespace transport {

class SentPacketStore {
public:
    static constexpr uint32_t Places = 32768;

    void Start(uint32_t first) { oldest = end = first; }

    OutgoingPacket* Find(uint32_t sequence) const {
        return sequence - oldest < end - oldest ? packets[sequence % Places].get() : nullptr;
    }
    // Its number is newer than all that are there.
    void Add(std::unique_ptr<OutgoingPacket> packet) {
        if (packets.empty()) packets.resize(Places);
        const uint32_t sequence = packet->Header().sequence;
        if (oldest == end) oldest = sequence;
        platform::Require(sequence - oldest < Places, "more packets are stored than there are places");
        end = sequence + 1;
        packets[sequence % Places] = std::move(packet);
    }
    void Release(uint32_t sequence, PacketPool& pool) {
        if (Find(sequence)) pool.GiveBack(std::move(packets[sequence % Places]));
        while (oldest != end && !packets[oldest % Places])
            oldest++;
    }
    // Those that are older.
    void ReleaseBefore(uint32_t sequence, PacketPool& pool) {
        while (oldest != end && IsNewer(sequence, oldest))
            Release(oldest, pool);
    }
    void Clear(PacketPool& pool) { ReleaseBefore(end, pool); }

    uint32_t Oldest() const { return oldest; }
    uint32_t End() const { return end; }  // behind the newest
    // How many numbers lie between the two. It must stay below Places.
    uint32_t Length() const { return end - oldest; }

private:
    std::vector<std::unique_ptr<OutgoingPacket>> packets;
    uint32_t oldest = 0;
    uint32_t end = 0;
};

}  // namespace transport
