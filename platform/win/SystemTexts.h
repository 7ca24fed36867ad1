#pragma once

// What this layer itself says to the user: on the buttons of its boxes, and in place of pages that do not come.

#include <string>
#include <string_view>

namespace platform {

// Answers null for what it has no words for, which stays English.
using Translation = const char16_t* (*)(std::u16string_view english);

void SetTranslation(Translation translation);
std::u16string Translated(std::u16string_view english);

}  // namespace platform
