#pragma once

// A piece of a message, as packets carry it, and how the game's packets differ from others of their frame.

#include <cstdint>
#include <cstring>
#include <span>

#include "client/net/BlobID.h"
#include "client/net/NetBlob.h"
#include "client/net/NetErrorRecord.h"
#include "transport/Dialect.h"

struct BlobFragHeader {
    blob_id::BlobID blobId;
    uint16_t count;  // of the message's fragments
    uint16_t size;   // of this one, with its header
    uint16_t index;
    uint16_t queueId;
};
static_assert(sizeof(BlobFragHeader) == 16);

constexpr uint32_t LargestFragment = sizeof(BlobFragHeader) + NetBlob::FragmentSize;

inline transport::FragmentSize MeasureFragment(std::span<const uint8_t> bytes) {
    BlobFragHeader header;
    if (bytes.size() < sizeof(header)) return {};
    std::memcpy(&header, bytes.data(), sizeof(header));
    if (header.size < sizeof(header) || header.size > LargestFragment) return {};
    return {sizeof(header), header.size - static_cast<uint32_t>(sizeof(header))};
}

inline constexpr transport::Dialect GameDialect{
    .speaker = transport::Speaker::Game,
    .mostFragments = 29,
    .smallestFragment = sizeof(BlobFragHeader) + 1,
    .keepsAcknowledged = true,
    .echoesMilliseconds = false,
    .sendsUnconfirmed = true,
    .confirmPortStep = 1,
    .measure = MeasureFragment,
    .clockAhead = {net_error::RunningSpeedhack.token, net_error::RunningSpeedhack.table},
};
