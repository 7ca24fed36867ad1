// Bitmap files: with palettes, with whole colours, with masks for 16 and 32 bits, and packed ones of 8 bits.

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "launcher/winlib/TImageDecoder.h"
#include "platform/win/MessageBox.h"

namespace launcher {

namespace {

constexpr size_t FileHeaderSize = 14;
constexpr size_t CoreHeaderSize = 12;
constexpr size_t InfoHeaderSize = 40;

// A run of 2 bytes makes up to 255 pixels, which is 127.5 for each byte, rounded up.
constexpr size_t LargestRatio = 128;  // of packed pixels to the bytes that they take

enum class Packing : uint32_t { None = 0, Rle8 = 1, Rle4 = 2, Masks = 3 };

// Reads the file from front to back. The position never passes the end, so Rest can always cut its
// span.
class Source {
public:
    explicit Source(std::span<const std::byte> all) : all(all) {}

    template <class Number>
    Number Take() {
        // When too few bytes are left the number stays 0, and the remaining bytes are used up all
        // the same. Callers notice through values that 0 makes invalid, such as a width or a
        // depth.
        Number value{};
        const std::span<const std::byte> bytes = TakeBytes(sizeof value);
        if (bytes.size() == sizeof value) std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
    // What is there, at most.
    std::span<const std::byte> TakeBytes(size_t count) {
        const std::span<const std::byte> taken = Rest().subspan(0, std::min(count, Rest().size()));
        position += taken.size();
        return taken;
    }
    std::span<const std::byte> Rest() const { return all.subspan(position); }
    void Seek(size_t to) { position = std::min(to, all.size()); }

private:
    std::span<const std::byte> all;
    size_t position = 0;
};

struct Header {
    int32_t width = 0;
    int32_t height = 0;
    uint16_t bits = 0;
    Packing packing = Packing::None;
    size_t colorCount = 0;
    size_t colorSize = 4;

    // Rows are padded to whole groups of 4 bytes: 5 pixels of 24 bits are 120 bits, (120 + 31) /
    // 32 is 4, so 16 bytes.
    size_t Stride() const { return (static_cast<size_t>(width) * bits + 31) / 32 * 4; }
};

// Runs that lead out of the image are cut; data that end early leave the rest as it is.
void UnpackRle8(Source& source, TDib& image) {
    const auto width = static_cast<size_t>(image.Width()), height = static_cast<size_t>(image.Height());
    const std::span<std::byte> pixels = image.Pixels();
    // Here x never exceeds the width, which keeps width - x below from wrapping around. A y beyond
    // the height ends the loop before a row is written.
    size_t x = 0, y = 0;
    while (y < height && source.Rest().size() >= 2) {
        const auto count = source.Take<uint8_t>();
        const auto value = source.Take<uint8_t>();
        std::byte* const row = pixels.data() + y * image.Stride();
        if (count > 0) {
            // With a width of 10 and x at 8, a run of 5 fills two pixels and leaves x at 10. Later
            // runs of this row then write nothing.
            const size_t end = std::min(x + count, width);
            if (x < end) std::fill(row + x, row + end, std::byte{value});
            x = end;
            continue;
        }
        // After a count of 0 the second byte is a command: 0 ends the row, 1 the image, 2 moves
        // right and onward by the next two bytes, and a larger one announces that many plain
        // pixels.
        switch (value) {
            case 0:
                x = 0;
                ++y;
                break;
            case 1: return;
            case 2:
                x = std::min<size_t>(x + source.Take<uint8_t>(), width);
                y += source.Take<uint8_t>();
                break;
            default: {
                const std::span<const std::byte> run = source.TakeBytes(value);
                // Plain pixels fill an even number of bytes, so a run of 3 has one more byte
                // behind it. Left unread, it would be taken for the next count.
                if (value % 2 != 0) source.TakeBytes(1);
                const size_t taken = std::min(run.size(), width - x);
                std::copy_n(run.data(), taken, row + x);
                x += taken;
                break;
            }
        }
    }
}

// The part of a pixel that a mask covers, as a byte.
uint8_t Channel(uint32_t pixel, uint32_t mask) {
    if (mask == 0) return 0;
    const uint32_t most = mask >> std::countr_zero(mask);
    // For the mask 0x7C00 and the pixel 0x4210 the part is 16 of at most 31, which gives 16 * 255
    // / 31 = 131. The 64 bits are needed because a wide mask times 255 would overflow 32.
    return static_cast<uint8_t>(uint64_t{(pixel & mask) >> std::countr_zero(mask)} * 255 / most);
}

// Turns pixels of 16 or 32 bits into 24 bits; masks come in the order red, green, blue. The length
// is checked before the image is created, by dividing, so that a huge height cannot overflow a
// product.
bool ReadMasked(Source& source, const Header& header, const std::array<uint32_t, 3>& masks, TDib& out) {
    const size_t bytes = header.bits / 8;
    if (source.Rest().size() / header.Stride() < static_cast<size_t>(header.height)) return false;
    if (!out.Create(header.width, header.height, 24)) return false;
    // The first row in the file belongs to the highest y.
    for (int32_t y = header.height - 1; y >= 0; --y) {
        const std::span<const std::byte> row = source.TakeBytes(header.Stride());
        std::byte* to = out.PixelAddress(0, y);
        for (size_t x = 0; x < static_cast<size_t>(header.width); ++x) {
            uint32_t pixel = 0;
            std::memcpy(&pixel, row.data() + x * bytes, bytes);
            // Masks are taken from last to first because a pixel of 24 bits is stored as blue,
            // green, red.
            for (const uint32_t mask : {masks[2], masks[1], masks[0]})
                *to++ = std::byte{Channel(pixel, mask)};
        }
    }
    return true;
}

// Reads either the short header with its 16-bit sizes or the longer one, and leaves the source at
// the masks or the palette. Negative heights are refused, as are sizes of 0, which also catches a
// header that is cut short.
bool ReadHeader(Source& source, Header& header) {
    const auto size = source.Take<uint32_t>();
    uint32_t colors = 0;
    if (size == CoreHeaderSize) {
        header.width = source.Take<uint16_t>();
        header.height = source.Take<uint16_t>();
        source.Take<uint16_t>();
        header.bits = source.Take<uint16_t>();
        header.colorSize = 3;
    } else {
        header.width = source.Take<int32_t>();
        header.height = source.Take<int32_t>();
        source.Take<uint16_t>();
        header.bits = source.Take<uint16_t>();
        header.packing = static_cast<Packing>(source.Take<uint32_t>());
        source.TakeBytes(12);
        colors = source.Take<uint32_t>();
        source.Take<uint32_t>();
        // With masks the rest of a longer header stays unread, because DecodeBitmap takes the
        // three masks from exactly there.
        if (size > InfoHeaderSize && header.packing != Packing::Masks) source.TakeBytes(size - InfoHeaderSize);
    }
    // A count of 0 stands for the full palette, 16 colours at 4 bits. Deeper images get no palette
    // here, whatever the header says.
    if (header.bits <= 8) header.colorCount = colors == 0 ? size_t{1} << header.bits : std::min<size_t>(colors, 256);
    const bool knownDepth = header.bits == 1 || header.bits == 4 || header.bits == 8 || header.bits == 16 ||
                            header.bits == 24 || header.bits == 32;
    return knownDepth && header.width >= 1 && header.height >= 1;
}

// Follows the order of the file: header, masks, palette, pixels. Each step starts where the one
// before stopped, until the offset, if there is one, sets the place of the pixels.
bool DecodeBitmap(std::span<const std::byte> file, TDib& out) {
    Source source(file);
    if (source.Take<uint16_t>() != 0x4D42) return false;
    source.TakeBytes(8);
    const auto offset = source.Take<uint32_t>();
    Header header;
    if (!ReadHeader(source, header)) return false;

    // Five bits for each colour, which hold for 16-bit pixels unless the file brings its own
    // masks.
    std::array<uint32_t, 3> masks{0x7C00, 0x3E0, 0x1F};
    if (header.packing == Packing::Masks) {
        for (uint32_t& mask : masks)
            mask = source.Take<uint32_t>();
    }
    std::vector<platform::Color> colors;
    for (size_t i = 0; i < header.colorCount; ++i) {
        const std::span<const std::byte> entry = source.TakeBytes(header.colorSize);
        if (entry.size() < header.colorSize) return false;
        // Entries are stored as blue, green, red; a fourth byte, if there is one, is ignored.
        colors.push_back(platform::Rgb(static_cast<uint8_t>(entry[2]), static_cast<uint8_t>(entry[1]),
                                       static_cast<uint8_t>(entry[0])));
    }
    // An offset of 0 means that the pixels follow the palette directly, as ResourceBitmapDecoder
    // relies on.
    if (offset != 0) source.Seek(offset);

    if (header.packing == Packing::Masks || header.bits == 16) {
        const bool isMasked = header.bits == 16 || header.bits == 32;
        return isMasked && header.packing != Packing::Rle8 && ReadMasked(source, header, masks, out);
    }
    const bool isPacked = header.packing == Packing::Rle8 && header.bits == 8;
    if (header.packing == Packing::Rle4)
        platform::ShowMessageBox(u"RLE4 Bitmaps are not supported.", u"Bitmap Load Error", platform::message_box::Ok);
    if (!isPacked && header.packing != Packing::None) return false;
    // What the header claims must be there before room is made for it.
    const size_t most = source.Rest().size() * (isPacked ? LargestRatio : 1);
    if (most / header.Stride() < static_cast<size_t>(header.height)) return false;
    if (!out.Create(header.width, header.height, header.bits)) return false;
    // A file may list more colours than its depth can use; the palette is cut to what the new
    // image holds.
    colors.resize(std::min(colors.size(), out.Colors().size()));
    out.SetColors(colors);
    if (isPacked) {
        UnpackRle8(source, out);
    } else {
        // The bytes go over as they lie, so the image has the same row order and padding as the
        // file.
        const std::span<const std::byte> pixels = source.TakeBytes(out.Pixels().size());
        std::copy(pixels.begin(), pixels.end(), out.Pixels().begin());
    }
    out.Changed();
    return true;
}

class BitmapDecoder : public TImageDecoder {
public:
    // A lone 'B' is only a likely start and scores 0.8; both letters score 1.
    double Score(std::span<const std::byte> first) const override {
        if (first.empty() || first[0] != std::byte{'B'}) return 0;
        return first.size() == 1 ? 0.8 : first[1] == std::byte{'M'} ? 1 : 0;
    }
    bool Decode(std::span<const std::byte> first, TFile& stream, TDib& out) const override {
        return DecodeBitmap(ReadAll(first, stream), out);
    }
};

// For bitmaps that are stored without the file header. It puts 14 bytes in front, the two letters
// and zeros, so that DecodeBitmap can read them like a file.
class ResourceBitmapDecoder : public TImageDecoder {
public:
    // Without the letters there is nothing to recognise, so the score is below even the 0 that
    // BitmapDecoder gives for a mismatch.
    double Score(std::span<const std::byte>) const override { return -1; }
    bool Decode(std::span<const std::byte> first, TFile& stream, TDib& out) const override {
        std::vector<std::byte> file(FileHeaderSize);
        file[0] = std::byte{'B'};
        file[1] = std::byte{'M'};
        const std::vector<std::byte> rest = ReadAll(first, stream);
        file.insert(file.end(), rest.begin(), rest.end());
        return DecodeBitmap(file, out);
    }
};

}  // namespace

std::unique_ptr<TImageDecoder> MakeBitmapDecoder() {
    return std::make_unique<BitmapDecoder>();
}

std::unique_ptr<TImageDecoder> MakeResourceBitmapDecoder() {
    return std::make_unique<ResourceBitmapDecoder>();
}

}  // namespace launcher
