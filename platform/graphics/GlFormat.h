#pragma once

// How the hardware keeps each pixel format.

#include <span>

#include "platform/graphics/Gl.h"
#include "platform/graphics/Pixels.h"

namespace platform {

struct GlFormat {
    PixelCode code;
    GLenum stored;
    GLenum order;  // of channels in memory; 0 for compressed formats
    GLenum type;
    GLint swizzle[4];  // what a sample's channels are read from
};

std::span<const GlFormat> GlFormats();
// Null for formats that live in memory only.
const GlFormat* FindGlFormat(PixelCode code);

}  // namespace platform
