/*
 * Turns a vertex's format word into byte offsets in one pass, with a running end that each element
 * present moves on by its size. The steps must keep the order in which the elements lie.
 */
#include "core/math/VertexLayout.h"

VertexLayout VertexLayout::Decode(uint32_t format) {
    constexpr uint32_t CustomVectors = 7u << 28;
    constexpr uint32_t PaddedStride = 1u << 24;

    VertexLayout layout;
    layout.format = format;
    layout.deviceFormat = format & DeviceBits;
    const uint32_t position = format & 0xE;
    const uint32_t sets = format >> 8 & 0xF;
    // Weights start at position code 6: 6 gives 6 / 2 - 2 = 1, 8 gives 2.
    layout.blendWeights = position >= 6 ? position / 2 - 2 : 0;
    layout.textureSets = sets <= MostTextureSets ? sets : 0;
    layout.extras = format >> 16 & 0xFF;
    layout.isSimple = layout.extras == 0 && !(format & CustomVectors);

    uint32_t end = position ? 12 : 0;
    const auto place = [&](uint32_t& offset, uint32_t size) {
        offset = end;
        end += size;
    };
    const auto placeIf = [&](uint32_t bit, uint32_t& offset, uint32_t size) { place(offset, format & bit ? size : 0); };

    // Has to run before the weights are placed, while `end` is still where they begin: 16, 20, 24
    // and 28 behind a position.
    for (uint32_t i = 0; i < 4; i++)
        layout.weightEnds[i] = end + 4 * (i + 1);
    place(layout.weights, 4 * layout.blendWeights);
    placeIf(0x10, layout.normal, 12);
    placeIf(0x20, layout.pointSize, 4);
    placeIf(0x40, layout.diffuse, 4);
    placeIf(0x80, layout.specular, 4);
    for (uint32_t i = 0; i < 3; i++)
        placeIf(1u << (28 + i), layout.custom[i], 12);
    for (uint32_t i = 0; i < layout.textureSets; i++)
        place(layout.textures[i], 8);
    place(layout.extraBytes, layout.extras);
    place(layout.extraValues, 4 * layout.extras);

    // An end of 36 pads to 64.
    layout.stride = format & PaddedStride && end < 256 ? (end / 32 + 1) * 32 : end;
    return layout;
}
