#pragma once

// Pixels in memory: what a format code means, and the way from every format to every other.
//
// Uncompressed pixels are little-endian numbers with a mask for each channel. Compressed ones stand in blocks of 4 x 4,
// and a picture's last blocks may reach over its edge. Depth formats have a layout but are never converted.

#include <cstddef>
#include <cstdint>
#include <span>

namespace platform {

// Files, peers and callers carry these numbers.
enum class PixelCode : uint32_t {
    Unknown = 0,
    R8G8B8 = 20,
    A8R8G8B8 = 21,
    X8R8G8B8 = 22,
    R5G6B5 = 23,
    X1R5G5B5 = 24,
    A1R5G5B5 = 25,
    A4R4G4B4 = 26,
    A8R3G3B2 = 29,
    A8 = 28,
    X4R4G4B4 = 30,
    P8 = 41,
    V8U8 = 60,
    D16Lockable = 70,
    D32 = 71,
    D15S1 = 73,
    D24S8 = 75,
    D24X8 = 77,
    D24X4S4 = 79,
    D16 = 80,
    R8G8B8A8 = 240,
    A8B8G8R8 = 241,
    B8G8R8 = 242,
    Dxt1 = 0x31545844,
    Dxt2 = 0x32545844,
    Dxt3 = 0x33545844,
    Dxt4 = 0x34545844,
    Dxt5 = 0x35545844,
};

struct PixelLayout {
    PixelCode code;
    uint32_t bits;      // for each pixel, also where several share a block
    uint32_t masks[4];  // red, green, blue, alpha; depth formats keep their depth under alpha

    bool IsCompressed() const { return static_cast<uint32_t>(code) >= static_cast<uint32_t>(PixelCode::Dxt1); }
    bool IsDepth() const { return code >= PixelCode::D16Lockable && code <= PixelCode::D16; }
    bool HasColor() const { return IsCompressed() || masks[0] != 0; }
    bool HasAlpha() const { return IsCompressed() || (masks[3] != 0 && !IsDepth()); }
};

// Null for a code without pixels of its own.
const PixelLayout* FindPixelLayout(PixelCode code);

// Bytes of one row of pixels or of blocks, and of the whole picture: whole blocks, at least one.
size_t PixelRowBytes(const PixelLayout& layout, uint32_t width);
size_t PixelRowCount(const PixelLayout& layout, uint32_t height);
size_t PixelBytes(const PixelLayout& layout, uint32_t width, uint32_t height);

// One uncompressed pixel in another format: channels are rescaled to the nearest value, a missing alpha is full, a
// missing colour is 0.
uint32_t ConvertPixel(const PixelLayout& from, uint32_t value, const PixelLayout& to);

struct PixelView {
    PixelCode code = PixelCode::Unknown;
    uint32_t width = 0;
    uint32_t height = 0;
    size_t pitch = 0;  // bytes from one row of pixels or blocks to the next
    std::byte* bits = nullptr;
};

// Fills `to` with the whole of `from`, whatever the two formats and sizes; the nearest pixel serves where the sizes
// differ. False for depth formats and codes without pixels.
[[nodiscard]] bool ConvertPixels(const PixelView& from, const PixelView& to);

}  // namespace platform
