// Tabs along the upper edge, and the frame of the page below. The page itself is the parent's.

#include <cstring>

#include "platform/win/Keys.h"
#include "platform/win/Theme.h"
#include "platform/win/controls/ListClasses.h"
#include "platform/win/controls/ListControls.h"

namespace platform {

namespace {

constexpr int32_t NoTab = -1;

struct Tab {
    tab_control::Item item;
    std::vector<std::byte> extra;
};

class TabControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    bool HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);

    int32_t Count() const { return static_cast<int32_t>(tabs.size()); }
    bool HasTab(int32_t index) const { return index >= 0 && index < Count(); }
    Tab& At(int32_t index) { return tabs[static_cast<size_t>(index)]; }
    int32_t Margin() const { return theme::Scaled(12); }
    int32_t TabHeight() const;
    int32_t WidthOf(const Tab& tab) const;
    PixelRect RectOf(int32_t index) const;
    int32_t TabAt(Point point) const;
    void Keep(Tab& tab, const tab_control::Item& item) const;
    void Choose(int32_t index);  // by the user
    bool Tell(int32_t code) const;

    void Paint(uintptr_t given);

    std::vector<Tab> tabs;
    DrawHandle images;
    int32_t selected = NoTab;
    int32_t hot = NoTab;
    size_t extraBytes = tab_control::UsualExtraBytes;
};

int32_t TabControl::TabHeight() const {
    Canvas measure;
    measure.Select(UsedFont());
    return measure.Metrics().height + theme::Scaled(14);
}

int32_t TabControl::WidthOf(const Tab& tab) const {
    Canvas measure;
    measure.Select(UsedFont());
    const int32_t image = IconSize(IconOfList(images, tab.item.image)).width;
    return measure.TextExtent(tab.item.text).width + 2 * Margin() + (image > 0 ? image + theme::Scaled(6) : 0);
}

PixelRect TabControl::RectOf(int32_t index) const {
    int32_t left = 0;
    for (int32_t i = 0; i < index; ++i)
        left += WidthOf(tabs[static_cast<size_t>(i)]);
    return {left, 0, left + WidthOf(tabs[static_cast<size_t>(index)]), TabHeight()};
}

int32_t TabControl::TabAt(Point point) const {
    for (int32_t i = 0; HasTab(i); ++i) {
        if (RectOf(i).Contains(point)) return i;
    }
    return NoTab;
}

void TabControl::Keep(Tab& tab, const tab_control::Item& item) const {
    tab.item = item;
    if (extraBytes <= sizeof(item.data) || item.data == 0) return;
    const auto* const from = reinterpret_cast<const std::byte*>(item.data);
    tab.extra.assign(from, from + extraBytes);
    tab.item.data = reinterpret_cast<uintptr_t>(tab.extra.data());
}

bool TabControl::Tell(int32_t code) const {
    NotifyHeader notice{window, static_cast<uintptr_t>(window.Id()), code};
    return window.Parent().Send(message::Notify, notice.id, reinterpret_cast<intptr_t>(&notice)) != 0;
}

void TabControl::Choose(int32_t index) {
    if (!HasTab(index) || index == selected || Tell(tab_control::SelectionChanging) || !HasTab(index)) return;
    selected = index;
    window.Invalidate();
    Tell(tab_control::SelectionChanged);
}

bool TabControl::HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    const auto index = static_cast<int32_t>(wParam);
    result = 0;
    switch (message) {
        case tab_control::GetCount: result = Count(); return true;
        case tab_control::GetSelected: result = selected; return true;
        case tab_control::SetSelected:
            result = selected;
            if (HasTab(index)) selected = index;
            break;
        case tab_control::GetItem:
            if (!HasTab(index)) return true;
            *reinterpret_cast<tab_control::Item*>(lParam) = At(index).item;
            result = 1;
            return true;
        case tab_control::SetItem:
            if (!HasTab(index)) return true;
            Keep(At(index), *reinterpret_cast<const tab_control::Item*>(lParam));
            result = 1;
            break;
        case tab_control::InsertItem: {
            const auto place = static_cast<int32_t>(std::min<uintptr_t>(wParam, tabs.size()));
            Keep(*tabs.emplace(tabs.begin() + place), *reinterpret_cast<const tab_control::Item*>(lParam));
            selected = selected >= place ? selected + 1 : std::max(selected, 0);
            result = place;
            break;
        }
        case tab_control::DeleteItem:
            if (!HasTab(index)) return true;
            tabs.erase(tabs.begin() + index);
            if (selected == index) selected = NoTab;
            if (selected > index) --selected;
            result = 1;
            break;
        case tab_control::DeleteAll:
            tabs.clear();
            selected = NoTab;
            result = 1;
            break;
        case tab_control::GetItemRect:
            if (!HasTab(index)) return true;
            *reinterpret_cast<PixelRect*>(lParam) = RectOf(index);
            result = 1;
            return true;
        case tab_control::SetImages:
            result = static_cast<intptr_t>(std::exchange(images, DrawHandle{static_cast<uintptr_t>(lParam)}).number);
            break;
        case tab_control::SetExtraBytes:
            result = tabs.empty();
            if (tabs.empty()) extraBytes = wParam;
            return true;
        case tab_control::AdjustRect: {
            auto& rect = *reinterpret_cast<PixelRect*>(lParam);
            const int32_t edge = theme::Hairline() * (wParam ? -1 : 1);
            rect = rect.Inset(edge);
            rect.top += wParam ? -TabHeight() : TabHeight();
            return true;
        }
        default: return false;
    }
    window.Invalidate();
    return true;
}

intptr_t TabControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result) || HandleItems(message, wParam, lParam, result)) return result;
    switch (message) {
        case message::GetDialogCode: return dialog_code::WantArrows;
        case message::EraseBackground: {  // what a child asks for lies behind the tabs
            auto& canvas = *reinterpret_cast<Canvas*>(wParam);
            if (canvas.Target() != window) PaintParentBackground(window, canvas, window.ClientRect());
            return 1;
        }
        case message::Paint: return Paint(wParam), 0;
        case message::Enable:
        case message::SetFocus:
        case message::KillFocus: return window.Invalidate(), 0;
        case message::NcHitTest:  // the page's room belongs to what lies under it
            if (window.FromScreen(PointIn(lParam)).y >= TabHeight()) return static_cast<intptr_t>(HitTest::Transparent);
            break;
        case message::LeftDown:
            if (TabAt(PointIn(lParam)) == NoTab) return 0;
            window.Focus();
            Choose(TabAt(PointIn(lParam)));
            return 0;
        case message::MouseMove:
            window.TrackLeave();
            if (std::exchange(hot, TabAt(PointIn(lParam))) != TabAt(PointIn(lParam))) window.Invalidate();
            return 0;
        case message::MouseLeave:
            hot = NoTab;
            window.Invalidate();
            return 0;
        case message::KeyDown:
            switch (wParam) {
                case key::Left: return Choose(selected - 1), 0;
                case key::Right: return Choose(selected + 1), 0;
                case key::Home: return Choose(0), 0;
                case key::End: return Choose(Count() - 1), 0;
                default: break;
            }
            break;
        default: break;
    }
    return DefaultProc(window, message, wParam, lParam);
}

void TabControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    FillBackground(canvas, message::ColorStatic);
    const PixelRect area = window.ClientRect();
    const int32_t line = theme::Hairline();
    const PixelRect page{area.left, area.top + TabHeight() - line, area.right, area.bottom};
    const PixelRect open = HasTab(selected) ? RectOf(selected) : PixelRect{};  // towards the page
    canvas.Save();
    canvas.ClipOut({open.left + line, area.top, open.right - line, open.bottom});
    canvas.FillRound(page, 0, NoColor, theme::Edge(), line);
    canvas.FillRound(open, 0, NoColor, theme::Edge(), line);
    canvas.Restore();
    for (int32_t i = 0; HasTab(i); ++i) {
        const PixelRect rect = RectOf(i);
        const bool isSelected = i == selected;
        if (isSelected) canvas.Fill({rect.left, rect.top, rect.right, rect.top + theme::Scaled(3)}, theme::Accent());
        PixelRect room = rect.Inset(Margin(), 0);
        if (const DrawHandle icon = IconOfList(images, At(i).item.image)) {
            const Size size = IconSize(icon);
            canvas.DrawIcon({room.left, (rect.Height() - size.height) / 2}, icon);
            room.left += size.width + theme::Scaled(6);
        }
        const Color ink = GetSystemColor(IsEnabled() ? SystemColor::WindowText : SystemColor::GrayText);
        canvas.SetValue(CanvasValue::TextColor,
                        isSelected || i == hot ? ink : theme::Mix(ink, GetSystemColor(SystemColor::ButtonFace), 70));
        canvas.DrawText(At(i).item.text, room, draw_text::SingleLine | draw_text::Middle);
        if (isSelected && HasFocus()) theme::DrawFocus(canvas, rect.Inset(theme::Scaled(4)));
    }
}

}  // namespace

WindowClass TabControlClass() {
    return {.name = tab_control::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth,
            .proc = ControlProc<TabControl>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

void UseListControls() {
    for (const WindowClass& each : {HeaderClass(), ListViewClass(), TabControlClass()})
        RegisterClass(each);  // once; later calls change nothing
}

}  // namespace platform
