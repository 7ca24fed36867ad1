/*
 * Makes identifiers, each with a counter, and converts them to and from text, which is also the
 * form they are packed in. Writing and parsing use the same byte order table, so they undo each
 * other. Generate and Parse work on local copies and change the object only once everything has
 * succeeded.
 */
#include "core/Uuid.h"

#include <cctype>

#include "platform/Format.h"
#include "platform/Number.h"
#include "platform/RandomBytes.h"

namespace {

// The order in which the bytes stand in the text; a dash follows the 4th, 6th, 8th and 10th.
constexpr int TextOrder[16] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
// Places count from 0, so place 3 is the fourth byte.
constexpr bool IsBeforeDash(int place) {
    return place == 3 || place == 5 || place == 7 || place == 9;
}

bool ParseGuid(const char* text, std::array<uint8_t, 16>& guid) {
    for (int place = 0; place < 16; place++) {
        // The cast matters because isxdigit is undefined for negative values. A text that is too
        // short fails here at its closing zero, before anything behind it is read.
        if (!std::isxdigit(static_cast<uint8_t>(text[0])) || !std::isxdigit(static_cast<uint8_t>(text[1])))
            return false;
        const char digits[] = {text[0], text[1], '\0'};
        // A text that begins with "00112233" is stored as 33 22 11 00.
        guid[TextOrder[place]] = static_cast<uint8_t>(platform::ParseUInt32(digits, 16));
        text += 2;
        if (IsBeforeDash(place) && *text++ != '-') return false;
    }
    return *text == '\0';
}

}  // namespace

bool Uuid::Generate() {
    std::array<uint8_t, 16> fresh;
    if (!platform::RandomBytes(std::as_writable_bytes(std::span(fresh)))) return false;
    // A random one says so: version 4, variant 1.
    fresh[7] = static_cast<uint8_t>((fresh[7] & 0x0F) | 0x40);
    // Keeps the low six bits and sets the top two to 10, so 0xFF becomes 0xBF and the fourth group
    // of the text begins with 8, 9, a or b.
    fresh[8] = static_cast<uint8_t>((fresh[8] & 0x3F) | 0x80);
    guid = fresh;
    count = 0;
    return true;
}

PString Uuid::ToText() const {
    PString text;
    for (int place = 0; place < 16; place++)
        text.AppendFormat(IsBeforeDash(place) ? "%02x-" : "%02x", guid[TextOrder[place]]);
    text.AppendFormat(" : %lu", count);
    return text;
}

bool Uuid::Parse(const PString& text) {
    // A proper identifier has 36 characters. Room for one more, and the zero, lets a longer one be
    // read and then refused by ParseGuid.
    char name[38];
    uint32_t readCount;
    std::array<uint8_t, 16> read;
    if (platform::Scan(text.Text(), "%37s : %lu", std::span<char>(name), &readCount) != 2 || !ParseGuid(name, read))
        return false;
    guid = read;
    count = readCount;
    return true;
}

bool Uuid::Serialize(PackCursor& cursor) {
    // When unpacking, the text starts empty and is parsed after it was read; a text that does not
    // parse fails the whole call.
    PString text = cursor.IsUnPacking() ? PString() : ToText();
    return PackString(cursor, text) && (!cursor.IsUnPacking() || Parse(text));
}
