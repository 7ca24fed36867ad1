/*
 * Draws small shapes through the graphics device, reads the pixels back and compares them with
 * colours worked out from the blending, lighting and sampling formulas. Colours are written as
 * alpha, red, green, blue, one byte each. A state set on the device stays until it is changed, so
 * later steps of a test build on earlier ones, and some tests must reset things between cases.
 * Small tolerances allow for rounding, while tests of position ask for exact pixels.
 */
#include "tests/platform/graphics/Scene.h"

namespace platform {

namespace {

// Which pixels of a picture have a colour: the rectangle around them, when all inside it have it.
PixelRect Find(const std::vector<uint32_t>& pixels, uint32_t width, uint32_t color) {
    PixelRect found;
    size_t count = 0;
    for (size_t i = 0; i < pixels.size(); i++) {
        if (pixels[i] != color) continue;
        // With a width of 256, index 266 is x = 10, y = 1. Right and bottom edges are exclusive,
        // hence the + 1.
        const auto x = static_cast<int32_t>(i % width), y = static_cast<int32_t>(i / width);
        found = Around(found, {x, y, x + 1, y + 1});
        count++;
    }
    // Stray pixels or holes make the surrounding rectangle larger than the count. Two pixels at
    // opposite corners of a 2 by 2 square, for example, count 2 against an area of 4.
    EXPECT_EQ(count, static_cast<size_t>(found.Width()) * static_cast<size_t>(found.Height()));
    return found;
}

TEST_F(Scene, QuadFillsExactlyItsPixels) {
    const PixelRect rect{10, 20, 110, 70};
    Fill(0xFF000000);
    Draw(Quad(rect, 0xFFFF8040));
    EXPECT_EQ(Find(Read(device->BackBuffer()), Width, 0xFFFF8040), rect);

    std::shared_ptr<GraphicsImage> image;
    ASSERT_EQ(device->CreateImage({.width = 256, .height = 128, .use = ImageDescription::Use::RenderTarget}, image),
              GraphicsResult::Ok);
    const GraphicsSurface target(image);
    ASSERT_EQ(device->SetRenderTarget(target, {}), GraphicsResult::Ok);
    // The size is kept in step with the render target by hand, here and when the back buffer
    // returns below.
    targetSize = {256, 128};
    Fill(0xFF000000);
    Draw(Quad(rect, 0xFFFF8040));
    EXPECT_EQ(Find(Read(target), 256, 0xFFFF8040), rect);

    // What was drawn into a texture is not turned over when it is drawn with.
    ASSERT_EQ(device->SetRenderTarget(device->BackBuffer(), device->DepthBuffer()), GraphicsResult::Ok);
    targetSize = {Width, Height};
    Fill(0xFF000000);
    // The image is bound as a texture only after it has stopped being the render target, as
    // reading and writing one image in the same draw gives no defined result.
    device->SetTexture(0, image.get());
    device->SetStageState(0, StageState::ColorOperation, Word(TextureOperation::SelectArgument1));
    // The quad is as large as the image, so each texel lands on its own pixel and the same
    // rectangle must come back. A picture turned over would show it at rows 58 to 108, since 128 -
    // 70 = 58 and 128 - 20 = 108.
    Draw(Quad({0, 0, 256, 128}, 0xFFFFFFFF));
    EXPECT_EQ(Find(Read(device->BackBuffer()), Width, 0xFFFF8040), rect);
}

TEST_F(Scene, OneTexelToOnePixel) {
    std::vector<uint32_t> texels(64 * 32);
    // The product wraps at 32 bits, and the shift leaves its upper 24 bits as colour below a full
    // alpha: i = 1 gives 0xFF9E3779. Neighbours differ widely, so the linear filter would show
    // even a shift of a fraction of a texel.
    for (uint32_t i = 0; i < texels.size(); i++)
        texels[i] = 0xFF000000 | i * 2654435761u >> 8;
    const auto texture = Texture(64, 32, texels);
    device->SetTexture(0, texture.get());
    for (const StageState filter : {StageState::MinifyFilter, StageState::MagnifyFilter}) {
        device->SetStageState(0, filter, Word(TextureFilter::Linear));
    }
    Draw(Quad({7, 5, 71, 37}, 0xFFFFFFFF));
    const std::vector<uint32_t> pixels = Read(device->BackBuffer());
    int worst = 0;
    for (size_t i = 0; i < texels.size(); i++) {
        // Texel 65 is column 1 of row 1, so it belongs at pixel x = 8, y = 6.
        worst = std::max(worst, Difference(pixels[(5 + i / 64) * Width + 7 + i % 64], texels[i]));
    }
    EXPECT_LE(worst, 2);
}

TEST_F(Scene, StageOperationsYieldTheirNumbers) {
    // The texture has alpha 80, red C0, green 40, blue 20 in hex; the diffuse colour has 40, 80,
    // FF, 10. Only the colour operation changes in this test, so the wanted alpha stays the
    // diffuse 40, except for DotProduct3, which writes its result to all four channels.
    const auto texture = Texture(1, 1, {0x80C04020});
    constexpr uint32_t diffuse = 0x4080FF10;
    device->SetTexture(0, texture.get());
    device->SetRenderState(RenderState::TextureFactor, 0xC0204060);
    device->SetStageState(0, StageState::ColorArgument2, Word(TextureArgument::Diffuse));
    // Channels count as 0 to 1 and are clamped after the operation. For red, Modulate gives 192 *
    // 128 / 255 = 96, which is 0x60, and Modulate4X passes 255 and stops at 0xFF. Subtract takes
    // 255 from 64 in green and stops at 0. BlendDiffuseAlpha weighs the texture by 64 / 255: 192 *
    // 0.251 + 128 * 0.749 = 144, which is 0x90. MultiplyAdd and Interpolate use a third argument
    // that is not set here; the wanted numbers take the diffuse colour for it, as in 128 + 96 =
    // 0xE0.
    const struct {
        TextureOperation operation;
        uint32_t wanted;
    } cases[] = {
        {TextureOperation::SelectArgument1, 0x40C04020},
        {TextureOperation::SelectArgument2, 0x4080FF10},
        {TextureOperation::Modulate, 0x40604002},
        {TextureOperation::Modulate2X, 0x40C18004},
        {TextureOperation::Modulate4X, 0x40FFFF08},
        {TextureOperation::Add, 0x40FFFF30},
        {TextureOperation::AddSigned, 0x40C1C000},
        {TextureOperation::AddSigned2X, 0x40FFFF00},
        {TextureOperation::Subtract, 0x40400010},
        {TextureOperation::AddSmooth, 0x40E0FF2E},
        {TextureOperation::BlendDiffuseAlpha, 0x4090CF14},
        {TextureOperation::BlendTextureAlpha, 0x40A09F18},
        {TextureOperation::BlendFactorAlpha, 0x40B06F1C},
        {TextureOperation::BlendTextureAlphaPremultiplied, 0x40FFBF28},
        {TextureOperation::BlendCurrentAlpha, 0x4090CF14},
        {TextureOperation::Premodulate, 0x40C04020},  // the next stage is empty: white
        {TextureOperation::ModulateAlphaAddColor, 0x40FFC028},
        {TextureOperation::ModulateColorAddAlpha, 0x40E0C082},
        {TextureOperation::ModulateInverseAlphaAddColor, 0x40FFBF28},
        {TextureOperation::ModulateInverseColorAddAlpha, 0x40A0FF8E},
        {TextureOperation::DotProduct3, 0x29292929},
        {TextureOperation::MultiplyAdd, 0x40E0FF12},
        {TextureOperation::Interpolate, 0x40A04011},
    };
    for (const auto& [operation, wanted] : cases) {
        device->SetStageState(0, StageState::ColorOperation, Word(operation));
        Draw(Quad({0, 0, 4, 4}, diffuse));
        EXPECT_LE(Difference(Pixel(1, 1), wanted), 1) << Word(operation) << std::hex << " " << Pixel(1, 1);
    }
}

TEST_F(Scene, StageArgumentsAndAlpha) {
    const auto texture = Texture(1, 1, {0x80C04020});
    device->SetTexture(0, texture.get());
    device->SetRenderState(RenderState::TextureFactor, 0xC0204060);
    constexpr auto select = TextureOperation::SelectArgument1;
    // Colour and alpha are selected separately, so each wanted value joins two sources. Complement
    // turns C04020 into 3FBFDF, and AlphaReplicate spreads the texture's alpha 80 over the three
    // colours. In the first stage Current is the diffuse colour, whose alpha 40 becomes BF when
    // complemented.
    const struct {
        uint32_t color, alpha;
        uint32_t wanted;
    } cases[] = {
        {Word(TextureArgument::Factor), Word(TextureArgument::Texture), 0x80204060},
        {Word(TextureArgument::Texture) | Word(TextureArgument::Complement), Word(TextureArgument::Factor), 0xC03FBFDF},
        {Word(TextureArgument::Texture) | Word(TextureArgument::AlphaReplicate), Word(TextureArgument::Diffuse),
         0x40808080},
        {Word(TextureArgument::Current), Word(TextureArgument::Current) | Word(TextureArgument::Complement),
         0xBF80FF10},
    };
    device->SetStageState(0, StageState::ColorOperation, Word(select));
    device->SetStageState(0, StageState::AlphaOperation, Word(select));
    for (const auto& [color, alpha, wanted] : cases) {
        device->SetStageState(0, StageState::ColorArgument1, color);
        device->SetStageState(0, StageState::AlphaArgument1, alpha);
        Draw(Quad({0, 0, 4, 4}, 0x4080FF10));
        EXPECT_LE(Difference(Pixel(1, 1), wanted), 1) << std::hex << Pixel(1, 1) << " " << wanted;
    }
    // A second stage goes on with the first one's result; a disabled one ends the row.
    device->SetStageState(0, StageState::ColorArgument1, Word(TextureArgument::Texture));
    // Texture C04020 plus factor 204060 is E08080. The check below forces alpha to FF, so only the
    // colours count.
    device->SetStageState(1, StageState::ColorOperation, Word(TextureOperation::Add));
    device->SetStageState(1, StageState::ColorArgument1, Word(TextureArgument::Current));
    device->SetStageState(1, StageState::ColorArgument2, Word(TextureArgument::Factor));
    // Stage 2 was never switched on, so the row ends there and this Subtract must have no effect.
    device->SetStageState(3, StageState::ColorOperation, Word(TextureOperation::Subtract));
    Draw(Quad({0, 0, 4, 4}, 0xFFFFFFFF));
    EXPECT_LE(Difference(Pixel(1, 1) | 0xFF000000, 0xFFE08080), 1) << std::hex << Pixel(1, 1);
}

// One stage's texture moves the next one's coordinates.
TEST_F(Scene, BumpMapsMoveTheNextStage) {
    // In a signed byte format 127 stands for 1.0, so the matrix entry itself is the distance by
    // which the next coordinate moves.
    const int8_t moves[2] = {127, 0};
    const auto bump = Texture({.code = PixelCode::V8U8, .width = 1, .height = 1}, moves, 2);
    const auto colors = Texture(4, 1, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF});
    device->SetTexture(0, bump.get());
    device->SetTexture(1, colors.get());
    device->SetStageState(0, StageState::ColorOperation, Word(TextureOperation::BumpEnvironment));
    device->SetStageState(1, StageState::ColorOperation, Word(TextureOperation::SelectArgument1));
    // Both stages read coordinate set 0, so the value 0.1 given to the vertices serves the second
    // stage too.
    device->SetStageState(1, StageState::CoordinateIndex, 0);
    // Each of the four texels is 0.25 wide. Starting at 0.1, in red, a shift of 0.25 leads to
    // 0.35, in green, and a shift of 0.5 to 0.6, in blue.
    for (const auto& [matrix, wanted] : {std::pair{0.0f, 0xFFFF0000}, {0.25f, 0xFF00FF00}, {0.5f, 0xFF0000FF}}) {
        device->SetStageState(0, StageState::BumpMatrix00, matrix);
        std::vector<Vertex> quad = Quad({0, 0, 4, 4}, 0xFFFFFFFF);
        for (Vertex& vertex : quad)
            vertex.set[0] = 0.1f;
        Draw(quad);
        EXPECT_EQ(Pixel(1, 1), wanted) << matrix;
    }
}

TEST_F(Scene, LightsYieldTheirNumbers) {
    constexpr uint32_t all = 0xFFFFFFFF;
    device->SetRenderState(RenderState::Lighting, 1);
    // Keeps the quad's white vertex colour out of the sums, so that the material alone counts.
    device->SetRenderState(RenderState::ColorVertex, 0);
    device->SetRenderState(RenderState::NormalizeNormals, 1);
    device->SetRenderState(RenderState::Ambient, 0xFF203040);
    // Ambient light 203040 times the material's ambient leaves 20, 30, 00, and the emissive 0.125
    // adds 0x20 of blue. That makes the 203020 of the unlit cases. Alpha is the diffuse 0.25, or
    // 0x40.
    device->SetMaterial({.diffuse = {1, 0.5f, 1, 0.25f}, .ambient = {1, 1, 0, 0}, .emissive = {0, 0, 0.125f, 0}});

    GraphicsLight sun{.type = LightType::Directional, .diffuse = {0.5f, 0.5f, 0.5f, 0}, .direction = {0, 0, 1}};
    GraphicsLight slanted = sun;
    // The direction is now 45 degrees off and longer than 1, so it has to be normalized before the
    // cosine is taken.
    slanted.direction[1] = 1;
    GraphicsLight lamp{.type = LightType::Point,
                       .diffuse = {1, 1, 1, 0},
                       .position = {0, 0, -1.5f},
                       .range = 10,
                       .attenuation = {1, 0, 0.25f}};
    GraphicsLight farLamp = lamp;
    // The surface is 2 away, so a range of 1.5 does not reach it.
    farLamp.range = 1.5f;
    GraphicsLight spot = lamp;
    spot.type = LightType::Spot;
    // The spot shines along x while the surface lies straight ahead along z, 90 degrees off and
    // outside the cone.
    spot.direction[0] = 1;
    spot.direction[2] = 0;
    spot.theta = 0.5f;
    spot.phi = 1.0f;
    const struct {
        const char* name;
        std::vector<GraphicsLight> lights;
        uint32_t wanted;
    } cases[] = {
        {"none", {}, 0x40203020},
        {"directional", {sun}, 0x40A070A0},  // + 128, 64, 128
        {"slanted", {slanted}, 0x407A5D7A},  // cos 45: + 90, 45, 90
        {"point", {lamp}, 0x409F709F},       // 2 away: 1 / (1 + 4/4) = 0.5
        {"out of range", {farLamp}, 0x40203020},
        {"spot that looks away", {spot}, 0x40203020},
        {"both", {sun, lamp}, 0x40FFB0FF},
    };
    for (const auto& [name, lights, wanted] : cases) {
        // Goes through every light slot, not just those of this case, so that lights from the case
        // before are switched off.
        for (uint32_t i = 0; i < MaxLights; i++) {
            if (i < lights.size()) device->SetLight(i, lights[i]);
            device->EnableLight(i, i < lights.size());
        }
        // The quad covers just four pixels in the middle, where the lamp stands straight before
        // it. On a large quad the corners would have other distances and angles, and the worked
        // numbers would not hold.
        Draw(Quad({Width / 2 - 1, Height / 2 - 1, Width / 2 + 1, Height / 2 + 1}, all));
        EXPECT_LE(Difference(Pixel(Width / 2, Height / 2), wanted), 2)
            << name << std::hex << " " << Pixel(Width / 2, Height / 2);
    }
}

TEST_F(Scene, FogGrowsWithDepth) {
    device->SetRenderState(RenderState::FogEnable, 1);
    device->SetRenderState(RenderState::FogVertexMode, Word(FogMode::Linear));
    device->SetRenderState(RenderState::FogColor, 0xFF0000FF);
    device->SetRenderState(RenderState::FogStart, 0.25f);
    device->SetRenderState(RenderState::FogEnd, 0.75f);
    // The share of the quad's own colour is (0.75 - depth) / 0.5, clamped to 0 and 1. At 0.5 it is
    // one half, which mixes red and blue to 800080; 0.1 lies before the fog and 0.9 beyond it.
    for (const auto& [depth, wanted] : {std::pair{0.1f, 0xFFFF0000}, {0.5f, 0xFF800080}, {0.9f, 0xFF0000FF}}) {
        // Needed in each round: the quads go farther back each time and would otherwise fail the
        // depth test against the one before.
        Fill(0xFF000000);
        Draw(Quad({0, 0, 4, 4}, 0xFFFF0000, depth));
        EXPECT_LE(Difference(Pixel(1, 1), wanted), 1) << depth;
    }
}

TEST_F(Scene, TextureMatricesMoveCoordinates) {
    const auto colors = Texture(4, 1, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF});
    device->SetTexture(0, colors.get());
    device->SetStageState(0, StageState::ColorOperation, Word(TextureOperation::SelectArgument1));
    device->SetStageState(0, StageState::TransformCount, 2);
    float matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    // A pair of coordinates is extended by a 1 in third place, so this entry is added to the first
    // coordinate. The shift of 0.25 is one of the four texels.
    matrix[8] = 0.25f;  // the third row moves pairs
    device->SetTransform(Transform::Texture0, matrix);
    // Ten pixels to a texel. Pixel 5 has the coordinate 0.1375, moved to 0.3875, the second texel;
    // pixel 35 goes from 0.8875 to 1.1375 and comes round to the first.
    Draw(Quad({0, 0, 40, 4}, 0xFFFFFFFF));
    EXPECT_EQ(Pixel(5, 1), 0xFF00FF00);
    EXPECT_EQ(Pixel(35, 1), 0xFFFF0000);  // wraps

    device->SetStageState(0, StageState::CoordinateIndex, Word(CoordinateSource::ViewPosition));
    // Switches the matrix off again; its shift would turn the first pixel checked below from red
    // to green.
    device->SetStageState(0, StageState::TransformCount, 0);
    Draw(Quad({Width / 2, 0, Width, 4}, 0xFFFFFFFF));  // x from 0 to 1
    EXPECT_EQ(Pixel(Width / 2 + 5, 1), 0xFFFF0000);
    EXPECT_EQ(Pixel(Width / 2 + 30, 1), 0xFF00FF00);
}

TEST_F(Scene, TestsAndMasksLetPixelsThrough) {
    constexpr uint32_t under = 0x80402010, over = 0xFFFFFFFF;
    // The quad underneath lies at depth 0.5. For "no blue" the mask 11 is 15 without the bit 4, so
    // the old blue 10 stays. In "half over" red is 255 * 0.502 + 64 * 0.498 = 160, which is A0. In
    // "by what is there" the source is weighed by the old alpha and the old colour by itself: red
    // is 128 * 0.502 + 64 * 64 / 255 = 80, which is 50.
    const struct {
        const char* name;
        std::vector<std::pair<RenderState, uint32_t>> states;
        float depth;
        uint32_t color, wanted;
    } cases[] = {
        {"nearer", {}, 0.4f, over, over},
        {"as near", {}, 0.5f, over, over},
        {"farther", {}, 0.6f, over, under},
        {"farther without a test", {{RenderState::DepthEnable, 0}}, 0.6f, over, over},
        {"greater", {{RenderState::DepthCompare, Word(Compare::Greater)}}, 0.6f, over, over},
        {"biased", {{RenderState::DepthCompare, Word(Compare::Less)}, {RenderState::DepthBias, 4}}, 0.5f, over, over},
        {"no blue", {{RenderState::ColorWrite, 11}}, 0.4f, over, 0xFFFFFF10},
        {"alpha 127 of 128",
         {{RenderState::AlphaTestEnable, 1},
          {RenderState::AlphaCompare, Word(Compare::GreaterEqual)},
          {RenderState::AlphaReference, 128}},
         0.4f,
         0x7FFFFFFF,
         under},
        {"alpha 128 of 128",
         {{RenderState::AlphaTestEnable, 1},
          {RenderState::AlphaCompare, Word(Compare::GreaterEqual)},
          {RenderState::AlphaReference, 128}},
         0.4f,
         0x80FFFFFF,
         0x80FFFFFF},
        {"alpha by no comparison",
         {{RenderState::AlphaTestEnable, 1}, {RenderState::AlphaCompare, 0}, {RenderState::AlphaReference, 128}},
         0.4f,
         0x7FFFFFFF,
         0x7FFFFFFF},
        {"half over",
         {{RenderState::BlendEnable, 1},
          {RenderState::SourceBlend, Word(BlendFactor::SourceAlpha)},
          {RenderState::DestinationBlend, Word(BlendFactor::InverseSourceAlpha)}},
         0.4f,
         0x80FF8000,
         0x80A05008},
        {"by what is there",
         {{RenderState::BlendEnable, 1},
          {RenderState::SourceBlend, Word(BlendFactor::DestinationAlpha)},
          {RenderState::DestinationBlend, Word(BlendFactor::DestinationColor)}},
         0.4f,
         0xFF804020,
         0xC0502411},
    };
    for (const auto& [name, states, depth, color, wanted] : cases) {
        Fill(0xFF000000);
        // Drawn before the case's states are set, so that the ground is the same for all cases.
        Draw(Quad({0, 0, 8, 8}, under));
        std::vector<uint32_t> kept;
        for (const auto& [state, value] : states)
            device->SetRenderState(state, value);
        Draw(Quad({0, 0, 8, 8}, color, depth));
        EXPECT_LE(Difference(Pixel(2, 2), wanted), 1) << name << std::hex << " " << Pixel(2, 2);
        // A fresh device drops the states of this case; otherwise a mask or a blend would leak
        // into the next one.
        Create({.width = Width, .height = Height});
    }
}

TEST_F(Scene, CullingGoesByWhatIsSeen) {
    std::vector<Vertex> clockwise = Quad({0, 0, 8, 8}, 0xFFFFFFFF);  // the first three turn clockwise
    clockwise.pop_back();
    std::vector<Vertex> counter = clockwise;
    // Exchanging two corners reverses the turn without changing the covered area, so any
    // difference in the pixel comes from culling alone.
    std::swap(counter[1], counter[2]);
    const struct {
        CullMode mode;
        bool showsClockwise, showsCounter;
    } cases[] = {
        {CullMode::None, true, true}, {CullMode::Clockwise, false, true}, {CullMode::CounterClockwise, true, false}};
    for (const auto& [mode, showsClockwise, showsCounter] : cases) {
        device->SetRenderState(RenderState::CullMode, Word(mode));
        Fill(0xFF000000);
        Draw(clockwise, Primitive::TriangleList);
        EXPECT_EQ(Pixel(1, 1) == 0xFFFFFFFF, showsClockwise) << Word(mode);
        Fill(0xFF000000);
        Draw(counter, Primitive::TriangleList);
        EXPECT_EQ(Pixel(1, 1) == 0xFFFFFFFF, showsCounter) << Word(mode);
    }
}

// Counts in the stencil where something lies behind, then draws where the count is not 0: a shadow volume in small.
TEST_F(Scene, StencilCountsAndMasks) {
    // Depth 0.5 is laid down first, so that the quads at 0.7 lie behind it and fail the depth
    // test, which is the event being counted.
    Fill(0xFF000000);
    Draw(Quad({0, 0, 8, 8}, 0xFF404040, 0.5f));
    // The counting quads may leave neither colour nor depth behind, only stencil counts.
    device->SetRenderState(RenderState::ColorWrite, 0);
    device->SetRenderState(RenderState::DepthWrite, 0);
    device->SetRenderState(RenderState::StencilEnable, 1);
    // Columns 0 to 5 go up to 1, then the next quad takes columns 0 to 2 back to 0. Counting up
    // first keeps the count from going below 0.
    device->SetRenderState(RenderState::StencilDepthFail, Word(StencilOperation::Increment));
    Draw(Quad({0, 0, 6, 8}, 0, 0.7f));
    device->SetRenderState(RenderState::StencilDepthFail, Word(StencilOperation::Decrement));
    Draw(Quad({0, 0, 3, 8}, 0, 0.7f));
    device->SetRenderState(RenderState::StencilDepthFail, Word(StencilOperation::Keep));
    device->SetRenderState(RenderState::ColorWrite, 15);
    // From here on the stencil alone decides.
    device->SetRenderState(RenderState::DepthEnable, 0);
    // The reference is the left side of the comparison: 0 is less than the count only in columns 3
    // to 5, which is the rectangle expected below.
    device->SetRenderState(RenderState::StencilCompare, Word(Compare::Less));
    Draw(Quad({0, 0, 8, 8}, 0xFFFF0000));
    EXPECT_EQ(Find(Read(device->BackBuffer()), Width, 0xFFFF0000), (PixelRect{3, 0, 6, 8}));
}

TEST_F(Scene, ClearFillsTheViewportWhateverIsMasked) {
    Fill(0xFF000000);
    device->SetRenderState(RenderState::ColorWrite, 0);
    // Position 10, 5 and size 20 by 30 end at 30, 35. The colour mask, which stops drawing, must
    // not stop the clear.
    device->SetViewport({.x = 10, .y = 5, .width = 20, .height = 30});
    Fill(0xFF123456);
    EXPECT_EQ(Find(Read(device->BackBuffer()), Width, 0xFF123456), (PixelRect{10, 5, 30, 35}));
}

TEST_F(Scene, LinesPointsAndIndices) {
    Fill(0xFF000000);
    // A frame of lines from pixel to pixel, each named by its lower left corner, runs on just these.
    const std::vector<Vertex> corners = Quad({20, 11, 30, 16}, 0xFFFF0000);
    // Walks round the frame so that each line starts where the last one ended. A line leaves out
    // its final pixel, and the next one draws it, so no corner is missed.
    Draw(std::vector<Vertex>{corners[0], corners[1], corners[1], corners[3], corners[3], corners[2], corners[2],
                             corners[0]},
         Primitive::LineList);
    const std::vector<uint32_t> framed = Read(device->BackBuffer());
    // Two sides of 10 and two of 5 make 30 pixels. This also equals the outline of 11 columns by 6
    // rows, 22 + 12 - 4.
    EXPECT_EQ(std::count(framed.begin(), framed.end(), 0xFFFF0000u), 30);
    // A corner at y = 11 is the lower edge of row 10, so the rows are one less than the y values
    // given to the quad.
    for (const Point corner : {Point{20, 10}, Point{30, 10}, Point{20, 15}, Point{30, 15}})
        EXPECT_EQ(Pixel(corner.x, corner.y), 0xFFFF0000);

    device->SetRenderState(RenderState::PointSize, 3.0f);
    Draw(std::vector<Vertex>{Quad({50, 50, 51, 51}, 0xFF00FF00)[0]}, Primitive::PointList);
    const PixelRect point = Find(Read(device->BackBuffer()), Width, 0xFF00FF00);
    EXPECT_TRUE(point.Extent() == (Size{3, 3}) && point.Contains({50, 50}));

    // Two quads in one buffer; the indices of the first, moved by a base, draw the second.
    std::vector<Vertex> both = Quad({60, 0, 70, 10}, 0xFF0000FF);
    for (const Vertex& vertex : Quad({80, 0, 90, 10}, 0xFF0000FF))
        both.push_back(vertex);
    // The three 7s at the front are there to be skipped: drawing starts at index 3. Used by
    // mistake, they would form a triangle without area.
    const uint16_t order[] = {7, 7, 7, 0, 1, 2, 2, 1, 3};
    std::unique_ptr<GraphicsBuffer> vertices, indices;
    ASSERT_EQ(device->CreateBuffer(GraphicsBuffer::Kind::Vertices, both.size() * sizeof(Vertex), vertices),
              GraphicsResult::Ok);
    ASSERT_EQ(device->CreateBuffer(GraphicsBuffer::Kind::Indices16, sizeof order, indices), GraphicsResult::Ok);
    void* room;
    // A length of 0 locks the whole buffer, as the copy below relies on.
    ASSERT_EQ(vertices->Lock(0, 0, 0, room), GraphicsResult::Ok);
    // A buffer that is locked refuses a second lock, and the pointer from the first must stay as
    // it was, since the copy uses it next.
    EXPECT_EQ(vertices->Lock(0, 0, 0, room), GraphicsResult::InvalidCall);
    std::memcpy(room, both.data(), both.size() * sizeof(Vertex));
    ASSERT_EQ(vertices->Unlock(), GraphicsResult::Ok);
    ASSERT_EQ(indices->Lock(0, sizeof order, 0, room), GraphicsResult::Ok);
    std::memcpy(room, order, sizeof order);
    ASSERT_EQ(indices->Unlock(), GraphicsResult::Ok);
    // Starting at byte 4, the 18 bytes of the indices would run past the end of the buffer.
    EXPECT_EQ(indices->Lock(4, sizeof order, 0, room), GraphicsResult::InvalidCall);
    device->SetVertices(vertices.get(), sizeof(Vertex));
    // The base 4 is added to each index, so 0 to 3 name vertices 4 to 7, the second quad. Without
    // it the blue would appear at x = 60 instead of 80.
    device->SetIndices(indices.get(), 4);
    EXPECT_EQ(device->DrawIndexed(Primitive::TriangleList, 3, 2), GraphicsResult::Ok);
    // Three triangles from index 3 need 12 indices, and there are 9.
    EXPECT_EQ(device->DrawIndexed(Primitive::TriangleList, 3, 3), GraphicsResult::InvalidCall);  // past the last index
    EXPECT_EQ(Find(Read(device->BackBuffer()), Width, 0xFF0000FF), (PixelRect{80, 0, 90, 10}));
}

}  // namespace

}  // namespace platform
