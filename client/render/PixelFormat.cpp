/*
 * Fills a PixelFormat from the platform's table of pixel layouts and converts single pixels
 * between formats. SetFormat copies the masks, and Describe derives the other channel numbers from
 * them. The conversions look the layouts up again by code, so masks altered by hand do not affect
 * them.
 */
#include "client/render/PixelFormat.h"

#include <algorithm>
#include <bit>

bool PixelFormat::SetFormat(uint32_t formatCode) {
    *this = {};
    // Handled before the table lookup. Bits stay 0, so ByteSize answers 0 for such data.
    if (formatCode == JpegCode) {
        code = formatCode;
        flags = HasColor | IsFile;
        return true;
    }
    const platform::PixelLayout* layout = platform::FindPixelLayout(static_cast<platform::PixelCode>(formatCode));
    if (!layout) return false;
    code = formatCode;
    bits = layout->bits;
    if (layout->IsCompressed()) {
        flags = IsCompressed;
        fourCC = formatCode;
        return true;
    }
    std::copy(std::begin(layout->masks), std::end(layout->masks), masks);
    flags = (masks[0] ? HasColor : 0) | (masks[3] ? HasAlpha : 0);
    if (layout->code == platform::PixelCode::V8U8) flags |= IsSigned;
    Describe();
    return true;
}

void PixelFormat::Describe() {
    for (int i = 0; i < 4; i++) {
        bitCounts[i] = static_cast<uint8_t>(std::popcount(masks[i]));
        // An absent channel gets shift 0, because countr_zero would give 32, too far for the shift
        // below. Mask 0xF800 gives 5 bits, shift 11 and maximum 31.
        shifts[i] = static_cast<uint8_t>(masks[i] ? std::countr_zero(masks[i]) : 0);
        maxima[i] = masks[i] >> shifts[i];
    }
}

bool ConvertColor32(const PixelFormat& from, uint32_t value, const PixelFormat& to, uint32_t& out) {
    const platform::PixelLayout *source = platform::FindPixelLayout(from.Code()),
                                *target = platform::FindPixelLayout(to.Code());
    if (!source || !target || source->IsCompressed() || target->IsCompressed()) return false;
    out = platform::ConvertPixel(*source, value, *target);
    return true;
}

bool ConvertColor16(const PixelFormat& from, uint32_t value, const PixelFormat& to, uint16_t& out) {
    uint32_t pixel;
    if (!ConvertColor32(from, value, to, pixel)) return false;
    // Keeps the low 16 bits, so the target format must not be wider.
    out = static_cast<uint16_t>(pixel);
    return true;
}

uint32_t PackClamped(RGBAColor color) {
    color.ClampLow();
    color.ClampHigh();
    return color.ToARGB();
}
