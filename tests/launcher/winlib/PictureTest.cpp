// Pictures as files: what they show, and that damaged ones are refused without harm.

#include <cstdio>  // before jpeglib.h
#include <cstring>
#include <gtest/gtest.h>
#include <jpeglib.h>
#include <random>

#include "launcher/winlib/TImageDecoder.h"
#include "launcher/winlib/TMemFile.h"
#include "platform/ImageFile.h"
#include "platform/win/MessageBox.h"

namespace launcher {
namespace {

using platform::Rgb;

// Writes each value in size bytes, lowest first: {2, 0x1234} gives 34 12. size may be at most 4,
// as a 32-bit value can't be shifted by 32 or more.
std::string Little(std::initializer_list<std::pair<int, uint32_t>> fields) {
    std::string bytes;
    for (const auto& [size, value] : fields) {
        for (int i = 0; i < size; ++i)
            bytes += static_cast<char>(value >> (8 * i));
    }
    return bytes;
}

// Puts a 14-byte file header and a 40-byte info header before rest, which holds masks or colours
// and then the pixels. File size and pixel offset stay 0, so the loader has to find the pixels
// without them.
std::string BitmapFile(int32_t width, int32_t height, uint32_t bits, uint32_t packing, const std::string& rest) {
    return "BM" +
           Little({{4, 0},
                   {4, 0},
                   {4, 0},
                   {4, 40},
                   {4, static_cast<uint32_t>(width)},
                   {4, static_cast<uint32_t>(height)},
                   {2, 1},
                   {2, bits},
                   {4, packing},
                   {4, 0},
                   {4, 0},
                   {4, 0},
                   {4, bits == 8 ? 3u : 0},
                   {4, 0}}) +
           rest;
}

bool Load(TDib& image, const std::string& file, uint32_t tag = image_tag::None) {
    TMemFile stream(std::as_bytes(std::span(file)));
    return image.Load(stream, tag);
}

// Reads through a canvas, so what counts is what drawing shows; y runs from the top.
platform::Color ColorAt(const TDib& image, int32_t x, int32_t y) {
    platform::Canvas canvas;
    canvas.Select(image.Bitmap());
    return canvas.GetPixel({x, y});
}

const std::string Colors = Little({{4, 0x000000}, {4, 0xFF0000}, {4, 0x0000FF}});  // black, red, blue

TEST(BitmapTest, ReadsEveryKind) {
    const std::string two = Little({{4, 0x0000'0080}, {4, 0}});  // 1 bit: the left pixel of the lower row
    // The old 12-byte header has 16-bit sizes and is followed by colours of three bytes, not four.
    // The length 6 is given because the bytes start with zeros.
    const std::string core = "BM" + Little({{4, 0}, {4, 0}, {4, 0}, {4, 12}, {2, 3}, {2, 2}, {2, 1}, {2, 1}}) +
                             std::string("\0\0\0\0\0\xFF", 6) + two;
    // Red, green and blue at 5, 6 and 5 bits; without masks they have 5 each, and red lies in
    // 0x7C00.
    const std::string masks = Little({{4, 0xF800}, {4, 0x7E0}, {4, 0x1F}});
    // Files store the lower row first. In the packed case 3 1 is a run of three pixels of colour 1
    // and 0 0 ends the row; 0 3 announces three single pixels, 2 2 2, with a 0 to make their count
    // even, and 0 1 ends the image.
    const struct {
        const char* name;
        std::string file;
        platform::Color lower, upper;  // at the left
    } cases[] = {
        {"core header", core, Rgb(255, 0, 0), 0},
        {"8 bits", BitmapFile(3, 2, 8, 0, Colors + Little({{4, 1}, {4, 2}})), Rgb(255, 0, 0), Rgb(0, 0, 255)},
        {"packed", BitmapFile(3, 2, 8, 1, Colors + std::string("\3\1\0\0\0\3\2\2\2\0\0\1", 12)), Rgb(255, 0, 0),
         Rgb(0, 0, 255)},
        {"24 bits", BitmapFile(1, 2, 24, 0, Little({{4, 0xFF0000}, {4, 0xFF}})), Rgb(255, 0, 0), Rgb(0, 0, 255)},
        {"16 bits", BitmapFile(1, 2, 16, 0, Little({{4, 0x7C00}, {4, 0x1F}})), Rgb(255, 0, 0), Rgb(0, 0, 255)},
        {"masks", BitmapFile(1, 2, 16, 3, masks + Little({{4, 0xF800}, {4, 0x1F}})), Rgb(255, 0, 0), Rgb(0, 0, 255)}};
    for (const auto& each : cases) {
        TDib image;
        ASSERT_TRUE(Load(image, each.file)) << each.name;
        EXPECT_EQ(ColorAt(image, 0, 1), each.lower) << each.name;
        EXPECT_EQ(ColorAt(image, 0, 0), each.upper) << each.name;
        TDib plain;
        EXPECT_TRUE(Load(plain, each.file.substr(14), image_tag::ResourceBitmap)) << each.name;
    }
}

TEST(BitmapTest, RefusesWhatIsNotThere) {
    platform::SetBoxAnswerer([](auto, auto, auto) { return platform::BoxAnswer::Ok; });
    TDib image;
    const std::string pixels(64, '\1');
    // Among these, 8 x 9 at 24 bits needs 24 x 9 = 216 bytes and gets 64, and 20000 x 20000 would
    // take 1.2 billion, or 400 million at 8 bits.
    for (const std::string& file :
         {BitmapFile(0, 2, 24, 0, pixels), BitmapFile(2, -2, 24, 0, pixels), BitmapFile(20000, 20000, 24, 0, pixels),
          BitmapFile(20000, 20000, 8, 1, Colors + pixels), BitmapFile(2, 2, 7, 0, pixels),
          BitmapFile(9, 9, 4, 2, pixels), BitmapFile(8, 9, 24, 0, pixels), std::string("BM"), std::string()}) {
        EXPECT_FALSE(Load(image, file));
        EXPECT_FALSE(image);
    }
    // Runs and jumps that lead out of the image
    const std::string wild =
        Colors + std::string("\xFF\1\0\2\xFF\0\xFF\1\0\x20", 10) + std::string(32, '\2') + "\0\2\0\xFF\5\1";
    // Data that overruns is no ground for refusal: FF 01 asks for 255 pixels in a row of 3, and
    // the load still succeeds.
    EXPECT_TRUE(Load(image, BitmapFile(3, 3, 8, 1, wild)));
    platform::SetBoxAnswerer(nullptr);
}

struct JpegKind {
    int across, down;  // how much finer light is than colour
    int restart;       // units between two marks; 0 none
    bool isGrey;
    bool isProgressive;
};

// Makes the JPEG in memory. The order counts: jpeg_set_defaults needs in_color_space, and
// jpeg_set_colorspace resets the sampling factors, so they are set after it; the progression
// depends on the number of components and comes after both.
std::string MakeJpeg(uint32_t width, uint32_t height, const JpegKind& kind) {
    jpeg_compress_struct writer;
    jpeg_error_mgr errors;
    writer.err = jpeg_std_error(&errors);
    jpeg_create_compress(&writer);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&writer, &bytes, &size);
    writer.image_width = width;
    writer.image_height = height;
    writer.input_components = 3;
    writer.in_color_space = JCS_RGB;
    jpeg_set_defaults(&writer);
    jpeg_set_quality(&writer, 92, TRUE);
    if (kind.isGrey) jpeg_set_colorspace(&writer, JCS_GRAYSCALE);
    writer.comp_info[0].h_samp_factor = kind.across;
    writer.comp_info[0].v_samp_factor = kind.down;
    writer.restart_interval = static_cast<unsigned>(kind.restart);
    if (kind.isProgressive) jpeg_simple_progression(&writer);
    jpeg_start_compress(&writer, TRUE);
    std::vector<uint8_t> row(width * 3);
    for (uint32_t y = 0; y < height; ++y) {
        for (uint32_t x = 0; x < width; ++x) {
            row[x * 3] = static_cast<uint8_t>(x * 3);
            row[x * 3 + 1] = static_cast<uint8_t>(120 + 100 * (x / 16 + y / 16) % 2);
            row[x * 3 + 2] = static_cast<uint8_t>(y * 4);
        }
        uint8_t* const rows[] = {row.data()};
        jpeg_write_scanlines(&writer, const_cast<JSAMPARRAY>(rows), 1);
    }
    jpeg_finish_compress(&writer);
    jpeg_destroy_compress(&writer);
    // Copied out first, since jpeg_destroy_compress leaves this buffer to the caller to free.
    std::string file(reinterpret_cast<const char*>(bytes), size);
    std::free(bytes);
    return file;
}

TEST(JpegTest, ShowsWhatThePeerShows) {
    for (const JpegKind& kind :
         {JpegKind{1, 1, 0, false, false}, JpegKind{2, 2, 0, false, false}, JpegKind{2, 1, 3, false, false},
          JpegKind{1, 2, 1, false, false}, JpegKind{2, 2, 0, true, false}}) {
        // Neither 53 nor 37 is a multiple of 8 or 16, so the blocks at the right and lower edges
        // are only partly used.
        const std::string file = MakeJpeg(53, 37, kind);
        TDib image;
        ASSERT_TRUE(Load(image, file));
        platform::Picture peer{53, 37, 3, std::vector<std::byte>(53 * 37 * 3)};
        ASSERT_TRUE(platform::DecodeJpeg(std::as_bytes(std::span(file)), peer.View()));
        // The mean difference per channel is what is limited: 5883 values at 1.5 allow a sum below
        // 8824.5, so single pixels may differ by more.
        int64_t sum = 0;
        for (int32_t y = 0; y < 37; ++y) {
            for (int32_t i = 0; i < 53 * 3; ++i) {
                sum += std::abs(static_cast<int>(image.PixelAddress(0, y)[i]) -
                                static_cast<int>(peer.bits[static_cast<size_t>(y * 53 * 3 + i)]));
            }
        }
        // The peer smooths colour between its samples.
        EXPECT_LT(static_cast<double>(sum) / (53 * 37 * 3), kind.across * kind.down > 1 ? 6 : 1.5)
            << kind.across << kind.down << kind.restart;
    }
    TDib image;
    EXPECT_FALSE(Load(image, MakeJpeg(16, 16, {1, 1, 0, false, true})));
}

TEST(JpegTest, RefusesDamagedFilesWithoutHarm) {
    const std::string file = MakeJpeg(40, 40, {2, 2, 2, false, false});
    TDib image;
    // Stops at least ten bytes short, so a file that lacks only its very end is not judged here;
    // adding to length avoids an unsigned wrap below zero.
    for (size_t length = 0; length + 10 < file.size(); length += 3)
        ASSERT_FALSE(Load(image, file.substr(0, length))) << length;
    std::string huge = file;
    const size_t frame = huge.find("\xFF\xC0");
    // Height and width lie 5 bytes after the start of the mark. 65520 x 65520 pixels just fit in
    // 32 bits as a count, but not at three bytes each.
    huge.replace(frame + 5, 4, "\xFF\xF0\xFF\xF0");
    EXPECT_FALSE(Load(image, huge));
    std::mt19937 chance(3);
    for (int round = 0; round < 4000; ++round) {
        std::string damaged = file;
        for (int i = 0; i < 3; ++i)
            damaged[chance() % damaged.size()] = static_cast<char>(chance());
        // Some changes leave a readable file, so the result is not checked; only getting through
        // counts.
        static_cast<void>(Load(image, damaged));
    }
}

TEST(DibTest, DrawsNoMoreThanItHas) {
    TDib image;
    ASSERT_TRUE(image.Create(4, 3, 24));
    EXPECT_EQ(image.Stride(), 12u);
    std::memset(image.Pixels().data(), 0xFF, image.Pixels().size());
    image.Changed();
    TMemoryDC dc;
    const TBitmap target(platform::CreateBitmap(platform::Size{8, 8}), true);
    dc.SelectObject(target);
    // From {2, 1} a 4 x 3 image has 2 x 2 pixels left, so of the 50 x 50 only {1, 1} to {2, 2} are
    // drawn.
    image.Draw(dc, {1, 1}, {50, 50}, {2, 1});
    EXPECT_EQ(dc->GetPixel({2, 2}), Rgb(255, 255, 255));
    EXPECT_EQ(dc->GetPixel({3, 2}), 0u);
    EXPECT_EQ(dc->GetPixel({2, 3}), 0u);
    image.Draw(dc, {5, 5}, {2, 2}, {4, 0});
    EXPECT_EQ(dc->GetPixel({5, 5}), 0u);
    EXPECT_FALSE(image.Create(1, 0, 24));
    EXPECT_FALSE(image.Create(30000, 30000, 32));
    // 17 colours are one too many for 4 bits.
    EXPECT_EQ(BitsForColors(17), 8);
}

}  // namespace
}  // namespace launcher
