/*
 * Shows a TextDialog description as a modal box. RunTextDialog passes the description's address
 * along as the start parameter; the dialog procedure keeps it as a window property and finds it
 * there again for every later message. Clicks and the timeout both end in the description's
 * onCommand, which decides when the dialog closes.
 */
#include "platform/win/TextDialog.h"

#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr int32_t LabelId = 0xFFFF;
constexpr uintptr_t TimeoutTimer = 1;

DialogContent TextContentOf(const TextDialog& dialog) {
    DialogContent content{.buttons = dialog.buttons, .textWidth = theme::Scaled(640)};
    if (!dialog.label.empty())
        content.rows.push_back({{.id = LabelId, .text = dialog.label, .style = static_text::NoPrefix}});
    content.rows.push_back({{.kind = dialog.isEditable ? DialogItem::Kind::Notes : DialogItem::Kind::Page,
                             .id = dialog.textId,
                             .text = dialog.text}});
    return content;
}

intptr_t TextDialogProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    constexpr const char* Property = "text dialog";
    // Must come before the lookup below. Messages that arrive ahead of InitDialog find no property
    // and are answered 0, unhandled.
    if (message == message::InitDialog) window.SetProperty(Property, static_cast<uintptr_t>(lParam));
    const auto* const dialog = reinterpret_cast<const TextDialog*>(window.Property(Property));
    if (!dialog) return 0;
    switch (message) {
        case message::InitDialog:
            FillDialog(window, TextContentOf(*dialog));
            if (dialog->timeout) window.SetTimer(TimeoutTimer, dialog->timeout);
            return 0;
        case message::Activate:
            // Whoever turns to another window wants to see it.
            if (static_cast<ActivateKind>(LowWord(wParam)) == ActivateKind::Inactive) {
                window.Place({}, place::NoMove | place::NoSize | place::NoActivate, OrderNotTopMost);
            }
            return 0;
        case message::Command:
            // Other notifications, such as those of the text field, count as handled but do not
            // reach onCommand.
            if (HighWord(wParam) == button::Clicked) dialog->onCommand(window, LowWord(wParam));
            return 1;
        case message::Timer:
            // Timers repeat, so this one is stopped before onCommand, which may end the dialog;
            // the timeout is thus told once.
            window.KillTimer(TimeoutTimer);
            dialog->onCommand(window, TextDialog::TimeoutId);
            return 1;
        default: return 0;
    }
}

}  // namespace

intptr_t RunTextDialog(const TextDialog& dialog, Window owner) {
    const DialogTemplate frame{
        .style = style::Popup | style::Caption | style::SystemMenu | style::MinimizeBox | dialog_style::ModalFrame,
        .exStyle = ex_style::TopMost,
        .title = dialog.title};
    // Only the address travels, so the description has to outlive the dialog; it does, since this
    // call returns after the dialog has ended.
    return CanShowDialogs() ? RunDialog(frame, owner, TextDialogProc, reinterpret_cast<intptr_t>(&dialog)) : -1;
}

}  // namespace platform
