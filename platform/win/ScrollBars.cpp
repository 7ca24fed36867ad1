/*
 * Works out where the buttons, the track and the thumb of a scroll bar lie, paints them, and
 * follows the mouse while the user works them. Bars on a window's edge and the scroll bar control
 * share one shape, so that drawing, hit testing and dragging agree. Range and position live in the
 * window's scroll entries; during a drag the shape is asked for anew at each step, because the
 * listener may have changed them in answer to the message before. ScrolledTo turns such a message
 * into the next position.
 */
#include "platform/win/ScrollBars.h"

#include "platform/win/Control.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/Theme.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// WorkScrollBar takes every tick of this number on its window for its own and kills the timer at
// the end, so nothing else on that window may use the number.
constexpr uintptr_t RepeatTimer = 0xFFF0;
constexpr uint32_t FirstRepeat = 350;  // milliseconds
constexpr uint32_t NextRepeat = 40;

// Along the bar: where a rectangle begins and ends.
int32_t Start(const PixelRect& rect, bool isVertical) {
    return isVertical ? rect.top : rect.left;
}
int32_t End(const PixelRect& rect, bool isVertical) {
    return isVertical ? rect.bottom : rect.right;
}
PixelRect Between(const PixelRect& bar, bool isVertical, int32_t start, int32_t end) {
    return isVertical ? PixelRect{bar.left, start, bar.right, end} : PixelRect{start, bar.top, end, bar.bottom};
}

// False outside the bar and on the thumb, and `out` is then left alone. On a vertical bar from 0
// to 100 that is 16 wide, with the thumb at 20 to 40, a press at 50 is a page forth, and one at 90
// a line forth, since that button begins at 84.
bool StepAt(const ScrollBarShape& shape, Point mouse, ScrollCode& out) {
    const PixelRect thumb = shape.Thumb();
    const int32_t along = shape.isVertical ? mouse.y : mouse.x;
    if (!shape.bar.Contains(mouse) || thumb.Contains(mouse)) return false;
    const bool forth = along >= End(thumb, shape.isVertical);
    const bool isLine = shape.Button(forth).Contains(mouse);
    out = isLine ? (forth ? ScrollCode::LineForth : ScrollCode::LineBack)
                 : (forth ? ScrollCode::PageForth : ScrollCode::PageBack);
    return true;
}

}  // namespace

PixelRect ScrollBarShape::Button(bool forth) const {
    const int32_t from = Start(bar, isVertical);
    const int32_t to = End(bar, isVertical);
    // A button is as long as the bar is thick, but takes at most half of the bar, so that the two
    // cannot overlap. A bar 20 long and 16 thick gets two buttons of 10 and an empty track.
    const int32_t length = std::min((to - from) / 2, isVertical ? bar.Width() : bar.Height());
    return forth ? Between(bar, isVertical, to - length, to) : Between(bar, isVertical, from, from + length);
}

PixelRect ScrollBarShape::Track() const {
    return Between(bar, isVertical, End(Button(false), isVertical), Start(Button(true), isVertical));
}

// The thumb takes the share of the track that a page has in the range. With a track from 16 to
// 216, a range of 0 to 99 and a page of 10 it is 200 * 10 / 100 = 20 long; with Last() at 90 and
// the position at 45 it begins at 16 + 180 * 45 / 90 = 106.
PixelRect ScrollBarShape::Thumb() const {
    const PixelRect track = Track();
    const int32_t from = Start(track, isVertical);
    const int64_t room = End(track, isVertical) - from;
    // In 64 bits, as a range over all of int32_t does not fit into 32, nor does its product with
    // the room.
    const int64_t range = int64_t{info.max} - info.min + 1;
    // Bounded by the room, because clamp must not get a lower limit above its upper one when the
    // track is very short.
    const int64_t least = std::min<int64_t>(room, theme::Scaled(16));
    const int64_t length =
        std::clamp<int64_t>(info.page > 0 && range > 0 ? room * info.page / range : least, least, room);
    const int64_t way = int64_t{info.Last()} - info.min;
    const int64_t position = std::clamp(info.position, info.min, info.Last()) - int64_t{info.min};
    // Without any way to go the thumb stays at the beginning, and nothing is divided by zero.
    const auto start = static_cast<int32_t>(from + (way > 0 ? (room - length) * position / way : 0));
    return Between(bar, isVertical, start, start + static_cast<int32_t>(length));
}

// The way back from Thumb(). With the numbers there, a thumb that begins at 106 has an offset of
// 90 in a room of 180, which gives (90 * 90 + 90) / 180 = 45. Half of the room is added to round
// to the nearest position.
int32_t ScrollBarShape::PositionAt(int32_t thumbStart) const {
    const PixelRect track = Track();
    const PixelRect thumb = Thumb();
    const int64_t room =
        End(track, isVertical) - Start(track, isVertical) - (End(thumb, isVertical) - Start(thumb, isVertical));
    const int64_t way = int64_t{info.Last()} - info.min;
    if (room <= 0) return info.min;
    // The mouse may go far past either end during a drag; the thumb then stops at that end.
    const int64_t offset = std::clamp<int64_t>(thumbStart - Start(track, isVertical), 0, room);
    return static_cast<int32_t>(info.min + (offset * way + room / 2) / room);
}

void DrawScrollBar(Canvas& canvas, const ScrollBarShape& shape, bool enabled) {
    const bool canScroll = enabled && shape.CanScroll();
    canvas.Fill(shape.bar,
                theme::Mix(GetSystemColor(SystemColor::ButtonFace), GetSystemColor(SystemColor::Window), 96));
    const Color arrow = canScroll ? theme::EdgeStrong() : theme::EdgeWeak();
    theme::DrawArrow(canvas, shape.Button(false), shape.isVertical ? 0 : 3, arrow);
    theme::DrawArrow(canvas, shape.Button(true), shape.isVertical ? 2 : 1, arrow);
    if (!canScroll) return;
    const int32_t margin = theme::Scaled(4);
    // The margin comes off the thickness only, so the thumb can be gripped a little beside what is
    // painted.
    const PixelRect thumb = shape.isVertical ? shape.Thumb().Inset(margin, 0) : shape.Thumb().Inset(0, margin);
    canvas.FillRound(thumb, std::min(thumb.Width(), thumb.Height()) / 2.0, theme::Edge());
}

// A message loop of its own, which returns when the button is let go, the capture is lost or the
// program quits. A press that StepAt refuses counts as one on the thumb, so the press must lie
// inside the bar.
void WorkScrollBar(Window window, Window listener, Window source, bool isVertical,
                   const std::function<ScrollBarShape()>& shape) {
    const uint32_t message = isVertical ? message::VScroll : message::HScroll;
    const auto tell = [&](ScrollCode code, int32_t position) {
        listener.Send(message, ScrollWords(static_cast<uint8_t>(code), position),
                      static_cast<intptr_t>(source.Number()));
    };
    const Point pressed = CursorPosition();
    if (!shape().CanScroll()) return;
    ScrollCode step{};
    const bool isStep = StepAt(shape(), pressed, step);
    // How far from the thumb's beginning it was gripped. Without it the thumb would jump to the
    // mouse at the first move: gripped at 110 with the thumb at 106, a mouse at 130 means a
    // beginning of 126.
    const int32_t grip = (isVertical ? pressed.y : pressed.x) - Start(shape().Thumb(), isVertical);
    window.Capture();
    if (isStep) {
        // The first step comes at once, the next after FirstRepeat, all others after NextRepeat. A
        // step carries no position.
        tell(step, 0);
        window.SetTimer(RepeatTimer, FirstRepeat);
    }
    Message next;
    int32_t position = shape().info.position;
    // The capture is looked at before each wait, since a listener may take it away while it is
    // told; waiting once more could then last until some unrelated message.
    while (CaptureWindow() == window && GetMessage(next)) {
        if (next.message == message::LeftUp) break;
        if (next.message == message::MouseMove && next.window == window) {
            if (isStep) continue;
            position = shape().PositionAt((isVertical ? next.point.y : next.point.x) - grip);
            if (source) {  // a control's thumb follows the mouse, whatever the parent does
                ScrollInfo info = source.GetScrollInfo(ScrollBarKind::Control);
                info.position = position;
                source.SetScrollInfo(ScrollBarKind::Control, info);
            }
            tell(ScrollCode::ThumbTrack, position);
        } else if (next.message == message::Timer && next.window == window && next.wParam == RepeatTimer) {
            // Setting the same timer again replaces the long first interval by the short one.
            window.SetTimer(RepeatTimer, NextRepeat);
            ScrollCode now{};
            // Repeats only while the mouse is over the same part. So paging stops when the thumb
            // has come under the mouse, and goes on if the mouse moves further.
            if (StepAt(shape(), CursorPosition(), now) && now == step) tell(step, 0);
        } else {
            DispatchMessage(next);
        }
    }
    window.KillTimer(RepeatTimer);
    // This loop has taken the quit message away from the outer one, which must get it too in order
    // to end.
    if (next.message == message::Quit) PostQuitMessage(static_cast<int>(next.wParam));
    if (CaptureWindow() == window) ReleaseCapture();
    if (!isStep) tell(ScrollCode::ThumbPosition, position);
    tell(ScrollCode::EndScroll, 0);
}

int32_t ScrolledTo(uintptr_t wParam, int32_t position, int32_t line, int32_t page) {
    switch (static_cast<ScrollCode>(LowWord(wParam))) {
        case ScrollCode::LineBack: return position - line;
        case ScrollCode::LineForth: return position + line;
        case ScrollCode::PageBack: return position - page;
        case ScrollCode::PageForth: return position + page;
        // ThumbPosition and EndScroll fall under default, as the last ThumbTrack has already led
        // there. The result is not held within the range; SetScrollInfo does that.
        case ScrollCode::ThumbTrack: return ScrollPosition(wParam);
        default: return position;
    }
}

ScrollBarShape WindowScrollBar(Window window, bool isVertical) {
    const WindowRef data = FindWindow(window);
    if (!data || !data->Has(isVertical ? style::VScroll : style::HScroll)) return {};
    const int32_t width = GetDisplayMetrics().scrollBarWidth;
    const PixelRect& client = data->client;
    // The bars lie just outside the client area, and the corner between two of them belongs to
    // neither.
    const PixelRect bar = isVertical ? PixelRect{client.right, client.top, client.right + width, client.bottom}
                                     : PixelRect{client.left, client.bottom, client.right, client.bottom + width};
    return {bar, isVertical, data->scroll[isVertical]};
}

void Window::ShowScrollBar(ScrollBarKind bar, bool show) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return;
    uint32_t bits = 0;
    // A kind that is neither Vertical nor Horizontal sets both bits.
    if (bar != ScrollBarKind::Vertical) bits |= style::HScroll;
    if (bar != ScrollBarKind::Horizontal) bits |= style::VScroll;
    const uint32_t style = show ? window->style | bits : window->style & ~bits;
    if (style == window->style) return;
    window->style = style;
    // The rectangle stays, but the client area has to be worked out again with or without the bar.
    Place(window->rect, place::NoOrder | place::NoActivate | place::FrameChanged, {});
}

ScrollInfo Window::GetScrollInfo(ScrollBarKind bar) const {
    const WindowRef window = FindWindow(*this);
    // Entry 1 is the vertical bar, entry 0 the horizontal one. A control keeps its values in entry
    // 0 even when it stands upright.
    return window ? window->scroll[bar == ScrollBarKind::Vertical] : ScrollInfo{};
}

void Window::SetScrollInfo(ScrollBarKind bar, const ScrollInfo& info) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return;
    ScrollInfo& mine = window->scroll[bar == ScrollBarKind::Vertical];
    const ScrollInfo before = mine;
    mine = info;
    mine.position = std::clamp(info.position, info.min, info.Last());
    // Compared after the position was held within the range, so pushing a bar further that is at
    // its end already paints nothing.
    if (before.min == mine.min && before.max == mine.max && before.page == mine.page &&
        before.position == mine.position)
        return;
    DamageFrame(*window);
}

namespace {

class ScrollBarControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override {
        const bool isVertical = Style() & scroll_bar::Vertical;
        switch (message) {
            case message::Paint: {
                PaintCanvas canvas(window, wParam);
                DrawScrollBar(canvas, {window.ClientRect(), isVertical, window.GetScrollInfo(ScrollBarKind::Control)},
                              IsEnabled());
                return 0;
            }
            case message::LeftDown:
                // Does not return before the mouse button is let go; other messages are dispatched
                // from within.
                WorkScrollBar(window, window.Parent(), window, isVertical, [this, isVertical] {
                    return ScrollBarShape{window.ScreenRect(), isVertical,
                                          window.GetScrollInfo(ScrollBarKind::Control)};
                });
                return 0;
            default: return DefaultProc(window, message, wParam, lParam);
        }
    }
};

}  // namespace

WindowClass ScrollBarClass() {
    return {.name = scroll_bar::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth,
            .proc = ControlProc<ScrollBarControl>};
}

}  // namespace platform
