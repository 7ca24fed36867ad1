/*
 * Runs small ps.1.1 programs on a device and compares one drawn pixel with a number worked out by
 * hand. Each program takes the same path: its lines are assembled to words, the words become a
 * shader, a quad is drawn with it, and the pixel at 1, 1 is read from the back buffer. The
 * arithmetic test does this through Run, with vertex colour and constants as input. The texture
 * test binds images for each case and draws for itself, and the colour it finds tells which texel
 * was fetched.
 */
#include "platform/graphics/ShaderAssembler.h"
#include "tests/platform/graphics/Scene.h"

namespace platform {

namespace {

class PixelShader : public Scene {
protected:
    uint32_t Run(const std::string& lines) {
        std::vector<uint32_t> words;
        std::string error;
        EXPECT_TRUE(AssembleShader(ShaderKind::Pixel, "ps.1.1\n" + lines, words, error)) << error;
        const uint32_t shader = device->CreatePixelShader(words);
        EXPECT_NE(shader, 0u);
        device->SetPixelShader(shader);
        // No wanted value of the arithmetic cases equals this background, so a quad that was not
        // drawn cannot pass for a result.
        Fill(0x55555555);
        Draw(Quad({0, 0, 4, 4}, 0x4080C020));
        device->DeletePixelShader(shader);
        return Pixel(1, 1);
    }
};

TEST_F(PixelShader, ArithmeticYieldsItsNumbers) {
    const float constants[2][4] = {{0.25f, 0.5f, 0.75f, 1}, {1, 0, 1, 0.25f}};
    ASSERT_EQ(device->SetPixelConstants(0, constants, 2), GraphicsResult::Ok);
    // Two constants from register 7 on would need c8, but ps.1.1 ends at c7.
    EXPECT_EQ(device->SetPixelConstants(7, constants, 2), GraphicsResult::InvalidCall);
    // v0 is 0.5, 0.75, 0.125, 0.25 in red, green, blue, alpha.
    const struct {
        const char* lines;
        // Results are clamped to 0 to 1 when written to the target: mad gives 0.5 * 0.25 + 1 =
        // 1.125 in red, shown as FF, and 0.75 * 0.5 + 0 = 0.375 in green, shown as 60. cnd takes
        // c0 where r0.a is above 0.5, else c1. In the pair joined by +, alpha gets the red from
        // before the pair, 80 and not 40, since both halves read before either writes.
        uint32_t wanted;
    } cases[] = {
        {"mov r0, v0", 0x4080C020},
        {"mov r0, 1-v0", 0xBF7F3FDF},
        {"mov r0, v0_bias", 0x00004000},
        {"mov r0, v0_bx2", 0x00018000},
        {"mov r0, -v0_bias", 0x40000060},
        {"mov r0, v0.a", 0x40404040},
        {"mov_x2 r0, v0", 0x80FFFF40},
        {"mov_x4 r0, v0", 0xFFFFFF80},
        {"mov_d2 r0, v0", 0x20406010},
        {"add r0, v0, c0", 0xFFC0FFDF},
        {"sub r0, v0, c0", 0x00404000},
        {"mul r0, v0, c0", 0x40206018},
        {"mad r0, v0, c0, c1", 0x80FF60FF},
        {"lrp r0, c0, v0, c1", 0x40DF6058},
        {"dp3 r0, v0, c0", 0x98989898},  // 0.125 + 0.375 + 0.09375
        {"mov r0, v0\ncnd r0, r0.a, c0, c1", 0x40FF00FF},
        {"mov r0, c0\ncnd r0, r0.a, c0, c1", 0xFF4080BF},
        {"add r1, v0, c0\nsub_sat r0, r1, c0", 0x4080C020},  // what lies above 1 in between is kept
        {"mov r0, v0\nmov r0.rgb, c0\n+mov r0.a, r0.r", 0x804080BF},
        {"def c2, 0.5, 0.25, 1, 1\nmov r0, c2", 0xFF8040FF},
    };
    for (const auto& [lines, wanted] : cases) {
        const uint32_t found = Run(lines);
        // One step is allowed for rounding: 0.5 * 255 = 127.5 may end as 7F or 80.
        EXPECT_LE(Difference(found, wanted), 1) << lines << std::hex << " " << found;
    }
}

// Each texture tells which texel was hit: its red grows with the column, its green with the row.
TEST_F(PixelShader, TextureInstructionsHitTheirTexels) {
    std::vector<uint32_t> texels;
    for (uint32_t i = 0; i < 64; i++)
        texels.push_back(0xFF000000 | (i % 8 * 32) << 16 | i / 8 * 32 << 8);
    // A coordinate of 0.3 gives 0.3 * 8 = 2.4, so column 2 and row 2, whose red and green are 2 *
    // 32 = 0x40.
    const auto map = Texture(8, 8, texels);
    const int8_t moves[2] = {127, 127};
    // Signed 127 reads as 1, so texbem adds the matrix diagonal as it is: 0.3 + 0.25 = 0.55 hits
    // column 4, and 0.3 + 0.5 = 0.8 hits row 6.
    const auto bump = Texture({.code = PixelCode::V8U8, .width = 1, .height = 1}, moves, 2);
    const auto colors = Texture(1, 1, {0xC0A06020});  // alpha 0.75, red 0.63, green 0.38, blue 0.13
    const auto dark = Texture(1, 1, {0xFF200000});
    std::shared_ptr<GraphicsImage> cube;
    ASSERT_EQ(device->CreateImage({.width = 1, .height = 1, .isCube = true}, cube), GraphicsResult::Ok);
    for (uint32_t face = 0; face < 6; face++) {
        LockedPixels pixels;
        ASSERT_EQ(GraphicsSurface(cube, 0, face).Lock(pixels, nullptr, LockDiscard), GraphicsResult::Ok);
        const uint32_t texel = 0xFF000000 | (face + 1) * 0x20;
        std::memcpy(pixels.bits, &texel, 4);
        ASSERT_EQ(GraphicsSurface(cube, 0, face).Unlock(), GraphicsResult::Ok);
    }
    for (uint32_t stage = 0; stage < TextureStages; stage++) {
        // The vertices carry a single coordinate set, so every stage has to read set 0.
        device->SetStageState(stage, StageState::CoordinateIndex, 0);
        device->SetStageState(stage, StageState::BumpMatrix00, 0.25f);
        device->SetStageState(stage, StageState::BumpMatrix11, 0.5f);
        device->SetStageState(stage, StageState::BumpLuminanceOffset, 0.5f);
    }
    // All coordinates are 0.3, 0.3, 0, 1, but for those of stage 1 in front of the cube: 1.2, 1.2, 0, 0.
    const float four[16] = {4, 0, 0, 0, 0, 4};
    device->SetTransform(Transform::Texture1, four);
    const struct {
        const char* lines;
        std::shared_ptr<GraphicsImage> first, last;
        // For texm3x3tex, dark becomes -0.75, -1, -1 after _bx2. Its products with the coordinates
        // are about -2.1, -0.5, -0.5, so the vector points to negative x, face 1, blue 0x40.
        uint32_t wanted;
    } cases[] = {
        {"tex t0\nmov r0, t0", map, nullptr, 0xFF404000},
        {"texcoord t0\nmov r0, t0", nullptr, nullptr, 0xFF4D4D00},
        {"texkill t0\nmov r0, c0", nullptr, nullptr, 0x00000000},
        {"tex t0\ntexbem t1, t0\nmov r0, t1", bump, map, 0xFF80C000},
        {"tex t0\ntexbeml t1, t0\nmov r0, t1", bump, map, 0xFF406000},
        {"tex t0\ntexreg2ar t1, t0\nmov r0, t1", colors, map, 0xFFC0A000},
        {"tex t0\ntexreg2gb t1, t0\nmov r0, t1", colors, map, 0xFF602000},
        {"tex t0\ntexm3x2pad t1, t0\ntexm3x2tex t2, t0\nmov r0, t2", colors, map, 0xFF404000},
        {"tex t0\ntexm3x3pad t1, t0_bx2\ntexm3x3pad t2, t0_bx2\ntexm3x3tex t3, t0_bx2\nmov r0, t3", dark, cube,
         0xFF000040},
        {"tex t0\ntexm3x3pad t1, t0\ntexm3x3pad t2, t0\ntexm3x3spec t3, t0, c7\nmov r0, t3", colors, cube, 0xFF000060},
        {"tex t0\ntexm3x3pad t1, t0\ntexm3x3pad t2, t0\ntexm3x3vspec t3, t0\nmov r0, t3", colors, cube, 0xFF000020},
    };
    // The products with colors are about 1.2, 0.3, 0.3. Reflecting this eye there gives -0.44,
    // 0.89, -0.11, which is face 2. texm3x3vspec takes its eye from the fourth coordinates
    // instead, 0, 1, 1, and ends on face 0.
    const float eye[4] = {0, -1, 0, 0};
    ASSERT_EQ(device->SetPixelConstants(7, eye, 1), GraphicsResult::Ok);
    for (const auto& [lines, first, last, wanted] : cases) {
        device->SetTexture(0, first.get());
        for (uint32_t stage = 1; stage < TextureStages; stage++)
            device->SetTexture(stage, last.get());
        device->SetStageState(1, StageState::TransformCount, last == cube ? 4 : 0);
        std::vector<uint32_t> words;
        std::string error;
        ASSERT_TRUE(AssembleShader(ShaderKind::Pixel, std::string("ps.1.1\n") + lines, words, error)) << error;
        const uint32_t shader = device->CreatePixelShader(words);
        device->SetPixelShader(shader);
        std::vector<Vertex> quad = Quad({0, 0, 4, 4}, 0xFFFFFFFF);
        for (Vertex& vertex : quad)
            vertex.set[0] = vertex.set[1] = 0.3f;
        Fill(0);
        Draw(quad);
        EXPECT_LE(Difference(Pixel(1, 1), wanted), 1) << lines << std::hex << " " << Pixel(1, 1);
        device->DeletePixelShader(shader);
    }
}

}  // namespace

}  // namespace platform
