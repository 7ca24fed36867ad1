#pragma once

// A piece of a message, as packets carry it. Its header has only the fields that its kind of message needs, in compact
// form, and an even size.

#include "online/net/NetBlob.h"
#include "platform/TextHash.h"
#include "transport/Dialect.h"

namespace online {

struct BlobFragHeader {
    static constexpr uint32_t FragmentSize = 432;  // of data, in all but the last
    static constexpr uint32_t LargestHeader = 32;

    BlobID id;
    uint64_t target = 0;
    uint32_t messageType = 0;  // told by the first fragment alone
    uint32_t index = 0;
    uint32_t count = 1;
    uint32_t size = 0;  // of the data behind the header

    // Both answer the header's size; Read 0 when the bytes begin with none.
    uint32_t Write(uint8_t* place) const;
    uint32_t Read(std::span<const uint8_t> bytes);
};

inline transport::FragmentSize MeasureFragment(std::span<const uint8_t> bytes) {
    BlobFragHeader header;
    const uint32_t size = header.Read(bytes);
    return {size, header.size};
}

inline constexpr transport::Dialect OnlineDialect{
    .speaker = transport::Speaker::Online,
    .mostFragments = 20,
    .smallestFragment = 1,
    .keepsAcknowledged = false,
    .echoesMilliseconds = true,
    .sendsUnconfirmed = false,
    .confirmPortStep = 0,
    .measure = MeasureFragment,
    .clockAhead = {platform::TextHash(std::string_view("ID_ConnectionError_RunningSpeedhack")), 0},
    .flushesProbes = true,
};

}  // namespace online
