/*
 * Draws on small in-memory bitmaps and compares the pixels with expected rows, so that a result
 * reads as a picture in letters. Sheet supplies the white bitmap and turns one row of it into
 * text; the tests fill, copy and draw through the canvas and then read back what is there. Tests
 * that need no picture of their own work on a bare Canvas. Including Stage.h also sets up the
 * picture display through an inline variable, without a call from here.
 */
#include <gmock/gmock.h>

#include "tests/platform/win/Stage.h"

namespace platform {
namespace {

constexpr Color White = Rgb(255, 255, 255);
constexpr Color Red = Rgb(255, 0, 0);
constexpr Color Blue = Rgb(0, 0, 255);

// A canvas on a small white bitmap, and its pixels as letters.
class Sheet : public Canvas {
public:
    // Selecting the bitmap gives the canvas its extent, which Row relies on. The fill makes an
    // untouched pixel read as '.'.
    explicit Sheet(Size size) : bitmap(CreateBitmap(size)) {
        Select(bitmap);
        Fill(PixelRect::Of({}, size), White);
    }
    // The Canvas base is destroyed after this body, so the bitmap is deleted while it is still
    // selected.
    ~Sheet() override { DeleteObject(bitmap); }

    std::string Row(int32_t y) const {
        std::string row;
        for (int32_t x = 0; x < Extent().width; ++x) {
            const Color color = GetPixel({x, y});
            // A color outside the four known ones becomes '?', so a blended or wrong pixel cannot
            // pass for an expected one.
            row += color == White ? '.' : color == Red ? 'r' : color == Blue ? 'b' : color == 0 ? '#' : '?';
        }
        return row;
    }
    const DrawHandle bitmap;
};

TEST(DrawingTest, DrawsLinesWithoutTheirLastPoint) {
    Sheet sheet({6, 4});
    sheet.Select(CreatePen(Red));
    // The first line covers x 0 to 3 and the second y 0 to 2 at x 4. The corner is thus painted by
    // the second line, giving five red pixels in row 0, while the end point (4, 3) stays white.
    const Point bow[] = {{0, 0}, {4, 0}, {4, 3}};
    sheet.Polyline(bow);
    EXPECT_EQ(sheet.Row(0), "rrrrr.");
    EXPECT_EQ(sheet.Row(2), "....r.");
    EXPECT_EQ(sheet.Row(3), "......");
}

TEST(DrawingTest, KeepsToClipAndOrigin) {
    Sheet sheet({6, 3});
    sheet.Save();
    // Cut out before the origin moves, so this is x 2 to 3 in bitmap pixels. The blue fill below
    // then lands on row 1 from x -4 up to 4, and leaves "bb..b.".
    sheet.ClipOut({2, 0, 4, 2});
    sheet.SetOrigin({1, 1});
    sheet.Fill({-5, 0, 4, 1}, Blue);
    sheet.Restore();
    EXPECT_EQ(sheet.Row(1), "bb..b.");
    // Restore has to bring back both clip and origin: with either one left over, this fill would
    // miss part of row 0.
    sheet.Fill({0, 0, 6, 1}, Blue);
    EXPECT_EQ(sheet.Row(0), "bbbbbb");
    // Without a brush the rectangle is only its outline, so the blue and white pixels inside it
    // survive between the red ends.
    sheet.Select(Stock(StockObject::NullBrush));
    sheet.Select(CreatePen(Red));
    sheet.Rectangle({0, 0, 6, 3});
    EXPECT_EQ(sheet.Row(1), "rb..br");
}

TEST(DrawingTest, CombinesPictures) {
    // The four pixels pair each target color with each source color, so a row is the truth table
    // of its mode. Erase, for instance, keeps the source where the target is black: only the last
    // pixel, white over black, comes out white.
    struct Case {
        Blit how;
        const char* row;
    };
    // Targets white, black, white, black under sources black, black, white, white.
    constexpr Case Cases[] = {{Blit::Copy, "##.."},
                              {Blit::And, "##.#"},
                              {Blit::Paint, ".#.."},
                              {Blit::Invert, ".##."},
                              {Blit::Erase, "###."}};
    Sheet source({4, 1});
    source.Fill({0, 0, 2, 1}, Rgb(0, 0, 0));
    for (const Case& c : Cases) {
        Sheet target({4, 1});
        target.Fill({1, 0, 2, 1}, Rgb(0, 0, 0));
        target.Fill({3, 0, 4, 1}, Rgb(0, 0, 0));
        target.Copy({0, 0, 4, 1}, source, {}, c.how);
        EXPECT_EQ(target.Row(0), c.row) << static_cast<uint32_t>(c.how);
    }
    // Source and target overlap by three pixels here. Copying pixel by pixel from the left would
    // smear the red into "rrrr"; the expected row needs the source as it was before the copy.
    Sheet same({4, 1});
    same.Fill({0, 0, 1, 1}, Red);
    same.Copy({1, 0, 4, 1}, same, {0, 0});
    EXPECT_EQ(same.Row(0), "rr..");
}

TEST(DrawingTest, ShowsStoredImagesWithReplacedColors) {
    const DrawHandle image = CreateBitmap(ImageFormat{{3, 2}, 8, {White, Red}});
    const std::span<std::byte> bits = BitmapBits(image);
    // Three pixels of 8 bits fill three bytes, padded to four, and two rows make 8. The assertion
    // stops the test before the write below could miss the buffer.
    ASSERT_EQ(bits.size(), 8u);  // rows of four bytes
    bits[0] = std::byte{1};      // the lower left pixel
    // The byte was written straight into the memory of the image, so the image is told before it
    // is drawn from.
    BitmapChanged(image);
    Sheet sheet({6, 2});
    Canvas source;
    source.Select(image);
    sheet.Copy({0, 0, 3, 2}, source, {});
    EXPECT_EQ(sheet.Row(0), "......");
    EXPECT_EQ(sheet.Row(1), "r.....");
    // Replaces the table entry 1 and leaves the pixels alone, so the red pixel turns blue. An
    // 8-bit table ends at entry 255, so starting at 256 is refused.
    const Color blue[] = {Blue};
    EXPECT_TRUE(SetBitmapColors(image, 1, blue));
    EXPECT_FALSE(SetBitmapColors(image, 256, blue));
    // The image is three pixels wide and repeats, which puts its blue pixel at x 0 and 3.
    sheet.Fill({0, 0, 6, 2}, CreatePatternBrush(image));
    EXPECT_EQ(sheet.Row(1), "b..b..");
    // At four bytes a pixel this would take 2^42 bytes. It has to fail with an empty handle, as
    // does a width of zero.
    EXPECT_FALSE(CreateBitmap(ImageFormat{{1 << 20, 1 << 20}, 32, {}}));
    EXPECT_FALSE(CreateBitmap(Size{0, 5}));
}

TEST(DrawingTest, SelectsAndDeletesObjects) {
    Canvas canvas;
    EXPECT_EQ(canvas.Extent(), (Size{1, 1}));
    const DrawHandle brush = CreateBrush(Red);
    // Select hands back the object it replaces, here the brush a new canvas starts with.
    const DrawHandle first = canvas.Select(brush);
    EXPECT_EQ(first, Stock(StockObject::WhiteBrush));
    EXPECT_TRUE(DeleteObject(brush));
    EXPECT_FALSE(DeleteObject(brush));
    // The rectangle reaches past the canvas of one pixel on all sides, so its outline falls
    // outside and the pixel shows the brush.
    canvas.Rectangle({-1, -1, 2, 2});  // still with the deleted one
    EXPECT_EQ(canvas.GetPixel({}), Red);
    // Stock objects refuse deletion and stay usable, whereas the deleted brush can no longer be
    // selected.
    EXPECT_FALSE(DeleteObject(first));
    EXPECT_EQ(KindOf(first), DrawKind::Brush);
    EXPECT_FALSE(canvas.Select(brush));
}

TEST(DrawingTest, MeasuresTextAsItDrawsIt) {
    Sheet sheet({300, 60});
    const std::u16string text = u"Waxing AV lyrical";
    int32_t sum = 0;
    for (const char16_t unit : text)
        sum += sheet.TextExtent({&unit, 1}).width;
    const Size extent = sheet.TextExtent(text);
    // Pairs such as "AV" are often kerned. The sum matches only if a character takes the same
    // width alone as in a text.
    EXPECT_EQ(extent.width, sum);
    EXPECT_EQ(extent.height, sheet.Metrics().height);
    // One pixel too few costs just the last character: 16 of 17 fit.
    EXPECT_EQ(sheet.TextFit(text, extent.width - 1), text.size() - 1);

    sheet.SetValue(CanvasValue::BackMode, Transparent);
    sheet.Text({10, 10}, text);
    const auto hasInk = [&](const PixelRect& area) {
        for (int32_t y = area.top; y < area.bottom; ++y) {
            for (int32_t x = area.left; x < area.right; ++x) {
                if (sheet.GetPixel({x, y}) != White) return true;
            }
        }
        return false;
    };
    // The two checks tie the measured width to the drawn one: ink must reach the last 6 pixels
    // before the measured edge, and none may appear from 2 pixels past it.
    EXPECT_TRUE(hasInk({10 + extent.width - 6, 10, 10 + extent.width, 10 + extent.height}));
    EXPECT_FALSE(hasInk({12 + extent.width, 0, 300, 60}));
}

TEST(DrawingTest, WrapsMarkedTextAtWords) {
    Canvas canvas;
    const int32_t line = canvas.Metrics().height;
    const int32_t word = canvas.TextExtent(u"words").width;
    struct Case {
        const char16_t* text;
        uint32_t flags;
        Size size;
    };
    // A single & takes no width and && counts as one, unless NoPrefix keeps them as they are. A
    // break by \r\n makes one new line, not two, and an empty text is still one line high.
    const Case cases[] = {{u"words words", draw_text::WordBreak, {word, 2 * line}},
                          {u"&words\r\nwords", draw_text::WordBreak, {word, 2 * line}},
                          {u"wo&&rds", draw_text::SingleLine, {canvas.TextExtent(u"wo&rds").width, line}},
                          {u"&words", draw_text::NoPrefix, {canvas.TextExtent(u"&words").width, line}},
                          {u"", 0, {0, line}}};
    for (const Case& c : cases) {
        // Room for one word and 2 pixels more, so a second word has to wrap. The rectangle starts
        // without height, and Measure writes the size found back into it.
        PixelRect rect{5, 5, 5 + word + 2, 5};
        EXPECT_EQ(canvas.DrawText(c.text, rect, c.flags | draw_text::Measure), c.size.height);
        EXPECT_EQ(rect.Extent(), c.size) << ToUtf8(c.text);
    }
}

}  // namespace
}  // namespace platform
