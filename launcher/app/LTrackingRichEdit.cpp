/*
 * Keeps the range of text that has been in view and widens it after each message that may scroll.
 * HandleMessage lets the message take effect, reads the scroll bar and then posts a command to the
 * parent, which can ask IsEndSeen for the result.
 */
#include "launcher/app/LTrackingRichEdit.h"

#include <algorithm>

#include "platform/win/Keys.h"

namespace launcher {

namespace message = platform::message;

platform::ScrollInfo LTrackingRichEdit::Info() const {
    if (!HasScrollBar()) return {0, 0, 0, 0};
    return hwnd.GetScrollInfo(platform::ScrollBarKind::Vertical);
}

int32_t LTrackingRichEdit::GetScrollMin() const {
    return Info().min;
}

int32_t LTrackingRichEdit::GetScrollMax() const {
    return Info().max;
}

int32_t LTrackingRichEdit::GetScrollPosition() const {
    return Info().position;
}

bool LTrackingRichEdit::IsEndSeen() const {
    // With a range of 0 to 1000 and a page of 200, position 800 is enough, as 800 + 200 reaches
    // the end.
    return !HasScrollBar() || (GetScrollMin() >= lowestSeen && highestSeen >= GetScrollMax());
}

void LTrackingRichEdit::OnSetup() {
    lowestSeen = highestSeen = GetScrollPosition();
}

bool LTrackingRichEdit::HandleMessage(TWinMessage& record) {
    bool handled = TRichEdit::HandleMessage(record);
    const uint32_t number = record.message;
    const bool isKey = number == message::KeyDown || number == message::KeyUp;
    if (isKey && record.wParam == platform::key::Escape) handled = true;
    const bool mayScroll =
        isKey || number == message::VScroll || number == message::MouseWheel || number == message::MouseMove;
    // The window may be gone after the base class has handled the message.
    if (!mayScroll || !hwnd) return handled;
    // What the message does must be done before it is looked at.
    if (!handled) record.SetResult(DefaultProc(record));
    if (HasScrollBar()) {
        const platform::ScrollInfo info = Info();
        lowestSeen = std::min(lowestSeen, info.position);
        highestSeen = std::max(highestSeen, info.position + info.page);
    }
    if (Parent()) {
        Parent()->Hwnd().Post(message::Command, platform::Words(GetId(), 0), static_cast<intptr_t>(hwnd.Number()));
    }
    // The default handling has run above, so it must not run again.
    return true;
}

}  // namespace launcher
