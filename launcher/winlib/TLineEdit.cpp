#include "launcher/winlib/TLineEdit.h"

#include "platform/CodePage.h"
#include "platform/win/Clipboard.h"

namespace launcher {

namespace edit = platform::edit;
namespace message = platform::message;

TSelection TLineEdit::GetSel() const {
    TSelection selection;
    hwnd.Send(edit::GetSelection, reinterpret_cast<uintptr_t>(&selection.start),
              reinterpret_cast<intptr_t>(&selection.end));
    return selection;
}

void TLineEdit::SetSel(TSelection selection) {
    hwnd.Send(edit::SetSelection, selection.start, selection.end);
}

bool TLineEdit::Undo() {
    return hwnd.Send(edit::Undo) != 0;
}

bool TLineEdit::SelectLine(int32_t line, bool toStart) {
    const intptr_t start = hwnd.Send(edit::LineIndex, static_cast<uintptr_t>(line));
    if (!hwnd || start < 0) return false;
    const auto first = static_cast<uint32_t>(start);
    const auto last = first + static_cast<uint32_t>(hwnd.Send(edit::LineLength, first));
    SetSel(toStart ? TSelection{last, first} : TSelection{first, last});
    return true;
}

void TLineEdit::ReplaceAt(TSelection place, std::string_view text) {
    const std::u16string wide = platform::Widen(text);
    TSelection selection = GetSel();
    SetSel(place);
    hwnd.Send(edit::ReplaceSelection, 1, reinterpret_cast<intptr_t>(wide.c_str()));
    const uint32_t start = std::min(place.start, place.end);
    const uint32_t end = std::max(place.start, place.end);
    const auto added = static_cast<uint32_t>(wide.size());
    for (uint32_t* const bound : {&selection.start, &selection.end}) {
        if (*bound >= end) {
            *bound = *bound - end + start + added;
        } else if (*bound > start) {
            *bound = start + added;
        }
    }
    SetSel(selection);
}

void TLineEdit::ScrollLines(int32_t lines) {
    using platform::ScrollCode;
    const auto code = static_cast<uintptr_t>(lines < 0 ? ScrollCode::LineBack : ScrollCode::LineForth);
    for (int32_t i = std::abs(lines); i > 0; --i)
        hwnd.Send(edit::Scroll, code);
}

bool TLineEdit::HandleMessage(TWinMessage& record) {
    using Checker = TInputChecker;
    constexpr uintptr_t FirstPrintable = 0x20;
    if (record.message == message::Char && record.wParam >= FirstPrintable && Asks(Checker::Characters) &&
        !checker->TakesCharacter(*this, static_cast<char16_t>(record.wParam))) {
        return true;
    }
    if (record.message != message::Paste || !checker) return TControl::HandleMessage(record);
    std::u16string text;
    if (Asks(Checker::Pastes) && platform::GetClipboardText(text) && !checker->TakesPaste(*this, text)) return true;
    DefaultProc(record);
    if (Asks(Checker::Pasted)) checker->OnPasted(*this);
    return true;
}

bool TLineEdit::OnReflectedCommand(uint32_t code) {
    using Checker = TInputChecker;
    if (code == edit::GotFocus && Asks(Checker::GotFocus)) checker->OnGotFocus(*this);
    if (code == edit::Changed && Asks(Checker::Changed)) checker->OnChanged(*this);
    if (code == edit::LostFocus) {
        // It comes back when what goes before has ended.
        if (Asks(Checker::MayLoseFocus) && !checker->CanLoseFocus(*this)) {
            hwnd.TopLevel().Post(message::NextDialogControl, hwnd.Number(), 1);
            return false;
        }
        if (Asks(Checker::LostFocus)) checker->OnLostFocus(*this);
    }
    return false;
}

// The field's own procedure does what the command says.
bool TLineEdit::OnClipboardCommand(uint32_t) {
    return false;
}

}  // namespace launcher
