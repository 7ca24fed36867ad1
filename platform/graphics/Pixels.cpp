/*
 * Converts pictures between formats and sizes, driven by one table of channel masks. ConvertPixels
 * chooses the way: plain formats go row by row through ConvertPlain, which stretches first and
 * then moves each channel by table lookup. A compressed source is decoded to A8R8G8B8 and, unless
 * that is already the wanted result, sent through ConvertPixels again. A compressed target is
 * first brought to its final size in A8R8G8B8 and then encoded block by block.
 */
#include "platform/graphics/Pixels.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

#include "platform/graphics/BlockCompression.h"

namespace platform {

namespace {

// FindPixelLayout returns pointers into this table, so they stay valid for the whole run. A code
// without a row here, such as P8, cannot be converted. Plain formats need whole bytes for each
// pixel, 1 to 4 of them, because the row functions are chosen by that number.
constexpr PixelLayout Layouts[] = {
    {PixelCode::R8G8B8, 24, {0xFF0000, 0xFF00, 0xFF, 0}},
    {PixelCode::A8R8G8B8, 32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
    {PixelCode::X8R8G8B8, 32, {0xFF0000, 0xFF00, 0xFF, 0}},
    {PixelCode::R5G6B5, 16, {0xF800, 0x7E0, 0x1F, 0}},
    {PixelCode::X1R5G5B5, 16, {0x7C00, 0x3E0, 0x1F, 0}},
    {PixelCode::A1R5G5B5, 16, {0x7C00, 0x3E0, 0x1F, 0x8000}},
    {PixelCode::A4R4G4B4, 16, {0xF00, 0xF0, 0xF, 0xF000}},
    {PixelCode::A8, 8, {0, 0, 0, 0xFF}},
    {PixelCode::X4R4G4B4, 16, {0xF00, 0xF0, 0xF, 0}},
    {PixelCode::V8U8, 16, {0xFF00, 0xFF, 0, 0}},
    {PixelCode::D16Lockable, 16, {0, 0, 0, 0xFFFF}},
    {PixelCode::D32, 32, {0, 0, 0, 0xFFFFFFFF}},
    {PixelCode::D15S1, 16, {0, 0, 0, 0xFFFE}},
    {PixelCode::D24S8, 32, {0, 0, 0, 0xFFFFFF00}},
    {PixelCode::D24X8, 32, {0, 0, 0, 0xFFFFFF00}},
    {PixelCode::D24X4S4, 32, {0, 0, 0, 0xFFFFFF00}},
    {PixelCode::D16, 16, {0, 0, 0, 0xFFFF}},
    {PixelCode::R8G8B8A8, 32, {0xFF000000, 0xFF0000, 0xFF00, 0xFF}},
    {PixelCode::A8B8G8R8, 32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}},
    {PixelCode::B8G8R8, 24, {0xFF, 0xFF00, 0xFF0000, 0}},
    {PixelCode::Dxt1, 4, {}},
    {PixelCode::Dxt2, 8, {}},
    {PixelCode::Dxt3, 8, {}},
    {PixelCode::Dxt4, 8, {}},
    {PixelCode::Dxt5, 8, {}},
};

// Bound by position: the second row of the table has to stay A8R8G8B8, since CanonicalPicture and
// Decompress count on its 4 bytes for each pixel.
const PixelLayout& Canonical = Layouts[1];  // A8R8G8B8

// A channel value of `from` bits as the nearest one of `to` bits. Without bits on the one side it is 0.
constexpr uint32_t Rescale(uint32_t value, int from, int to) {
    if (from == to) return value;
    // Must come before the division, whose divisor would be 0 here. A target width of 0 needs no
    // case, as the quotient then comes out as 0.
    if (from == 0) return 0;
    const uint32_t fromMost = (1u << from) - 1, toMost = (1u << to) - 1;
    // Adding half the divisor rounds to the nearest: 16 of 5 bits becomes (16 * 255 + 15) / 31 =
    // 132 of 8 bits.
    return (value * toMost + fromMost / 2) / fromMost;
}

// Rescale for every pair of widths up to 8 bits and every value.
constexpr auto RescaleTable = [] {
    std::array<std::array<std::array<uint8_t, 256>, 9>, 9> table{};
    for (int from = 0; from <= 8; from++) {
        for (int to = 0; to <= 8; to++) {
            for (uint32_t value = 0; value < (1u << from); value++) {
                table[from][to][value] = static_cast<uint8_t>(Rescale(value, from, to));
            }
        }
    }
    return table;
}();

// What turns one channel of a pixel into its place in another format.
struct ChannelRoad {
    // For green from R5G6B5 to A8R8G8B8, down is 5, mask 0x3F and up 8: pixel 0x07E0 gives 63, the
    // table 255, and the result is 0xFF00. Channels may have at most 8 bits, the limit of the
    // table, which is why depth formats must be turned away earlier. A missing channel gets shifts
    // of 0, because countr_zero would answer 32, too far for a 32-bit shift.
    const uint8_t* table;
    uint32_t mask;
    int down, up;

    ChannelRoad(uint32_t from, uint32_t to)
        : table(RescaleTable[std::popcount(from)][std::popcount(to)].data()),
          mask(from ? from >> std::countr_zero(from) : 0),
          down(from ? std::countr_zero(from) : 0),
          up(to ? std::countr_zero(to) : 0) {}
    uint32_t operator()(uint32_t pixel) const { return uint32_t{table[pixel >> down & mask]} << up; }
};

template <int Bytes>
uint32_t LoadPixel(const std::byte* at) {
    // Only the low bytes are filled, so the rest must start as 0. Copying also allows pixels at
    // odd addresses, as 24-bit ones have.
    uint32_t pixel = 0;
    std::memcpy(&pixel, at, Bytes);
    return pixel;
}

struct PixelRoad {
    ChannelRoad red, green, blue, alpha;
    uint32_t always;  // full alpha where the source has none

    PixelRoad(const PixelLayout& from, const PixelLayout& to)
        : red(from.masks[0], to.masks[0]),
          green(from.masks[1], to.masks[1]),
          blue(from.masks[2], to.masks[2]),
          alpha(from.masks[3], to.masks[3]),
          always(from.masks[3] ? 0 : to.masks[3]) {}

    template <int FromBytes, int ToBytes>
    void Row(const std::byte* from, std::byte* to, uint32_t width) const {
        const PixelRoad road = *this;  // in registers, whatever `to` may point at
        for (uint32_t x = 0; x < width; x++, from += FromBytes, to += ToBytes) {
            const uint32_t pixel = LoadPixel<FromBytes>(from);
            const uint32_t value =
                road.red(pixel) | road.green(pixel) | road.blue(pixel) | road.alpha(pixel) | road.always;
            // Writes just the target's own bytes; a full word would run over the next pixel, or
            // past the row's end, in narrower formats.
            std::memcpy(to, &value, ToBytes);
        }
    }
};

using RowFunction = void (PixelRoad::*)(const std::byte*, std::byte*, uint32_t) const;

template <int FromBytes>
RowFunction RowFunctionTo(uint32_t toBytes) {
    constexpr RowFunction functions[] = {&PixelRoad::Row<FromBytes, 1>, &PixelRoad::Row<FromBytes, 2>,
                                         &PixelRoad::Row<FromBytes, 3>, &PixelRoad::Row<FromBytes, 4>};
    return functions[toBytes - 1];
}

RowFunction FindRowFunction(uint32_t fromBytes, uint32_t toBytes) {
    // Turns two byte counts known only at run time into one of 16 instances of Row, so that the
    // loop over the pixels has fixed sizes. Both counts must be 1 to 4, as nothing checks the
    // index.
    constexpr RowFunction (*functions[])(uint32_t) = {RowFunctionTo<1>, RowFunctionTo<2>, RowFunctionTo<3>,
                                                      RowFunctionTo<4>};
    return functions[fromBytes - 1](toBytes);
}

// Every pixel of a row from the nearest one of another width.
void StretchRow(const std::byte* from, uint32_t fromWidth, std::byte* to, uint32_t toWidth, uint32_t bytes) {
    for (uint32_t x = 0; x < toWidth; x++) {
        // The division comes before the multiplication by bytes, so the offset always falls on a
        // whole pixel. From width 4 to 6, x = 5 reads pixel 20 / 6 = 3; as x stays below toWidth,
        // the result stays below fromWidth.
        std::memcpy(to + size_t{x} * bytes, from + uint64_t{x} * fromWidth / toWidth * bytes, bytes);
    }
}

void ConvertPlain(const PixelView& from, const PixelLayout& fromLayout, const PixelView& to,
                  const PixelLayout& toLayout) {
    const PixelRoad road(fromLayout, toLayout);
    const uint32_t fromBytes = fromLayout.bits / 8, toBytes = toLayout.bits / 8;
    const RowFunction convert = FindRowFunction(fromBytes, toBytes);
    const bool isSame = from.code == to.code;
    // Stays empty when the widths agree, which the loop takes as the sign to skip stretching. It
    // holds pixels of the source format, since stretching comes before conversion.
    std::vector<std::byte> stretched(from.width == to.width ? 0 : size_t{to.width} * fromBytes);
    for (uint32_t y = 0; y < to.height; y++) {
        // Heights are matched as widths are in StretchRow: the quotient is a whole row number
        // before the pitch multiplies it.
        const std::byte* source = from.bits + uint64_t{y} * from.height / to.height * from.pitch;
        std::byte* target = to.bits + y * to.pitch;
        if (!stretched.empty()) {
            StretchRow(source, from.width, stretched.data(), to.width, fromBytes);
            source = stretched.data();
        }
        if (isSame) {
            // Copying also keeps bits that no mask covers, such as the top byte of X8R8G8B8, which
            // the road would write as 0.
            std::memcpy(target, source, size_t{to.width} * toBytes);
        } else {
            (road.*convert)(source, target, to.width);
        }
    }
}

// A whole picture in A8R8G8B8.
struct CanonicalPicture {
    std::vector<uint32_t> pixels;
    // Points into pixels, so pixels has to be declared first to be built first, and the view must
    // not outlive the picture.
    PixelView view;

    CanonicalPicture(uint32_t width, uint32_t height)
        : pixels(size_t{width} * height),
          view{PixelCode::A8R8G8B8, width, height, size_t{width} * 4, reinterpret_cast<std::byte*>(pixels.data())} {}
};

// Calls work(block, x, y) for each block with the place of its first pixel.
template <class Work>
void ForEachBlock(const PixelView& picture, Work&& work) {
    for (uint32_t y = 0; y < picture.height; y += 4) {
        // The pitch counts from one row of blocks to the next, hence y / 4.
        std::byte* block = picture.bits + y / 4 * picture.pitch;
        for (uint32_t x = 0; x < picture.width; x += 4, block += BlockBytes(picture.code))
            work(block, x, y);
    }
}

// Into a picture of the same size in A8R8G8B8.
void Decompress(const PixelView& from, const PixelView& to) {
    ForEachBlock(from, [&](const std::byte* block, uint32_t left, uint32_t top) {
        uint32_t pixels[16];
        DecodeBlock(from.code, block, pixels);
        // A block always decodes to 16 pixels, but only those inside the picture are copied: at
        // width 10 the block at 8 gives 2 columns.
        const uint32_t width = std::min(4u, from.width - left), height = std::min(4u, from.height - top);
        for (uint32_t y = 0; y < height; y++)
            std::memcpy(to.bits + (top + y) * to.pitch + size_t{left} * 4, pixels + 4 * y, size_t{width} * 4);
    });
}

void Compress(const CanonicalPicture& picture, const PixelView& to) {
    ForEachBlock(to, [&](std::byte* block, uint32_t left, uint32_t top) {
        uint32_t pixels[16];
        for (uint32_t i = 0; i < 16; i++) {  // beyond the edge its last pixel repeats
            // At width 10 the block at 8 takes columns 8, 9, 9, 9. The picture must have the size
            // of the target, whose width serves as its row length.
            const uint32_t x = std::min(left + i % 4, to.width - 1), y = std::min(top + i / 4, to.height - 1);
            pixels[i] = picture.pixels[size_t{y} * to.width + x];
        }
        EncodeBlock(to.code, pixels, block);
    });
}

}  // namespace

const PixelLayout* FindPixelLayout(PixelCode code) {
    const auto found = std::find_if(std::begin(Layouts), std::end(Layouts),
                                    [code](const PixelLayout& layout) { return layout.code == code; });
    return found == std::end(Layouts) ? nullptr : found;
}

size_t PixelRowBytes(const PixelLayout& layout, uint32_t width) {
    // A width of 5 takes (5 + 3) / 4 = 2 blocks, and a width of 0 still counts as one.
    if (layout.IsCompressed()) return std::max<size_t>(1, (size_t{width} + 3) / 4) * BlockBytes(layout.code);
    return size_t{width} * layout.bits / 8;
}

size_t PixelRowCount(const PixelLayout& layout, uint32_t height) {
    return layout.IsCompressed() ? std::max<size_t>(1, (size_t{height} + 3) / 4) : height;
}

size_t PixelBytes(const PixelLayout& layout, uint32_t width, uint32_t height) {
    return PixelRowBytes(layout, width) * PixelRowCount(layout, height);
}

// Does for a single pixel what PixelRoad does for rows, calculating instead of looking up. R5G6B5
// 0xF800 becomes A8R8G8B8 0xFFFF0000: red 31 turns into 255, and alpha is full from the start
// because the source has none.
uint32_t ConvertPixel(const PixelLayout& from, uint32_t value, const PixelLayout& to) {
    if (from.code == to.code) return value;
    uint32_t result = from.masks[3] ? 0 : to.masks[3];
    for (int channel = 0; channel < 4; channel++) {
        const uint32_t fromMask = from.masks[channel], toMask = to.masks[channel];
        if (!fromMask || !toMask) continue;
        const uint32_t part = (value & fromMask) >> std::countr_zero(fromMask);
        result |= Rescale(part, std::popcount(fromMask), std::popcount(toMask)) << std::countr_zero(toMask);
    }
    return result;
}

bool ConvertPixels(const PixelView& from, const PixelView& to) {
    const PixelLayout* fromLayout = FindPixelLayout(from.code);
    const PixelLayout* toLayout = FindPixelLayout(to.code);
    if (!fromLayout || !toLayout || fromLayout->IsDepth() || toLayout->IsDepth()) return false;
    // An empty source has no nearest pixel to offer, and stretching from it would read memory that
    // is not there.
    if (!from.width || !from.height || !to.width || !to.height) return false;

    if (fromLayout->IsCompressed()) {
        if (from.code == to.code && from.width == to.width && from.height == to.height) {
            // Blocks are copied as they stand, which avoids the loss of encoding them again. It
            // goes row by row because the two pitches may differ.
            for (size_t row = 0; row < PixelRowCount(*toLayout, to.height); row++) {
                std::memcpy(to.bits + row * to.pitch, from.bits + row * from.pitch, PixelRowBytes(*toLayout, to.width));
            }
            return true;
        }
        if (to.code == Canonical.code && from.width == to.width && from.height == to.height) {
            Decompress(from, to);
            return true;
        }
        const CanonicalPicture picture(from.width, from.height);
        Decompress(from, picture.view);
        // Goes only one call deeper, since the source is now plain. That call does the resizing
        // and, where the target is compressed, the encoding.
        return ConvertPixels(picture.view, to);
    }
    if (toLayout->IsCompressed()) {
        const CanonicalPicture picture(to.width, to.height);
        // Resizing has to happen here, as Compress takes pixels one to one.
        ConvertPlain(from, *fromLayout, picture.view, Canonical);
        Compress(picture, to);
        return true;
    }
    ConvertPlain(from, *fromLayout, to, *toLayout);
    return true;
}

}  // namespace platform
