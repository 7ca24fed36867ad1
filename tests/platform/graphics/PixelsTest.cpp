/*
 * Checks the conversion of pixels in memory, with no device involved. Image owns the bytes of a
 * picture and gives out the view that ConvertPixels reads or writes. Single values are tested
 * against known numbers first. ConvertPixel then serves as the measure for whole rows, compressed
 * formats are judged by a round trip and by blocks written out by hand, and at the end come
 * formats that must be refused.
 */
#include <bit>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <vector>

#include "platform/graphics/Pixels.h"

namespace platform {

namespace {

// Each of these stores a pixel in one to four whole bytes, which Image::At and Image::Set depend
// on.
constexpr PixelCode Plain[] = {PixelCode::R8G8B8,   PixelCode::A8R8G8B8, PixelCode::X8R8G8B8, PixelCode::R5G6B5,
                               PixelCode::X1R5G5B5, PixelCode::A1R5G5B5, PixelCode::A4R4G4B4, PixelCode::A8,
                               PixelCode::X4R4G4B4, PixelCode::V8U8,     PixelCode::R8G8B8A8, PixelCode::A8B8G8R8,
                               PixelCode::B8G8R8};
// These are stored in blocks of 4 by 4 pixels, so At and Set don't work on them; the tests convert
// them to a plain format before looking at pixels.
constexpr PixelCode Compressed[] = {PixelCode::Dxt1, PixelCode::Dxt2, PixelCode::Dxt3, PixelCode::Dxt4,
                                    PixelCode::Dxt5};

// A picture with its own memory. The code must have a layout, as the constructor follows the
// pointer it finds without a test. The view points into bits: it stays good when an Image is
// moved, since a moved vector keeps its memory, but a copy would still show the pixels of the
// first one.
struct Image {
    Image(PixelCode code, uint32_t width, uint32_t height)
        : layout(*FindPixelLayout(code)), bits(PixelBytes(layout, width, height)) {
        view = {code, width, height, PixelRowBytes(layout, width), bits.data()};
    }
    uint32_t At(uint32_t x, uint32_t y) const {
        uint32_t pixel = 0;
        // Only the bytes of the pixel are copied, and the rest of the word stays zero, so values
        // of narrow formats can be compared as plain numbers.
        std::memcpy(&pixel, view.bits + y * view.pitch + x * layout.bits / 8, layout.bits / 8);
        return pixel;
    }
    void Set(uint32_t x, uint32_t y, uint32_t pixel) {
        std::memcpy(view.bits + y * view.pitch + x * layout.bits / 8, &pixel, layout.bits / 8);
    }

    // Must stay ahead of bits, whose size is computed from it during construction.
    const PixelLayout& layout;
    std::vector<std::byte> bits;
    PixelView view;
};

// Soft shades with a hole in one corner.
Image Shades(uint32_t width, uint32_t height) {
    Image image(PixelCode::A8R8G8B8, width, height);
    for (uint32_t y = 0; y < height; y++) {
        for (uint32_t x = 0; x < width; x++) {
            // Alpha is either 0 or 255, so even a format with one bit of alpha can keep it
            // exactly.
            const uint32_t alpha = x < 2 && y < 2 ? 0 : 255;
            image.Set(x, y, alpha << 24 | (x * 200 / width) << 16 | (y * 200 / height) << 8 | (255 - x * 100 / width));
        }
    }
    return image;
}

TEST(Pixels, ChannelsAreRescaled) {
    const auto convert = [](PixelCode from, uint32_t value, PixelCode to) {
        return ConvertPixel(*FindPixelLayout(from), value, *FindPixelLayout(to));
    };
    EXPECT_EQ(convert(PixelCode::X1R5G5B5, 0x7FFF, PixelCode::A8R8G8B8), 0xFFFFFFFF);
    // Half alpha rounds up to the single bit, and red fills its five: 1 11111 00000 00000 is FC00.
    EXPECT_EQ(convert(PixelCode::A8R8G8B8, 0x80FF0000, PixelCode::A1R5G5B5), 0xFC00u);
    EXPECT_EQ(convert(PixelCode::A8R8G8B8, 0x12345678, PixelCode::R8G8B8A8), 0x34567812u);
    EXPECT_EQ(convert(PixelCode::A8R8G8B8, 0x12345678, PixelCode::B8G8R8), 0x785634u);
    // A channel that the source lacks reads as black for a colour and, as the next line shows, as
    // opaque for alpha.
    EXPECT_EQ(convert(PixelCode::A8, 0x40, PixelCode::A4R4G4B4), 0x4000u);
    EXPECT_EQ(convert(PixelCode::R5G6B5, 0x1234, PixelCode::A8), 0xFFu);
    // A value that went through more bits comes back as it was.
    for (uint32_t value = 0; value < 0x10000; value++) {
        ASSERT_EQ(
            convert(PixelCode::A8R8G8B8, convert(PixelCode::R5G6B5, value, PixelCode::A8R8G8B8), PixelCode::R5G6B5),
            value);
    }
}

// Whole rows are converted faster than single pixels, and yield the same.
TEST(Pixels, RowsAgreeWithSinglePixels) {
    for (const PixelCode from : Plain) {
        // 61 is odd, so a conversion that takes pixels in groups of two, four or eight has some
        // left over at the end of each row.
        Image source(from, 61, 3);
        uint32_t seed = 1;
        for (std::byte& byte : source.bits)
            byte = static_cast<std::byte>((seed = seed * 1103515245 + 12345) >> 16);
        for (const PixelCode to : Plain) {
            Image target(to, 61, 3), stretched(to, 122, 6);
            ASSERT_TRUE(ConvertPixels(source.view, target.view));
            // A target of twice the size gets each source pixel as a block of two by two,
            // unblended: source 5, 1 must turn up at 11, 2.
            ASSERT_TRUE(ConvertPixels(source.view, stretched.view));
            for (uint32_t i = 0; i < 61 * 3; i++) {
                const uint32_t x = i % 61, y = i / 61;
                const uint32_t wanted = ConvertPixel(source.layout, source.At(x, y), target.layout);
                ASSERT_EQ(target.At(x, y), wanted) << static_cast<uint32_t>(from) << " " << static_cast<uint32_t>(to);
                ASSERT_EQ(stretched.At(2 * x + 1, 2 * y), wanted);
            }
        }
    }
}

TEST(Pixels, CompressedFormatsKeepThePicture) {
    const Image picture = Shades(22, 13);  // no whole blocks
    for (const PixelCode code : Compressed) {
        Image packed(code, 22, 13), back(PixelCode::A8R8G8B8, 22, 13), other(PixelCode::R8G8B8A8, 22, 13);
        ASSERT_TRUE(ConvertPixels(picture.view, packed.view));
        ASSERT_TRUE(ConvertPixels(packed.view, back.view));
        ASSERT_TRUE(ConvertPixels(packed.view, other.view));
        double sum = 0;
        for (uint32_t i = 0; i < 22 * 13; i++) {
            const uint32_t found = back.At(i % 22, i / 22), wanted = picture.At(i % 22, i / 22);
            EXPECT_EQ(found >> 24, wanted >> 24) << i;
            // Both targets are decoded from the same blocks, so they may differ only in channel
            // order: AARRGGBB turned left by 8 bits is RRGGBBAA.
            EXPECT_EQ(other.At(i % 22, i / 22), std::rotl(found, 8)) << i;
            // Colours are compared only where the picture is opaque, because a block need not keep
            // the colour of a transparent pixel.
            for (int shift = 0; shift < 24 && wanted >> 24; shift += 8) {
                const int difference =
                    static_cast<int>(found >> shift & 0xFF) - static_cast<int>(wanted >> shift & 0xFF);
                sum += difference * difference;
            }
        }
        // The root of the mean square over all 22 * 13 * 3 colour values, so a few bad pixels are
        // forgiven but not a shifted or swapped picture.
        EXPECT_LT(std::sqrt(sum / (22 * 13 * 3)), 12) << static_cast<uint32_t>(code);
    }
}

TEST(Pixels, BlocksAreReadAsTheyAreStored) {
    // Red and blue with what lies between, row by row; then the kind with a hole.
    const uint8_t opaque[8] = {0x00, 0xF8, 0x1F, 0x00, 0x00, 0x55, 0xAA, 0xFF};
    // The order of the two colours picks the kind. Here 001F is below F800, so index 2 is the even
    // mix, 7F007F, and index 3 is the hole; with the larger one first, both are mixes by thirds.
    const uint8_t holed[8] = {0x1F, 0x00, 0x00, 0xF8, 0x00, 0x55, 0xAA, 0xFF};
    // The alpha ends are 200 and 100, and the next three bytes hold the indices 0 to 7 for the
    // first eight pixels. Row 1 thus begins with index 4: (4 * 200 + 3 * 100) / 7 = 157, which is
    // 9D.
    const uint8_t soft[16] = {200, 100, 0x88, 0xC6, 0xFA, 0, 0, 0, 0x00, 0xF8, 0x1F, 0x00, 0, 0, 0, 0};
    const struct {
        PixelCode code;
        const uint8_t* block;
        uint32_t rows[4];
    } cases[] = {
        {PixelCode::Dxt1, opaque, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {PixelCode::Dxt1, holed, {0xFF0000FF, 0xFFFF0000, 0xFF7F007F, 0x00000000}},
        {PixelCode::Dxt5, soft, {0xC8FF0000, 0x9DFF0000, 0xC8FF0000, 0xC8FF0000}},
    };
    for (const auto& [code, block, rows] : cases) {
        Image packed(code, 4, 4), back(PixelCode::A8R8G8B8, 4, 4);
        // The length follows from the format: 8 bytes for Dxt1 and 16 for Dxt5.
        std::memcpy(packed.view.bits, block, packed.bits.size());
        ASSERT_TRUE(ConvertPixels(packed.view, back.view));
        for (uint32_t y = 0; y < 4; y++)
            EXPECT_EQ(back.At(0, y), rows[y]) << y;
    }
}

TEST(Pixels, DepthAndUnknownFormatsAreRefused) {
    // D24S8 does have a layout, or no Image could be made of it, yet it is refused both as source
    // and as target.
    Image depth(PixelCode::D24S8, 4, 4), color(PixelCode::A8R8G8B8, 4, 4);
    EXPECT_FALSE(ConvertPixels(depth.view, color.view));
    EXPECT_FALSE(ConvertPixels(color.view, depth.view));
    EXPECT_EQ(FindPixelLayout(PixelCode::A8R3G3B2), nullptr);
    color.view.code = PixelCode::P8;
    EXPECT_FALSE(ConvertPixels(color.view, depth.view));
}

}  // namespace

}  // namespace platform
