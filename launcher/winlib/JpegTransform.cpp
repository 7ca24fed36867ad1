// The transform of Arai, Agui and Nakajima in fixed point, for four rows or columns at a time. The numbers wrap around
// where a damaged file makes them too large.

#include "launcher/winlib/JpegTransform.h"

#include <cmath>
#include <cstring>

namespace launcher {

namespace {

using Four = uint32_t __attribute__((vector_size(16)));
using SignedFour = int32_t __attribute__((vector_size(16)));
using Eight = int16_t __attribute__((vector_size(16)));
using SixteenBytes = uint8_t __attribute__((vector_size(16)));

constexpr int FractionBits = 12;

// Sums of shifted values multiply by a constant of 64ths.
template <int... Shifts>
inline Four Times(Four value) {
    return reinterpret_cast<Four>(reinterpret_cast<SignedFour>(((value << Shifts) + ...)) >> 6);
}
inline Four TimesCos4(Four value) {  // 45: cos(pi / 4)
    return Times<0, 2, 3, 5>(value);
}
inline Four TimesCos2Less6(Four value) {  // 34: cos(pi / 8) - cos(3 pi / 8)
    return Times<1, 5>(value);
}
inline Four TimesCos2And6(Four value) {  // 83: cos(pi / 8) + cos(3 pi / 8)
    return Times<0, 1, 4, 6>(value);
}

inline void Transform(Four (&v)[8]) {
    const Four sum04 = v[0] + v[4], difference04 = v[0] - v[4];
    const Four sum26 = v[2] + v[6], difference26 = TimesCos4((v[2] - v[6]) << 1) - sum26;
    const Four even0 = sum04 + sum26, even3 = sum04 - sum26;
    const Four even1 = difference04 + difference26, even2 = difference04 - difference26;

    const Four sum53 = v[5] + v[3], difference53 = v[5] - v[3];
    const Four sum17 = v[1] + v[7], difference17 = v[1] - v[7];
    const Four odd7 = sum17 + sum53;
    const Four across = difference17 - difference53, along = difference17 + difference53;
    const Four odd6 = TimesCos2And6(across) + TimesCos2Less6(along) - odd7;
    const Four odd5 = TimesCos4((sum17 - sum53) << 1) - odd6;
    const Four odd4 = TimesCos2Less6(across) - TimesCos2And6(along) + odd5;

    v[0] = even0 + odd7;
    v[7] = even0 - odd7;
    v[1] = even1 + odd6;
    v[6] = even1 - odd6;
    v[2] = even2 + odd5;
    v[5] = even2 - odd5;
    v[4] = even3 + odd4;
    v[3] = even3 - odd4;
}

inline void Transpose(const Four* from, Four* to) {
    const Four low01 = __builtin_shufflevector(from[0], from[1], 0, 4, 1, 5);
    const Four high01 = __builtin_shufflevector(from[0], from[1], 2, 6, 3, 7);
    const Four low23 = __builtin_shufflevector(from[2], from[3], 0, 4, 1, 5);
    const Four high23 = __builtin_shufflevector(from[2], from[3], 2, 6, 3, 7);
    to[0] = __builtin_shufflevector(low01, low23, 0, 1, 4, 5);
    to[1] = __builtin_shufflevector(low01, low23, 2, 3, 6, 7);
    to[2] = __builtin_shufflevector(high01, high23, 0, 1, 4, 5);
    to[3] = __builtin_shufflevector(high01, high23, 2, 3, 6, 7);
}

// A row's pixels, from 0 to 255. Shifted left, each lies in the upper half of its number.
inline Eight Pixels(Four left, Four right) {
    constexpr uint32_t Middle = 0x80800;  // grey, and a half to round
    constexpr int ToUpperHalf = 16 - FractionBits;
    const Eight pixels =
        __builtin_shufflevector(reinterpret_cast<Eight>((left + Middle) << ToUpperHalf),
                                reinterpret_cast<Eight>((right + Middle) << ToUpperHalf), 1, 3, 5, 7, 9, 11, 13, 15);
    const Eight black{}, white = black + 255, notBelow = pixels < black ? black : pixels;
    return notBelow > white ? white : notBelow;
}

}  // namespace

uint32_t JpegScaled(uint32_t entry, size_t row, size_t column) {
    const auto factor = [](size_t place) {
        return place == 0 ? 1.0 : std::sqrt(2.0) * std::cos(static_cast<double>(place) * 3.14159265358979323846 / 16);
    };
    return static_cast<uint32_t>(std::lround(entry * factor(row) * factor(column) / 8 * (1 << FractionBits)));
}

void TransformBlock(const JpegBlock& block, uint8_t* out, size_t stride) {
    // halves[0] has the upper four rows of each column, halves[1] the lower four.
    Four halves[2][8];
    for (size_t column = 0; column < 8; ++column) {
        for (size_t half = 0; half < 2; ++half)
            std::memcpy(&halves[half][column], &block[column * 8 + half * 4], sizeof(Four));
    }
    Transform(halves[0]);
    Transform(halves[1]);
    // sides[0] has the left four columns of each row, sides[1] the right four.
    Four sides[2][8];
    for (size_t side = 0; side < 2; ++side) {
        for (size_t half = 0; half < 2; ++half)
            Transpose(&halves[half][side * 4], &sides[side][half * 4]);
    }
    Transform(sides[0]);
    Transform(sides[1]);
    for (size_t row = 0; row < 8; row += 2, out += 2 * stride) {
        const auto upper = reinterpret_cast<SixteenBytes>(Pixels(sides[0][row], sides[1][row]));
        const auto lower = reinterpret_cast<SixteenBytes>(Pixels(sides[0][row + 1], sides[1][row + 1]));
        const SixteenBytes both =
            __builtin_shufflevector(upper, lower, 0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 30);
        std::memcpy(out, &both, 8);
        std::memcpy(out + stride, reinterpret_cast<const uint8_t*>(&both) + 8, 8);
    }
}

}  // namespace launcher
