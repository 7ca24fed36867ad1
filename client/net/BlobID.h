#pragma once

// What the id of a message tells, by its bits:
//
//     0-31   serial of the sender's stamp
//     32-47  sequence among messages of its kind; it wraps
//     48-55  the stamp's own byte
//     56-63  kind: a group of messages in the lower bits; above them PassThrough, NotMissed and Ordered
//
// Of ordered messages with the same serial and stamp byte only the newest counts.

#include <cstdint>

#include "transport/PacketHeader.h"

namespace blob_id {

using BlobID = uint64_t;

constexpr BlobID Ordered = uint64_t{1} << 63;
// It concerns an object that the client may do without.
constexpr BlobID NotMissed = uint64_t{1} << 62;
// Whether or not the player is in the world, it is handled when it comes.
constexpr BlobID PassThrough = uint64_t{1} << 61;
// The group of messages that have no order. It has all bits of those with one.
constexpr BlobID Plain = uint64_t{3} << 56;

// The kind stands in the top byte.
constexpr BlobID MakeBlobID(uint32_t kind, uint16_t sequence, uint64_t stamp) {
    const uint32_t high = (kind & 0xFF000000) | sequence | (static_cast<uint32_t>(stamp >> 32) & 0x00FF0000);
    return uint64_t{high} << 32 | (stamp & 0xFFFFFFFF);
}
// The group alone.
constexpr uint32_t KindOf(BlobID id) {
    return static_cast<uint32_t>(id >> 32) & 0x1F000000;
}
constexpr bool IsOrderedBlob(BlobID id) {
    return id & Ordered;
}
constexpr BlobID BlobOrderKey(BlobID id) {
    return id & 0x00FF0000FFFFFFFF;
}
constexpr uint16_t SequenceOf(BlobID id) {
    return static_cast<uint16_t>(id >> 32);
}
constexpr bool IsNewerBlob(BlobID a, BlobID b) {
    return transport::IsNewer(SequenceOf(a), SequenceOf(b));
}

}  // namespace blob_id
