#include "platform/win/Control.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

class StaticControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    uint32_t Kind() const { return Style() & static_text::KindMask; }
    void Paint(Canvas& canvas);
    void PaintText(Canvas& canvas, const PixelRect& area);
    void PaintImage(Canvas& canvas, const PixelRect& area);
    intptr_t SetImage(DrawHandle wanted);

    DrawHandle image;
};

intptr_t StaticControl::SetImage(DrawHandle wanted) {
    const DrawHandle before = std::exchange(image, wanted);
    const Size size = KindOf(image) == DrawKind::Bitmap ? BitmapSize(image) : IconSize(image);
    // A picture decides the control's size, unless it is to stand in its middle.
    if (size != Size{} && !(Style() & static_text::CenterImage)) {
        window.Place(PixelRect::Of(window.PlaceRect().Corner(), size));
    }
    window.Invalidate();
    return static_cast<intptr_t>(before.number);
}

intptr_t StaticControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) return result;
    switch (message) {
        case message::GetDialogCode: return dialog_code::Static;
        case message::NcHitTest:
            if (!(Style() & static_text::Notify)) return static_cast<intptr_t>(HitTest::Transparent);
            break;
        case message::EraseBackground: return 1;
        case message::Paint: {
            PaintCanvas canvas(window, wParam);
            Paint(canvas);
            return 0;
        }
        case message::Enable: return window.Invalidate(), 0;
        case message::SetText:
            result = DefaultProc(window, message, wParam, lParam);
            window.Invalidate();
            return result;
        case message::LeftDown: return Notify(button::Clicked), 0;
        case static_text::SetIcon: return SetImage(DrawHandle{wParam});
        case static_text::SetImage: return SetImage(DrawHandle{static_cast<uintptr_t>(lParam)});
        case static_text::GetIcon:
        case static_text::GetImage: return static_cast<intptr_t>(image.number);
        default: break;
    }
    return DefaultProc(window, message, wParam, lParam);
}

void StaticControl::Paint(Canvas& canvas) {
    const PixelRect area = window.ClientRect();
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    FillBackground(canvas, message::ColorStatic);
    const Color Grays[] = {Rgb(0, 0, 0), theme::Edge(), Rgb(255, 255, 255)};
    const uint32_t kind = Kind();
    switch (kind) {
        case static_text::Icon:
        case static_text::Bitmap: return PaintImage(canvas, area);
        case static_text::BlackRect:
        case static_text::GrayRect:
        case static_text::WhiteRect: return canvas.Fill(area, Grays[kind - static_text::BlackRect]);
        case static_text::BlackFrame:
        case static_text::GrayFrame:
        case static_text::WhiteFrame:
            return canvas.FillRound(area, 0, NoColor, Grays[kind - static_text::BlackFrame], theme::Hairline());
        case static_text::EtchedHorizontal:
            return canvas.Fill({area.left, area.top, area.right, area.top + theme::Hairline()}, theme::EdgeWeak());
        case static_text::EtchedVertical:
            return canvas.Fill({area.left, area.top, area.left + theme::Hairline(), area.bottom}, theme::EdgeWeak());
        case static_text::EtchedFrame: return canvas.FillRound(area, 0, NoColor, theme::EdgeWeak(), theme::Hairline());
        case static_text::OwnerDraw: {
            DrawItemInfo info{control_type::Static,
                              window.Id(),
                              0,
                              1,
                              IsEnabled() ? 0 : item_state::Disabled,
                              window,
                              &canvas,
                              area,
                              0};
            window.Parent().Send(message::DrawItem, static_cast<uintptr_t>(window.Id()),
                                 reinterpret_cast<intptr_t>(&info));
            return;
        }
        default: return PaintText(canvas, area);
    }
}

void StaticControl::PaintText(Canvas& canvas, const PixelRect& area) {
    if (!IsEnabled()) canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::GrayText));
    uint32_t how = draw_text::ExpandTabs;
    switch (Kind()) {
        case static_text::Center: how |= draw_text::Center | draw_text::WordBreak; break;
        case static_text::Right: how |= draw_text::Right | draw_text::WordBreak; break;
        case static_text::Simple: how |= draw_text::SingleLine; break;
        case static_text::LeftNoWrap: break;
        default: how |= draw_text::WordBreak; break;
    }
    if (Style() & static_text::CenterImage)
        how = (how & ~draw_text::WordBreak) | draw_text::SingleLine | draw_text::Middle;
    if (Style() & static_text::NoPrefix) how |= draw_text::NoPrefix;
    PixelRect place = area;
    canvas.DrawText(window.Text(), place, how);
}

void StaticControl::PaintImage(Canvas& canvas, const PixelRect& area) {
    const bool isBitmap = KindOf(image) == DrawKind::Bitmap;
    const Size size = isBitmap ? BitmapSize(image) : IconSize(image);
    Point corner;
    if (Style() & static_text::CenterImage)
        corner = {(area.Width() - size.width) / 2, (area.Height() - size.height) / 2};
    if (!isBitmap) return canvas.DrawIcon(corner, image);
    Canvas source;
    source.Select(image);
    canvas.Copy(PixelRect::Of(corner, size), source, {});
}

}  // namespace

WindowClass StaticClass() {
    return {.name = static_text::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth | class_style::DoubleClicks,
            .proc = ControlProc<StaticControl>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
