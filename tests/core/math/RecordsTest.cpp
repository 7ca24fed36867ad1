// Matrices, noise, vertex layouts, colours, and the small records beside them.

#include <gtest/gtest.h>

#include "core/BitSet64.h"
#include "core/HashTable.h"
#include "core/IIDArrayRecord.h"
#include "core/PairArray.h"
#include "core/math/Matrix4.h"
#include "core/math/Noise.h"
#include "core/math/RGBAColor.h"
#include "core/math/VertexLayout.h"
#include "tests/core/math/Near.h"

namespace {

// Copies the entries into a vector so that the container matchers can compare them and print both
// sides on failure.
auto Entries(const Matrix4& matrix) {
    return std::vector<float>(std::begin(matrix.m), std::end(matrix.m));
}
// Compares entry by entry with an absolute tolerance of 1e-4, so it suits entries around 1 and
// says little about very small ones.
auto AreNear(const Matrix4& matrix) {
    return testing::Pointwise(testing::FloatNear(1e-4f), Entries(matrix));
}

TEST(MatrixTest, InvertsWhatItMultiplies) {
    Matrix4 turn, move, size, inverse;
    turn.SetEulerRotation({0.3f, -0.7f, 1.9f});
    move.SetTranslation(3, -4, 5);
    size.SetScale(2, 3, 0.5f);
    // The left factor acts first: scale, then turn, then move. That is why row 3 below holds the
    // translation unscaled and unturned.
    const Matrix4 whole = size * turn * move;
    // Invert returns the determinant: 2 * 3 * 0.5 = 3, to which the turn and the move add only a
    // factor of 1.
    EXPECT_NEAR(inverse.Invert(whole), 3, 1e-4);
    EXPECT_THAT(Entries(whole * inverse), AreNear(Matrix4()));
    EXPECT_THAT(whole.Row(3), Near({3, -4, 5}));

    // Here the return value is the reciprocal, 1 / 3. The call deals with the 3x3 part alone, so
    // the translation is cleared from the copy before the two are multiplied.
    EXPECT_NEAR(inverse.InvertRotation3x3(whole), 1 / 3.0, 1e-4);
    Matrix4 rotation = whole;
    rotation.SetRow(3, {0, 0, 0});
    EXPECT_THAT(Entries(rotation * inverse), AreNear(Matrix4()));

    size.SetScale(0.001f, 0.001f, 0.001f);  // small things have such scales
    // The determinant is about 1e-9 here, so a cutoff for singular matrices chosen too large would
    // turn this scale away.
    EXPECT_GT(inverse.Invert(size), 0);
    EXPECT_FLOAT_EQ(inverse.m[5], 1000);
    size.SetScale(1, 0, 1);
    // A determinant of 0 is returned as it is and nothing is divided by it. Entry 5 is then the
    // bare cofactor, 1 * 1 * 1 = 1, so callers must look at the return value before they use the
    // matrix.
    EXPECT_EQ(inverse.Invert(size), 0);
    EXPECT_EQ(inverse.m[5], 1);  // the adjugate
    EXPECT_EQ(inverse.InvertRotation3x3(size), 0);

    inverse.Transpose(whole);
    // With four entries to a row, index 7 is row 1, column 3, and index 13 is row 3, column 1.
    EXPECT_EQ(inverse.m[7], whole.m[13]);
}

TEST(MatrixTest, TurnsTheWayQuaternionsDo) {
    const Vector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    void (Matrix4::*const turns[])(float) = {&Matrix4::SetRotationX, &Matrix4::SetRotationY, &Matrix4::SetRotationZ};
    // The second Euler component turns about z and the third about y, each against the sense of
    // SetAxisAngle, hence the minus signs.
    const Vector eulerAngles[] = {{-0.4f, 0, 0}, {0, 0, -0.4f}, {0, -0.4f, 0}};  // they turn back, the last two swapped
    for (int i = 0; i < 3; i++) {
        Quaternion rotation;
        rotation.SetAxisAngle(axes[i], 0.4f);
        Matrix4 expected, turn, euler;
        expected.FromQuaternion(rotation);
        (turn.*turns[i])(0.4f);
        EXPECT_THAT(Entries(turn), AreNear(expected));
        // A quaternion and its negative describe the same turn, so comparing w also fixes which of
        // the two signs comes back.
        EXPECT_NEAR(turn.ToQuaternion().w, rotation.w, 1e-5);
        euler.SetEulerRotation(eulerAngles[i]);
        EXPECT_THAT(Entries(euler), AreNear(turn)) << i;
    }
}

TEST(MatrixTest, LooksAtATarget) {
    Matrix4 view;
    // The view direction is (0, 0, 1), parallel to the hint, so their cross product is zero and
    // gives no right vector. Row 0 must then fall back to (-1, 0, 0), from which row 2 follows.
    view.LookAt({1, 2, 3}, {1, 2, 8}, {0, 0, 1});  // the hint is of no help here
    EXPECT_THAT(view.Row(0), Near({-1, 0, 0}));
    EXPECT_THAT(view.Row(1), Near({0, 0, 1}));
    EXPECT_THAT(view.Row(2), Near({0, 1, 0}));
    // Eye and target coincide, so there is no direction at all; the rows must still be usable and
    // row 3 must hold the eye.
    view.LookAt({4, 4, 4}, {4, 4, 4}, {0, 0, 1});
    EXPECT_THAT(view.Row(0), Near({-1, 0, 0}));
    EXPECT_THAT(view.Row(3), Near({4, 4, 4}));
}

TEST(NoiseTest, IsSmoothAndTheSameEverywhere) {
    for (const double whole : {-3.0, 0.0, 17.0})
        EXPECT_EQ(Noise1D(whole), 0);
    // -20000.5 lies between whole numbers, yet it has to give exactly what -10000 gives.
    EXPECT_EQ(Noise1D(-20000.5), Noise1D(-10000));
    // NaN is unequal to everything, itself included, so this fails if it leaks through into the
    // result.
    EXPECT_EQ(Noise1D(std::nan("")), 0);
    // Reckoned once by other means.
    EXPECT_NEAR(Noise1D(0.25), -0.073150634765625, 1e-9);
    EXPECT_NEAR(Noise1D(300.75), 0.123687744140625, 1e-9);
    const double x = 5.3;
    // Octave i samples at x * 2^i and is weighted by 2^(-0.5 * i), which gives the weights 1,
    // 0.707 and 0.5.
    const double sum = Noise1D(x) + Noise1D(2 * x) * std::pow(2, -0.5) + Noise1D(4 * x) * 0.5;
    EXPECT_NEAR(FractalNoise(x, 0.5, 2, 3), sum, 1e-12);
    // With 2.25 octaves the steps 0, 1 and 2 all lie below the count and enter in full; the
    // fraction 0.25 then weights the term at 8x.
    EXPECT_NEAR(FractalNoise(x, 0.5, 2, 2.25), sum + Noise1D(8 * x) * std::pow(8, -0.5) * 0.25, 1e-12);
    // A huge count must give the same as 50, which keeps the loop from running a billion times.
    EXPECT_EQ(FractalNoise(x, 0.5, 1.1, 1e9), FractalNoise(x, 0.5, 1.1, 50));
}

TEST(VertexLayoutTest, PlacesTheElementsOfAVertex) {
    const VertexLayout plain = VertexLayout::Decode(0x112);
    EXPECT_EQ(plain.normal, 12u);
    // No diffuse colour is present, so its offset equals that of the next element. An offset alone
    // does not tell whether the element exists.
    EXPECT_EQ(plain.diffuse, 24u);
    EXPECT_EQ(plain.textures[0], 24u);
    EXPECT_EQ(plain.stride, 32u);
    EXPECT_TRUE(plain.isSimple);

    // Two weights, diffuse, the second custom vector, two texture sets, three extra elements.
    const VertexLayout full = VertexLayout::Decode(0x20030248);
    EXPECT_EQ(full.blendWeights, 2u);
    // Position takes 12 bytes and two weights 8, which ends them at 20. Diffuse adds 4, the custom
    // vector 12 and the texture sets 8 each, up to 52. Three single bytes follow, then three
    // 4-byte values from 55 to 67.
    EXPECT_EQ(full.weightEnds[1], 20u);
    EXPECT_EQ(full.diffuse, 20u);
    EXPECT_EQ(full.custom[1], 24u);
    EXPECT_EQ(full.custom[2], 36u);
    EXPECT_EQ(full.textures[1], 44u);
    EXPECT_EQ(full.extraValues, 55u);
    EXPECT_EQ(full.stride, 67u);
    EXPECT_EQ(full.deviceFormat, 0x248u);
    EXPECT_FALSE(full.isSimple);

    // The bit 0x01000000 alone makes 32 bytes, and together with the 32 of format 0x112 it makes
    // 64.
    for (const auto& [format, stride] :
         {std::pair(0x01000112u, 64u), {0x01000000, 32}, {0x012F0000, 256}, {0x01350000, 265}})
        EXPECT_EQ(VertexLayout::Decode(format).stride, stride);
}

TEST(ColorTest, ConvertsToWordsAndHues) {
    RGBAColor color{1, 0.5f, 0, 1};
    // 0.5 * 255 = 127.5 is cut to 127, or 0x7F, not rounded up to 0x80.
    EXPECT_EQ(color.ToARGB(), 0xFFFF7F00u);
    color.FromARGB(0x80FF0000);
    EXPECT_NEAR(color.a, 0.50196, 1e-5);
    // 128 / 255 must come back as 128 although fractions are cut, so a product that lands just
    // below 128 would show here.
    EXPECT_EQ(color.ToARGB(), 0x80FF0000u);
    // The four bytes of each word differ, so swapped channels cannot go unnoticed.
    for (const uint32_t word : {0x00010203u, 0xFEFDFCFBu}) {
        color.FromARGB(word);
        uint8_t bytes[4];
        PackCursor out = PackCursor::ToPack(bytes), in = PackCursor::ToUnPack(bytes);
        EXPECT_TRUE(color.SerializeARGB(out));
        color = {};
        EXPECT_TRUE(color.SerializeARGB(in));
        EXPECT_EQ(color.ToARGB(), word);
        // The four bytes are used up, so another read must report failure.
        EXPECT_FALSE(color.SerializeARGB(in));
    }

    // Hue runs from 0 to 6, a sixth of the circle per unit. For (0.25, 0.5, 0) green leads and the
    // spread is 0.5, so hue is 2 + (0 - 0.25) / 0.5 = 1.5. Greys have no spread and get hue 0.
    struct Case {
        RGBAColor color;
        float hue, saturation, value;
    };
    for (const auto& [rgb, h, s, v] : {
             Case{{1, 0, 0, 1}, 0, 1, 1},
             Case{{1, 0.5f, 0, 1}, 0.5f, 1, 1},
             Case{{0.25f, 0.5f, 0, 1}, 1.5f, 1, 0.5f},
             Case{{0.5f, 1, 0.75f, 1}, 2.5f, 0.5f, 1},
             Case{{0, 0.5f, 1, 1}, 3.5f, 1, 1},
             Case{{0.5f, 0, 1, 1}, 4.5f, 1, 1},
             Case{{1, 0, 0.25f, 1}, 5.75f, 1, 1},
             Case{{0.5f, 0.5f, 0.5f, 1}, 0, 0, 0.5f},
             Case{{0, 0, 0, 1}, 0, 0, 0},
         }) {
        float hue, saturation, value;
        rgb.ToHSV(hue, saturation, value);
        // Exact comparison holds because the inputs and results are fractions that binary floats
        // represent exactly.
        EXPECT_EQ((std::array{hue, saturation, value}), (std::array{h, s, v}));
        for (const float turn : {0.0f, 6.0f, -6.0f}) {
            RGBAColor back;
            back.FromHSV(h + turn, s, v);
            EXPECT_EQ(back, rgb) << h << " " << turn;
        }
    }
}

TEST(InstanceIdTest, TellsItsKind) {
    // The top byte decides the kind; the low digits 5 and 0xFFF make no difference.
    const std::pair<uint64_t, int> kinds[] = {{0, 0},
                                              {0x10ull << 56, 0},
                                              {0x14ull << 56, 0},
                                              {0x11ull << 56 | 5, 1},
                                              {0x12ull << 56 | 0xFFF, 2},
                                              {0x13ull << 56, 3},
                                              {0x20ull << 56, 4},
                                              {0x60ull << 56, 5},
                                              {0xF3ull << 56, 6},
                                              {0x80ull << 56, 6}};
    for (const auto& [id, kind] : kinds)
        EXPECT_EQ(static_cast<int>(ClassifyInstanceId(InstanceID{id})), kind) << std::hex << id;

    EXPECT_EQ(MakeInstanceId(InstanceKind::View, 0xFFE), InstanceID{0x12000000'00000FFE});
    EXPECT_EQ(MakeInstanceId(InstanceKind::Local, 0x1000), InstanceID::Null);
    // From the top: 0x40, the upper half 0x1234 of the last argument, the byte 0xAB, then 7 in the
    // low 32 bits. The lower half 0x5678 is dropped.
    EXPECT_EQ(MakeGroupInstanceId(7, 0xAB, 0x12345678), InstanceID{0x401234AB'00000007});
    EXPECT_EQ(MakeGroupInstanceId(7, 0x100, 0), InstanceID::Null);
    InstanceID group;
    // Only 0x1234 survives: the top byte becomes 0x40 and the low 40 bits are filled with ones.
    EXPECT_TRUE(ToGroupId(InstanceID{0x00123401'00000007}, group));
    EXPECT_EQ(ToString(group), "0x401234FFFFFFFFFF");
    EXPECT_FALSE(ToGroupId(InstanceID::Null, group));
    EXPECT_FALSE(ToGroupId(MakeInstanceId(InstanceKind::Local, 1), group));

    HashTable<InstanceID, int> table;
    EXPECT_TRUE(table.Insert(group, 1));
    EXPECT_TRUE(table.Contains(group));
}

TEST(RecordTest, KeepsEntriesSwitchesAndPairs) {
    IIDArrayRecord record;
    record.id = InstanceID{7};
    for (uint32_t i = 0; i < 9; i++)
        EXPECT_TRUE(record.AddEntry({i, 1, 2, 3, 4, 5, 6}));
    // A 16-byte head and nine entries of seven 32-bit words make 268 bytes. A prefix of 200 ends
    // inside the seventh entry, which starts at 184.
    uint8_t bytes[16 + 9 * 28];
    PackCursor out = PackCursor::ToPack(bytes), in = PackCursor::ToUnPack(bytes);
    EXPECT_TRUE(record.Serialize(out));
    EXPECT_EQ(out.Remaining(), 0);
    IIDArrayRecord back;
    EXPECT_TRUE(back.Serialize(in));
    EXPECT_EQ(back.entries[8][0], 8u);
    in = PackCursor::ToUnPack(std::span(bytes).first(200));
    EXPECT_FALSE(back.Serialize(in));

    BitSet64 set;
    set.Set(63, true);
    set.Set(64, true);
    set.Set(0, true);
    set.Set(0, false);
    EXPECT_EQ(set.bits, 1ull << 63);

    PairArray<int> pairs;
    EXPECT_EQ(pairs.AddUnique(7, 1), 0u);
    EXPECT_EQ(pairs.AddUnique(8, 2), 1u);
    // A known key returns its old index and keeps its old data; the 3 is discarded.
    EXPECT_EQ(pairs.AddUnique(7, 3), 0u);
    EXPECT_EQ(pairs.pairs[0].data, 1);
}

}  // namespace
