/*
 * Keeps the system colours, each with a brush of the same colour, and draws the system icons, the
 * measures and the small shapes that controls share. Colours and brushes sit in one table that is
 * built at first use; SetSystemColor changes both together and then tells the windows. Icons are
 * likewise made at the first request and kept. Lengths go through the display's scale, so shapes
 * and frames grow with it.
 */
#include "platform/win/Theme.h"

#include <array>
#include <atomic>
#include <cmath>

#include "platform/win/DrawObjects.h"
#include "platform/win/Surface.h"

namespace platform {

namespace {

constexpr Color Face = Rgb(242, 243, 245);
constexpr Color Ink = Rgb(28, 30, 34);
constexpr Color Blue = Rgb(26, 95, 180);

// The values are atomic, so a colour can be read while another thread stores one. Brush handles
// are set once, in the constructor; a later change of colour alters the brush behind the handle.
struct SystemColors {
    std::array<std::atomic<Color>, SystemColorCount> values;
    std::array<DrawHandle, SystemColorCount> brushes;

    SystemColors() {
        // Gives a value to the colours that are not set by name below, ButtonFace among them.
        for (auto& value : values)
            value = Face;
        const auto set = [&](SystemColor name, Color color) { values[static_cast<size_t>(name)] = color; };
        set(SystemColor::Desktop, Rgb(58, 78, 102));
        set(SystemColor::ActiveCaption, Rgb(222, 224, 229));
        set(SystemColor::Window, Rgb(255, 255, 255));
        set(SystemColor::WindowText, Ink);
        set(SystemColor::CaptionText, Ink);
        set(SystemColor::Highlight, Blue);
        set(SystemColor::HighlightText, Rgb(255, 255, 255));
        set(SystemColor::ButtonShadow, Rgb(158, 160, 164));
        set(SystemColor::GrayText, Rgb(138, 140, 146));
        set(SystemColor::ButtonText, Ink);
        set(SystemColor::ButtonHighlight, Rgb(255, 255, 255));
        set(SystemColor::InfoText, Ink);
        set(SystemColor::InfoBackground, Rgb(255, 252, 226));
        // Has to follow the settings above, because each brush is made with the colour its entry
        // has at this moment.
        for (size_t i = 0; i < SystemColorCount; ++i) {
            brushes[i] = CreateBrush(values[i]);
            FindObject(brushes[i])->permanent = true;
        }
    }
};

SystemColors& Colors() {
    // Not deleted at exit, so the table still serves code that runs while other static objects are
    // being destroyed.
    static SystemColors* const colors = new SystemColors;
    return *colors;
}

// Icons are drawn once, four times as large as shown, and made smaller, so their edges are smooth.
constexpr int32_t Fine = 4;

// Positions and widths are fractions of `size`, so a sign keeps its shape at any scale: at 128
// pixels a width of 0.1 is a stroke of 12.8.
void DrawSign(Canvas& canvas, double size, SystemIcon icon) {
    const double middle = size / 2;
    const auto line = [&](double x0, double y0, double x1, double y1, double width, Color color) {
        canvas.StrokeLine(x0 * size, y0 * size, x1 * size, y1 * size, width * size, color);
    };
    const auto disc = [&](Color color) {
        // At 128 pixels the edge is 5 and the end 123; the radius of 59 is half the side of 118,
        // which makes the square a full circle.
        const auto edge = static_cast<int32_t>(size * 0.04);
        const auto end = static_cast<int32_t>(size) - edge;
        canvas.FillRound({edge, edge, end, end}, middle - edge, color);
    };
    constexpr Color White = Rgb(255, 255, 255);
    switch (icon) {
        case SystemIcon::Error:
            disc(Rgb(200, 45, 45));
            line(0.34, 0.34, 0.66, 0.66, 0.1, White);
            line(0.66, 0.34, 0.34, 0.66, 0.1, White);
            break;
        case SystemIcon::Information:
            disc(Blue);
            line(0.5, 0.46, 0.5, 0.74, 0.1, White);
            // Hardly any length but a wide stroke: this is the dot of the i. The question and
            // exclamation marks get theirs the same way.
            line(0.5, 0.27, 0.5, 0.275, 0.12, White);
            break;
        case SystemIcon::Question: {
            disc(Blue);
            constexpr double Bow[][2] = {{0.36, 0.38}, {0.39, 0.3},  {0.46, 0.25}, {0.54, 0.25}, {0.61, 0.3},
                                         {0.64, 0.38}, {0.61, 0.46}, {0.53, 0.52}, {0.5, 0.61}};
            // Joins neighbouring points, so nine points give eight strokes; starting at 1 keeps `i
            // - 1` in range.
            for (size_t i = 1; i < std::size(Bow); ++i)
                line(Bow[i - 1][0], Bow[i - 1][1], Bow[i][0], Bow[i][1], 0.085, White);
            line(0.5, 0.75, 0.5, 0.755, 0.11, White);
            break;
        }
        case SystemIcon::Warning: {
            constexpr Color Amber = Rgb(240, 178, 30);
            for (double y = 0.14; y <= 0.86; y += 0.02) {  // a triangle with round corners
                // Half the width of the triangle at this height, from 0 at the top to 0.42 at the
                // bottom. At y = 0.5 it is 0.21, a stroke from 0.29 to 0.71. Strokes are 0.12
                // thick and 0.02 apart, so they overlap without gaps.
                const double half = (y - 0.14) / 0.72 * 0.42;
                line(0.5 - half, y, 0.5 + half, y, 0.12, Amber);
            }
            line(0.5, 0.36, 0.5, 0.6, 0.09, Ink);
            line(0.5, 0.76, 0.5, 0.765, 0.1, Ink);
            break;
        }
        case SystemIcon::Application: {
            const auto at = [&](double part) { return static_cast<int32_t>(part * size); };
            canvas.FillRound({at(0.08), at(0.14), at(0.92), at(0.86)}, size * 0.08, White, Blue, size * 0.06);
            canvas.Fill({at(0.12), at(0.18), at(0.88), at(0.34)}, Blue);
            break;
        }
    }
}

// The opacity comes from drawing on black and on white: what differs is see-through.
DrawHandle MakeSign(SystemIcon icon) {
    const int32_t side = theme::Scaled(32);
    const Size large{side * Fine, side * Fine};
    Surface shown[2];
    for (int i = 0; i < 2; ++i) {
        const DrawHandle fine = CreateBitmap(large);
        const DrawHandle small = CreateBitmap(Size{side, side});
        Canvas fineCanvas;
        fineCanvas.Select(fine);
        fineCanvas.Fill(PixelRect::Of({}, large), i == 0 ? Rgb(0, 0, 0) : Rgb(255, 255, 255));
        DrawSign(fineCanvas, large.width, icon);
        Canvas smallCanvas;
        smallCanvas.Select(small);
        smallCanvas.SetValue(CanvasValue::StretchMode, 4);
        smallCanvas.Stretch({0, 0, side, side}, fineCanvas, PixelRect::Of({}, large));
        shown[i] = Surface(Size{side, side});
        // Copies the pixels into memory that `shown` owns, since the bitmap is deleted just below.
        shown[i].Take(FindObject<BitmapObject>(small)->View(), shown[i].Area());
        DeleteObject(fine);
        DeleteObject(small);
    }
    auto object = std::make_shared<PictureObject>(DrawKind::Icon, Size{side, side}, Point{});
    for (int32_t y = 0; y < side; ++y) {
        for (int32_t x = 0; x < side; ++x) {
            const uint32_t black = shown[0].At({x, y});
            // One channel is enough, as a pixel covers all three alike. Untouched background is 0
            // on black and 255 on white, which gives 0; a fully covered pixel is equal on both,
            // which gives 255.
            const uint32_t opacity = 255 - ((shown[1].At({x, y}) & 0xFF) - (black & 0xFF));
            uint32_t pixel = opacity << 24;
            // Drawing on black has dimmed the colour by the opacity, and this undoes it: white at
            // half cover reads 128 with opacity 128, and 128 * 255 / 128 is 255 again. Opacity 0
            // is left out because it would divide by zero, and the limit of 255 keeps rounding
            // from spilling into the next channel.
            for (int shift = 0; opacity > 0 && shift < 24; shift += 8) {
                pixel |= std::min(255u, (black >> shift & 0xFF) * 255 / opacity) << shift;
            }
            object->picture.At({x, y}) = pixel;
        }
    }
    object->permanent = true;
    return AddObject(std::move(object));
}

}  // namespace

Color GetSystemColor(SystemColor color) {
    return Colors().values[static_cast<size_t>(color)];
}

DrawHandle SystemBrush(SystemColor color) {
    return Colors().brushes[static_cast<size_t>(color)];
}

void SetSystemColor(SystemColor color, Color value) {
    const auto index = static_cast<size_t>(color);
    Colors().values[index] = value;
    // Recoloured in place, so handles that SystemBrush gave out earlier stay valid and paint in
    // the new colour.
    FindObject<BrushObject>(Colors().brushes[index])->color = value;
    // Reaches the top-level windows of the calling thread. The list is a copy, so a window may
    // vanish while it handles the message; calls on it then do nothing.
    for (const Window window : TopLevelWindows()) {
        window.Send(message::SystemColorChange);
        window.Place(window.PlaceRect(), place::NoOrder | place::NoActivate | place::FrameChanged, {});
    }
}

DrawHandle GetSystemIcon(SystemIcon icon) {
    // The first call draws all five, at the scale the display has then; later calls only look them
    // up.
    static const auto icons = [] {
        std::array<DrawHandle, 5> all;
        for (size_t i = 0; i < all.size(); ++i)
            all[i] = MakeSign(static_cast<SystemIcon>(i));
        return all;
    }();
    return icons[static_cast<size_t>(icon)];
}

namespace theme {

int32_t Scaled(double length) {
    // Rounds to the nearest whole pixel, halves away from zero: at scale 1.5, 28 gives 42 and 1
    // gives 2.
    return static_cast<int32_t>(std::lround(length * GetDisplayMetrics().scale));
}

double Radius() {
    return 3 * GetDisplayMetrics().scale;
}

int32_t CaptionHeight() {
    return Scaled(28);
}

int32_t Hairline() {
    // At least one pixel, or the edge would vanish at scales below one half.
    return std::max(1, Scaled(1));
}

int32_t FieldFrame() {
    return std::max(2, Scaled(2));
}

Color Mix(Color first, Color second, uint32_t share) {
    // Blend counts in 256ths and rounds down: a share of 60 leaves 196 parts of the first colour,
    // so a channel of 180 mixed with 0 becomes 137. A share of 255 gives the second colour
    // exactly.
    return ToColor(Blend(ToPixel(first), ToPixel(second), share));
}

void DrawField(Canvas& canvas, const PixelRect& rect, Color fill, bool focused, bool enabled) {
    // Focus goes before the disabled state: a focused field has the accent edge even when
    // `enabled` is false.
    const Color edge = focused ? Accent() : enabled ? Edge() : EdgeWeak();
    canvas.FillRound(rect, Radius(), fill, edge, focused ? FieldFrame() : Hairline());
}

void DrawFocus(Canvas& canvas, const PixelRect& rect) {
    canvas.FillRound(rect, Radius(), NoColor, Accent(), FieldFrame());
}

void DrawCheckMark(Canvas& canvas, const PixelRect& box, Color color) {
    // The width serves for both directions, so the box should be square. With 20 pixels the mark
    // runs from (4.8, 10.6) down to (8.6, 14.2) and up to (15.4, 6.2).
    const double size = box.Width();
    const auto x = [&](double part) { return box.left + part * size; };
    const auto y = [&](double part) { return box.top + part * size; };
    canvas.StrokeLine(x(0.24), y(0.53), x(0.43), y(0.71), size * 0.13, color);
    canvas.StrokeLine(x(0.43), y(0.71), x(0.77), y(0.31), size * 0.13, color);
}

void DrawArrow(Canvas& canvas, const PixelRect& box, int direction, Color color) {
    // Indexed by `direction` without a check, so callers must pass 0 to 3.
    constexpr double Turn[][2] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
    const double size = Scaled(4);
    const double x = box.left + box.Width() / 2.0;
    const double y = box.top + box.Height() / 2.0;
    const double dx = Turn[direction][0] * size / 2;
    const double dy = Turn[direction][1] * size / 2;
    const double width = 1.5 * GetDisplayMetrics().scale;
    // Both strokes end at the tip, half a size ahead of the centre; their other ends lie half a
    // size behind it and a full size to either side. Pointing down at scale 1, they start at (x -
    // 4, y - 2) and (x + 4, y - 2) and meet at (x, y + 2).
    canvas.StrokeLine(x - dx - 2 * dy, y - dy - 2 * dx, x + dx, y + dy, width, color);
    canvas.StrokeLine(x - dx + 2 * dy, y - dy + 2 * dx, x + dx, y + dy, width, color);
}

}  // namespace theme

}  // namespace platform
