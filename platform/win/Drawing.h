#pragma once

// What is drawn with (pens, brushes, fonts, bitmaps, icons, cursors) and what is drawn on (canvases).
//
// A `DrawHandle` names a drawing object until it is deleted and nothing afterwards; its number is never used again.
// Stock and system objects cannot be deleted. A canvas keeps what it selected alive. All of this may be used from any
// thread, one canvas by one thread at a time.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/Geometry.h"

namespace platform {

class Window;
class Surface;
struct BrushObject;
struct CanvasState;

using Color = uint32_t;  // 0x00BBGGRR
constexpr Color Rgb(uint32_t red, uint32_t green, uint32_t blue) {
    return red | green << 8 | blue << 16;
}
constexpr Color NoColor = 0xFFFFFFFF;

struct DrawHandle {
    uintptr_t number = 0;  // as it travels in message parameters

    constexpr explicit operator bool() const { return number != 0; }
    constexpr bool operator==(const DrawHandle&) const = default;
};

enum class DrawKind : uint8_t {
    None = 0,
    Pen = 1,
    Brush = 2,
    Palette = 5,
    Font = 6,
    Bitmap = 7,
    Icon = 20,
    Cursor = 21,
    ImageList = 22,
};

DrawKind KindOf(DrawHandle object);
// False for stock and system objects and for what is gone.
bool DeleteObject(DrawHandle object);

DrawHandle CreatePen(Color color);  // one pixel wide
DrawHandle CreateBrush(Color color);
DrawHandle CreatePatternBrush(DrawHandle bitmap);
Color BrushColor(DrawHandle brush);  // NoColor for a pattern

enum class StockObject : uint8_t {
    WhiteBrush = 0,
    LightGrayBrush = 1,
    GrayBrush = 2,
    DarkGrayBrush = 3,
    BlackBrush = 4,
    NullBrush = 5,  // paints nothing
    WhitePen = 6,
    BlackPen = 7,
    NullPen = 8,
    SystemFont = 13,
    DefaultPalette = 15,
    DialogFont = 17,
};
DrawHandle Stock(StockObject object);

enum class SystemColor : uint8_t {
    ScrollBar = 0,
    Desktop = 1,
    ActiveCaption = 2,
    Window = 5,
    WindowText = 8,
    CaptionText = 9,
    Highlight = 13,
    HighlightText = 14,
    ButtonFace = 15,
    ButtonShadow = 16,
    GrayText = 17,
    ButtonText = 18,
    ButtonHighlight = 20,
    InfoText = 23,
    InfoBackground = 24,
};
constexpr size_t SystemColorCount = 31;
Color GetSystemColor(SystemColor color);
DrawHandle SystemBrush(SystemColor color);
// Every top-level window of this thread hears message::SystemColorChange and is painted anew.
void SetSystemColor(SystemColor color, Color value);

// Bitmaps. Rows are stored from the bottom up, each padded to four bytes, as image files store them.
struct ImageFormat {
    Size size;
    uint16_t bits = 32;         // a pixel: 1, 4, 8, 24 or 32
    std::vector<Color> colors;  // for up to 8 bits
};
// None when the size is not positive, too large, or the depth unknown. All pixels are zero.
DrawHandle CreateBitmap(const ImageFormat& format);
DrawHandle CreateBitmap(Size size);  // as the screen is
Size BitmapSize(DrawHandle bitmap);
uint16_t BitmapDepth(DrawHandle bitmap);
// The stored rows, which may be written; call BitmapChanged afterwards. Empty for anything but a bitmap.
std::span<std::byte> BitmapBits(DrawHandle bitmap);
void BitmapChanged(DrawHandle bitmap);
std::vector<Color> BitmapColors(DrawHandle bitmap);
bool SetBitmapColors(DrawHandle bitmap, size_t first, std::span<const Color> colors);

// Colours for images to take over. The screen itself needs none.
DrawHandle CreatePalette(std::span<const Color> colors);
std::vector<Color> PaletteColors(DrawHandle palette);

// From a 32-bit bitmap, whose highest byte is the opacity; one without any opacity counts as opaque.
DrawHandle CreateIcon(DrawHandle bitmap);
DrawHandle CreateCursor(DrawHandle bitmap, Point hotSpot);
Size IconSize(DrawHandle icon);
// Icons that a control shows by their place in the list. They are the caller's, and outlive it.
DrawHandle CreateImageList(std::span<const DrawHandle> icons);
DrawHandle IconOfList(DrawHandle list, int32_t index);  // none where there is none

enum class SystemIcon : uint8_t { Application, Error, Question, Warning, Information };
DrawHandle GetSystemIcon(SystemIcon icon);
enum class SystemCursor : uint8_t { Arrow, Text, Wait, Cross, Hand, SizeAll, SizeWE, SizeNS, SizeNWSE, SizeNESW, No };
DrawHandle GetSystemCursor(SystemCursor cursor);

// Fonts. Metrics, measured widths and drawn widths are whole pixels and agree: the width of a text is the sum of the
// widths of its parts.
struct FontSpec {
    int32_t height = 0;  // above 0 the height of a line, below 0 that of the letters; 0 a sensible one
    int32_t weight = 400;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    std::string face;  // empty or unknown: the system's own
};
DrawHandle CreateFont(const FontSpec& spec);
bool DescribeFont(DrawHandle font, FontSpec& out);
// The height that FontSpec wants for a size in printer's points, by the display's scale.
int32_t FontHeight(double points);

enum class SystemFont : uint8_t { Message, Caption, Status };  // as the user's desktop shows such texts
FontSpec GetSystemFont(SystemFont font);

struct FontMetrics {
    int32_t height = 0;  // ascent + descent
    int32_t ascent = 0;
    int32_t descent = 0;
    int32_t externalLeading = 0;
    int32_t averageWidth = 0;
    int32_t maxWidth = 0;
};

namespace draw_text {
constexpr uint32_t Top = 0x0;
constexpr uint32_t Center = 0x1;
constexpr uint32_t Right = 0x2;
constexpr uint32_t Middle = 0x4;  // between top and bottom, with SingleLine
constexpr uint32_t Bottom = 0x8;
constexpr uint32_t WordBreak = 0x10;
constexpr uint32_t SingleLine = 0x20;
constexpr uint32_t ExpandTabs = 0x40;
constexpr uint32_t NoClip = 0x100;
constexpr uint32_t Measure = 0x400;   // draws nothing and sets the rectangle's right and bottom
constexpr uint32_t NoPrefix = 0x800;  // "&" is an ordinary character
constexpr uint32_t EndEllipsis = 0x8000;
constexpr uint32_t HidePrefix = 0x100000;  // "&" marks a letter that is not underlined
}  // namespace draw_text

enum class Blit : uint32_t {
    Copy = 0x00CC0020,
    And = 0x008800C6,
    Paint = 0x00EE0086,
    Invert = 0x00660046,
    Erase = 0x00440328,  // source and not target
    PatternCopy = 0x00F00021,
    Blackness = 0x00000042,
    Whiteness = 0x00FF0062,
};

// Numbers that a canvas keeps for drawing.
enum class CanvasValue : uint8_t {
    BackColor,
    BackMode,         // 1 transparent, 2 opaque: whether text fills its background
    PolygonFill,      // kept for callers; no polygon is filled here
    RasterOperation,  // 13: pens and brushes cover what is there
    StretchMode,      // 4 smooths, others take the nearest pixel
    TextColor,
    TextAlign,  // 0 left, 2 right, 6 centre; +8 bottom, +24 base line
    MapMode,    // 1: pixels
    Count,
};
constexpr uint32_t Transparent = 1;
constexpr uint32_t Opaque = 2;

// A place to draw on: a window's client area, a whole window, a bitmap. What is drawn on a window is shown when the
// program next waits for messages, or at Window::Update.
class Canvas {
public:
    // In memory, on a bitmap of one pixel until another is selected.
    Canvas();
    // The client area as it can be seen now, without what lies above it.
    explicit Canvas(Window window);
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    virtual ~Canvas();

    Size Extent() const;    // of the client area or the bitmap
    Window Target() const;  // none in memory

    // Answers the earlier object of that kind; none when the object cannot be selected. A bitmap can be selected into a
    // canvas in memory only.
    DrawHandle Select(DrawHandle object);
    DrawHandle Selected(DrawKind kind) const;
    uint32_t Value(CanvasValue which) const;
    uint32_t SetValue(CanvasValue which, uint32_t value);  // answers the earlier one

    Point Origin() const;
    Point SetOrigin(Point origin);  // answers the earlier one
    void ClipTo(const PixelRect& rect);
    void ClipTo(const Region& region);
    void ClipOut(const PixelRect& rect);
    Region Clip() const;
    void SetClip(const Region& region);  // never beyond what the canvas began with
    void Save();
    void Restore();

    Color GetPixel(Point point) const;
    void SetPixel(Point point, Color color);
    void Fill(const PixelRect& rect, DrawHandle brush);
    void Fill(const PixelRect& rect, Color color);
    void Frame(const PixelRect& rect, Color color);  // one pixel, inside
    void Rectangle(const PixelRect& rect);           // filled with the brush, framed with the pen
    void Polyline(std::span<const Point> points);    // the last point is not drawn
    void Line(Point from, Point to) {
        const Point points[] = {from, to};
        Polyline(points);
    }
    void DottedFrame(const PixelRect& rect);

    // The other canvas may be this one.
    void Copy(const PixelRect& target, const Canvas& source, Point from, Blit how = Blit::Copy);
    void Stretch(const PixelRect& target, const Canvas& source, const PixelRect& from, Blit how = Blit::Copy);
    void Pattern(const PixelRect& target, Blit how);
    void DrawIcon(Point corner, DrawHandle icon, Size size = {});  // no size: the icon's own

    FontMetrics Metrics() const;
    Size TextExtent(std::u16string_view text) const;
    // How many units fit into a width.
    size_t TextFit(std::u16string_view text, int32_t width) const;
    void Text(Point at, std::u16string_view text);
    // Tab stops in pixels; after the last, and without any, every eight average widths. Answers the extent.
    Size TabbedText(Point at, std::u16string_view text, std::span<const int32_t> tabs = {});
    // By draw_text flags; answers the height of the text.
    int32_t DrawText(std::u16string_view text, PixelRect& rect, uint32_t flags);

    // Round shapes with smooth edges, for controls. `radius` 0 gives corners.
    void FillRound(const PixelRect& rect, double radius, Color fill, Color edge = NoColor, double edgeWidth = 1);
    void StrokeLine(double x0, double y0, double x1, double y1, double width, Color color);

protected:
    friend class CanvasAccess;
    std::unique_ptr<CanvasState> state;

private:
    void FillWith(const PixelRect& rect, const BrushObject& brush);
};

// Paints a window's damage: made in the handler of message::Paint, it validates the window and has the background
// erased when that is due. Given the canvas that came with the message, it paints there and clips nothing.
class PaintCanvas : public Canvas {
public:
    explicit PaintCanvas(Window window, uintptr_t given = 0);

    // Around what is to be painted.
    const PixelRect& Damage() const { return damage; }

private:
    PixelRect damage;
};

}  // namespace platform
