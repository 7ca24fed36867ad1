/*
 * Moves strings to and from the clipboard; a failed read leaves out unchanged, while an empty text
 * empties it and also returns false.
 */
#include "client/services/ClipboardText.h"

#include "platform/win/Clipboard.h"

bool CopyTextToClipboard(const wpstring& text) {
    return platform::SetClipboardText(text.AsView());
}

bool PasteTextFromClipboard(wpstring& out) {
    std::u16string text;
    if (!platform::GetClipboardText(text)) return false;
    out = text.c_str();  // up to the first zero
    return !out.IsEmpty();
}
