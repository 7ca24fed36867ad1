/*
 * Packs 4x4 pixels into DXT blocks and unpacks them; a pixel is a 32-bit number with its opacity
 * in the top byte, then red, green and blue. Eight bytes hold two end colours and a two-bit choice
 * for each pixel, and in the kinds other than Dxt1 eight bytes of opacity stand before them. The
 * encoder builds its choices with the same Palette and AlphaChoices as the decoder, so a change to
 * either reaches both directions. Numbers are copied as they lie in memory, which fits the format
 * on little-endian machines.
 */
#include "platform/graphics/BlockCompression.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace platform {

namespace {

enum class AlphaKind : uint8_t { OneBit, Explicit, Interpolated };

AlphaKind AlphaOf(PixelCode code) {
    if (code == PixelCode::Dxt1) return AlphaKind::OneBit;
    return code == PixelCode::Dxt2 || code == PixelCode::Dxt3 ? AlphaKind::Explicit : AlphaKind::Interpolated;
}

using Color = std::array<int, 3>;  // red, green, blue

Color Split(uint32_t pixel) {
    return {static_cast<int>(pixel >> 16 & 0xFF), static_cast<int>(pixel >> 8 & 0xFF), static_cast<int>(pixel & 0xFF)};
}

// The top bits are repeated at the bottom so that the range is filled: 31 becomes 255, and 16
// becomes 132.
Color Expand(uint16_t packed) {
    const int red = packed >> 11, green = packed >> 5 & 0x3F, blue = packed & 0x1F;
    return {red << 3 | red >> 2, green << 2 | green >> 4, blue << 3 | blue >> 2};
}

uint16_t Shrink(const Color& color) {
    // Adding 127 rounds to the nearest step: 132 of 255 gives 4219 / 255, which is 16 of 31 again.
    const auto scale = [](int value, int most) { return (std::clamp(value, 0, 255) * most + 127) / 255; };
    return static_cast<uint16_t>(scale(color[0], 31) << 11 | scale(color[1], 63) << 5 | scale(color[2], 31));
}

// The four choices of a block. A first colour not above the second stands, in the small kind, for three colours and
// transparent black.
struct Palette {
    std::array<Color, 4> colors;
    bool hasTransparent;

    Palette(uint16_t first, uint16_t second, AlphaKind alpha)
        : colors{Expand(first), Expand(second)}, hasTransparent(alpha == AlphaKind::OneBit && first <= second) {
        for (int channel = 0; channel < 3; channel++) {
            const int a = colors[0][channel], b = colors[1][channel];
            // With ends 255 and 0, the four-colour form gives 170 and 85 here, the three-colour
            // form 127 and then black.
            colors[2][channel] = hasTransparent ? (a + b) / 2 : (2 * a + b) / 3;
            colors[3][channel] = hasTransparent ? 0 : (a + 2 * b) / 3;
        }
    }
    uint32_t Nearest(const Color& wanted) const {
        uint32_t best = 0;
        int least = INT32_MAX;
        // The transparent entry is left out, so an opaque pixel cannot turn into a hole even if it
        // is black. On a tie the lower index wins.
        for (uint32_t i = 0; i < (hasTransparent ? 3u : 4u); i++) {
            int distance = 0;
            for (int channel = 0; channel < 3; channel++) {
                const int difference = colors[i][channel] - wanted[channel];
                distance += difference * difference;
            }
            if (distance < least) least = distance, best = i;
        }
        return best;
    }
};

std::array<int, 8> AlphaChoices(int first, int second) {
    std::array<int, 8> choices{first, second};
    // The order of the ends selects the form. 255 and 0 give six values between them, from 218
    // down to 36; 0 and 100 give 20, 40, 60 and 80, and the last two places become 0 and 255.
    const int steps = first > second ? 7 : 5;
    for (int i = 1; i < steps; i++)
        choices[i + 1] = ((steps - i) * first + i * second) / steps;
    if (steps == 5) choices[6] = 0, choices[7] = 255;
    return choices;
}

// The two pixels that lie farthest apart along the direction in which the block's colours spread most.
void FindEnds(const uint32_t (&pixels)[16], bool skipTransparent, Color& low, Color& high) {
    float mean[3] = {}, spread[3][3] = {};
    int count = 0;
    const auto isSkipped = [&](uint32_t pixel) { return skipTransparent && pixel >> 24 < 128; };
    for (const uint32_t pixel : pixels) {
        if (isSkipped(pixel)) continue;
        const Color color = Split(pixel);
        for (int i = 0; i < 3; i++)
            mean[i] += static_cast<float>(color[i]);
        count++;
    }
    low = high = {};
    // With every pixel skipped there is no mean to divide out; the ends stay black, and each pixel
    // becomes a hole anyway.
    if (count == 0) return;
    for (float& value : mean)
        value /= static_cast<float>(count);
    for (const uint32_t pixel : pixels) {
        if (isSkipped(pixel)) continue;
        const Color color = Split(pixel);
        for (int i = 0; i < 3; i++) {
            for (int j = 0; j < 3; j++) {
                spread[i][j] += (static_cast<float>(color[i]) - mean[i]) * (static_cast<float>(color[j]) - mean[j]);
            }
        }
    }
    float axis[3] = {0.9f, 1.0f, 0.7f};
    // Multiplying by the spread again and again turns the axis towards the direction of greatest
    // spread. Scaling by the largest part keeps the numbers in range.
    for (int round = 0; round < 8; round++) {
        float next[3], longest = 0;
        for (int i = 0; i < 3; i++) {
            next[i] = spread[i][0] * axis[0] + spread[i][1] * axis[1] + spread[i][2] * axis[2];
            longest = std::max(longest, std::abs(next[i]));
        }
        // In a block of one colour the spread is zero: the start axis stays, nothing is divided by
        // zero, and both ends become that colour.
        if (longest < 1e-3f) break;
        for (int i = 0; i < 3; i++)
            axis[i] = next[i] / longest;
    }
    float least = INFINITY, most = -INFINITY;
    for (const uint32_t pixel : pixels) {
        if (isSkipped(pixel)) continue;
        const Color color = Split(pixel);
        float along = 0;
        for (int i = 0; i < 3; i++)
            along += static_cast<float>(color[i]) * axis[i];
        if (along < least) least = along, low = color;
        if (along > most) most = along, high = color;
    }
}

void EncodeColors(AlphaKind alpha, const uint32_t (&pixels)[16], std::byte* block) {
    const bool hasHoles = alpha == AlphaKind::OneBit &&
                          std::any_of(std::begin(pixels), std::end(pixels), [](uint32_t p) { return p >> 24 < 128; });
    Color low, high;
    FindEnds(pixels, hasHoles, low, high);
    uint16_t ends[2] = {Shrink(high), Shrink(low)};
    // The order of the ends tells the decoder which form it has: with holes the first must not be
    // above the second, without holes it should be. Equal ends stay equal and read as the
    // three-colour form in Dxt1, but Nearest never gives index 3 there, so opaque pixels stay
    // opaque.
    if ((ends[0] > ends[1]) == hasHoles) std::swap(ends[0], ends[1]);
    const Palette palette(ends[0], ends[1], alpha);
    uint32_t choices = 0;
    for (int i = 0; i < 16; i++) {
        const bool isHole = hasHoles && pixels[i] >> 24 < 128;
        // Pixel 0 takes the lowest two bits, pixel 5 bits 10 and 11.
        choices |= (isHole ? 3 : palette.Nearest(Split(pixels[i]))) << 2 * i;
    }
    std::memcpy(block, ends, 4);
    std::memcpy(block + 4, &choices, 4);
}

void EncodeAlpha(AlphaKind kind, const uint32_t (&pixels)[16], std::byte* block) {
    uint64_t bits = 0;
    if (kind == AlphaKind::Explicit) {
        for (int i = 0; i < 16; i++)
            bits |= uint64_t{((pixels[i] >> 24) * 15 + 127) / 255} << 4 * i;
    } else {
        const auto [least, most] = std::minmax_element(std::begin(pixels), std::end(pixels),
                                                       [](uint32_t a, uint32_t b) { return a >> 24 < b >> 24; });
        // Putting the larger first gives the form with six values between. If all are equal the
        // other form applies, and choice 0 is still the exact value.
        const int first = static_cast<int>(*most >> 24), second = static_cast<int>(*least >> 24);
        const std::array<int, 8> choices = AlphaChoices(first, second);
        bits = static_cast<uint64_t>(first | second << 8);
        for (int i = 0; i < 16; i++) {
            const int wanted = static_cast<int>(pixels[i] >> 24);
            const auto nearest = std::min_element(choices.begin(), choices.end(), [&](int a, int b) {
                return std::abs(a - wanted) < std::abs(b - wanted);
            });
            // The ends fill the low 16 bits and each pixel takes three more, the last one bits 61
            // to 63.
            bits |= static_cast<uint64_t>(nearest - choices.begin()) << (16 + 3 * i);
        }
    }
    std::memcpy(block, &bits, 8);
}

}  // namespace

void DecodeBlock(PixelCode code, const std::byte* block, uint32_t (&pixels)[16]) {
    const AlphaKind alpha = AlphaOf(code);
    const std::byte* colors = alpha == AlphaKind::OneBit ? block : block + 8;
    uint16_t ends[2];
    uint32_t choices;
    std::memcpy(ends, colors, 4);
    std::memcpy(&choices, colors + 4, 4);
    const Palette palette(ends[0], ends[1], alpha);

    // All that its pixels can be, but for an opacity of their own.
    uint32_t kinds[4];
    for (uint32_t choice = 0; choice < 4; choice++) {
        const Color& color = palette.colors[choice];
        // In the other kinds the top byte stays zero here, because the opacity is added below with
        // an or. A Dxt1 hole becomes 0 as a whole.
        const bool isOpaque = alpha == AlphaKind::OneBit && !(palette.hasTransparent && choice == 3);
        kinds[choice] = (isOpaque ? 0xFF000000 : 0) | static_cast<uint32_t>(color[0] << 16 | color[1] << 8 | color[2]);
    }
    for (int i = 0; i < 16; i++)
        pixels[i] = kinds[choices >> 2 * i & 3];
    if (alpha == AlphaKind::OneBit) return;

    uint64_t alphaBits;
    std::memcpy(&alphaBits, block, 8);
    if (alpha == AlphaKind::Explicit) {
        // Multiplying by 17 stretches 0..15 over 0..255, so 8 becomes 136 and 15 becomes 255.
        for (int i = 0; i < 16; i++)
            pixels[i] |= static_cast<uint32_t>(alphaBits >> 4 * i & 15) * 17 << 24;
    } else {
        const auto alphas = AlphaChoices(static_cast<int>(alphaBits & 0xFF), static_cast<int>(alphaBits >> 8 & 0xFF));
        for (int i = 0; i < 16; i++)
            pixels[i] |= static_cast<uint32_t>(alphas[alphaBits >> (16 + 3 * i) & 7]) << 24;
    }
}

// The block needs room for 8 bytes in Dxt1 and for 16 in the other kinds.
void EncodeBlock(PixelCode code, const uint32_t (&pixels)[16], std::byte* block) {
    const AlphaKind alpha = AlphaOf(code);
    if (alpha != AlphaKind::OneBit) {
        EncodeAlpha(alpha, pixels, block);
        block += 8;
    }
    EncodeColors(alpha, pixels, block);
}

}  // namespace platform
