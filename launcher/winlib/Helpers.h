#pragma once

// Small services of the window classes.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/win/Geometry.h"

namespace launcher {

constexpr int32_t WheelDelta = 120;  // one notch

struct TWheelSupport {
    bool isPresent;
    int32_t scrollLines;
};
const TWheelSupport& GetWheelSupport();

// (major << 16) | minor of a library; 0 when it cannot be loaded. The library tells it itself when it can.
uint32_t GetDllVersion(const std::string& file);

platform::PixelRect DesktopRect();

// Always ends the text, at size - 1 when it is longer.
void SafeStrncpy(char* destination, const char* source, size_t size);
// Unit by unit: each is cut to its lower 8 bits, or widened as it is. For text in a code page use platform/CodePage.h.
std::string CutToNarrow(std::u16string_view text);
std::u16string CopyToWide(std::string_view text);

}  // namespace launcher
