/*
 * Turns a stream of bytes into characters one at a time, keeping the first half of a pair between
 * calls.
 */
#include "client/input/CodePageDecoder.h"

#include <utility>

#include "platform/CodePage.h"

char16_t CodePageDecoder::Decode(uint8_t byte) {
    const platform::KeyboardLayout now = platform::CurrentKeyboardLayout();
    // A half from the old layout would be joined to a byte of another code page.
    if (std::exchange(layout, now) != now) leadByte = 0;
    if (!leadByte && platform::IsLeadByte(layout.codePage, byte)) {
        leadByte = static_cast<char>(byte);
        return 0;
    }
    // In code page 932, 0x82 waits and 0xA0 then completes the pair, giving U+3042.
    const char bytes[] = {std::exchange(leadByte, '\0'), static_cast<char>(byte)};
    const std::string_view character = bytes[0] ? std::string_view(bytes, 2) : std::string_view(bytes + 1, 1);
    char16_t decoded = 0;
    return platform::ToWide(layout.codePage, character, {&decoded, 1}) ? decoded : char16_t{0};
}

wpstring CodePageDecoder::DecodeString(const PString& text) {
    wpstring decoded;
    for (const char byte : text.AsView()) {
        if (const char16_t character = Decode(static_cast<uint8_t>(byte))) decoded.Append(&character, 1);
    }
    return decoded;
}
