/*
 * Encodes a small generated picture as PNG and JPEG, decodes it again and measures the largest
 * difference. Shades supplies rows with gaps between them, while a decoded Picture is packed
 * tightly, and Worst bridges the two layouts. Damaged, cut and falsely labelled files must be
 * refused.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "platform/ImageFile.h"

namespace platform {

namespace {

// Soft shades in three or four channels, with room between the rows.
struct Shades {
    // The view points into bits of this very object, so a Shades must be passed by reference: the
    // view of a copy would still show the original's memory.
    explicit Shades(uint32_t channels) : bits(Pitch * Height) {
        view = {Width, Height, channels, Pitch, bits.data()};
        for (uint32_t y = 0; y < Height; y++) {
            for (uint32_t x = 0; x < Width; x++) {
                // The largest values are 196, 174 and 255, and the smallest of the third is 108,
                // so the cast to a byte loses nothing.
                const uint32_t values[] = {x * 4, y * 6, 255 - x * 3, 200};
                for (uint32_t i = 0; i < channels; i++)
                    At(x, y)[i] = static_cast<std::byte>(values[i]);
            }
        }
    }
    std::byte* At(uint32_t x, uint32_t y) { return view.bits + y * view.pitch + size_t{x} * view.channels; }

    static constexpr uint32_t Width = 50, Height = 30;
    // Rows are 208 bytes apart for either channel count: four channels leave a gap of 8 bytes,
    // three a gap of 58.
    static constexpr size_t Pitch = Width * 4 + 8;
    std::vector<std::byte> bits;
    PictureView view;
};

int Worst(Shades& a, Picture& b) {
    int worst = 0;
    for (uint32_t y = 0; y < b.height; y++) {
        for (uint32_t i = 0; i < b.width * b.channels; i++) {
            // With three channels, i = 7 is channel 1 of pixel 2. The picture must not be larger
            // than the shades, as nothing checks that here.
            const uint32_t x = i / b.channels, channel = i % b.channels;
            const auto found = std::to_integer<int>(b.bits[size_t{y} * b.width * b.channels + i]);
            worst = std::max(worst, std::abs(found - std::to_integer<int>(a.At(x, y)[channel])));
        }
    }
    return worst;
}

// The result only refers to the text, which has to outlive it.
std::span<const std::byte> Bytes(const std::string& text) {
    return std::as_bytes(std::span(text));
}

TEST(ImageFile, PngKeepsEveryPixel) {
    for (const uint32_t channels : {3u, 4u}) {
        Shades shades(channels);
        std::string file;
        Picture picture;
        ASSERT_TRUE(EncodePng(shades.view, file));
        ASSERT_TRUE(DecodePng(Bytes(file), picture));
        EXPECT_EQ(picture.width, Shades::Width);
        EXPECT_EQ(picture.channels, channels);
        EXPECT_EQ(Worst(shades, picture), 0);
        EXPECT_FALSE(DecodePng(Bytes(file).first(file.size() / 2), picture));
    }
}

TEST(ImageFile, JpegComesCloseAndRefusesDamage) {
    Shades shades(3);
    std::string file;
    ASSERT_TRUE(EncodeJpeg(shades.view, 90, file));
    JpegHeader header;
    ASSERT_TRUE(ReadJpegHeader(Bytes(file), header));
    EXPECT_EQ(header.width, Shades::Width);
    EXPECT_EQ(header.height, Shades::Height);
    EXPECT_EQ(header.channels, 3u);
    // The caller provides the memory, sized from the header: 50 * 30 * 3 = 4500 bytes.
    Picture picture{header.width, header.height, 3, std::vector<std::byte>(size_t{header.width} * header.height * 3)};
    ASSERT_TRUE(DecodeJpeg(Bytes(file), picture.View()));
    EXPECT_LE(Worst(shades, picture), 12);

    EXPECT_FALSE(DecodeJpeg(Bytes(file).first(file.size() * 3 / 4), picture.View()));
    EXPECT_FALSE(ReadJpegHeader(Bytes("no picture"), header));
    PictureView tooSmall = picture.View();
    // One row too few for the file. The decoder must compare sizes before writing, or it would run
    // past the end of the view.
    tooSmall.height--;
    EXPECT_FALSE(DecodeJpeg(Bytes(file), tooSmall));

    // A small file that claims a picture of 16,384 x 16,384 costs nobody the memory for it.
    const size_t frame = file.find("\xFF\xC0");
    ASSERT_NE(frame, std::string::npos);
    // Behind the two marker bytes come two of length and one of precision, so height and width
    // start at offset 5. The length is given because the text contains zeros.
    file.replace(frame + 5, 4, std::string("\x40\0\x40\0", 4));
    EXPECT_FALSE(ReadJpegHeader(Bytes(file), header));
}

}  // namespace

}  // namespace platform
