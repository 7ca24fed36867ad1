/*
 * Builds dialogs from templates, runs them modally or leaves them to the caller's loop, and gives
 * the keyboard its meaning inside them. MakeDialog creates the hidden window, its controls and its
 * font, sends InitDialog, and then shows the result if asked to. RunDialog adds a message loop
 * that ends when EndDialog sets a flag in the DialogState shared through the window's data. Each
 * message passes IsDialogMessage first, which takes navigation keys and dispatches the rest;
 * DialogClassProc then offers it to the dialog's own procedure before DefaultDialogProc. Tab,
 * arrow and mark handling all walk the same flattened list of visible, enabled controls.
 */
#include "platform/win/Dialog.h"

#include <algorithm>

#include "platform/Text.h"
#include "platform/win/Control.h"
#include "platform/win/DialogContent.h"
#include "platform/win/FontObject.h"
#include "platform/win/Keys.h"
#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// Goes into the high word of a GetDefaultId answer to show that the low word holds an id. Id 7 is
// answered as 0x534B0007; an answer without this mark makes PressKey fall back to OkId.
constexpr int32_t HasDefaultId = 0x534B;
constexpr int32_t OkId = 1;
constexpr int32_t CancelId = 2;

// The state is made on first use, so a window of the dialog class that didn't come from MakeDialog
// can have one too.
DialogState& StateOf(WindowData& window) {
    if (!window.dialog) window.dialog = std::make_unique<DialogState>();
    return *window.dialog;
}

// The control sees the message, if there is one, and can answer differently for a particular key.
// Without a message the question is about the control in general.
uint32_t CodeOf(Window control, const Message* message = nullptr) {
    return static_cast<uint32_t>(
        control.Send(message::GetDialogCode, message ? message->wParam : 0, reinterpret_cast<intptr_t>(message)));
}

bool IsPage(Window window) {
    return window.GetDialogProc() != nullptr || (window.ExStyle() & ex_style::ControlParent);
}

// Controls in the order of the keyboard, those of pages in place of the page.
void Collect(Window dialog, std::vector<Window>& out) {
    for (const Window child : dialog.Children()) {
        // A hidden or disabled page drops out together with everything in it.
        if (!(child.Style() & style::Visible) || !child.IsEnabled()) continue;
        if (IsPage(child)) {
            Collect(child, out);
        } else {
            out.push_back(child);
        }
    }
}

std::vector<Window> ControlsOf(Window dialog) {
    std::vector<Window> controls;
    Collect(dialog, controls);
    return controls;
}

// A start that isn't in the ring leads to the first entry, or to the last when going back.
// Backwards adds size - 1 instead of subtracting 1, which would wrap the unsigned index: in a ring
// of 3, index 0 gives (0 + 2) % 3 = 2.
Window Cycle(const std::vector<Window>& ring, Window from, bool back) {
    if (ring.empty()) return {};
    const auto found = std::find(ring.begin(), ring.end(), from);
    if (found == ring.end()) return back ? ring.back() : ring.front();
    const auto index = static_cast<size_t>(found - ring.begin());
    return ring[(index + (back ? ring.size() - 1 : 1)) % ring.size()];
}

void FocusByKey(Window control) {
    if (!control) return;
    control.Focus();
    // Reaching an edit field by key selects all its text, so that typing replaces it.
    if (CodeOf(control) & dialog_code::HasSelection) control.Send(edit::SetSelection, 0, -1);
}

bool IsMarkedWith(const std::u16string& text, char16_t letter) {
    for (size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] != u'&') continue;
        // The inner increment steps over the second character of "&&", which stands for a plain
        // ampersand. In "A&&B &Save" the pair is skipped and S is the mark. The first real mark
        // decides; later ones are not looked at.
        if (text[++i] != u'&') return ToLower(text[i]) == ToLower(letter);
    }
    return false;
}

// Alt with a marked letter: a button is clicked, a text leads to the control behind it.
bool GoToMarked(Window dialog, Window focus, char16_t letter) {
    const std::vector<Window> controls = ControlsOf(dialog);
    const auto start = std::find(controls.begin(), controls.end(), focus) - controls.begin();
    for (size_t step = 1; step <= controls.size(); ++step) {
        // The search starts behind the focus and comes to the focused control last, so pressing a
        // letter again moves on to the next control that shares it. With the focus at index 1 of 4
        // the order is 2, 3, 0, 1.
        const size_t index = (static_cast<size_t>(start) + step) % controls.size();
        const Window control = controls[index];
        const uint32_t code = CodeOf(control);
        const bool hasMarks =
            code & (dialog_code::Static | dialog_code::Button | dialog_code::PushButton | dialog_code::DefaultButton);
        if (!hasMarks || !IsMarkedWith(control.Text(), letter)) continue;
        if (code & dialog_code::Static) {
            // This inner search doesn't wrap: a text at the end of the list with no other control
            // behind it leads nowhere, and the outer search goes on.
            for (size_t next = index + 1; next < controls.size(); ++next) {
                if (CodeOf(controls[next]) & dialog_code::Static) continue;
                FocusByKey(controls[next]);
                return true;
            }
            continue;
        }
        control.Focus();
        control.Send(button::Click);
        return true;
    }
    return false;
}

void SendCommand(Window dialog, int32_t id) {
    Window control;
    for (const Window candidate : ControlsOf(dialog)) {
        if (candidate.Id() == id) control = candidate;
    }
    // The list above leaves out disabled controls, so a second lookup is needed to tell a disabled
    // button from an id that no control has. In the latter case the command is still sent, with a
    // control of 0, which lets Escape work in a dialog without a cancel button.
    const Window any = dialog.Item(id);
    if (!control && any && !any.IsEnabled()) return;  // a disabled button is not worked by its key either
    // A control on a page reports to that page, as it would after a click.
    const Window owner = control ? control.Parent() : dialog;
    owner.Send(message::Command, Words(id, 0), static_cast<intptr_t>(control.Number()));
}

// True means that the key is used up. False lets IsDialogMessage translate and dispatch it to the
// control as usual.
bool PressKey(Window dialog, const Message& message) {
    const uint32_t code = CodeOf(message.window, &message);
    if (code & dialog_code::WantAllKeys) return false;
    switch (message.wParam) {
        case key::Tab:
            if (code & dialog_code::WantTab) return false;
            FocusByKey(NextTabItem(dialog, message.window, key::IsDown(key::Shift)));
            return true;
        case key::Left:
        case key::Up:
        case key::Right:
        case key::Down: {
            if (code & dialog_code::WantArrows) return false;
            const bool back = message.wParam == key::Left || message.wParam == key::Up;
            const Window next = NextGroupItem(dialog, message.window, back);
            next.Focus();
            const uint32_t kind = next.Style() & button::KindMask;
            // The choice follows the focus among automatic radio buttons. The dialog code is
            // checked as well, because the kind bits mean something else in the style of a control
            // that isn't a button.
            if ((CodeOf(next) & dialog_code::RadioButton) && kind == button::AutoRadio) next.Send(button::Click);
            return true;
        }
        case key::Escape: SendCommand(dialog, CancelId); return true;
        case key::Return: {
            const auto answer = static_cast<uint32_t>(dialog.Send(dialog_message::GetDefaultId));
            const bool isButton = code & (dialog_code::PushButton | dialog_code::DefaultButton);
            // A focused push button takes Return for itself, ahead of the default id.
            if (isButton) {
                message.window.Send(button::Click);
            } else {
                SendCommand(dialog, HighWord(answer) == HasDefaultId ? LowWord(answer) : OkId);
            }
            return true;
        }
        default: return false;
    }
}

// Own units are those of the font; a quarter of its average width and an eighth of its height.
PixelRect ToPixels(DrawHandle font, const PixelRect& units) {
    // A handle that doesn't lead to a font, such as an empty one, is measured as the dialog font.
    auto object = FindObject<FontObject>(font);
    if (!object) object = FindObject<FontObject>(Stock(StockObject::DialogFont));
    const auto scale = [](int32_t value, int32_t unit, int32_t parts) {
        // Half the divisor is added to round to the nearest pixel: 50 units at an average width of
        // 7 give (350 + 2) / 4 = 88. The product is taken in 64 bits so that large values don't
        // overflow.
        return static_cast<int32_t>((int64_t{value} * unit + parts / 2) / parts);
    };
    const int32_t width = object->metrics.averageWidth;
    const int32_t height = object->metrics.height;
    return {scale(units.left, width, 4), scale(units.top, height, 8), scale(units.right, width, 4),
            scale(units.bottom, height, 8)};
}

// A dialog without a place of its own stands in the middle of its owner, and none leaves its monitor.
Point PlaceDialog(const DialogTemplate& source, const PixelRect& pixels, Size outer, Window parent) {
    if (source.style & style::Child) return pixels.Corner();
    // A corner of exactly (0, 0) counts as no place given.
    const bool isCentered = (source.style & dialog_style::Center) || source.place.Corner() == Point{};
    if (isCentered) return CenteredOver(parent, outer);
    const Point corner = parent ? parent.ToScreen(pixels.Corner()) : pixels.Corner();
    const PixelRect monitor = Screen::Get().MonitorAt(PixelRect::Of(corner, outer));
    // The inner max keeps the upper bound from falling below the lower one, for which std::clamp
    // is undefined. A dialog 1000 wide on a monitor from 0 to 800 would have the bound -200; it
    // becomes 0, and the dialog starts at the left edge.
    return {std::clamp(corner.x, monitor.left, std::max(monitor.left, monitor.right - outer.width)),
            std::clamp(corner.y, monitor.top, std::max(monitor.top, monitor.bottom - outer.height))};
}

// Stops at the first control that can't be created. Those already made stay, and the caller
// removes them by destroying the dialog.
bool MakeControls(Window dialog, const DialogTemplate& source, DrawHandle font) {
    for (const ControlTemplate& control : source.controls) {
        const PixelRect place = ToPixels(font, control.place);
        const Window window = CreateWindow({.className = control.className,
                                            .title = control.text,
                                            .style = control.style | style::Child,
                                            .exStyle = control.exStyle | ex_style::NoParentNotify,
                                            .x = place.left,
                                            .y = place.top,
                                            .width = place.Width(),
                                            .height = place.Height(),
                                            .parent = dialog,
                                            .id = control.id});
        if (!window) return false;
        window.Send(message::SetFont, font.number, 0);
        // The button that reports itself as default sets the id that Return will use; if several
        // do, the last one counts.
        if (CodeOf(window) & dialog_code::DefaultButton)
            dialog.Send(dialog_message::SetDefaultId, static_cast<uintptr_t>(control.id));
    }
    return true;
}

Window MakeDialog(const DialogTemplate& source, Window parent, DialogProc proc, intptr_t parameter, bool alwaysShows) {
    DrawHandle own;
    if (source.style & dialog_style::SetFont)
        own = CreateFont({.height = FontHeight(source.points), .face = source.face});
    const DrawHandle font = own ? own : Stock(StockObject::DialogFont);
    const PixelRect pixels = ToPixels(font, source.place);
    // The template gives the size of the client area, so frame and bars are added on top.
    const Size outer = OuterSize(pixels.Extent(), source.style, source.exStyle);
    const Point corner = PlaceDialog(source, pixels, outer, parent);
    // Created without the Visible bit, so that nothing shows before the controls exist and
    // InitDialog has run.
    const Window dialog = CreateWindow({.className = source.className.empty() ? DialogClass : source.className,
                                        .title = source.title,
                                        .style = source.style & ~style::Visible,
                                        .exStyle = source.exStyle,
                                        .x = corner.x,
                                        .y = corner.y,
                                        .width = outer.width,
                                        .height = outer.height,
                                        .parent = parent});
    const WindowRef window = FindWindow(dialog);
    if (!window) {
        // No window has taken over the font yet, so it has to be deleted here.
        DeleteObject(own);
        return {};
    }
    StateOf(*window).ownFont = own;
    StateOf(*window).font = font;
    // Set after creation, so the dialog's procedure isn't called for the creation messages; it
    // hears SetFont before InitDialog.
    window->dialogProc = proc;
    dialog.Send(message::SetFont, font.number, 0);
    if (!MakeControls(dialog, source, font)) {
        dialog.Destroy();
        return {};
    }
    const Window first = NextTabItem(dialog, {});
    // A nonzero answer asks for the focus to be set here, while 0 means that the procedure has
    // placed it itself. The procedure may also have destroyed the dialog, hence the checks of
    // Exists from here on.
    if (dialog.Send(message::InitDialog, first.Number(), parameter) != 0 && dialog.Exists()) {
        window->lastFocus = first;
        // A dialog inside another window must not pull the focus to itself when it is created.
        if (!window->IsChild()) FocusByKey(first);
    }
    // If the procedure called EndDialog during InitDialog, the dialog is never shown by this step.
    if (dialog.Exists() && !window->dialog->isEnded && (alwaysShows || (source.style & style::Visible))) dialog.Show();
    return dialog.Exists() ? dialog : Window{};
}

void RestoreFocus(WindowData& window) {
    const Window last = window.lastFocus;
    // The remembered control may have gone or been disabled since; then the first tab stop takes
    // its place.
    const Window next = window.handle.Holds(last) && last.IsEnabled() ? last : NextTabItem(window.handle, {});
    if (next) next.Focus();
}

}  // namespace

// While a push button has the focus it is the default one, otherwise the button with the default
// id is. Moving from OK to another push button takes the mark along; moving on to an edit field
// gives it back to OK, if that is the default id.
void MarkDefaultButton(const WindowRef& focus) {
    const WindowRef dialog = focus->Top().shared_from_this();
    if (!dialog->dialogProc) return;
    const Window focused = focus->handle;
    const bool isPush = CodeOf(focused) & (dialog_code::PushButton | dialog_code::DefaultButton);
    const int32_t defaultId = dialog->dialog ? dialog->dialog->defaultId : 0;
    for (const Window control : ControlsOf(dialog->handle)) {
        const uint32_t code = CodeOf(control);
        if (!(code & (dialog_code::PushButton | dialog_code::DefaultButton))) continue;
        const bool should = isPush ? control == focused : defaultId != 0 && control.Id() == defaultId;
        const bool isDrawnByOwner = (control.Style() & button::KindMask) == button::OwnerDraw;
        // The kind of an owner-drawn button sits in the bits that SetKind would replace, so it is
        // left alone. The others get a message only if their look has to change.
        if (!isDrawnByOwner && should != ((code & dialog_code::DefaultButton) != 0)) {
            control.Send(button::SetKind, should ? button::DefaultPush : button::Push, 1);
        }
    }
}

Window NextTabItem(Window dialog, Window control, bool previous) {
    std::vector<Window> stops = ControlsOf(dialog);
    // The starting control stays in the list even if it is no tab stop, or Cycle would lose its
    // place and begin at the end of the ring. With an empty control the result is the first tab
    // stop, which MakeDialog and RestoreFocus use.
    std::erase_if(stops, [&](Window stop) { return stop != control && !(stop.Style() & style::TabStop); });
    return Cycle(stops, control, previous);
}

Window NextGroupItem(Window dialog, Window control, bool previous) {
    const std::vector<Window> controls = ControlsOf(dialog);
    const auto isStart = [](Window window) { return (window.Style() & style::Group) != 0; };
    const auto found = std::find(controls.begin(), controls.end(), control);
    if (found == controls.end()) return control;
    auto first = found;
    // A group runs from the nearest control with the Group style, at or before this one, up to the
    // next such control. With A and C as starts in A, B, C, going on from B wraps to A. The first
    // control begins a group even without the style.
    while (first != controls.begin() && !isStart(*first))
        --first;
    auto last = found + 1;
    while (last != controls.end() && !isStart(*last))
        ++last;
    std::vector<Window> group(first, last);
    std::erase_if(group, [](Window window) { return (CodeOf(window) & dialog_code::Static) != 0; });
    return Cycle(group, control, previous);
}

// True means that the message has been dealt with, dispatching included, so the caller must not
// dispatch it again. False is returned for messages to windows outside the dialog.
bool IsDialogMessage(Window dialog, const Message& message) {
    if (message.window != dialog && !dialog.Holds(message.window)) return false;
    // Comes before TranslateMessage, so a key used up here produces no character message.
    if (message.message == message::KeyDown && PressKey(dialog, message)) return true;
    if (message.message == message::SysChar &&
        GoToMarked(dialog, message.window, static_cast<char16_t>(message.wParam)))
        return true;
    // Marks also work without Alt as long as the focused control doesn't want characters, as with
    // a button.
    if (message.message == message::Char && !(CodeOf(message.window, &message) & dialog_code::WantChars)) {
        constexpr uintptr_t CtrlC = 3;
        if (message.wParam == CtrlC) {
            dialog.Send(message::Copy);
            return true;
        }
        if (GoToMarked(dialog, message.window, static_cast<char16_t>(message.wParam))) return true;
    }
    TranslateMessage(message);
    DispatchMessage(message);
    return true;
}

PixelRect MapDialogRect(Window dialog, const PixelRect& units) {
    return ToPixels(dialog.Font(), units);
}

Window CreateDialog(const DialogTemplate& source, Window parent, DialogProc proc, intptr_t parameter) {
    return MakeDialog(source, parent, proc, parameter, false);
}

intptr_t RunDialog(const DialogTemplate& source, Window owner, DialogProc proc, intptr_t parameter) {
    if (const Window holder = CaptureWindow()) {  // else the mouse would go on working there
        holder.Send(message::CancelMode);
        ReleaseCapture();
    }
    const Window ownerTop = owner.TopLevel();
    // The owner is disabled before the dialog is made, so it takes no input even while InitDialog
    // runs. Its former state is kept, so an owner that was already disabled, say by an outer
    // dialog, stays so afterwards.
    const bool wasDisabled = ownerTop && ownerTop.Enable(false);
    const auto release = [&] {
        if (ownerTop && !wasDisabled) ownerTop.Enable();
    };
    const Window dialog = MakeDialog(source, ownerTop, proc, parameter, true);
    const WindowRef window = FindWindow(dialog);
    // Also reached if the dialog was destroyed during InitDialog.
    if (!window) {
        release();
        return -1;
    }
    Message message;
    // Both conditions are needed: the window may be destroyed without EndDialog, and EndDialog may
    // have been called before the loop starts. The reference keeps the state readable in either
    // case.
    while (window->isAlive && !window->dialog->isEnded) {
        if (!GetMessage(message)) {
            PostQuitMessage(static_cast<int>(message.wParam));  // for the loop outside
            break;
        }
        if (!IsDialogMessage(dialog, message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }
    const intptr_t result = window->dialog->result;
    release();  // before the dialog goes, so that its owner becomes active
    dialog.Destroy();
    return result;
}

// Stores the result and a flag but destroys nothing; RunDialog does that when it sees the flag. If
// called repeatedly, the last result before the loop ends counts.
bool EndDialog(Window dialog, intptr_t result) {
    const WindowRef window = FindWindow(dialog);
    if (!window || !window->dialog) return false;
    window->dialog->result = result;
    window->dialog->isEnded = true;
    dialog.Post(message::None);  // wakes the loop
    return true;
}

intptr_t DialogClassProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    const DialogProc proc = window.GetDialogProc();
    if (!proc) return DefaultDialogProc(window, message, wParam, lParam);
    // Cleared first, so that the result of an earlier message can't be taken for the answer to
    // this one.
    window.SetDialogResult(0);
    const intptr_t handled = proc(window, message, wParam, lParam);
    if (handled == 0) return DefaultDialogProc(window, message, wParam, lParam);
    const bool isColor = message >= message::ColorMessageBox && message <= message::ColorStatic;
    const bool answersDirectly = isColor || message == message::CompareItem || message == message::InitDialog;
    // For most messages the procedure's return value says just whether it handled them, and the
    // answer is what it stored: returning 1 after storing 5 gives the sender 5. A nested message
    // to the same dialog clears the stored value, so it should be set last.
    return answersDirectly ? handled : window.DialogResult();
}

intptr_t DefaultDialogProc(Window handle, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    const WindowRef window = FindWindow(handle);
    if (!window) return 0;
    switch (message) {
        case message::EraseBackground: {
            auto* const canvas = reinterpret_cast<Canvas*>(wParam);
            // Asked by message, so that the dialog's procedure can choose the background;
            // otherwise DefaultProc answers with the button face.
            const intptr_t brush = handle.Send(message::ColorDialog, wParam, static_cast<intptr_t>(handle.Number()));
            canvas->Fill(window->ClientArea(), DrawHandle{static_cast<uintptr_t>(brush)});
            return 1;
        }
        // Stores the handle without passing it on; MakeControls gives each control its font.
        case message::SetFont: StateOf(*window).font = DrawHandle{wParam}; return 0;
        case message::GetFont: return static_cast<intptr_t>(StateOf(*window).font.number);
        case message::Activate:
            if (LowWord(wParam) != 0 && HighWord(wParam) == 0 && !handle.Holds(FocusWindow())) RestoreFocus(*window);
            return 0;
        case message::SetFocus: return RestoreFocus(*window), 0;
        case message::NextDialogControl:
            // With a nonzero lParam, wParam is the control to go to; otherwise it tells the
            // direction, nonzero meaning back.
            FocusByKey(lParam ? Window(wParam) : NextTabItem(handle, FocusWindow(), wParam != 0));
            return 0;
        case dialog_message::GetDefaultId: {
            const int32_t id = StateOf(*window).defaultId;
            return id != 0 ? Words(id, HasDefaultId) : 0;
        }
        case dialog_message::SetDefaultId: StateOf(*window).defaultId = static_cast<int32_t>(wParam); return 1;
        case message::Close:
            // Closing is turned into the cancel command, so the procedure decides what happens,
            // and DefaultProc's Destroy isn't reached. A disabled cancel button blocks closing; a
            // dialog without one still gets the command.
            if (const Window cancel = handle.Item(CancelId); !cancel || cancel.IsEnabled()) {
                handle.Post(message::Command, CancelId, static_cast<intptr_t>(cancel.Number()));
            }
            return 0;
        default: return DefaultProc(handle, message, wParam, lParam);
    }
}

WindowClass DialogWindowClass() {
    // No class background is given, since DefaultDialogProc fills it with the ColorDialog brush.
    return {.name = DialogClass,
            .style = class_style::DoubleClicks,
            .proc = DialogClassProc,
            .extraBytes = DialogExtraBytes,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
