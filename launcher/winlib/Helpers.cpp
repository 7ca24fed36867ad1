/*
 * Answers small questions about the system and its libraries, and copies or converts text without
 * regard to code pages.
 */
#include "launcher/winlib/Helpers.h"

#include <cstring>

#include "platform/Format.h"
#include "platform/Process.h"
#include "platform/win/Display.h"

namespace launcher {

namespace {

struct DllVersion {  // as libraries fill it in
    uint32_t size = sizeof(DllVersion);
    uint32_t major = 0;
    uint32_t minor = 0;
    uint32_t build = 0;
    uint32_t platform = 0;
};

}  // namespace

// The metrics are asked for once, at the first call; later calls get the same answer even if the
// setting has changed since.
const TWheelSupport& GetWheelSupport() {
    static const TWheelSupport support{true, platform::GetDisplayMetrics().wheelLines};
    return support;
}

uint32_t GetDllVersion(const std::string& file) {
    const platform::Library library(file);
    if (!library.IsLoaded()) return 0;
    DllVersion version;
    if (auto* const ask = library.Find<int32_t(DllVersion*)>("DllGetVersion")) {
        ask(&version);
    } else {
        std::string text;
        if (!platform::ReadVersionText(library.Path(), "FileVersion", text)) return 0;
        platform::Scan(text.c_str(), "%u.%u", &version.major, &version.minor);
    }
    // Version 5.82 gives 5 << 16 | 82, which is 0x50052; a minor number keeps its lower 16 bits.
    return version.major << 16 | (version.minor & 0xFFFF);
}

platform::PixelRect DesktopRect() {
    return platform::PixelRect::Of({}, platform::GetDisplayMetrics().screen);
}

void SafeStrncpy(char* destination, const char* source, size_t size) {
    if (size == 0) return;
    // With a size of 4 at most 3 characters are taken, so "abcdef" becomes "abc" and its end.
    const size_t length = strnlen(source, size - 1);
    std::memcpy(destination, source, length);
    destination[length] = '\0';
}

std::string CutToNarrow(std::u16string_view text) {
    std::string narrow;
    for (const char16_t unit : text)
        narrow += static_cast<char>(unit);
    return narrow;
}

std::u16string CopyToWide(std::string_view text) {
    std::u16string wide;
    // Unsigned first: where char is signed, 0xE9 would otherwise widen to 0xFFE9 and not to
    // 0x00E9.
    for (const char c : text)
        wide += static_cast<unsigned char>(c);
    return wide;
}

}  // namespace launcher
