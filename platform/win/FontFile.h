#pragma once

// Which of the installed font files writes a text.

#include <cstdint>
#include <string>

#include "platform/win/Drawing.h"

namespace platform {

struct FontFile {
    std::string path;
    int32_t index = 0;      // in a file of several fonts
    bool isUpright = true;  // also where slanted letters were asked for
};

// The one that comes nearest to what is asked for. With a character, the nearest that has it, by the order that the
// user's system keeps for its script. False when there is none.
bool FindFontFile(const FontSpec& spec, char32_t character, FontFile& out);

}  // namespace platform
