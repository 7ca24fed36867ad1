#pragma once

// What comes from a server, as the text of a page.

#include <string>

namespace platform {

// In UTF-8, from the character set that the server or the page names. Plain text becomes a page that shows it. False
// for what is no text.
[[nodiscard]] bool ToPageText(const std::string& bytes, const std::string& type, std::string& out);
// As a page shows it, whatever signs are in it.
std::string EscapeHtml(std::string_view text);

}  // namespace platform
