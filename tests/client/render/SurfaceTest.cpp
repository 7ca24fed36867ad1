/*
 * Checks surfaces held in memory and the rectangles that work on them: cutting, locking, filling,
 * blitting, lines and glyphs, then the loading of stored records and the saving of pictures. A
 * SurfaceRect is a view of a part of a surface, and its operations stay inside that part. Most
 * tests use Picture, a Surface that needs no device, and read results as single pixels or as rows
 * of text from Shape; the last two go through DeviceTest. Where channels are rounded, one step of
 * difference is allowed, and a few more after JPEG.
 */
#include "client/render/Font.h"
#include "platform/File.h"
#include "platform/ImageFile.h"
#include "tests/client/render/Device.h"

namespace {

using platform::PixelCode;
using platform::PixelRect;

constexpr RGBAColor White{1, 1, 1, 1}, Clear{0, 0, 0, 0};

struct Picture final : Surface {
    Picture(uint32_t pictureWidth, uint32_t pictureHeight, PixelCode code = PixelCode::A8R8G8B8) {
        // An EXPECT, because the fatal assertions return from the function and can't be used in a
        // constructor.
        EXPECT_TRUE(Create(pictureWidth, pictureHeight, static_cast<uint32_t>(code), true));
    }
    uint32_t At(int32_t x, int32_t y) {
        RGBAColor color;
        EXPECT_TRUE(FullRect().GetPixel(x, y, color));
        return color.ToARGB();
    }
    // The pixels as rows of text: "#" for those that differ from transparent black.
    std::string Shape() {
        std::string shape;
        for (uint32_t y = 0; y < height; y++) {
            for (uint32_t x = 0; x < width; x++)
                shape += At(static_cast<int32_t>(x), static_cast<int32_t>(y)) ? '#' : '.';
            // Line breaks stand between rows only, so expected shapes end without one.
            shape += y + 1 < height ? "\n" : "";
        }
        return shape;
    }
};

TEST(SurfaceRect, IsCutToItsSurface) {
    Picture picture(10, 8);
    EXPECT_EQ(SurfaceRect(picture, PixelRect{-5, 2, 100, 4}).Area(), (PixelRect{0, 2, 10, 4}));
    // A rectangle wholly to the right of the surface becomes its last column and not an empty one.
    EXPECT_EQ(SurfaceRect(picture, PixelRect{50, 0, 60, 8}).Area(), (PixelRect{9, 0, 10, 8}));
    // Four separate numbers name the last column and row as well, so 4 and 5 turn into the
    // exclusive ends 5 and 6.
    EXPECT_EQ(SurfaceRect(picture, 2, 3, 4, 5).Area(), (PixelRect{2, 3, 5, 6}));
    const SurfaceRect part(picture, PixelRect{2, 2, 6, 6});
    // Coordinates count from the corner of the outer part: {1, 1, 9, 9} means {3, 3, 11, 11} on
    // the surface and is cut to the part's end at 6.
    EXPECT_EQ(SurfaceRect(part, PixelRect{1, 1, 9, 9}).Area(), (PixelRect{3, 3, 6, 6}));

    // What is drawn outside of a part is cut off.
    SurfaceRect outside(part, PixelRect{4, 0, 9, 2}), copy(outside), whole(picture);
    EXPECT_TRUE(copy.IsEmpty());
    EXPECT_TRUE(outside.Fill(White));
    EXPECT_TRUE(outside.Blit(whole, 0));
    EXPECT_TRUE(whole.Blit(outside, 0));
    EXPECT_TRUE(whole.FillRect(White, {-9, -9, -1, -1}));
    EXPECT_EQ(picture.Shape().find('#'), std::string::npos);

    Picture blocks(8, 8, PixelCode::Dxt1);
    // A compressed surface can't be locked in part, even where the part begins and ends on a block
    // of 4 x 4.
    EXPECT_FALSE(SurfaceRect(blocks, PixelRect{4, 4, 8, 8}).Lock(true));
}

TEST(SurfaceRect, LocksNestInTheirOwnKind) {
    Picture picture(10, 10);
    // Starts the recording of written areas that TakeDirt hands out below.
    picture.CollectDirt();
    SurfaceRect rect(picture, PixelRect{2, 2, 6, 6}), other(picture);
    EXPECT_FALSE(rect.Unlock());
    ASSERT_TRUE(rect.Lock(true));
    // The same rectangle may lock again in the same kind, and needs as many unlocks. Writing under
    // a reading lock is refused, for Fill as well.
    ASSERT_TRUE(rect.Lock(true));
    EXPECT_FALSE(rect.Lock(false));
    EXPECT_FALSE(rect.Fill(White));
    // While one rectangle holds the surface, another can't even read. That still applies after the
    // first of the two unlocks.
    EXPECT_FALSE(other.Lock(true));
    EXPECT_TRUE(rect.Unlock());
    EXPECT_FALSE(other.Lock(false));
    EXPECT_TRUE(rect.Unlock());
    EXPECT_TRUE(rect.IsUnlocked());
    EXPECT_TRUE(picture.TakeDirt().IsEmpty());  // nothing was written
    EXPECT_TRUE(rect.Fill(White));
    // Taking the dirt also empties it, so the second call finds nothing.
    EXPECT_EQ(picture.TakeDirt().Bounds(), rect.Area());
    EXPECT_TRUE(picture.TakeDirt().IsEmpty());
}

TEST(SurfaceRect, BlitsByTheirFlags) {
    // Each case blits a single colour onto opaque blue. Alpha 0.5 is stored as 0x7F, or as 7 of 15
    // in four bits, which reads back as 0x77. In the last case the target has 5 bits each for red
    // and blue: 14 and 17 of 31 come back as 0x73 and 0x8C.
    const struct {
        const char* name;
        PixelCode from, to;
        uint32_t flags;
        // With 0 the formats may still differ: the case "of another depth" has to come out like
        // the one with Convert.
        RGBAColor color;
        float alphaScale;
        uint32_t wanted;  // over a ground of 0xFF0000FF
    } cases[] = {
        {"as it is", PixelCode::A8R8G8B8, PixelCode::A8R8G8B8, 0, {1, 0, 0, 0.5f}, 1, 0x7FFF0000},
        {"scaled alpha",
         PixelCode::A8R8G8B8,
         PixelCode::A8R8G8B8,
         SurfaceRect::ScaleAlpha,
         {1, 0, 0, 1},
         0.5f,
         0x7FFF0000},
        {"scaled alpha of four bits",
         PixelCode::A4R4G4B4,
         PixelCode::A4R4G4B4,
         SurfaceRect::ScaleAlpha,
         {1, 0, 0, 1},
         0.5f,
         0x77FF0000},
        {"converted", PixelCode::R5G6B5, PixelCode::A8R8G8B8, SurfaceRect::Convert, {1, 1, 0, 1}, 1, 0xFFFFFF00},
        {"of another depth", PixelCode::R5G6B5, PixelCode::A8R8G8B8, 0, {1, 1, 0, 1}, 1, 0xFFFFFF00},
        {"half over",
         PixelCode::A8R8G8B8,
         PixelCode::A8R8G8B8,
         SurfaceRect::BlendAlpha,
         {1, 0, 0, 0.5f},
         1,
         0xFF7E0081},
        {"nothing over",
         PixelCode::A8R8G8B8,
         PixelCode::A8R8G8B8,
         SurfaceRect::BlendAlpha,
         {1, 0, 0, 0},
         1,
         0xFF0000FF},
        {"black is left out",
         PixelCode::A8R8G8B8,
         PixelCode::A8R8G8B8,
         SurfaceRect::ColorKey,
         {0, 0, 0, 1},
         1,
         0xFF0000FF},
        {"blended from four bits",
         PixelCode::A4R4G4B4,
         PixelCode::R5G6B5,
         SurfaceRect::BlendAlpha | SurfaceRect::Convert,
         {1, 0, 0, 0.5f},
         1,
         0xFF73008C},
    };
    for (const auto& each : cases) {
        Picture source(4, 4, each.from), target(6, 6, each.to);
        ASSERT_TRUE(source.FullRect().Fill(each.color));
        ASSERT_TRUE(target.FullRect().Fill({0, 0, 1, 1}));
        // The inner 4 x 4 pixels of the target match the source in size, so nothing is stretched,
        // and the border around them shows whether the blit stayed inside.
        SurfaceRect from(source), to(target, PixelRect{1, 1, 5, 5});
        to.SetAlphaScale(each.alphaScale);
        ASSERT_TRUE(to.Blit(from, each.flags)) << each.name;
        const uint32_t found = target.At(1, 1);
        for (int shift = 0; shift < 32; shift += 8) {
            EXPECT_NEAR(found >> shift & 0xFF, each.wanted >> shift & 0xFF, 1) << each.name << std::hex << " " << found;
        }
        EXPECT_EQ(target.At(0, 0), 0xFF0000FF) << each.name;
    }
}

TEST(SurfaceRect, BlitsStretchAndRefuse) {
    Picture small(2, 2), large(4, 4);
    // Only one diagonal is filled. Enlarged twofold, each pixel must become a block of 2 x 2 with
    // no blending between neighbours.
    ASSERT_TRUE(small.FullRect().FillRect(White, {0, 0, 1, 1}));
    ASSERT_TRUE(small.FullRect().FillRect(White, {1, 1, 2, 2}));
    SurfaceRect from(small), to(large);
    ASSERT_TRUE(to.Blit(from, 0));
    EXPECT_EQ(large.Shape(), "##..\n##..\n..##\n..##");
    // Cleared so that the picture of the first blit can't pass for that of the blended one.
    ASSERT_TRUE(large.FullRect().Fill(Clear));
    ASSERT_TRUE(to.Blit(from, SurfaceRect::BlendAlpha));
    EXPECT_EQ(large.Shape(), "##..\n##..\n..##\n..##");

    Picture blocks(8, 8, PixelCode::Dxt1), twin(8, 8, PixelCode::Dxt1), wider(16, 8, PixelCode::Dxt1), plain(8, 8);
    SurfaceRect whole(blocks), same(twin), other(wider), pixels(plain), part(twin, PixelRect{0, 0, 4, 4});
    // Compressed surfaces are copied whole between equals. A different size, a part, a conversion
    // to plain pixels and a fill are all refused.
    EXPECT_TRUE(same.Blit(whole, 0));
    EXPECT_FALSE(other.Blit(whole, 0));
    EXPECT_FALSE(part.Blit(whole, 0));
    EXPECT_FALSE(pixels.Blit(whole, SurfaceRect::Convert));
    EXPECT_FALSE(whole.Fill(White));
}

TEST(SurfaceRect, LinesAndAreas) {
    Picture picture(7, 5);
    SurfaceRect rect(picture);
    // Both ends belong to the line, and each column gets one pixel. The row is half the column
    // with halves rounded up: column 1 is in row 1, column 3 in row 2.
    ASSERT_TRUE(rect.DrawLine(White, 0, 0, 6, 3));
    // A line with equal ends is one pixel.
    ASSERT_TRUE(rect.DrawLine(White, 1, 4, 1, 4));
    EXPECT_EQ(picture.Shape(), "#......\n.##....\n...##..\n.....##\n.#.....");
    ASSERT_TRUE(rect.Fill(Clear));
    // The distance of 4000000000 does not fit into 32 signed bits, and the line must still hit the
    // diagonal exactly.
    ASSERT_TRUE(rect.DrawLine(White, -2000000000, -2000000000, 2000000000, 2000000000));  // from far beyond
    ASSERT_TRUE(rect.DrawLine(White, 100, 0, 200, 4));
    EXPECT_EQ(picture.Shape(), "#......\n.#.....\n..#....\n...#...\n....#..");

    ASSERT_TRUE(rect.Fill({1, 0.5f, 0.25f, 1}));
    // From 0xFFFF7F3F red and alpha are halved to 0x7F, green doubles from 0x7F to 0xFE, and blue
    // stays 0x3F.
    ASSERT_TRUE(rect.Modulate({0.5f, 2, 1, 0.5f}));
    EXPECT_EQ(picture.At(0, 0), 0x7F7FFE3Fu);
    // Bits in the mask are kept and the others inverted: alpha stays 0x7F, and 0x7FFE3F turns into
    // 0x8001C0. The pixel next to the rectangle keeps its value.
    ASSERT_TRUE(rect.SetMaskBits({1, 0, 2, 1}, 0xFF000000));
    EXPECT_EQ(picture.At(1, 0), 0x7F8001C0u);
    EXPECT_EQ(picture.At(2, 0), 0x7F7FFE3Fu);
    RGBAColor color;
    // Column 7 is one past the last, and reading it fails instead of being cut to the edge.
    EXPECT_FALSE(rect.GetPixel(7, 0, color));
    ASSERT_TRUE(rect.Fill({2, -1, 0, 1}));  // no channel spills into another
    EXPECT_EQ(picture.At(0, 0), 0xFFFF0000u);
}

// Two letters: "a" is a full square of 2 x 2, "?" half covered and one wide.
std::vector<uint8_t> FontRecord(bool hasCoverage) {
    std::vector<uint8_t> record;
    const auto add = [&](std::initializer_list<uint32_t> words) {
        for (const uint32_t word : words) {
            record.resize(record.size() + 4);
            std::memcpy(&record[record.size() - 4], &word, 4);
        }
    };
    add({7, 2, 5, 2, 0, 8, hasCoverage});
    // For each letter its width, its code and its left edge in the bitmap: "a" is 2 wide at 0, "?"
    // is 1 wide at 2.
    add({2, 'a', 0, 1, '?', 2});
    if (hasCoverage) {
        // Coverage takes a byte per pixel in rows of 8. Without it each pixel is a bit, and 0xE0
        // sets the first three of a row, so "?" is solid there.
        record.insert(record.end(), {255, 255, 128, 0, 0, 0, 0, 0, 255, 255, 128, 0, 0, 0, 0, 0});
    } else {
        record.insert(record.end(), {0xE0, 0xE0});
    }
    return record;
}

TEST(Font, MeasuresAndDraws) {
    Font font, bits;
    ASSERT_TRUE(font.UnPack(FontRecord(true)) && font.FinishLoad());
    ASSERT_TRUE(bits.UnPack(FontRecord(false)) && bits.FinishLoad());
    std::vector<uint8_t> packed(font.GetPackSize());
    font.Pack(packed);
    EXPECT_EQ(packed, FontRecord(true));
    // The widest line counts, 2 + 2 = 4, not the sum of both.
    EXPECT_EQ(font.TextWidth(u"aa\na?x"), 4u);
    EXPECT_FALSE(font.CanDisplay(u"ax"));
    EXPECT_TRUE(font.CanDisplay(u"a\na"));

    Picture picture(6, 3);
    SurfaceRect rect(picture);
    int32_t advance = 0;
    // Starting at -1, only the right column of "a" is inside, in rows 1 and 2.
    ASSERT_TRUE(rect.DrawGlyph(-1, 1, font, u'a', White, 0, advance));
    ASSERT_TRUE(rect.DrawGlyph(3, 0, bits, u'z', White, SurfaceRect::FixedPitch, advance));  // "?" stands in
    // With a fixed pitch the advance is 5, although "?" is only one pixel wide.
    EXPECT_EQ(advance, 5);
    EXPECT_EQ(picture.Shape(), "...#..\n#..#..\n#.....");
    ASSERT_TRUE(rect.Fill({0, 0, 0, 0.5f}));
    ASSERT_TRUE(rect.DrawGlyph(0, 0, font, u'?', White, SurfaceRect::BlendAlpha, advance));
    EXPECT_EQ(picture.At(0, 0), 0xFF808080u);  // the alpha grew by more than there is room for

    std::vector<uint8_t> broken = FontRecord(true);
    // Byte 12 starts the fourth word, the number of glyphs. The record is then too short for them,
    // which UnPack notices.
    broken[12] = 0xFF;  // glyphs that are not there
    EXPECT_FALSE(Font().UnPack(broken));
    broken = FontRecord(true);
    // Byte 36 starts the tenth word, the left edge of "a". The record can still be read, and the
    // box is checked against the bitmap only in FinishLoad.
    broken[36] = 100;  // a box outside of the bitmap
    Font wild;
    EXPECT_TRUE(wild.UnPack(broken));
    EXPECT_FALSE(wild.FinishLoad());
}

std::vector<uint8_t> SurfaceRecord(uint32_t width, uint32_t height, uint32_t code, const std::vector<uint8_t>& data) {
    // Six words precede the pixels, the last of them their size in bytes.
    const uint32_t words[] = {5, 0, width, height, code, static_cast<uint32_t>(data.size())};
    std::vector<uint8_t> record(sizeof words + data.size());
    std::memcpy(record.data(), words, sizeof words);
    std::copy(data.begin(), data.end(), record.begin() + sizeof words);
    return record;
}

TEST_F(DeviceTest, StoredPicturesBecomePixels) {
    Surface kept;  // without a device a record stays what it is
    // Two pixels of 16 bits with the low byte first: 0xF800 is full red and 0x001F full blue.
    const std::vector<uint8_t> record = SurfaceRecord(2, 1, 23, {0x00, 0xF8, 0x1F, 0x00});
    ASSERT_TRUE(kept.UnPack(record) && kept.FinishLoad());
    std::vector<uint8_t> packed(kept.GetPackSize());
    kept.Pack(packed);
    EXPECT_EQ(packed, record);

    Create();
    // An empty handle stands for failure at either step, unpacking or finishing.
    const auto load = [](const std::vector<uint8_t>& bytes) {
        RefHandle<Surface> surface = RenderDevice::Get()->CreateRenderSurface();
        return surface->UnPack(bytes) && surface->FinishLoad() ? surface : RefHandle<Surface>();
    };
    const RefHandle<Surface> colors = load(record);
    ASSERT_TRUE(colors);
    EXPECT_EQ(colors->Format().Code(), PixelCode::A8R8G8B8);
    EXPECT_EQ(Pixels(*colors), (std::vector<uint32_t>{0xFFFF0000, 0xFF0000FF}));

    const RefHandle<Surface> blocks = load(SurfaceRecord(4, 4, 0x31545844, std::vector<uint8_t>(8)));
    ASSERT_TRUE(blocks);
    EXPECT_EQ(blocks->Format().Code(), PixelCode::Dxt1);
    // A single pixel still takes a whole block of 8 bytes.
    EXPECT_TRUE(load(SurfaceRecord(1, 1, 0x31545844, std::vector<uint8_t>(8))));
    // Four pixels of 16 bits need 8 bytes, and only 2 are there.
    EXPECT_FALSE(load(SurfaceRecord(2, 2, 23, {0, 0})));
    EXPECT_FALSE(load(SurfaceRecord(2, 2, 29, {0, 0})));
    // 65536 * 65536 * 4 is 2^34, which is 0 in 32 bits and would agree with the empty data.
    EXPECT_FALSE(load(SurfaceRecord(0x10000, 0x10000, 21, {})));  // as many bytes as a product of 32 bits would say

    std::vector<std::byte> grey(16 * 16 * 3, std::byte{100});
    std::string file;
    ASSERT_TRUE(platform::EncodeJpeg({16, 16, 3, 48, grey.data()}, 90, file));
    const std::vector<uint8_t> jpeg(file.begin(), file.end());
    // The record gives no size, so the 16 pixels of width come from the JPEG data. An even grey of
    // 100 comes through the compression as 0x64.
    const RefHandle<Surface> photo = load(SurfaceRecord(0, 0, 500, jpeg));
    ASSERT_TRUE(photo);
    EXPECT_EQ(photo->Width(), 16u);
    EXPECT_EQ(Pixels(*photo)[0], 0xFF646464u);
    EXPECT_FALSE(load(SurfaceRecord(0, 0, 500, {jpeg.begin(), jpeg.begin() + 300})));

    RefHandle<Surface> normals = RenderDevice::Get()->CreateRenderSurface();
    // Set before loading, because that is when the heights are turned into directions. load has no
    // place for it, so the steps are written out here.
    normals->SetNormalMap(true);
    ASSERT_TRUE(normals->UnPack(SurfaceRecord(0, 0, 500, jpeg)) && normals->FinishLoad());
    EXPECT_EQ(Pixels(*normals)[0] & 0xFFFFFF, 0x8080FFu);  // flat ground looks up
}

TEST_F(DeviceTest, PicturesAreSavedAndCaptured) {
    D3DRenderDevice& device = Create();
    device.Clear(RenderDevice::ClearTarget, {1, 0.5f, 0, 1}, 1);
    device.Present();
    // The back buffer is black by now, so orange in the capture proves that it shows what was
    // presented.
    device.Clear(RenderDevice::ClearTarget, {0, 0, 0, 1}, 1);
    const RefHandle<Surface> captured = device.CaptureFrontBuffer();
    ASSERT_TRUE(captured);
    const std::string path = testing::TempDir() + "render_cap0.jpg";
    ASSERT_TRUE(captured->SaveJpeg(PString(path)));
    std::string file;
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadWholeFile(path, file));
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(file)), header));
    EXPECT_EQ(header.width, Width);
    std::vector<std::byte> pixels(size_t{Width} * Height * 3);
    ASSERT_TRUE(platform::DecodeJpeg(std::as_bytes(std::span(file)), {Width, Height, 3, Width * 3, pixels.data()}));
    // The decoded bytes run blue, green, red, so red is at 2.
    EXPECT_NEAR(std::to_integer<int>(pixels[2]), 255, 4);
    EXPECT_NEAR(std::to_integer<int>(pixels[1]), 127, 4);
    EXPECT_TRUE(platform::DeleteFile(path));
    // The folder does not exist, and saving reports that instead of passing over it.
    EXPECT_FALSE(captured->SaveJpeg("/nowhere/cap0.jpg"));
}

}  // namespace
