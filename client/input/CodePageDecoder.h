#pragma once

// Makes characters of the bytes that a window receives. A byte means what it means in the code page of the keyboard's
// layout; some characters of East Asian pages arrive as two.

#include "core/PString.h"
#include "platform/win/KeyboardLayout.h"

class CodePageDecoder {
public:
    // 0 when the byte is only the first half of a character.
    char16_t Decode(uint8_t byte);
    wpstring DecodeString(const PString& text);

private:
    platform::KeyboardLayout layout{};
    char leadByte = 0;  // waits for its other half
};
