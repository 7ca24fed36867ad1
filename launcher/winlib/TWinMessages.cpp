// The way of a message to its handler.

#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"

namespace launcher {

using platform::PixelRect;
using platform::Window;
namespace message = platform::message;

namespace {

// Reads a message parameter as the address of a structure. Nothing checks the type or for null, so
// the caller must name the structure that belongs to the message.
template <class Kind>
Kind& At(intptr_t parameter) {
    return *reinterpret_cast<Kind*>(parameter);
}

}  // namespace

// The first hook that eats the message ends the round, and later hooks do not see it. The list is
// copied because a hook may change it while being called, which would invalidate the iterators.
bool TWin::PreFilterMessage(TWinMessage& record) {
    const std::vector<TWinHook*> told = hooks;
    return std::any_of(told.begin(), told.end(),
                       [&](TWinHook* hook) { return hook->Filter(record) == TWinHook::Eaten; });
}

// Goes to oldProc where one is set, otherwise to the system's default. Dispatch calls it for
// window messages that no handler took.
intptr_t TWin::DefaultProc(TWinMessage& record) {
    return (oldProc ? oldProc : platform::DefaultProc)(record.hwnd, record.message, record.wParam, record.lParam);
}

// Two answers are kept apart: each group returns whether it knows the message, and sets handled to
// whether a handler took it. A known but unhandled message ends the search here and still reaches
// the default procedure through Dispatch. A message eaten by a hook counts as handled, so its
// result is 1 unless the hook sets another.
bool TWin::HandleMessage(TWinMessage& record) {
    if (PreFilterMessage(record)) return true;
    bool handled = false;
    const bool isKnown = HandleLife(record, handled) || HandlePaint(record, handled) || HandlePlace(record, handled) ||
                         HandleInput(record, handled) || HandleSystem(record, handled);
    if (isKnown) return handled;
    // The ranges are tested from the top down, since each lower bound also admits the ranges above
    // it. With the Windows bounds, 0x0401 ends at OnUserMessage, 0x8001 at OnAppMessage and 0xC001
    // at OnRegisteredMessage; a number above 0xFFFF is left unhandled.
    if (record.message >= message::Registered) return record.message <= 0xFFFF && OnRegisteredMessage(record);
    if (record.message >= message::App) return OnAppMessage(record);
    return record.message >= message::User && OnUserMessage(record);
}

bool TWin::HandleLife(TWinMessage& record, bool& handled) {
    switch (record.message) {
        case message::NcCreate:
            // The default procedure runs first because it sets up basics of the window, such as
            // its title. The handler can then veto creation, which 0 stands for. Marking the
            // message handled keeps Dispatch from running the default a second time.
            record.SetResult(DefaultProc(record));
            if (!OnNcCreate(At<platform::WindowSpec>(record.lParam))) record.SetResult(0);
            handled = true;
            return true;
        case message::Create:
            // Windows goes on with creation on 0 and destroys the window on -1.
            record.SetResult(OnCreate(At<platform::WindowSpec>(record.lParam)) ? 0 : -1);
            handled = true;
            return true;
        case message::InitDialog: handled = OnInitDialog(Window(record.wParam), record.lParam); return true;
        case message::Close: handled = OnClose(); return true;
        case message::QueryEndSession:
            record.SetResult(OnQueryEndSession(record.lParam));
            handled = true;
            return true;
        // A zero wParam means that the session is not ending after all, so the handler is not
        // asked.
        case message::EndSession: handled = record.wParam != 0 && OnEndSession(record.lParam); return true;
        // Stays unhandled on purpose of the flow in Dispatch: the default procedure still runs for
        // a window, and the application's own part follows after that.
        case message::Destroy: OnDestroy(); return true;
        case message::Command: handled = OnCommandMessage(record); return true;
        case message::Notify: {
            intptr_t result = 0;
            handled = OnNotify(record.wParam, At<platform::NotifyHeader>(record.lParam), result);
            // Without a handler the result stays unset, so that the default answer can take its
            // place.
            if (handled) record.SetResult(result);
            return true;
        }
        case message::SysCommand:
            handled = OnSysCommand(static_cast<uint32_t>(record.wParam), platform::PointIn(record.lParam));
            return true;
        case message::InitMenu: handled = OnInitMenu(record.wParam); return true;
        case message::MenuSelect:
            handled = OnMenuSelect(record.lParam, platform::LowWord(record.wParam), platform::HighWord(record.wParam));
            return true;
        case message::EnterMenuLoop: handled = OnEnterMenuLoop(record.wParam != 0); return true;
        case message::ExitMenuLoop: handled = OnExitMenuLoop(record.wParam != 0); return true;
        case message::Timer: handled = OnTimer(record.wParam); return true;
        case message::Help: handled = OnHelp(At<platform::HelpInfo>(record.lParam)); return true;
        case ChildDialogClosed: handled = OnChildDialogClosed(reinterpret_cast<TWin*>(record.wParam)); return true;
        case message::DrawItem:
        case message::MeasureItem:
        case message::DeleteItem:
        case message::CompareItem:
            handled = OnOwnerDraw(record.message, static_cast<int32_t>(record.wParam), record.lParam);
            return true;
        case message::Cut:
        case message::Copy:
        case message::Paste:
        case message::Clear: handled = OnClipboardCommand(record.message); return true;
        default: return false;
    }
}

// The result of a colour message is the brush for the background, while text colours are set on
// the canvas itself. lParam names the control that asks and wParam its canvas.
bool TWin::HandleColors(TWinMessage& record) {
    TColorRecord colors;
    if (!OnCtlColor(record.message, Window(static_cast<uintptr_t>(record.lParam)), colors)) return false;
    auto& canvas = *reinterpret_cast<platform::Canvas*>(record.wParam);
    // Comes before the handler's choices are applied, so that they overwrite what the default sets
    // on the canvas. Its brush remains the result if the handler gives none.
    intptr_t result = platform::DefaultProc(hwnd, record.message, record.wParam, record.lParam);
    using Record = TColorRecord;
    if (colors.flags & Record::Brush) result = static_cast<intptr_t>(colors.brush.number);
    if (colors.flags & Record::TextColor) canvas.SetValue(platform::CanvasValue::TextColor, colors.textColor);
    // The brush's colour replaces backColor here, so it wins when both background flags are set.
    if (colors.flags & Record::BackColorOfBrush) colors.backColor = platform::BrushColor(colors.brush);
    if (colors.flags & (Record::BackColor | Record::BackColorOfBrush)) {
        canvas.SetValue(platform::CanvasValue::BackColor, colors.backColor);
    }
    if (colors.flags & Record::BackMode) {
        canvas.SetValue(platform::CanvasValue::BackMode,
                        colors.isTransparent ? platform::Transparent : platform::Opaque);
    }
    record.SetResult(result);
    return true;
}

bool TWin::HandlePaint(TWinMessage& record, bool& handled) {
    // Relies on the colour messages being numbered without gaps, from the message box to the
    // static control.
    if (record.message >= message::ColorMessageBox && record.message <= message::ColorStatic) {
        handled = HandleColors(record);
        return true;
    }
    switch (record.message) {
        case message::Paint: handled = OnPaint(record.wParam); return true;
        case message::EraseBackground: {
            TDC dc(*reinterpret_cast<platform::Canvas*>(record.wParam));
            handled = OnEraseBackground(dc);
            return true;
        }
        case message::SetRedraw: handled = OnSetRedraw(record.wParam != 0); return true;
        case message::GetText: {
            // wParam is the room in the caller's buffer in characters, terminator included. With
            // wParam 4 and the text "abc", three characters are copied, a zero goes to out[3] and
            // the result is 3. If widening gives four characters, the last is cut off to keep room
            // for the zero. With wParam 0 nothing is written and the result is 0.
            std::string text(record.wParam, '\0');
            size_t length = 0;
            handled = OnGetText(text.data(), text.size(), length);
            if (!handled) return true;
            const std::u16string wide = platform::Widen(std::string_view(text).substr(0, length));
            auto* const out = reinterpret_cast<char16_t*>(record.lParam);
            const size_t written = record.wParam > 0 ? wide.copy(out, record.wParam - 1) : 0;
            if (record.wParam > 0) out[written] = u'\0';
            record.SetResult(static_cast<intptr_t>(written));
            return true;
        }
        case message::SetText: {
            // A null pointer is taken as an empty text, so the handler gets a valid string in both
            // cases.
            const auto* const wide = reinterpret_cast<const char16_t*>(record.lParam);
            handled = OnSetText(platform::Narrow(wide ? wide : u"").c_str());
            return true;
        }
        case message::GetFont: {
            platform::DrawHandle font;
            handled = OnGetFont(font);
            if (handled) record.SetResult(static_cast<intptr_t>(font.number));
            return true;
        }
        case message::SetFont: handled = OnSetFontMessage({record.wParam}, record.lParam != 0); return true;
        default: return false;
    }
}

bool TWin::HandlePlace(TWinMessage& record, bool& handled) {
    const intptr_t lParam = record.lParam;
    switch (record.message) {
        case message::Move:
        case message::Size: {
            // Recorded before the handler runs and whether or not it takes the message, so params
            // already holds the new place when OnMoveSizeMessage looks at it.
            params.SetPlace(hwnd.PlaceRect());
            const platform::Point pair = platform::PointIn(lParam);
            handled = OnMoveSizeMessage(record.message, pair.x, pair.y, record.wParam);
            return true;
        }
        case message::Moving: handled = OnMoving(record.wParam, At<PixelRect>(lParam)); return true;
        case message::Sizing: handled = OnSizing(record.wParam, At<PixelRect>(lParam)); return true;
        case message::EnterSizeMove:
            SetState(InSizeMove);
            handled = OnEnterSizeMove();
            return true;
        case message::ExitSizeMove:
            // Cleared before the call, so OnExitSizeMove already sees the window as out of the
            // loop, just as OnEnterSizeMove sees it inside.
            SetState(InSizeMove, false);
            handled = OnExitSizeMove();
            return true;
        case message::GetMinMaxInfo: handled = OnGetMinMaxInfo(At<platform::MinMaxInfo>(lParam)); return true;
        case message::WindowPosChanging: handled = OnWindowPosChanging(At<platform::WindowPos>(lParam)); return true;
        case message::WindowPosChanged:
            handled = OnWindowPosChanged(At<const platform::WindowPos>(lParam));
            return true;
        case message::ShowWindow:
            handled = OnShowMessage(record.wParam != 0, lParam);
            // Needed because Dispatch would otherwise answer 1 for a handled message, while
            // Windows expects 0 here.
            if (handled) record.SetResult(0);
            return true;
        case message::QueryOpen:
            record.SetResult(OnQueryOpen());
            handled = true;
            return true;
        case message::StyleChanging:
        case message::StyleChanged: {
            auto& change = At<platform::StyleChange>(lParam);
            // The same two messages serve the plain and the extended style; wParam tells which one
            // changes.
            const bool isPlain = static_cast<platform::StyleWord>(record.wParam) == platform::StyleWord::Style;
            if (record.message == message::StyleChanging) {
                handled = isPlain ? OnStyleChanging(change.now, change.old) : OnExStyleChanging(change.now, change.old);
            } else {
                handled = isPlain ? OnStyleChanged(change.now, change.old) : OnExStyleChanged(change.now, change.old);
            }
            return true;
        }
        default: return false;
    }
}

// Reports MouseEntered once ahead of the real message when TellsMouseEntered is set. The cursor
// must be inside the client area and this window must be the topmost there, so a window covered by
// another reports nothing. The flag is dropped before the call, so that messages arising within
// the handler do not report the entry again.
bool TWin::HandleMouse(const TWinMessage& record) {
    const platform::Point mouse = hwnd.FromScreen(platform::CursorPosition());
    if (Is(TellsMouseEntered) && hwnd.ClientRect().Contains(mouse) &&
        platform::WindowAt(platform::CursorPosition()) == hwnd) {
        SetState(TellsMouseEntered, false);
        OnMouse(MouseEntered, platform::LowWord(record.wParam), 0, mouse.x, mouse.y);
    }
    const platform::Point at = platform::PointIn(record.lParam);
    // The high word is signed for the wheel: a turn of -120 arrives as 0xFF88, which would read as
    // 65416 without the cast. The point is passed on as it came, and for the wheel Windows gives
    // it in screen coordinates, not client ones.
    return OnMouse(record.message, platform::LowWord(record.wParam),
                   static_cast<int16_t>(platform::HighWord(record.wParam)), at.x, at.y);
}

// Mice of old tell their wheel by a message that all programs agree on. It goes to the window with the focus and up
// from there.
bool TWin::HandleWheelMessage(const TWinMessage& record) const {
    const platform::Point at = platform::PointIn(record.lParam);
    for (Window window = platform::FocusWindow(); window; window = window.Parent()) {
        TWin* const object = app->FindObject(window);
        // Here the whole wParam is the turn, not just its high word. Windows without an object are
        // skipped, and the first object that takes the message ends the climb.
        if (object && object->OnMouse(message::MouseWheel, 0, static_cast<int32_t>(record.wParam), at.x, at.y))
            return true;
    }
    return false;
}

bool TWin::HandleActivate(const TWinMessage& record) {
    const auto kind = static_cast<platform::ActivateKind>(platform::LowWord(record.wParam));
    const bool isActive = kind != platform::ActivateKind::Inactive;
    if (isActive) {
        app->acceleratorWindow = FindAcceleratorOwner();
    } else if (app->acceleratorWindow == this) {
        app->acceleratorWindow = nullptr;
    }
    if (Is(TakesDialogKeys)) {
        // From now on Translate offers each message that gets that far to IsDialogMessage for this
        // window, which makes Tab and the arrow keys move between controls.
        if (isActive) app->activeDialog = this;
        if (!isActive && app->activeDialog == this) app->activeDialog = nullptr;
    }
    return OnActivateMessage(kind, platform::HighWord(record.wParam) != 0,
                             Window(static_cast<uintptr_t>(record.lParam)));
}

bool TWin::HandleInput(TWinMessage& record, bool& handled) {
    const uint32_t number = record.message;
    const intptr_t lParam = record.lParam;
    const auto hitOf = [&] {
        // Hit codes can be negative, so the word is widened with its sign: 0xFFFE becomes -2 and
        // not 65534.
        return static_cast<platform::HitTest>(static_cast<int16_t>(platform::LowWord(static_cast<uint64_t>(lParam))));
    };
    const auto secondWord = [&] { return static_cast<uint32_t>(platform::HighWord(static_cast<uint64_t>(lParam))); };
    if (number >= message::MouseMove && number <= message::MouseWheel) {
        handled = HandleMouse(record);
        return true;
    }
    if (number >= message::NcMouseMove && number <= message::NcMouseLast) {
        const platform::Point at = platform::PointIn(lParam);
        handled = OnNcMouse(number, static_cast<platform::HitTest>(record.wParam), at.x, at.y);
        return true;
    }
    if (number >= message::KeyDown && number <= message::SysDeadChar) {
        handled = OnKey(number, record.wParam, lParam);
        return true;
    }
    switch (number) {
        case message::MouseHover:
        case message::MouseLeave: {
            // A system control marks by itself what the mouse is over, and must hear that it has left.
            const platform::Point mouse = hwnd.FromScreen(platform::CursorPosition());
            // Stands even if OnMouse declines: Dispatch then still runs the default procedure for
            // a window, but keeps a result that is already set.
            record.SetResult(1);
            handled = OnMouse(number, 0, 0, mouse.x, mouse.y);
            return true;
        }
        case message::NcHitTest: {
            const int32_t hit = OnNcHitTest(platform::PointIn(lParam));
            // A separate marker is needed because 0 is itself a valid hit code, meaning nowhere.
            handled = hit != NotHandled;
            if (handled) record.SetResult(hit);
            return true;
        }
        case message::MouseActivate: {
            const int32_t answer = OnMouseActivate(hitOf(), secondWord());
            handled = answer != 0;
            if (handled) record.SetResult(answer);
            return true;
        }
        case message::SetCursor: handled = OnSetCursor(Window(record.wParam), hitOf(), secondWord()); return true;
        case message::CaptureChanged: handled = OnCaptureChanged(Window(static_cast<uintptr_t>(lParam))); return true;
        case message::CancelMode: handled = OnCancelMode(); return true;
        case message::HScroll:
        case message::VScroll: {
            const bool isVertical = number == message::VScroll;
            const auto code = static_cast<platform::ScrollCode>(platform::LowWord(record.wParam));
            const int32_t position = platform::ScrollPosition(record.wParam);
            const Window bar(static_cast<uintptr_t>(lParam));
            // The scroll bar's own object is asked first, with an empty window; only if it
            // declines does this window's OnScroll get the message, along with the bar. A zero
            // lParam means the window's built-in scroll bar, so there is no object to ask.
            TWin* const object = bar ? app->FindObject(bar) : nullptr;
            handled = (object && object->OnScroll(isVertical, code, position, {})) ||
                      OnScroll(isVertical, code, position, bar);
            return true;
        }
        case message::Activate: handled = HandleActivate(record); return true;
        case message::SetFocus:
        case message::KillFocus: handled = OnFocusMessage(number, Window(record.wParam)); return true;
        case message::Enable: handled = OnEnableMessage(record.wParam != 0); return true;
        case message::NextDialogControl: handled = OnNextDlgCtl(record.wParam, lParam != 0); return true;
        case message::GetDialogCode: {
            const uint32_t code = OnGetDlgCode();
            // Zero means that the object wants no special keys, and the question goes on to the
            // default.
            handled = code != 0;
            if (handled) record.SetResult(code);
            return true;
        }
        default: return false;
    }
}

bool TWin::HandleSystem(TWinMessage& record, bool& handled) {
    // The number is given out at run time, so it cannot be a case label. Registering once is
    // enough, as it stays the same while the system session lasts.
    static const uint32_t wheelMessage = platform::RegisterMessage("MSWHEEL_ROLLMSG");
    if (record.message == wheelMessage) {
        handled = HandleWheelMessage(record);
        return true;
    }
    switch (record.message) {
        case message::DeviceChange:
        case message::DisplayChange:
        case message::SettingChange:
        case message::FontChange:
        case message::SystemColorChange:
        case message::UserChanged:
            // Windows sends these broadcasts to top-level windows only, so they are handed down
            // here, children first. The list is copied since a handler may change it, and each
            // child gets its own record, so its result does not end up in this window's.
            // HandleMessage is called directly, so no default procedure runs for a child.
            for (TWin* const child : std::vector(children)) {
                TWinMessage copy = record;
                copy.object = child;
                copy.hwnd = child->hwnd;
                if (child->hwnd) child->HandleMessage(copy);
            }
            break;
        default: break;
    }
    const platform::Point size = platform::PointIn(record.lParam);
    switch (record.message) {
        case message::DeviceChange:
            // The answer is turned round: true from the handler gives 0 and false gives 1. The
            // default procedure is not asked in either case.
            record.SetResult(!OnDeviceChange(record.wParam, record.lParam));
            handled = true;
            return true;
        case message::DisplayChange: handled = OnDisplayChange(record.wParam, size.x, size.y); return true;
        case message::SettingChange: handled = OnSettingChange(record.wParam); return true;
        case message::FontChange: handled = OnFontChange(); return true;
        case message::SystemColorChange: handled = OnSysColorChange(); return true;
        case message::UserChanged: handled = OnUserChanged(); return true;
        case message::TimeChange: handled = OnTimeChange(); return true;
        default: return false;
    }
}

// The procedures

namespace {

// False, without an application or an object, tells WinProc to use the system's default.
bool DispatchFrom(TWinMessage& record) {
    TWinApp* const app = TWinApp::Get();
    return app && app->Dispatch(record);
}

}  // namespace

intptr_t WinProc(Window window, uint32_t number, uintptr_t wParam, intptr_t lParam) {
    TWinMessage record{.hwnd = window, .message = number, .wParam = wParam, .lParam = lParam};
    return DispatchFrom(record) ? record.result : platform::DefaultProc(window, number, wParam, lParam);
}

intptr_t DialogProc(Window window, uint32_t number, uintptr_t wParam, intptr_t lParam) {
    // fromDialog keeps Dispatch from calling a default procedure, because the dialog manager does
    // the default work itself when the dialog procedure declines.
    TWinMessage record{.hwnd = window, .message = number, .wParam = wParam, .lParam = lParam, .fromDialog = true};
    DispatchFrom(record);
    return record.result;
}

bool IsLibraryProc(platform::WindowProc proc) {
    return proc == WinProc || proc == DialogProc;
}

}  // namespace launcher
