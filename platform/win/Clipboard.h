#pragma once

// The clipboard that all programs of the desktop share; with the picture display one of this program alone.

#include <string>
#include <string_view>

namespace platform {

[[nodiscard]] bool SetClipboardText(std::u16string_view text);
// False when there is no text or it cannot be read.
[[nodiscard]] bool GetClipboardText(std::u16string& out);

}  // namespace platform
