/*
 * Reads and writes settings as UTF-16 text over an INI file of bytes, which are taken as UTF-8
 * first and as the code page when that fails.
 */
#include "launcher/app/agent/LSettings.h"

#include "platform/CodePage.h"

namespace launcher {

std::u16string DecodeText(const std::string& text) {
    constexpr char16_t NoCharacter = 0xFFFD;
    const std::u16string decoded = platform::FromUtf8(text);
    // Bad UTF-8 shows as U+FFFD or as an empty result from a text that was not empty. A lone byte
    // E9, for example, is not valid UTF-8.
    const bool isUtf8 = decoded.find(NoCharacter) == decoded.npos && (text.empty() || !decoded.empty());
    return isUtf8 ? decoded : platform::Widen(text);
}

std::u16string LSettings::GetText(const char* section, const std::string& key, std::u16string_view missing,
                                  size_t limit) {
    return DecodeText(platform::ReadIniValue(File, section, key, platform::ToUtf8(missing), limit));
}

bool LSettings::Write(const std::vector<Change>& changes, const std::string& section) {
    std::vector<platform::IniValue> values;
    for (const Change& each : changes)
        values.push_back({section, each.key, platform::ToUtf8(each.value)});
    return platform::WriteIniValues(File, values);
}

}  // namespace launcher
