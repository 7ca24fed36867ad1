#pragma once

// The launcher's settings file, which lies in the program's folder: that is the current one while the launcher runs.
// Its texts are UTF-8; older files, in the program's code page, are read as well.

#include <string>
#include <string_view>
#include <vector>

#include "platform/IniFile.h"

namespace launcher {

class LSettings {
public:
    static constexpr const char *File = "./launcher.ini", *Section = "LAUNCHER";

    static std::u16string GetText(const char* section, const std::string& key, std::u16string_view missing = {},
                                  size_t limit = 1023);
    static std::u16string GetText(const char* key, std::u16string_view missing = {}) {
        return GetText(Section, key, missing);
    }
    static int GetInt(const char* key, int missing, const char* section = Section) {
        return platform::ReadIniInt(File, section, key, missing);
    }

    struct Change {
        std::string key;
        std::u16string value;
    };
    // All of them, or none. Every other line stays.
    [[nodiscard]] static bool Write(const std::vector<Change>& changes, const std::string& section = Section);
};

// A text of a file of the launcher's.
std::u16string DecodeText(const std::string& text);

}  // namespace launcher
