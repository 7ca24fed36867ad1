// All that the window layer shows, on one window to be tried by hand or by a script.

#include "platform/Clock.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageBox.h"

using namespace platform;

namespace {

// Builds a window from dialog templates and runs it until the user quits. The main function
// creates the outer dialog, whose procedure puts a second dialog inside it as a page; then
// messages go round until the destroyed window posts the end. Templates and procedures meet in the
// numbers below: a template gives a control its id, and a procedure finds it again with Item. Ids
// count within one window, so the page and the question can both use Account.
enum Id : int32_t {
    Account = 1008,
    Password = 1009,
    World = 1010,
    Remember = 1011,
    Offline = 1012,
    Notes = 1013,
    Progress = 1014,
    State = 1015,
    Male = 1020,
    Female = 1021,
    Message = 1030,
    Modal = 1031,
    Modeless = 1032,
    Busy = 1033,
    LogIn = 1019,
    Page = 107,
};

// For what the Tab key passes over; the style after it is for what Tab stops at.
constexpr uint32_t Shown = style::Visible;
constexpr uint32_t Stop = style::Visible | style::TabStop;
constexpr uintptr_t ProgressTimer = 1;

// A place holds left, top, right and bottom, not a size: the Account field runs from 58 to 180 and
// is 122 wide. The order of controls counts, as in Windows dialogs: a label's underlined letter
// leads to the control behind it, and the group that begins at Male takes in Female, which is
// therefore no Tab stop of its own.
const DialogTemplate PageTemplate{
    .style = style::Child | style::Visible | style::ClipChildren | dialog_style::Control,
    .place = {6, 6, 186, 150},
    .controls = {
        {static_text::Class, -1, Shown, {4, 6, 54, 16}, u"&Account:"},
        {edit::Class, Account, Stop | style::Border | edit::AutoHScroll, {58, 3, 180, 17}},
        {static_text::Class, -1, Shown, {4, 24, 54, 34}, u"&Password:"},
        {edit::Class, Password, Stop | style::Border | edit::AutoHScroll | edit::Password, {58, 21, 180, 35}},
        {static_text::Class, -1, Shown, {4, 42, 54, 52}, u"&World:"},
        {combo_box::Class, World, Stop | combo_box::DropDownList, {58, 39, 180, 120}},
        {button::Class, Remember, Stop | button::AutoCheckBox, {58, 58, 180, 70}, u"&Remember me"},
        {button::Class, Offline, Stop | button::AutoCheckBox | style::Disabled, {58, 71, 180, 83}, u"Appear offline"},
        {button::Class, -1, Shown | button::GroupBox, {4, 88, 180, 116}, u"Character"},
        {button::Class, Male, Stop | style::Group | button::AutoRadio, {14, 99, 80, 111}, u"&Male"},
        {button::Class, Female, Shown | button::AutoRadio, {84, 99, 160, 111}, u"&Female"},
        {progress_bar::Class, Progress, Shown, {4, 124, 180, 132}},
        {static_text::Class, State, Shown, {4, 136, 180, 146}, u"Ready."},
    }};

const DialogTemplate MainTemplate{
    .style = style::Overlapped | style::ClipChildren,
    .place = {0, 0, 330, 190},
    .title = u"Gallery",
    .controls = {
        {static_text::Class, -1, Shown, {200, 8, 320, 18}, u"&Notes:"},
        {edit::Class,
         Notes,
         Stop | style::Border | style::VScroll | edit::MultiLine | edit::WantReturn,
         {200, 20, 324, 100}},
        {button::Class, Message, Stop, {200, 108, 259, 123}, u"M&essage..."},
        {button::Class, Modal, Stop, {265, 108, 324, 123}, u"M&odal..."},
        {button::Class, Modeless, Stop, {200, 127, 259, 142}, u"Mode&less..."},
        {button::Class, Busy, Stop, {265, 127, 324, 142}, u"&Busy 5 s"},
        {static_text::Class, -1, Shown | static_text::EtchedHorizontal, {6, 162, 324, 163}},
        {button::Class, LogIn, Stop | button::DefaultPush, {200, 169, 259, 184}, u"Log &in"},
        {button::Class, 2, Stop, {265, 169, 324, 184}, u"Quit"},
    }};

// Used both for the modal and for the modeless question. It lacks the Visible style, so whoever
// creates it without running it must also show it.
const DialogTemplate QuestionTemplate{
    .style = style::Popup | style::Caption | style::SystemMenu | dialog_style::ModalFrame,
    .place = {0, 0, 180, 66},
    .title = u"New folder",
    .controls = {{static_text::Class, -1, Shown, {8, 10, 50, 20}, u"&Name:"},
                 {edit::Class, Account, Stop | style::Border | edit::AutoHScroll, {50, 7, 172, 21}, u"Untitled"},
                 {button::Class, 1, Stop | button::DefaultPush, {64, 44, 116, 58}, u"OK"},
                 {button::Class, 2, Stop, {120, 44, 172, 58}, u"Cancel"}}};

intptr_t QuestionProc(Window window, uint32_t message, uintptr_t wParam, intptr_t) {
    if (message == message::InitDialog) return 1;
    // Commands come from the edit field as well; anything but the two buttons is left unhandled.
    if (message != message::Command || (LowWord(wParam) != 1 && LowWord(wParam) != 2)) return 0;
    if (!EndDialog(window, LowWord(wParam))) window.Destroy();
    if (window.Parent().IsEnabled()) window.Destroy();  // the modeless one
    return 1;
}

intptr_t PageProc(Window window, uint32_t message, uintptr_t wParam, intptr_t) {
    const auto say = [&](std::u16string_view text) { window.Item(State).SetText(text); };
    switch (message) {
        case message::InitDialog:
            for (const char16_t* name : {u"Ash", u"Birch", u"Cedar", u"Elm", u"Hazel", u"Juniper", u"Larch", u"Maple",
                                         u"Oak", u"Pine", u"Rowan", u"Willow"}) {
                // The message carries a bare pointer as a number. The names are literals, so they
                // stay valid however long the list may hold on to them.
                window.Item(World).Send(combo_box::AddString, 0, reinterpret_cast<intptr_t>(name));
            }
            // Counted from 0, so this is Elm.
            window.Item(World).Send(combo_box::SetSelected, 3);
            window.Item(Male).Send(button::SetCheck, 1);
            window.SetTimer(ProgressTimer, 50);
            return 1;
        // The timer's id goes unchecked because the page sets just this one. At 50 ms a tick the
        // bar moves up to 20 steps a second.
        case message::Timer: window.Item(Progress).Send(progress_bar::Advance, 1); return 1;
        case message::Command:
            // The low word tells which control speaks and the high word what happened to it.
            if (LowWord(wParam) == World && HighWord(wParam) == combo_box::SelectionChanged) {
                say(u"World: " + window.Item(World).Text());
            }
            return 1;
        default: return 0;
    }
}

intptr_t MainProc(Window window, uint32_t message, uintptr_t wParam, intptr_t) {
    switch (message) {
        case message::InitDialog: {
            const Window page = CreateDialog(PageTemplate, window, PageProc);
            // The page's template has no place for an id of its own. Without this line Item(Page)
            // would not find the page when Log in asks for the account.
            page.SetId(Page);
            window.Item(Notes).SetText(
                u"Text that is longer than its line wraps at words.\r\n\r\nSecond paragraph: "
                u"Fran\u00E7ais, \u0395\u03BB\u03BB\u03B7\u03BD\u03B9\u03BA\u03AC, "
                u"\u0420\u0443\u0441\u0441\u043A\u0438\u0439.");
            page.Item(Account).Focus();
            // By the rule of Windows dialogs, 0 says that the focus has been set here; 1 would let
            // the dialog give it to its first control instead.
            return 0;
        }
        case message::Command:
            switch (LowWord(wParam)) {
                case Message:
                    ShowMessageBox(u"Another process has control of patch resources!\n\nTry again when it has ended.",
                                   u"Warning", message_box::OkCancel | message_box::IconWarning, window);
                    return 1;
                // Comes back only when the question is closed, while the modeless case below
                // returns at once, so that each further press opens one more question.
                case Modal: RunDialog(QuestionTemplate, window, QuestionProc); return 1;
                case Modeless: CreateDialog(QuestionTemplate, window, QuestionProc).Show(); return 1;
                // Blocks the thread that runs the message loop: for five seconds nothing is
                // redrawn, no key is handled and the progress bar stands still.
                case Busy: Sleep(5000); return 1;
                case LogIn:
                    ShowMessageBox(u"Welcome, " + window.Item(Page).Item(Account).Text() + u".", u"Info",
                                   message_box::Ok | message_box::IconInformation, window);
                    return 1;
                case 2: window.Destroy(); return 1;
                default: return 0;
            }
        // Makes GetMessage return false and so ends the loop in main; the 0 becomes the exit code
        // by way of wParam.
        case message::Destroy: PostQuitMessage(0); return 1;
        default: return 0;
    }
}

}  // namespace

int main() {
    const Window window = CreateDialog(MainTemplate, {}, MainProc);
    if (!window) return 1;
    window.Show();
    // Needs its namespace, since the plain name would also find the enumerator Message of Id and
    // be ambiguous.
    platform::Message message;
    while (GetMessage(message)) {
        // Asks for the active window rather than the main one, so that Tab and Enter also work in
        // an open modeless question. What the dialog has used up must not be dispatched a second
        // time.
        if (IsDialogMessage(ActiveWindow(), message)) continue;
        TranslateMessage(message);
        DispatchMessage(message);
    }
    return static_cast<int>(message.wParam);
}
