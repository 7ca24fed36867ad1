#pragma once

// Settings from an ini file. A configuration reads one section; with a sub-section, the keys of "section_subsection" go
// before those of the section. Whatever is missing answers the default.
//
// A file without a folder is looked for, anew at every reading: where the environment variable ORVELLEINI says, in the
// current directory, and beside the program.

#include <cstdint>

#include "online/PSString.h"

namespace online {

class OrvelleConfig {
public:
    OrvelleConfig() = default;
    explicit OrvelleConfig(const PSWideString& section, const PSWideString& subSection = {}) {
        SetSource(section, subSection);
    }
    void SetSection(const PSWideString& newSection) { section = newSection; }
    void SetSource(const PSWideString& newSection, const PSWideString& newSubSection,
                   const PSWideString& newFileName = u"orvelle.ini");

    PSWideString ResolveFile() const;

    int32_t GetInt(const PSWideString& key, int32_t missing) const { return GetInt(section, key, missing); }
    int32_t GetInt(const PSWideString& fromSection, const PSWideString& key, int32_t missing) const;
    // At most 4095 characters, in which %NAME% stands for the environment variable.
    PSWideString GetString(const PSWideString& key, const PSWideString& missing) const {
        return GetString(section, key, missing);
    }
    PSWideString GetString(const PSWideString& fromSection, const PSWideString& key, const PSWideString& missing) const;
    bool GetBool(const PSWideString& key, bool missing) const { return ParseBool(GetString(key, {}), missing); }

    // yes, true, y, t, 1, on, and their opposites.
    static bool ParseBool(const PSWideString& text, bool missing);

private:
    PSWideString fileName = u"orvelle.ini";
    PSWideString section;
    PSWideString subSection;
};

}  // namespace online
