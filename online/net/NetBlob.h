#pragma once

// One message on its way through the network.

#include "online/Counted.h"
#include "online/SmartBuffer.h"

namespace online {

// How a message is ordered among others.
enum class BlobType : uint8_t {
    Unordered = 1,
    Ordered = 2,
    NewestOnly = 3,  // each is a version of one value: older ones do not count any more
    OrderedInEpoch = 4,
};

namespace blob_flag {
constexpr uint8_t HasTarget = 0x01;  // streams of their own for each target
constexpr uint8_t ClosesStream = 0x04;
constexpr uint8_t Enciphered = 0x08;
constexpr uint8_t Partial = 0x10;  // has more than one fragment
}  // namespace blob_flag

// Messages with one target and stream are ordered among each other. A newer epoch begins their numbers anew.
struct BlobID {
    uint16_t sequence = 0;
    uint16_t epoch = 0;
    uint16_t stream = 0xFFFF;
    uint8_t flags = 0;
    BlobType type = BlobType::Unordered;

    static constexpr BlobID MakeOrdered(uint16_t sequence) { return {sequence, 0, 0xFFFE, 0, BlobType::Ordered}; }
    static constexpr BlobID MakeNewestOnly(uint16_t version, uint16_t stream) {
        return {0, version, stream, blob_flag::HasTarget, BlobType::NewestOnly};
    }
    static constexpr BlobID MakeOrderedInEpoch(uint16_t sequence, uint16_t epoch, bool closesStream) {
        const uint8_t flags = closesStream ? blob_flag::HasTarget | blob_flag::ClosesStream : blob_flag::HasTarget;
        return {sequence, epoch, 0xFFFD, flags, BlobType::OrderedInEpoch};
    }
};

class NetBlob : public Counted {
public:
    static constexpr uint32_t MostTypes = 0x40000000;  // larger numbers cannot travel

    uint64_t target = 0;
    uint32_t messageType = 0;
    // Where it goes, see Net::Route; of one that was received, who sent it.
    uint16_t recipient = 0;
    BlobID id;
    SmartBuffer payload;
};

}  // namespace online
