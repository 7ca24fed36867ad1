/*
 * Shows a message box as a dialog built from its flags, unless a registered answerer answers
 * first. ShowMessageBox runs the dialog with a pointer to a Box on its own stack; BoxProc keeps
 * that pointer as a window property, fills the dialog from it and ends it with the chosen answer.
 * Without an answer the text goes to the error output. All threads share one answerer, guarded by
 * a mutex.
 */
#include "platform/win/MessageBox.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/CodePage.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/DialogContent.h"
#include "platform/win/SystemTexts.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr int32_t IconId = 20;
constexpr int32_t TextId = 0xFFFF;

struct BoxButton {
    BoxAnswer answer;
    const char16_t* text;
};

struct ButtonSet {
    std::vector<BoxButton> buttons;
    BoxAnswer onClose;  // Esc and the close button; None: they do nothing
};

// The index of a set is its number under ButtonMask: 0, 1 or 2. No set may be empty, since
// ContentOf subtracts 1 from the number of buttons.
const ButtonSet ButtonSets[] = {
    {{{BoxAnswer::Ok, u"OK"}}, BoxAnswer::Ok},
    {{{BoxAnswer::Ok, u"OK"}, {BoxAnswer::Cancel, u"Cancel"}}, BoxAnswer::Cancel},
    {{{BoxAnswer::Abort, u"&Abort"}, {BoxAnswer::Retry, u"&Retry"}, {BoxAnswer::Ignore, u"&Ignore"}}, BoxAnswer::None}};

struct Box {
    std::u16string text;
    std::u16string caption;
    const ButtonSet& set;
    uint32_t flags;
};

// Flags 0x31 give index 1, OK and Cancel; 0x5 gives 5, past the end, and falls back to the lone OK
// button.
const ButtonSet& SetOf(uint32_t flags) {
    const uint32_t index = flags & message_box::ButtonMask;
    return ButtonSets[index < std::size(ButtonSets) ? index : 0];
}

DrawHandle IconOf(uint32_t flags) {
    // These bits hold one number, not separate flags: 0x30 is the warning, not error and question
    // together.
    switch (flags & message_box::IconMask) {
        case message_box::IconError: return GetSystemIcon(SystemIcon::Error);
        case message_box::IconQuestion: return GetSystemIcon(SystemIcon::Question);
        case message_box::IconWarning: return GetSystemIcon(SystemIcon::Warning);
        case message_box::IconInformation: return GetSystemIcon(SystemIcon::Information);
        default: return {};
    }
}

DialogContent ContentOf(const Box& box) {
    DialogContent content{.textWidth = theme::Scaled(420), .buttonWidth = theme::Scaled(88)};
    std::vector<DialogItem>& row = content.rows.emplace_back();
    if (const DrawHandle icon = IconOf(box.flags))
        row.push_back({.kind = DialogItem::Kind::Picture, .id = IconId, .picture = icon});
    // NoPrefix shows an '&' in the caller's text as it stands; in the button texts it marks the
    // access key.
    row.push_back({.id = TextId, .text = box.text, .style = static_text::NoPrefix});
    for (const BoxButton& each : box.set.buttons)
        content.buttons.push_back({static_cast<int32_t>(each.answer), Translated(each.text)});
    if (box.flags & message_box::SecondButton) content.defaultButton = 1;
    if (box.flags & message_box::ThirdButton) content.defaultButton = 2;
    // A default beyond the last button becomes the last one: ThirdButton with OK and Cancel gives
    // min(2, 1) = 1.
    content.defaultButton = std::min(content.defaultButton, content.buttons.size() - 1);
    return content;
}

intptr_t BoxProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    constexpr const char* Property = "box";
    // The Box comes with InitDialog, so earlier messages find no property and are left unhandled.
    if (message == message::InitDialog) window.SetProperty(Property, static_cast<uintptr_t>(lParam));
    const auto* const box = reinterpret_cast<const Box*>(window.Property(Property));
    if (!box) return 0;
    switch (message) {
        case message::InitDialog: FillDialog(window, ContentOf(*box), window.Parent()); return 0;
        case message::Command: {
            const auto id = static_cast<BoxAnswer>(LowWord(wParam));
            const auto isButton = [&](const BoxButton& entry) { return entry.answer == id; };
            const bool answers = std::any_of(box->set.buttons.begin(), box->set.buttons.end(), isButton);
            // A button's id answers for itself. Cancel without a button of its own means closing:
            // with OK alone it answers Ok, with Abort, Retry and Ignore it gives None and the
            // dialog stays open.
            const BoxAnswer answer = answers ? id : id == BoxAnswer::Cancel ? box->set.onClose : BoxAnswer::None;
            if (answer != BoxAnswer::None) EndDialog(window, static_cast<intptr_t>(answer));
            return 1;
        }
        case message::Copy:
            // The user sees at the next paste when the clipboard could not be had.
            static_cast<void>(SetClipboardText(box->caption + u"\r\n\r\n" + box->text));
            return 1;
        default: return 0;
    }
}

struct Answering {
    std::mutex mutex;
    BoxAnswerer answerer;
};

// Never destroyed, so a box shown while static objects are torn down still finds the mutex.
Answering& Answers() {
    static Answering* const answering = new Answering;
    return *answering;
}

}  // namespace

BoxAnswerer SetBoxAnswerer(BoxAnswerer answerer) {
    const std::lock_guard lock(Answers().mutex);
    // The earlier answerer moves out to the caller, who can put it back later.
    return std::exchange(Answers().answerer, std::move(answerer));
}

BoxAnswer ShowMessageBox(std::u16string_view text, std::u16string_view caption, uint32_t flags, Window owner) {
    BoxAnswerer answerer;
    {
        // The copy is called after the lock is released: an answerer that shows a box or calls
        // SetBoxAnswerer would otherwise lock the same mutex twice.
        const std::lock_guard lock(Answers().mutex);
        answerer = Answers().answerer;
    }
    if (answerer) {
        const BoxAnswer answer = answerer(text, caption, flags);
        if (answer != BoxAnswer::None) return answer;
    }
    const Box box{std::u16string(text), std::u16string(caption), SetOf(flags), flags};
    const DialogTemplate frame{.style = style::Popup | style::Caption | style::SystemMenu | dialog_style::ModalFrame,
                               .exStyle = flags & message_box::TopMost ? ex_style::TopMost : 0,
                               .title = box.caption};
    const intptr_t answer = CanShowDialogs() ? RunDialog(frame, owner, BoxProc, reinterpret_cast<intptr_t>(&box)) : -1;
    // Answers begin at 1, so 0 and the -1 for no dialog both go on to the error output.
    if (answer > 0) return static_cast<BoxAnswer>(answer);
    std::fprintf(stderr, "%s: %s\n", ToUtf8(caption).c_str(), ToUtf8(text).c_str());
    return BoxAnswer::None;
}

}  // namespace platform
