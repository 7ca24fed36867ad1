/*
 * Holds an image as a bitmap with directly accessible pixels, and loads, recolours and draws it.
 * Loading from a resource picks a decoder tag and goes on to Load, which lets the decoder registry
 * fill this object. Create starts from an empty image and the default palette, so a palette has to
 * be set after it. Drawing selects the bitmap into a temporary canvas and copies from there.
 */
#include "launcher/winlib/TDib.h"

#include <algorithm>
#include <array>

#include "launcher/winlib/TImageDecoder.h"
#include "launcher/winlib/TMemFile.h"

namespace launcher {

using platform::Color;

namespace {

constexpr int64_t LargestImage = int64_t{1} << 28;  // bytes

// Compares the sum of squared differences of the three colour bytes. On a tie the first entry
// wins: for 0x10, the entries 0x00 and 0x20 both give 256, so the answer is 0. An empty table also
// gives 0, so callers check for that first.
size_t NearestColor(std::span<const Color> colors, Color wanted) {
    const auto distance = [&](Color color) {
        int32_t sum = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const int32_t step =
                static_cast<int32_t>(color >> shift & 0xFF) - static_cast<int32_t>(wanted >> shift & 0xFF);
            sum += step * step;
        }
        return sum;
    };
    const auto nearest =
        std::min_element(colors.begin(), colors.end(), [&](Color a, Color b) { return distance(a) < distance(b); });
    return static_cast<size_t>(nearest - colors.begin());
}

}  // namespace

// The smallest depth that has room for the count: 2 colours take 1 bit, 3 take 4, 17 take 8 and
// 257 take 16.
uint16_t BitsForColors(uint64_t count) {
    for (const uint16_t bits : {1, 4, 8, 16, 24}) {
        if (count <= uint64_t{1} << bits) return bits;
    }
    return 32;
}

bool TDib::Create(int32_t width, int32_t height, uint16_t bits) {
    Clear();
    // Rounds a row up to whole 32-bit units: 3 pixels of 24 bits are 72 bits, which become 12
    // bytes. The 64-bit product cannot overflow, and dividing the limit by the height below keeps
    // the size check from overflowing too.
    const int64_t stride = (int64_t{width} * bits + 31) / 32 * 4;
    if (width < 1 || height < 1 || stride > LargestImage / height) return false;
    const platform::DrawHandle made = platform::CreateBitmap(platform::ImageFormat{{width, height}, bits, {}});
    if (!made) return false;
    section = std::make_unique<TBitmap>(made, true);
    std::vector<Color> colors = platform::PaletteColors(palette.Handle());
    colors.resize(std::min(colors.size(), Colors().size()));
    SetColors(colors);
    return true;
}

void TDib::Clear() {
    section = nullptr;
    palette = TGdiObject(platform::Stock(platform::StockObject::DefaultPalette));
}

bool TDib::LoadResource(const platform::ResourceName& name, const platform::Resources& module) {
    uint32_t tag = image_tag::ResourceBitmap;
    std::span<const std::byte> bytes = module.Bytes("BITMAP", name);
    // The program's tools keep whole bitmap files; others leave the file header away.
    if (bytes.size() >= 2 && bytes[0] == std::byte{'B'} && bytes[1] == std::byte{'M'}) tag = image_tag::Bitmap;
    // An IMAGE entry is tried only if no bitmap has the name. The lookup does not tell its format,
    // so the tag is None.
    if (bytes.empty()) {
        bytes = module.Bytes("IMAGE", name);
        tag = image_tag::None;
    }
    if (bytes.empty()) return false;
    TMemFile stream(bytes);
    return Load(stream, tag);
}

bool TDib::Load(TFile& stream, uint32_t tag) {
    Clear();
    if (TImageDecoderRegistry::Get().Decode(stream, tag, *this)) return true;
    // A decoder may have created the image before it failed, so what it left is dropped.
    Clear();
    return false;
}

std::byte* TDib::PixelAddress(int32_t x, int32_t y) {
    if (x < 0 || y < 0 || x >= Width() || y >= Height()) return nullptr;
    // The top line is stored last: with a height of 10, y = 0 starts 9 strides in. At 4 bits a
    // pixel, x = 5 lies in byte 2 of its row.
    const size_t row = static_cast<size_t>(Height() - 1 - y) * Stride();
    return Pixels().data() + row + static_cast<size_t>(x) * Bits() / 8;
}

void TDib::SetPalette(const TGdiObject& newPalette, bool remap) {
    palette = newPalette;
    std::vector<Color> colors = platform::PaletteColors(palette.Handle());
    const std::vector<Color> before = Colors();
    colors.resize(std::min(colors.size(), before.size()));
    if (colors.empty()) return;
    if (remap && (Bits() == 8 || Bits() == 4)) {
        // Maps old table entries to new ones once, so that each pixel needs just a lookup. Entries
        // past the old table go to 0.
        std::array<std::byte, 256> entries{};
        for (size_t i = 0; i < before.size(); ++i)
            entries[i] = static_cast<std::byte>(NearestColor(colors, before[i]));
        for (std::byte& pixels : Pixels()) {
            const auto both = static_cast<size_t>(pixels);
            // At 4 bits a byte holds two pixels that are mapped apart: if 2 becomes 5 and 10
            // becomes 1, 0x2A becomes 0x51.
            pixels = Bits() == 8 ? entries[both] : (entries[both >> 4] << 4) | entries[both & 15];
        }
    }
    SetColors(colors);
}

void TDib::Draw(TDC& dc, platform::Point at, platform::Size size, platform::Point from, platform::Blit how) const {
    if (!section || from.x < 0 || from.y < 0 || from.x >= Width() || from.y >= Height()) return;
    // Limits the copy to what the image has: from x = 80 in an image 100 wide, a requested width
    // of 50 becomes 20.
    const platform::PixelRect part =
        Intersect(platform::PixelRect::Of(from, size), platform::PixelRect::Of({}, Extent()));
    platform::Canvas source;
    source.Select(Bitmap());
    dc->Copy(platform::PixelRect::Of(at, part.Extent()), source, from, how);
}

void TDib::StretchDraw(TDC& dc, const platform::PixelRect& target, const platform::PixelRect& from,
                       platform::Blit how) const {
    if (!section) return;
    platform::Canvas source;
    source.Select(Bitmap());
    dc->Stretch(target, source, from, how);
}

}  // namespace launcher
