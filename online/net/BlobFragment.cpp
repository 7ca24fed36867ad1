/*
 * Writes and reads the header in front of each fragment of a message. Type and flags come first,
 * because they decide which of the later fields are there; Write and Read must therefore keep the
 * same order and conditions. Both count the padding byte that makes the size even.
 */
#include "online/net/BlobFragment.h"

#include <cstring>

namespace online {

namespace {

constexpr uint32_t LargestFragment = 464;

// Does not check for room: the place must hold the whole header. The bytes are copied, as numbers
// may fall on odd addresses.
struct HeaderWriter {
    uint8_t* at;

    template <class Number>
    void Put(Number number) {
        std::memcpy(at, &number, sizeof(number));
        at += sizeof(number);
    }
    // The topmost bits of the first byte tell how many there are.
    void PutCompact(uint32_t number) {
        // 300 is 0x012C and becomes 0x81 0x2C. From 0x4000 on it takes four bytes, of which two
        // bits are the mark, so a number may have 30 bits at most.
        if (number < 0x80) return Put(static_cast<uint8_t>(number));
        if (number < 0x4000) {
            Put(static_cast<uint8_t>(number >> 8 | 0x80));
            return Put(static_cast<uint8_t>(number));
        }
        Put(static_cast<uint8_t>(number >> 24 | 0xC0));
        Put(static_cast<uint8_t>(number >> 16));
        Put(static_cast<uint16_t>(number));
    }
};

struct HeaderReader {
    std::span<const uint8_t> rest;
    bool hasFailed = false;

    template <class Number>
    Number Take() {
        Number number = 0;
        // Too few bytes give 0 and set hasFailed, so Read can go on and ask once at the end.
        if (rest.size() < sizeof(number)) {
            hasFailed = true;
            return 0;
        }
        std::memcpy(&number, rest.data(), sizeof(number));
        rest = rest.subspan(sizeof(number));
        return number;
    }
    uint32_t TakeCompact() {
        const uint32_t first = Take<uint8_t>();
        if (first < 0x80) return first;
        // Taken in a statement of its own, since the operands of | have no fixed order of
        // evaluation.
        const uint32_t second = Take<uint8_t>();
        if (first < 0xC0) return (first & 0x3F) << 8 | second;
        return (first & 0x3F) << 24 | second << 16 | Take<uint16_t>();
    }
};

constexpr bool HasEpoch(BlobType type) {
    return type == BlobType::NewestOnly || type == BlobType::OrderedInEpoch;
}
constexpr bool HasSequence(BlobType type, bool isPartial) {
    // An unordered message needs a number only when it is split, to tell whose fragments these
    // are.
    return type == BlobType::Ordered || type == BlobType::OrderedInEpoch || (type == BlobType::Unordered && isPartial);
}

}  // namespace

uint32_t BlobFragHeader::Write(uint8_t* place) const {
    const bool isPartial = count > 1;
    HeaderWriter out{place};
    out.Put(id.type);
    out.Put(static_cast<uint8_t>(isPartial ? id.flags | blob_flag::Partial : id.flags));
    if (id.type == BlobType::NewestOnly) out.PutCompact(id.stream);
    if (HasEpoch(id.type)) out.Put(id.epoch);
    if (HasSequence(id.type, isPartial)) out.Put(id.sequence);
    if (isPartial) {
        out.PutCompact(index);
        out.PutCompact(count);
    }
    out.Put(target);
    if (index == 0) out.PutCompact(messageType);
    out.PutCompact(size);
    // An unsplit, unordered message of type 0x20000001 with 100 bytes takes 1 + 1 + 8 + 4 + 1 = 15
    // bytes, and one of padding makes 16.
    if ((out.at - place) % 2) out.Put(uint8_t{0});
    return static_cast<uint32_t>(out.at - place);
}

uint32_t BlobFragHeader::Read(std::span<const uint8_t> bytes) {
    HeaderReader in{bytes};
    id = {};
    id.type = static_cast<BlobType>(in.Take<uint8_t>());
    id.flags = in.Take<uint8_t>();
    const bool isPartial = id.flags & blob_flag::Partial;
    switch (id.type) {
        case BlobType::Unordered: break;
        // The ordered kinds do not send their stream; a fixed number for each stands in for it.
        case BlobType::Ordered: id.stream = 0xFFFE; break;
        case BlobType::NewestOnly: id.stream = static_cast<uint16_t>(in.TakeCompact()); break;
        case BlobType::OrderedInEpoch: id.stream = 0xFFFD; break;
        // Without a known type the layout of the rest is unknown too.
        default: return 0;
    }
    if (HasEpoch(id.type)) id.epoch = in.Take<uint16_t>();
    if (HasSequence(id.type, isPartial)) id.sequence = in.Take<uint16_t>();
    index = isPartial ? in.TakeCompact() : 0;
    count = isPartial ? in.TakeCompact() : 1;
    target = in.Take<uint64_t>();
    messageType = index == 0 ? in.TakeCompact() : 0;
    size = in.TakeCompact();
    if ((bytes.size() - in.rest.size()) % 2 && in.Take<uint8_t>() != 0) return 0;
    // Up to 464 bytes of data are accepted, though a full fragment from BlobQueue has 432.
    return in.hasFailed || size > LargestFragment ? 0 : static_cast<uint32_t>(bytes.size() - in.rest.size());
}

}  // namespace online
