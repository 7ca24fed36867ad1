/*
 * Turns calls on a combo box into window messages, widening text on the way in and narrowing it on
 * the way out. The messages go through Ask, which gives a fallback answer while there is no
 * window, so what is added before creation is not kept. Drawing runs the other way:
 * TControl::OnDrawItem fills item and calls Draw, which paints the background and leaves the
 * content to DrawItemText.
 */
#include "launcher/winlib/TComboBox.h"

#include "platform/CodePage.h"

namespace launcher {

namespace combo_box = platform::combo_box;

// The default for missing is -1, so callers see a missing window as a failed request. GetItemData
// turns it into the largest uintptr_t.
intptr_t TComboBox::Ask(uint32_t message, intptr_t first, intptr_t second, intptr_t missing) const {
    return hwnd ? hwnd.Send(message, static_cast<uintptr_t>(first), second) : missing;
}

int32_t TComboBox::AddString(std::string_view text) {
    return AddString(platform::Widen(text));
}

int32_t TComboBox::AddString(std::u16string_view text) {
    // The message takes a bare pointer without a length, and a view need not end in a zero, so a
    // terminated copy is made.
    const std::u16string wide(text);
    return static_cast<int32_t>(Ask(combo_box::AddString, 0, reinterpret_cast<intptr_t>(wide.c_str())));
}

int32_t TComboBox::InsertString(int32_t index, std::string_view text) {
    const std::u16string wide = platform::Widen(text);
    return static_cast<int32_t>(Ask(combo_box::InsertString, index, reinterpret_cast<intptr_t>(wide.c_str())));
}

int32_t TComboBox::DeleteString(int32_t index) {
    return static_cast<int32_t>(Ask(combo_box::DeleteString, index));
}

int32_t TComboBox::FindString(int32_t after, std::string_view beginning) const {
    const std::u16string wide = platform::Widen(beginning);
    return static_cast<int32_t>(Ask(combo_box::FindString, after, reinterpret_cast<intptr_t>(wide.c_str())));
}

void TComboBox::ResetContent() {
    Ask(combo_box::Reset);
}

int32_t TComboBox::GetCount() const {
    return static_cast<int32_t>(Ask(combo_box::GetCount, 0, 0, 0));
}

int32_t TComboBox::GetCurSel() const {
    return static_cast<int32_t>(Ask(combo_box::GetSelected));
}

int32_t TComboBox::SetCurSel(int32_t index) {
    return static_cast<int32_t>(Ask(combo_box::SetSelected, index));
}

int32_t TComboBox::GetLBTextLen(int32_t index) const {
    return static_cast<int32_t>(Ask(combo_box::GetItemTextLength, index));
}

int32_t TComboBox::GetLBText(int32_t index, size_t size, char* buffer) const {
    if (size == 0) return 0;
    buffer[0] = '\0';
    const int32_t length = GetLBTextLen(index);
    if (length < 0) return -1;
    std::u16string wide(static_cast<size_t>(length), u'\0');
    Ask(combo_box::GetItemText, index, reinterpret_cast<intptr_t>(wide.data()));
    // The cut comes after narrowing, so size and the answer count chars of the narrowed text. For
    // "Hello" and size 4, three are copied, the zero goes to buffer[3] and 3 is returned.
    const size_t copied = platform::Narrow(wide).copy(buffer, size - 1);
    buffer[copied] = '\0';
    return static_cast<int32_t>(copied);
}

uintptr_t TComboBox::GetItemData(int32_t index) const {
    return static_cast<uintptr_t>(Ask(combo_box::GetItemData, index));
}

bool TComboBox::SetItemData(int32_t index, uintptr_t data) {
    return Ask(combo_box::SetItemData, index, static_cast<intptr_t>(data)) >= 0;
}

int32_t TComboBox::FindItemData(uintptr_t data) const {
    // Without a window the count is 0, so the fallback of GetItemData is not taken for a match.
    const int32_t count = GetCount();
    for (int32_t i = 0; i < count; ++i) {
        if (GetItemData(i) == data) return i;
    }
    return -1;
}

int32_t TComboBox::GetItemHeight(int32_t index) const {
    return static_cast<int32_t>(Ask(combo_box::GetItemHeight, index, 0, 0));
}

int32_t TComboBox::SetItemHeight(int32_t index, int32_t height) {
    return static_cast<int32_t>(Ask(combo_box::SetItemHeight, index, height));
}

void TComboBox::Draw(TDC& dc) {
    using platform::SystemColor;
    const bool isSelected = item.state & platform::item_state::Selected;
    dc->Fill(item.rect, platform::SystemBrush(isSelected ? SystemColor::Highlight : SystemColor::Window));
    dc.SetTextColor(platform::GetSystemColor(isSelected ? SystemColor::HighlightText : SystemColor::WindowText));
    DrawItemText(dc);
}

}  // namespace launcher
