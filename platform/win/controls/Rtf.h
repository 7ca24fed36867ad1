#pragma once

// Rich text as files hold it. Of the format this is what writers of letters and licences use: faces, sizes, colours,
// bold, italic, underlined and struck text; alignment, indents, spacing and tabs of paragraphs; characters by code page
// and by number. Lists come as the text of their marks. Pictures, tables' lines and whatever else is left out.

#include <string>
#include <string_view>

#include "platform/win/controls/RichText.h"

namespace platform {

// False, and nothing changed, for what is no such file, is cut off, or nests without end.
[[nodiscard]] bool ReadRtf(std::string_view file, RichText& out);
std::string WriteRtf(const RichText& text);

}  // namespace platform
