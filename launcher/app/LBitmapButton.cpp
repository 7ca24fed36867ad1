/*
 * Draws a push button from bitmaps and keeps track of hovering by itself. Setup loads brushes and
 * frame pieces once; after that the mouse messages only change a flag and invalidate, and drawing
 * picks the face from that flag and the item's state. TrackHover and OnMouse call each other, so
 * the order of steps in them matters.
 */
#include "launcher/app/LBitmapButton.h"

#include "launcher/winlib/TWinApp.h"
#include "platform/win/Theme.h"

namespace launcher {

using platform::PixelRect;
using platform::Point;
namespace message = platform::message;

namespace {

constexpr size_t LongestCaption = 512;
constexpr platform::Color White = platform::Rgb(255, 255, 255);
constexpr platform::Color FocusRing = platform::Rgb(0xF0, 0xC6, 0x7E);  // is seen on every face

}  // namespace

void LBitmapButton::OnSetup() {
    SetStyle((GetStyle() & ~platform::button::KindMask) | platform::button::OwnerDraw);
    const platform::Resources& module = App().Module();
    // Picture numbers follow the order of Face: i = 2 is Disabled and loads 118 + 2 = 120,
    // ButtonDisabled. Neither order can change alone.
    for (uint16_t i = 0; i < FaceCount; ++i) {
        const TBitmap picture(module.LoadBitmap(picture::ButtonFace + i), true);
        if (picture) faces[i] = TGdiObject(platform::CreatePatternBrush(picture.Handle()), true);
    }
    // The same holds for the pieces, clockwise from the top left: Left is 7 and loads 122 + 7 =
    // 129.
    for (uint16_t i = 0; i < PieceCount; ++i)
        frame[i] = TBitmap(module.LoadBitmap(picture::TopLeftCorner + i), true);
    isHovered = false;
    TrackHover();
}

// The mouse may stand here already when the button comes under it.
bool LBitmapButton::TrackHover() {
    const Point mouse = platform::CursorPosition();
    // Being inside the rectangle is not enough, as another window may cover the button there.
    if (hwnd.ScreenRect().Contains(mouse) && platform::WindowAt(mouse) == hwnd) {
        const Point inside = hwnd.FromScreen(mouse);
        OnMouse(MouseEntered, 0, 0, inside.x, inside.y);
    } else {
        SetState(TellsMouseEntered);
    }
    return true;
}

bool LBitmapButton::OnMouse(uint32_t number, uint32_t keys, int32_t extra, int32_t x, int32_t y) {
    if (number == message::MouseLeave) {
        // The flag falls before TrackHover, which raises it again through a nested call of this
        // method if the mouse is still over the button.
        isHovered = false;
        Invalidate();
        TrackHover();
    } else if (number == MouseEntered) {
        isHovered = true;
        Invalidate();
        // Windows reports leaving once for each request, so every entering asks anew.
        if (hwnd) hwnd.TrackLeave();
    }
    return TBtn::OnMouse(number, keys, extra, x, y);
}

void LBitmapButton::Draw(TDC& dc) {
    namespace item_state = platform::item_state;
    // The first match wins: a disabled button shows no hovering, and one that is held down looks
    // pressed though the mouse is over it.
    const Face face = item.state & item_state::Disabled   ? Disabled
                      : item.state & item_state::Selected ? Pressed
                      : isHovered                         ? Hovered
                                                          : Normal;
    const PixelRect area{0, 0, dc.Width(), dc.Height()};
    dc->Fill(area, faces[face] ? faces[face].Handle() : platform::SystemBrush(platform::SystemColor::Highlight));
    PaintFrame(dc);
    const int32_t line = platform::theme::Hairline();
    if (item.state & item_state::Focus) dc->FillRound(area.Inset(2 * line), 0, platform::NoColor, FocusRing, 2 * line);
    dc.SetBkColor(0);
    dc.SetTextColor(White);
    using namespace platform::draw_text;
    PixelRect room = area.Inset(4 * line);
    dc->DrawText(GetWideText().substr(0, LongestCaption), room, SingleLine | Middle | Center | EndEllipsis);
}

// Edges are laid as tiles from the left or top, the corners over them. A piece that is missing leaves the face.
void LBitmapButton::PaintFrame(TDC& dc) {
    const platform::Size size{dc.Width(), dc.Height()};
    const auto lay = [&](Piece piece, Point step) {
        const platform::Size own = frame[piece].Extent();
        // This also keeps the loop below finite: a tile without width would never move on.
        if (own.width < 1 || own.height < 1) return;
        const bool isRight = piece == TopRight || piece == Right || piece == BottomRight;
        const bool isBottom = piece == BottomRight || piece == Bottom || piece == BottomLeft;
        platform::Canvas source;
        source.Select(frame[piece].Handle());
        Point at{isRight ? size.width - own.width : 0, isBottom ? size.height - own.height : 0};
        // A step counts in tiles. An edge 30 wide on a button of 100 is laid at 0, 30, 60 and 90,
        // the last reaching past the border; a zero step lays the piece once.
        do {
            dc->Copy(PixelRect::Of(at, own), source, {});
            at = at + Point{step.x * own.width, step.y * own.height};
        } while (step != Point{} && at.x < size.width && at.y < size.height);
    };
    for (const Piece edge : {Top, Right, Bottom, Left})
        lay(edge, edge == Top || edge == Bottom ? Point{1, 0} : Point{0, 1});
    for (const Piece corner : {TopLeft, TopRight, BottomRight, BottomLeft})
        lay(corner, {});
}

}  // namespace launcher
