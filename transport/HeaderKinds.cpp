/*
 * Finds how many bytes an optional header's body takes, so that a reader can step from one header
 * to the next. The kind's bit picks a row of the table and the speaker one of its two sizes: a
 * fixed number, or a mark for which the length is read out of the bytes. A body that is cut short
 * yields a size larger than the bytes given, so callers must compare the two.
 */
#include "transport/HeaderKinds.h"

#include <cstring>

namespace transport {

using namespace header_property;

// A row's place is its bit's number less 8: PortPing, 0x400000, is bit 22 and row 14. The nameless
// row keeps the place of bit 23; without it, TimeSync and those behind it would slip to the wrong
// row.
const HeaderRow HeaderRows[20] = {
    {"RecipientRole", BatchEnd, {8, 4}},
    {"ServerAddress", Transient | Exclusive | Unconnected, {16, 16}},
    {"BareNotice", Transient | Exclusive | Unconnected, {0, Unspoken}},
    {"Referral", Exclusive | BatchEnd, {32, 32}},
    {"RequestRetransmit", Transient | BatchEnd, {Counted, Counted}},
    {"RejectRetransmit", Transient | BatchEnd, {Counted, Counted}},
    {"AckSequence", Transient, {4, 4}},
    {"Disconnect", Transient | Exclusive, {0, 0}},
    {"LoginRequest", Transient | Exclusive | Unconnected, {WithTexts, WithTexts}},
    {"ReferralConnect", Transient | Exclusive | Unconnected, {8, 8}},
    {"ConnectResponse", Transient | Exclusive | Unconnected, {32, 32}},
    {"ConnectAck", Transient | Exclusive | Unconnected, {8, 8}},
    {"NetErrorReport", Transient | Exclusive | Unconnected, {8, 8}},
    {"NetErrorDisconnect", Exclusive, {8, 8}},
    {"PortPing", Transient | Exclusive | Unconnected, {8, 8}},
    {"", 0, {Unspoken, Unspoken}},
    {"TimeSync", Refresh | NeverAlone, {8, 8}},
    {"EchoRequest", Refresh | NeverAlone, {4, 4}},
    {"EchoResponse", Refresh | NeverAlone, {8, 8}},
    {"FlowReport", NeverAlone, {6, 6}},
};

namespace {

// Larger than any span, so the callers' test for cut bodies refuses it too.
constexpr size_t Unsound = SIZE_MAX;

// Little-endian; 0 when the bytes are not there, which the callers' own tests then find.
template <class Number>
Number NumberAt(std::span<const uint8_t> bytes, size_t at) {
    Number number = 0;
    if (at <= bytes.size() && bytes.size() - at >= sizeof(number))
        std::memcpy(&number, bytes.data() + at, sizeof(number));
    return number;
}

size_t TextSize(std::span<const uint8_t> bytes, Speaker speaker) {
    if (bytes.size() < 4) return Unsound;
    if (speaker == Speaker::Game) {
        constexpr uint16_t LongText = 0xFFFF;
        const auto length = NumberAt<uint16_t>(bytes, 0);
        const size_t size = length == LongText ? 6 + size_t{NumberAt<uint32_t>(bytes, 2)} : 2 + size_t{length};
        // The padding counts the length field as well: a text of 5 takes 2 + 5 = 7 bytes, rounded
        // up to 8.
        return (size + 3) / 4 * 4;
    }
    // One, two or four bytes, as the topmost bits say.
    if (bytes[0] < 0x80) return 1 + size_t{bytes[0]};
    // The bytes 0x81 0x05 give 2 + (1 << 8 | 5) = 263.
    if (bytes[0] < 0xC0) return 2 + (size_t{bytes[0] & 0x3Fu} << 8 | bytes[1]);
    return 4 + (size_t{bytes[0] & 0x3Fu} << 24 | size_t{bytes[1]} << 16 | NumberAt<uint16_t>(bytes, 2));
}

}  // namespace

size_t HeaderBodySize(HeaderKind kind, std::span<const uint8_t> bytes, Speaker speaker) {
    const int row = std::countr_zero(BitOf(kind)) - 8;
    if (row < 0 || row >= static_cast<int>(std::size(HeaderRows))) return Unsound;
    switch (const uint8_t size = HeaderRows[row].size[static_cast<size_t>(speaker)]) {
        case Unspoken: return Unsound;
        case Counted: {
            const auto count = NumberAt<uint32_t>(bytes, 0);
            return count <= MostListed ? 4 + 4 * size_t{count} : Unsound;
        }
        case WithTexts: {
            constexpr uint32_t LargestMessage = 65504;
            const size_t text = TextSize(bytes, speaker);
            if (text > bytes.size()) return Unsound;
            // A missing length reads as 0, and text + 4 still exceeds the bytes there are.
            const auto length = NumberAt<uint32_t>(bytes, text);
            return length <= LargestMessage ? text + 4 + length : Unsound;
        }
        default: return size;
    }
}

}  // namespace transport
