// A row of column titles. Its parent scrolls it, and marks the title that the keyboard has reached.

#include "platform/win/Theme.h"
#include "platform/win/controls/ListClasses.h"
#include "platform/win/controls/ListControls.h"

namespace platform {

namespace {

// Keeps a list of titles and answers the header messages that read or change it, draws it, and
// turns mouse input into notices for the parent. Handle offers each message to the font code
// first, then to HandleItems, and deals with painting, mouse and cursor itself. Places are not
// stored: RectOf works them out from the widths and the scroll position, and painting, hit tests
// and resizing all rely on it. A press picks a border or a title and takes the capture, moves pull
// the border, and the release may tell a click; CaptureChanged ends either.
constexpr int32_t NoItem = -1;

// Limits only what the mouse can do. Insert and SetItem take any width, so a title of width 0 is
// possible.
int32_t LeastWidth() {
    return theme::Scaled(16);
}

class HeaderControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    bool HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    void HandleMouse(uint32_t message, Point mouse);

    bool HasItem(int32_t index) const { return index >= 0 && static_cast<size_t>(index) < items.size(); }
    header::Item& At(int32_t index) { return items[static_cast<size_t>(index)]; }
    PixelRect RectOf(int32_t index) const;
    int32_t ItemAt(Point point) const;
    int32_t BorderAt(Point point) const;  // the title that it ends
    int32_t Height() const;
    void Tell(int32_t code, int32_t item) const;
    void SetHot(int32_t index);

    void Paint(uintptr_t given);
    void PaintItem(Canvas& canvas, int32_t index);

    std::vector<header::Item> items;
    DrawHandle images;
    int32_t scroll = 0;
    // This and the next three are places in `items`, or NoItem.
    int32_t hot = NoItem;
    int32_t pressed = NoItem;
    int32_t marked = NoItem;
    int32_t resized = NoItem;
    int32_t grip = 0;  // from the border to the mouse
};

// The index must be valid. With widths 100 and 80 and a scroll of 30, title 1 reaches from 70 to
// 150.
PixelRect HeaderControl::RectOf(int32_t index) const {
    int32_t left = -scroll;
    for (int32_t i = 0; i < index; ++i)
        left += items[static_cast<size_t>(i)].width;
    return {left, 0, left + items[static_cast<size_t>(index)].width, window.ClientRect().bottom};
}

int32_t HeaderControl::ItemAt(Point point) const {
    for (int32_t i = 0; HasItem(i); ++i) {
        if (RectOf(i).Contains(point)) return i;
    }
    return NoItem;
}

// The last match wins. After widths 100 and 0 both borders lie at 100, and title 1 is found, so a
// title of no width can be pulled open again.
int32_t HeaderControl::BorderAt(Point point) const {
    const int32_t reach = theme::Scaled(4);
    int32_t found = NoItem;
    for (int32_t i = 0; HasItem(i); ++i) {
        if (std::abs(RectOf(i).right - point.x) <= reach) found = i;
    }
    return found;
}

int32_t HeaderControl::Height() const {
    Canvas measure;
    measure.Select(UsedFont());
    return measure.Metrics().height + theme::Scaled(10);
}

// The notice lives on this stack, so the parent may not keep its address.
void HeaderControl::Tell(int32_t code, int32_t item) const {
    header::Notice notice{{window, static_cast<uintptr_t>(window.Id()), code}, item};
    window.Parent().Send(message::Notify, notice.id, reinterpret_cast<intptr_t>(&notice));
}

void HeaderControl::SetHot(int32_t index) {
    if (std::exchange(hot, index) != index) window.Invalidate();
}

// Answers whether the message was one of the header's. A `break` leads to the repaint at the end,
// while a direct return skips it because nothing visible changed. A wrong index counts as handled,
// with 0 as the answer.
bool HeaderControl::HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    const auto index = static_cast<int32_t>(wParam);
    result = 0;
    switch (message) {
        case header::GetCount: result = static_cast<intptr_t>(items.size()); return true;
        case header::Insert: {
            // The comparison is unsigned, so -1 appends just as a place that is too large does:
            // with 3 titles, both 7 and -1 become 3.
            const auto place = static_cast<int32_t>(std::min<uintptr_t>(wParam, items.size()));
            items.insert(items.begin() + place, *reinterpret_cast<const header::Item*>(lParam));
            result = place;
            break;
        }
        case header::Delete:
            if (!HasItem(index)) return true;
            items.erase(items.begin() + index);
            result = 1;
            break;
        case header::GetItem:
            if (!HasItem(index)) return true;
            *reinterpret_cast<header::Item*>(lParam) = At(index);
            result = 1;
            return true;
        case header::SetItem:
            if (!HasItem(index)) return true;
            At(index) = *reinterpret_cast<const header::Item*>(lParam);
            result = 1;
            break;
        case header::GetLayout: {
            auto& room = *reinterpret_cast<PixelRect*>(lParam);
            // The room only ever shrinks: with a height of 28, a room from 0 to 500 ends at 28,
            // and one from 0 to 20 stays.
            room.bottom = std::min(room.bottom, room.top + Height());
            result = 1;
            return true;
        }
        case header::GetItemRect:
            if (!HasItem(index)) return true;
            *reinterpret_cast<PixelRect*>(lParam) = RectOf(index);
            result = 1;
            return true;
        case header::SetImages:
            result = static_cast<intptr_t>(std::exchange(images, DrawHandle{static_cast<uintptr_t>(lParam)}).number);
            break;
        case header::GetImages: result = static_cast<intptr_t>(images.number); return true;
        case header::SetScroll: scroll = index; break;
        case header::SetMarked: marked = index; break;
        default: return false;
    }
    window.Invalidate();
    return true;
}

void HeaderControl::HandleMouse(uint32_t message, Point mouse) {
    switch (message) {
        case message::LeftDown:
        case message::LeftDouble:
            // Borders go before titles, since the reach of a border lies over the titles beside
            // it.
            resized = BorderAt(mouse);
            if (resized != NoItem) {
                // Keeps the border from jumping to the mouse. Gripped at 203 with the border at
                // 200, grip is 3; a move to 253 puts the border at 250.
                grip = mouse.x - RectOf(resized).right;
            } else if (Style() & header::Buttons) {
                pressed = ItemAt(mouse);
            }
            window.Capture();
            window.Invalidate();
            return;
        case message::MouseMove:
            if (resized != NoItem) {
                const int32_t width = std::max(LeastWidth(), mouse.x - grip - RectOf(resized).left);
                // The parent hears of a resize only when the width really changed, and the new
                // width is already stored by then.
                if (std::exchange(At(resized).width, width) == width) return;
                window.Invalidate();
                return Tell(header::Resized, resized);
            }
            // With the capture, moves also arrive from outside the window, where no title may
            // light up.
            SetHot(window.ClientRect().Contains(mouse) && BorderAt(mouse) == NoItem ? ItemAt(mouse) : NoItem);
            window.TrackLeave();
            return;
        case message::LeftUp: {
            // CaptureChanged clears `pressed`, so it is copied before the capture is released.
            const int32_t clicked = pressed;
            ReleaseCapture();
            if (clicked != NoItem && ItemAt(mouse) == clicked) Tell(header::Clicked, clicked);
            return;
        }
        default: return;
    }
}

intptr_t HeaderControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result) || HandleItems(message, wParam, lParam, result)) return result;
    switch (message) {
        case message::GetDialogCode: return dialog_code::Static;
        // Paint fills the whole client area itself, so nothing needs erasing first.
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        case message::LeftDown:
        case message::LeftDouble:
        case message::MouseMove:
        case message::LeftUp: return HandleMouse(message, PointIn(lParam)), 0;
        case message::MouseLeave: return SetHot(NoItem), 0;
        // Also ends a drag when the capture is lost without a release; the width stays as the last
        // move left it.
        case message::CaptureChanged:
            resized = pressed = NoItem;
            window.Invalidate();
            return 0;
        case message::SetCursor: {
            // While a border is pulled the cursor keeps its shape, even where the mouse runs ahead
            // of a title at its least width.
            const bool isBorder = resized != NoItem || BorderAt(window.FromScreen(CursorPosition())) != NoItem;
            SetCursor(GetSystemCursor(isBorder ? SystemCursor::SizeWE : SystemCursor::Arrow));
            return 1;
        }
        default: return DefaultProc(window, message, wParam, lParam);
    }
}

void HeaderControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    const PixelRect area = window.ClientRect();
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    canvas.SetValue(CanvasValue::TextColor,
                    GetSystemColor(IsEnabled() ? SystemColor::WindowText : SystemColor::GrayText));
    canvas.Fill(area, theme::Mix(GetSystemColor(SystemColor::Window), GetSystemColor(SystemColor::ButtonFace), 150));
    for (int32_t i = 0; HasItem(i); ++i)
        PaintItem(canvas, i);
    // Comes last, as the fill of a hot or pressed title covers the full height.
    canvas.Fill({area.left, area.bottom - theme::Hairline(), area.right, area.bottom}, theme::EdgeWeak());
}

void HeaderControl::PaintItem(Canvas& canvas, int32_t index) {
    const header::Item& item = At(index);
    const PixelRect rect = RectOf(index);
    if (index == pressed || index == hot)
        canvas.Fill(rect,
                    theme::Mix(GetSystemColor(SystemColor::ButtonFace), theme::Accent(), index == pressed ? 50 : 22));
    const int32_t inset = theme::Scaled(6);
    canvas.Fill({rect.right - theme::Hairline(), rect.top + inset, rect.right, rect.bottom - inset}, theme::EdgeWeak());
    PixelRect room = rect.Inset(theme::Scaled(8), 0);
    // Arrow and image stand beside the text.
    const auto take = [&](int32_t width, bool onRight) {
        // Cuts a strip off one end of the room, and a gap with it. From a room of 8 to 92, an
        // arrow of width 8 gets 84 to 92 and leaves 8 to 78 with a gap of 6. The arrow is taken
        // first, so an image on the right stands to the left of it.
        const PixelRect place = onRight ? PixelRect{room.right - width, room.top, room.right, room.bottom}
                                        : PixelRect{room.left, room.top, room.left + width, room.bottom};
        (onRight ? room.right : room.left) += (onRight ? -1 : 1) * (width + inset);
        return place;
    };
    if (item.format & (header::SortedUp | header::SortedDown)) {
        theme::DrawArrow(canvas, take(theme::Scaled(8), true), item.format & header::SortedUp ? 0 : 2,
                         theme::EdgeStrong());
    }
    if (const DrawHandle icon = IconOfList(images, item.image)) {
        const Size size = IconSize(icon);
        const PixelRect place = take(size.width, item.format & header::ImageOnRight);
        canvas.DrawIcon({place.left, (place.top + place.bottom - size.height) / 2}, icon);
    }
    uint32_t how = draw_text::SingleLine | draw_text::Middle | draw_text::EndEllipsis | draw_text::NoPrefix;
    // Alignment is a value of two bits, so it is compared whole; 0 and 3 both leave the text at
    // the left.
    if ((item.format & header::AlignMask) == header::Right) how |= draw_text::Right;
    if ((item.format & header::AlignMask) == header::Center) how |= draw_text::Center;
    // Insets, arrow and image can use up a narrow title: at a width of 16, two insets of 8 leave
    // nothing.
    if (room.Width() > 0) canvas.DrawText(item.text, room, how);
    if (index == marked) theme::DrawFocus(canvas, rect);
}

}  // namespace

// Resizing redraws everything because the titles and the bottom line follow the window's height.
// DoubleClicks brings LeftDouble, which counts as another press, so quick clicks are not lost.
WindowClass HeaderClass() {
    return {.name = header::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth | class_style::DoubleClicks,
            .proc = ControlProc<HeaderControl>};
}

}  // namespace platform
