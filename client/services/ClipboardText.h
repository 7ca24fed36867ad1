#pragma once

// Text on the clipboard.

#include "core/PString.h"

[[nodiscard]] bool CopyTextToClipboard(const wpstring& text);
// False when there is none.
[[nodiscard]] bool PasteTextFromClipboard(wpstring& out);
