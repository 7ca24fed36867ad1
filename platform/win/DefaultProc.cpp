// What happens to a message that nobody handles.

#include <utility>

#include "platform/win/Control.h"
#include "platform/win/Keys.h"
#include "platform/win/Screen.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/Theme.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// A window that isn't a child gets no frame here, whatever its border bits say.
bool HasFieldFrame(uint32_t style, uint32_t exStyle) {
    return (style & style::Child) && ((style & style::Border) || (exStyle & ex_style::ClientEdge));
}

// Works on the style bits alone, so room for a bar is kept as long as its bit is set, even if
// WindowScrollBar returns an empty bar. Nothing is clamped: a rectangle smaller than the frame and
// bars comes out with a negative extent, and OuterSize depends on that.
PixelRect ClientWithin(const PixelRect& outer, uint32_t style, uint32_t exStyle) {
    PixelRect client = HasFieldFrame(style, exStyle) ? outer.Inset(theme::FieldFrame()) : outer;
    const int32_t width = GetDisplayMetrics().scrollBarWidth;
    if (style & style::VScroll) client.right -= width;
    if (style & style::HScroll) client.bottom -= width;
    return client;
}

void PaintEdges(WindowData& window, Canvas& canvas) {
    // Everything here is drawn relative to the outer corner of the window. The client rectangle
    // uses the same origin, as HitOf shows.
    const PixelRect outer = PixelRect::Of({}, window.rect.Extent());
    if (HasFieldFrame(window.style, window.exStyle)) {
        const Window focus = FocusWindow();
        // A field also looks focused while the focus is in one of the windows inside it.
        const bool focused = focus == window.handle || window.handle.Holds(focus);
        PaintParentBackground(window.handle, canvas, outer);  // it shows behind the round corners
        theme::DrawField(canvas, outer, GetSystemColor(SystemColor::Window), focused, !window.Has(style::Disabled));
    }
    for (const bool isVertical : {false, true}) {
        const ScrollBarShape shape = WindowScrollBar(window.handle, isVertical);
        if (!shape.bar.IsEmpty()) DrawScrollBar(canvas, shape, !window.Has(style::Disabled));
    }
    const PixelRect corner{window.client.right, window.client.bottom, outer.right, outer.bottom};
    if (window.Has(style::VScroll | style::HScroll)) canvas.Fill(corner, GetSystemColor(SystemColor::ButtonFace));
}

// The client area is tested first, then the two bars. Whatever is left is Border, including points
// outside the window, so callers must already know that the point belongs to it.
HitTest HitOf(const WindowData& window, Point screen) {
    const Point inside = screen - window.handle.ScreenRect().Corner();
    if (window.client.Contains(inside)) return HitTest::Client;
    if (WindowScrollBar(window.handle, true).bar.Contains(inside)) return HitTest::VScroll;
    if (WindowScrollBar(window.handle, false).bar.Contains(inside)) return HitTest::HScroll;
    return HitTest::Border;
}

void WorkOwnScrollBar(Window window, bool isVertical) {
    // The shape is worked out afresh at each call of the lambda, because the thumb or the window
    // may move while the bar is being worked. WindowScrollBar answers relative to the window, so
    // the corner is added to get screen coordinates.
    WorkScrollBar(window, window, {}, isVertical, [=] {
        ScrollBarShape shape = WindowScrollBar(window, isVertical);
        shape.bar = shape.bar + window.ScreenRect().Corner();
        return shape;
    });
}

// The canvas gets the same back colour as the returned brush, so the background behind the letters
// matches the area that the sender fills with it.
intptr_t AnswerColors(uint32_t message, uintptr_t canvas) {
    const bool isField = message == message::ColorEdit || message == message::ColorListBox;
    const SystemColor back = isField ? SystemColor::Window : SystemColor::ButtonFace;
    auto& target = *reinterpret_cast<Canvas*>(canvas);
    target.SetValue(CanvasValue::BackColor, GetSystemColor(back));
    target.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::WindowText));
    return static_cast<intptr_t>(SystemBrush(back).number);
}

// Without a class brush the answer is false, which reaches the sender as 0 and tells it that
// nothing was erased.
bool EraseWithClass(const WindowData& window, uintptr_t canvas) {
    if (!window.kind->background) return false;
    reinterpret_cast<Canvas*>(canvas)->Fill(window.ClientArea(), window.kind->background);
    return true;
}

void TellMoveAndSize(WindowData& window, const WindowPos& pos) {
    if (!(pos.flags & place::NoMove)) {
        const Point corner = window.rect.Corner() + window.client.Corner();
        CallProc(window, message::Move, 0, Words(corner.x, corner.y));
    }
    // The handler of Move may have destroyed the window, hence the second look at isAlive before
    // Size is sent.
    if (!(pos.flags & place::NoSize) && window.isAlive) {
        CallProc(window, message::Size, static_cast<uintptr_t>(SizeKind::Restored),
                 Words(window.client.Width(), window.client.Height()));
    }
}

void PrintTree(WindowData& window, Canvas& canvas) {
    const auto parameter = reinterpret_cast<uintptr_t>(&canvas);
    CallProc(window, message::EraseBackground, parameter);
    CallProc(window, message::Paint, parameter);
    // The list is copied because handlers may add or remove children during the walk, and the
    // copied references keep each child's data alive. Going backwards paints the first child last,
    // on top of its siblings.
    for (const WindowRef& child : std::vector(window.children.rbegin(), window.children.rend())) {
        if (!child->Has(style::Visible)) continue;
        canvas.Save();
        // A child's rectangle is relative to the client area of its parent, so both corners are
        // added to the current origin. With the origin at (10, 10), a child at (20, 5) and a
        // client corner of (2, 2), the child paints from (32, 17).
        canvas.SetOrigin(canvas.Origin() + child->rect.Corner() + child->client.Corner());
        canvas.ClipTo(child->ClientArea());
        CallProc(*child, message::Print, parameter);
        canvas.Restore();
    }
}

intptr_t ChooseCursor(const WindowData& window, uintptr_t wParam, intptr_t lParam) {
    // Parents are asked first and can claim the cursor by answering nonzero. The wParam stays that
    // of the window under the pointer, so a parent that ends up in this function itself fails the
    // handle test below and leaves the choice to the child.
    if (window.parent && CallProc(*window.parent, message::SetCursor, wParam, lParam)) return 1;
    // The cast to int16_t restores the sign, since hit codes may be negative and arrive in an
    // unsigned word.
    const auto hit = static_cast<HitTest>(static_cast<int16_t>(LowWord(static_cast<uint64_t>(lParam))));
    if (wParam != window.handle.Number()) return 0;
    if (hit != HitTest::Client) {
        SetCursor(GetSystemCursor(SystemCursor::Arrow));
    } else if (window.kind->cursor) {
        SetCursor(window.kind->cursor);
    }
    return 0;
}

intptr_t DoSystemCommand(const WindowData& window, uintptr_t command) {
    // The low four bits are not part of the command and are masked off: 0xF012 is compared as
    // 0xF010.
    switch (command & 0xFFF0) {
        case system_command::Close: return window.handle.Send(message::Close);
        case system_command::Minimize: return window.handle.Show(ShowMode::Minimized);
        case system_command::Maximize: return window.handle.Show(ShowMode::Maximized);
        case system_command::Restore: return window.handle.Show(ShowMode::Restore);
        default: return 0;
    }
}

void AskForHelp(const WindowData& window) {
    // The structure lives on the stack, so Help has to be sent and not posted; the pointer is dead
    // once this returns.
    HelpInfo info{window.id, window.handle, 0, CursorPosition()};
    window.handle.Send(message::Help, 0, reinterpret_cast<intptr_t>(&info));
}

// The room includes the terminating zero. "Hello" with a room of 4 gives "Hel" plus the zero and
// returns 3. A room of 0 must leave early, or the subtraction below would wrap around to a huge
// length.
intptr_t CopyText(const std::u16string& text, uintptr_t room, char16_t* out) {
    if (room == 0 || !out) return 0;
    const size_t length = std::min(text.size(), static_cast<size_t>(room) - 1);
    std::copy_n(text.data(), length, out);
    out[length] = u'\0';
    return static_cast<intptr_t>(length);
}

}  // namespace

// Runs ClientWithin on an empty rectangle and takes away the negative result. With a vertical bar
// 17 wide and no frame, the empty rectangle becomes -17 wide, so a client width of 100 needs 117
// outside.
Size OuterSize(Size client, uint32_t style, uint32_t exStyle) {
    const PixelRect within = ClientWithin({}, style, exStyle);
    return {client.width - within.Width(), client.height - within.Height()};
}

intptr_t DefaultProc(Window handle, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    // The reference keeps the data alive to the end of the call, even if a handler called from
    // here destroys the window.
    const WindowRef window = FindWindow(handle);
    if (!window) return 0;
    switch (message) {
        // Here 1 means consent: creation goes on, the session may end, the window may open.
        case message::NcCreate:
        case message::QueryEndSession:
        case message::QueryOpen: return 1;
        // A wParam of 0 means that the end of the session was called off, so the window stays.
        case message::EndSession: return wParam ? handle.Send(message::Close) : 0;
        case message::Close: return handle.Destroy(), 0;

        case message::SetText:
            // A null pointer clears the text.
            window->text = lParam ? std::u16string(reinterpret_cast<const char16_t*>(lParam)) : std::u16string();
            if (!window->parent) Screen::Get().Change(handle, [&](ScreenWindow& shown) { shown.title = window->text; });
            return 1;
        case message::GetText: return CopyText(window->text, wParam, reinterpret_cast<char16_t*>(lParam));
        case message::GetTextLength: return static_cast<intptr_t>(window->text.size());
        case message::GetIcon: return static_cast<intptr_t>((wParam ? window->bigIcon : window->smallIcon).number);
        case message::SetIcon: {
            DrawHandle& icon = wParam ? window->bigIcon : window->smallIcon;
            // The former icon goes back to the sender and is not deleted here.
            const DrawHandle before = std::exchange(icon, DrawHandle{static_cast<uintptr_t>(lParam)});
            if (!window->parent && wParam)
                Screen::Get().Change(handle, [&](ScreenWindow& shown) { shown.icon = icon; });
            return static_cast<intptr_t>(before.number);
        }

        case message::NcCalcSize: {
            auto& rect = *reinterpret_cast<PixelRect*>(lParam);
            // The rectangle is changed in place: the outer one comes in, the client one goes out.
            rect = ClientWithin(rect, window->style, window->exStyle);
            return 0;
        }
        case message::NcPaint: return PaintEdges(*window, *reinterpret_cast<Canvas*>(wParam)), 0;
        case message::NcHitTest: return static_cast<intptr_t>(HitOf(*window, PointIn(lParam)));
        case message::NcMouseMove + 1:  // the left button on a border
            if (wParam == static_cast<uintptr_t>(HitTest::VScroll)) WorkOwnScrollBar(handle, true);
            if (wParam == static_cast<uintptr_t>(HitTest::HScroll)) WorkOwnScrollBar(handle, false);
            return 0;
        // Move and Size originate here, so a window procedure that keeps WindowPosChanged to
        // itself gets neither from this path.
        case message::WindowPosChanged: return TellMoveAndSize(*window, *reinterpret_cast<const WindowPos*>(lParam)), 0;

        case message::Paint: PaintCanvas(handle, wParam); return 0;
        case message::EraseBackground: return EraseWithClass(*window, wParam);
        case message::Print: return PrintTree(*window, *reinterpret_cast<Canvas*>(wParam)), 0;
        case message::SetRedraw: window->redraws = wParam != 0; return 0;
        case message::ColorMessageBox:
        case message::ColorEdit:
        case message::ColorListBox:
        case message::ColorButton:
        case message::ColorDialog:
        case message::ColorScrollBar:
        case message::ColorStatic: return AnswerColors(message, wParam);

        case message::Activate: {
            // The low word is zero when the window is losing activation, and the high word is
            // nonzero when it is minimized; neither case may take the focus. A focus already
            // inside the window is left where it is.
            const bool takesFocus = LowWord(wParam) != 0 && HighWord(wParam) == 0;
            if (takesFocus && !handle.Holds(FocusWindow())) handle.Focus();
            return 0;
        }
        case message::MouseActivate:
            return window->parent ? CallProc(*window->parent, message, wParam, lParam)
                                  : static_cast<intptr_t>(MouseActivation::Activate);
        case message::SetCursor: return ChooseCursor(*window, wParam, lParam);
        case message::MouseWheel: return window->parent ? CallProc(*window->parent, message, wParam, lParam) : 0;

        case message::SysCommand: return DoSystemCommand(*window, wParam);
        case message::SysKeyDown:
            if (wParam == key::F4 && key::IsDown(key::Alt)) {
                // Posted, so the key message is finished before the window starts to close. The
                // way then leads through SysCommand and Close to Destroy, and a window can step in
                // at either message.
                window->Top().handle.Post(message::SysCommand, system_command::Close);
            }
            return 0;
        case message::KeyDown:
            if (wParam == key::F1) AskForHelp(*window);
            return 0;
        case message::Help: return window->parent ? CallProc(*window->parent, message, wParam, lParam) : 1;
        case message::ImeComposition:
            // Text still being composed is ignored; the finished part is posted as characters, as
            // if it had been typed.
            if (lParam & composition_part::Result) window->thread->PostCharacters(*window, CurrentComposition().text);
            return 0;
        default: return 0;
    }
}

}  // namespace platform
