/*
 * Holds one constant table that ties each pixel code to the OpenGL format it is stored in, the
 * order and type of its pixels in memory, and the swizzle used in sampling. Callers walk the whole
 * table or look up one row by its code. Both ways hand out the static rows themselves, so pointers
 * and references to them last as long as the program.
 */
#include "platform/graphics/GlFormat.h"

#include <algorithm>
#include <iterator>

namespace platform {

namespace {

// From an extension that every driver of this version has.
constexpr GLenum CompressedDxt1 = 0x83F1;
constexpr GLenum CompressedDxt3 = 0x83F2;
constexpr GLenum CompressedDxt5 = 0x83F3;

// The identity swizzle. It is a macro because an array member cannot be initialised from another
// array, only from a braced list.
#define GL_PLAIN \
    { GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA }
// The _REV types with GL_BGRA put alpha in the top bits of a word: 0x80FF0000 in A8R8G8B8 is pure
// red with alpha 0x80. A8 is kept in the red channel, and its swizzle hands that to alpha. Several
// codes may share one storage, as Dxt2 and Dxt3 do.
constexpr GlFormat Formats[] = {
    {PixelCode::A8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, GL_PLAIN},
    {PixelCode::X8R8G8B8, GL_RGB8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, GL_PLAIN},
    {PixelCode::R5G6B5, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, GL_PLAIN},
    {PixelCode::A1R5G5B5, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, GL_PLAIN},
    {PixelCode::X1R5G5B5, GL_RGB5, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, GL_PLAIN},
    {PixelCode::A4R4G4B4, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, GL_PLAIN},
    {PixelCode::X4R4G4B4, GL_RGB4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, GL_PLAIN},
    {PixelCode::A8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED}},
    {PixelCode::V8U8, GL_RG8_SNORM, GL_RG, GL_BYTE, {GL_RED, GL_GREEN, GL_ONE, GL_ONE}},
    {PixelCode::Dxt1, CompressedDxt1, 0, 0, GL_PLAIN},
    {PixelCode::Dxt2, CompressedDxt3, 0, 0, GL_PLAIN},
    {PixelCode::Dxt3, CompressedDxt3, 0, 0, GL_PLAIN},
    {PixelCode::Dxt4, CompressedDxt5, 0, 0, GL_PLAIN},
    {PixelCode::Dxt5, CompressedDxt5, 0, 0, GL_PLAIN},
    {PixelCode::D24S8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, GL_PLAIN},
    {PixelCode::D24X8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, GL_PLAIN},
    {PixelCode::D16, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, GL_PLAIN},
};
#undef GL_PLAIN

}  // namespace

std::span<const GlFormat> GlFormats() {
    return Formats;
}

const GlFormat* FindGlFormat(PixelCode code) {
    const auto found =
        std::find_if(std::begin(Formats), std::end(Formats), [code](const GlFormat& f) { return f.code == code; });
    return found == std::end(Formats) ? nullptr : found;
}

}  // namespace platform
