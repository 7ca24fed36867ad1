#pragma once

// What a format code says about pixels, spelled out channel by channel: red, green, blue, alpha.

#include <cstdint>

#include "core/math/RGBAColor.h"
#include "platform/graphics/Pixels.h"

struct PixelFormat {
    // Flags.
    static constexpr uint32_t HasColor = 1;
    static constexpr uint32_t HasAlpha = 2;  // or depth, which then stands under alpha
    static constexpr uint32_t IsCompressed = 4;
    static constexpr uint32_t IsSigned = 8;
    static constexpr uint32_t IsFile = 16;  // the data are a file of their own and may have any size
    // Stored pictures that are JPEG files.
    static constexpr uint32_t JpegCode = 500;

    uint32_t code = 0;
    uint32_t flags = 0;
    uint32_t fourCC = 0;  // of compressed formats
    uint32_t bits = 0;    // a pixel
    uint32_t masks[4] = {};
    uint8_t bitCounts[4] = {};
    uint8_t shifts[4] = {};
    uint32_t maxima[4] = {};

    PixelFormat() = default;
    explicit PixelFormat(uint32_t formatCode) { (void)SetFormat(formatCode); }
    explicit PixelFormat(platform::PixelCode formatCode) : PixelFormat(static_cast<uint32_t>(formatCode)) {}

    // False for a code that nobody draws with; everything is 0 then.
    [[nodiscard]] bool SetFormat(uint32_t formatCode);
    // Bit counts, shifts and maxima from the masks.
    void Describe();

    platform::PixelCode Code() const { return static_cast<platform::PixelCode>(code); }
    uint64_t ByteSize(uint32_t width, uint32_t height) const { return uint64_t{width} * height * bits / 8; }
};

// One pixel in another format. False between formats of which one is compressed.
[[nodiscard]] bool ConvertColor32(const PixelFormat& from, uint32_t value, const PixelFormat& to, uint32_t& out);
[[nodiscard]] bool ConvertColor16(const PixelFormat& from, uint32_t value, const PixelFormat& to, uint16_t& out);

// In A8R8G8B8. Channels that are no part of the way from 0 to 1 take its end.
uint32_t PackClamped(RGBAColor color);
