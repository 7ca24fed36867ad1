/*
 * Follows images, buffers and shaders through their life on a device: made, filled, drawn, copied,
 * lost and released. Most tests build on Scene, bring known texels in through a lock or a copy,
 * and check what comes back by drawing or reading. Sizes and texels are chosen so that the
 * expected number names its origin, such as a mip level or a place in the source. The tests that
 * replace the list of adapters change state outside their fixture and have to put it back with
 * ForgetGraphicsAdapters.
 */
#include "platform/graphics/ShaderAssembler.h"
#include "tests/platform/graphics/Scene.h"

namespace platform {

namespace {

// Four colours in every format that can be a texture: drawn, they are what the conversion in memory says.
TEST_F(Scene, TexturesShowTheirFormats) {
    // All texels are alike, so neither the filter nor the blocks of a compressed format can mix in
    // another colour.
    const std::vector<uint32_t> colors(16, 0xFF30A0E0);
    // PixelView has no read-only form, hence the cast; this view is only ever passed as a source.
    const PixelView source{PixelCode::A8R8G8B8, 4, 4, 16,
                           const_cast<std::byte*>(std::as_bytes(std::span(colors)).data())};
    // Colour and alpha both come from the texture alone. The quad below is transparent black, so
    // whatever leaked in from its vertices would be noticed.
    device->SetStageState(0, StageState::ColorOperation, Word(TextureOperation::SelectArgument1));
    device->SetStageState(0, StageState::AlphaArgument1, Word(TextureArgument::Texture));
    for (const PixelCode code : GraphicsAdapters()[0].textureCodes) {
        if (code == PixelCode::V8U8) continue;  // no colours
        const PixelLayout& layout = *FindPixelLayout(code);
        std::vector<std::byte> bits(PixelBytes(layout, 4, 4));
        std::vector<uint32_t> wanted(16);
        const PixelView packed{code, 4, 4, PixelRowBytes(layout, 4), bits.data()};
        ASSERT_TRUE(ConvertPixels(source, packed));
        // Converting back gives the colour as the format can hold it, with its loss of bits, and
        // that is what the drawn pixel is measured against.
        ASSERT_TRUE(
            ConvertPixels(packed, {PixelCode::A8R8G8B8, 4, 4, 16, std::as_writable_bytes(std::span(wanted)).data()}));
        const auto texture = Texture({.code = code, .width = 4, .height = 4}, bits.data(), bits.size());
        device->SetTexture(0, texture.get());
        Draw(Quad({0, 0, 4, 4}, 0));
        EXPECT_LE(Difference(Pixel(1, 1), wanted[0]), 1)
            << static_cast<uint32_t>(code) << std::hex << " " << Pixel(1, 1);

        // The texture is also read back through a lock. Here the match must be exact, since no
        // drawing and no rounding lies in between.
        LockedPixels pixels;
        ASSERT_EQ(GraphicsSurface(texture).Lock(pixels, nullptr, LockReadOnly), GraphicsResult::Ok);
        std::vector<uint32_t> back(16);
        const PixelView target{PixelCode::A8R8G8B8, 4, 4, 16, std::as_writable_bytes(std::span(back)).data()};
        // The pitch is the one the lock reported, which need not be that of the packed bytes
        // above.
        EXPECT_TRUE(ConvertPixels({code, 4, 4, pixels.pitch, pixels.bits}, target));
        EXPECT_EQ(back, wanted) << static_cast<uint32_t>(code);
        ASSERT_EQ(GraphicsSurface(texture).Unlock(), GraphicsResult::Ok);
    }
}

TEST_F(Scene, LevelsAreChosenBySize) {
    std::shared_ptr<GraphicsImage> twin, texture;
    // Zero levels asks for the whole chain: 32, 16, 8, 4, 2 and 1 wide makes six, while the height
    // stays at 1 once it gets there.
    ImageDescription what{.width = 32, .height = 8, .levels = 0, .place = ImageDescription::Place::Memory};
    ASSERT_EQ(device->CreateImage(what, twin), GraphicsResult::Ok);
    EXPECT_EQ(twin->Description().levels, 6u);
    for (uint32_t level = 0; level < 6; level++) {
        const GraphicsSurface surface(twin, level);
        LockedPixels pixels;
        ASSERT_EQ(surface.Lock(pixels), GraphicsResult::Ok);
        for (uint32_t i = 0; i < surface.Width() * surface.Height(); i++) {
            // Blue names the level: 0x20 for level 0, 0x40 for level 1, up to 0xC0 for level 5.
            const uint32_t texel = 0xFF000000 | (level + 1) * 0x20;
            std::memcpy(pixels.bits + size_t{i} * 4, &texel, 4);
        }
        ASSERT_EQ(surface.Unlock(), GraphicsResult::Ok);
    }
    // The rest of the description is kept, so both images have the same size and the same levels.
    what.place = ImageDescription::Place::Video;
    ASSERT_EQ(device->CreateImage(what, texture), GraphicsResult::Ok);
    // The source comes first and must be the one in memory, so the reversed call is refused.
    EXPECT_EQ(device->UpdateImage(*texture, *twin), GraphicsResult::InvalidCall);
    ASSERT_EQ(device->UpdateImage(*twin, *texture), GraphicsResult::Ok);
    device->SetTexture(0, texture.get());
    device->SetStageState(0, StageState::MipFilter, Word(TextureFilter::Point));
    // 32 by 8 texels on 8 by 2 pixels is a reduction by 4, so level 2 is drawn, with blue 3 * 0x20
    // = 0x60. Without a mip filter the same quad shows level 0.
    Draw(Quad({0, 0, 8, 2}, 0xFFFFFFFF));
    EXPECT_EQ(Pixel(3, 1), 0xFF000060);
    device->SetStageState(0, StageState::MipFilter, Word(TextureFilter::None));
    Draw(Quad({0, 0, 8, 2}, 0xFFFFFFFF));
    EXPECT_EQ(Pixel(3, 1), 0xFF000020);
}

// Rectangles travel between memory and video memory in all four directions.
TEST_F(Scene, CopiesReachTheirPlace) {
    const auto make = [&](ImageDescription::Place place, PixelCode code = PixelCode::A8R8G8B8) {
        std::shared_ptr<GraphicsImage> image;
        EXPECT_EQ(device->CreateImage({.code = code, .width = 16, .height = 16, .place = place}, image),
                  GraphicsResult::Ok);
        return GraphicsSurface(image);
    };
    const auto fill = [](const GraphicsSurface& surface, uint32_t first) {
        LockedPixels pixels;
        ASSERT_EQ(surface.Lock(pixels, nullptr, LockDiscard), GraphicsResult::Ok);
        for (uint32_t i = 0; i < 256; i++) {
            // Every texel is unique: the top byte tells the image and the low byte the place in
            // it, so a copy from a wrong row or column is caught.
            const uint32_t texel = first + i;
            std::memcpy(pixels.bits + i / 16 * pixels.pitch + i % 16 * 4, &texel, 4);
        }
        ASSERT_EQ(surface.Unlock(), GraphicsResult::Ok);
    };
    constexpr ImageDescription::Place places[] = {ImageDescription::Place::Memory, ImageDescription::Place::Video};
    // Right and bottom are exclusive, so this is 6 wide and 4 high, and at 5, 11 it covers up to
    // 11, 15.
    const PixelRect rect{3, 2, 9, 6};
    for (const auto from : places) {
        for (const auto to : places) {
            const GraphicsSurface source = make(from), target = make(to);
            fill(source, 0x11000000);
            fill(target, 0x22000000);
            ASSERT_EQ(device->CopyPixels(source, &rect, target, {5, 11}), GraphicsResult::Ok);
            const std::vector<uint32_t> pixels = Read(target);
            for (uint32_t i = 0; i < 256; i++) {
                const bool isInside =
                    PixelRect{5, 11, 11, 15}.Contains({static_cast<int>(i % 16), static_cast<int>(i / 16)});
                // The target index is moved back to the source: the first copied pixel, i = 11 *
                // 16 + 5 = 181, must hold 181 - 181 + 35 = 35, which is column 3 of row 2. Pixels
                // outside must still have their own number.
                ASSERT_EQ(pixels[i], isInside ? 0x11000000 + i - 11 * 16 - 5 + 2 * 16 + 3 : 0x22000000 + i);
            }
            // Four rows from 13 on would end at 17, below the 16 rows of the target; the copy is
            // refused, not cut.
            EXPECT_EQ(device->CopyPixels(source, &rect, target, {5, 13}), GraphicsResult::InvalidCall);
        }
    }
    // A copy does not convert, so formats must be equal even where their pixels have the same
    // size.
    EXPECT_EQ(device->CopyPixels(make(places[0], PixelCode::X8R8G8B8), nullptr, make(places[0])),
              GraphicsResult::InvalidCall);
}

TEST_F(Scene, LocksAreSingleAndKeepToTheirRect) {
    const auto texture = Texture(8, 8, std::vector<uint32_t>(64, 0xFF111111));
    const GraphicsSurface surface(texture);
    const PixelRect rect{2, 3, 4, 5}, outside{2, 3, 9, 5};
    LockedPixels pixels, second;
    EXPECT_EQ(surface.Unlock(), GraphicsResult::InvalidCall);
    // The right edge 9 lies beyond the width of 8. The refused call leaves no lock behind, as the
    // next one succeeds.
    EXPECT_EQ(surface.Lock(pixels, &outside), GraphicsResult::InvalidCall);
    ASSERT_EQ(surface.Lock(pixels, &rect), GraphicsResult::Ok);
    EXPECT_EQ(surface.Lock(second), GraphicsResult::InvalidCall);
    const uint32_t texel = 0xFF222222;
    // The pointer of a lock with a rect starts at the corner of that rect, so this writes texel 2,
    // 3, which is index 3 * 8 + 2 = 26. All others must keep their value.
    std::memcpy(pixels.bits, &texel, 4);
    ASSERT_EQ(surface.Unlock(), GraphicsResult::Ok);
    for (uint32_t i = 0; i < 64; i++)
        EXPECT_EQ(Read(surface)[i], i == 3 * 8 + 2 ? texel : 0xFF111111) << i;
}

// Vertices made for shaders can be drawn by fixed functions too.
TEST_F(Scene, FurtherVectorsArePassedBy) {
    // The two coordinates at the end of plain and the float rest form one vector of three; the set
    // that the texture shall use follows behind it.
    struct WideVertex {
        Vertex plain;  // its coordinates are where a vector begins
        float rest, set[2];
    };
    const auto texture = Texture(2, 1, {0xFFFF0000, 0xFF00FF00});
    std::vector<WideVertex> wide;
    for (const Vertex& vertex : Quad({0, 0, 8, 8}, 0xFFFFFFFF))
        wide.push_back({vertex, 0, {vertex.set[0], vertex.set[1]}});
    // With zeros in the vector, reading coordinates from there would make the whole quad red.
    // Green on the right proves that the last set was used.
    for (WideVertex& vertex : wide)
        vertex.plain.set[0] = vertex.plain.set[1] = 0;
    device->SetVertexShader(VertexWord | VertexVectors[1]);
    device->SetTexture(0, texture.get());
    Draw(wide);
    EXPECT_EQ(Pixel(2, 2), 0xFFFF0000);
    EXPECT_EQ(Pixel(6, 2), 0xFF00FF00);
}

// Hundreds of materials bring the same few shaders.
TEST_F(Scene, EqualShadersAreBuiltOnce) {
    std::vector<uint32_t> words;
    std::string error;
    ASSERT_TRUE(AssembleShader(ShaderKind::Pixel, "ps.1.1\nmov r0, v0", words, error)) << error;
    uint64_t built = 0;
    for (int i = 0; i < 3; i++) {
        const uint32_t shader = device->CreatePixelShader(words);
        device->SetPixelShader(shader);
        Draw(Quad({0, 0, 8, 8}, 0xFF112233 + static_cast<uint32_t>(i)));
        EXPECT_EQ(Pixel(2, 2), 0xFF112233 + static_cast<uint32_t>(i));
        // Counted after the first draw, so whatever is built as late as the drawing is included.
        // Later rounds make an equal shader after the earlier one was deleted, and the count must
        // not move.
        if (i == 0) built = device->Statistics().programsBuilt;
        device->DeletePixelShader(shader);
    }
    EXPECT_EQ(device->Statistics().programsBuilt, built);
}

TEST_F(Scene, VideoMemoryEnds) {
    std::vector<GraphicsAdapter> adapters = GraphicsAdapters();
    // 4 MiB hold one texture of 1024 * 512 * 4 bytes, which is 2 MiB, but not a second one,
    // because the device has already taken its own share for the back buffer.
    adapters[0].videoMemory = 4 << 20;
    SetGraphicsAdapters(adapters);
    // The device from SetUp was made before the change, so a new one is needed to see the smaller
    // memory.
    Create({.width = Width, .height = Height});
    const size_t before = device->FreeVideoMemory();
    std::shared_ptr<GraphicsImage> first, second;
    ASSERT_EQ(device->CreateImage({.width = 1024, .height = 512}, first), GraphicsResult::Ok);
    EXPECT_EQ(before - device->FreeVideoMemory(), 2u << 20);
    EXPECT_EQ(device->CreateImage({.width = 1024, .height = 512}, second), GraphicsResult::OutOfVideoMemory);
    // Releasing the last owner must give the memory back, or the same request would fail again.
    first.reset();
    EXPECT_EQ(device->CreateImage({.width = 1024, .height = 512}, second), GraphicsResult::Ok);
    // The replaced list would otherwise stay in force for the tests that follow.
    ForgetGraphicsAdapters();
}

// The display is taken away while a picture is being drawn. Nothing that was in video memory is there afterwards,
// nothing breaks, and with everything made anew the next picture is the one from before.
TEST_F(Scene, LostAndRegained) {
    std::shared_ptr<GraphicsImage> texture;
    // Draws one fixed picture, or only its first half when interrupted. The texture is made only
    // if there is none, so the caller has to reset it after a loss.
    const auto draw = [&](bool isInterrupted) {
        Fill(0xFF203040);
        if (!texture) texture = Texture(2, 2, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF});
        device->SetTexture(0, texture.get());
        Draw(Quad({10, 10, 50, 50}, 0xFFFFFFFF));
        if (isInterrupted) return;
        Draw(Quad({100, 10, 150, 50}, 0xFFC0C0C0));
    };
    draw(false);
    const std::vector<uint32_t> before = Read(device->BackBuffer());

    draw(true);
    std::unique_ptr<GraphicsBuffer> buffer;
    ASSERT_EQ(device->CreateBuffer(GraphicsBuffer::Kind::Vertices, 100, buffer), GraphicsResult::Ok);
    device->SetVertices(buffer.get(), 20);
    // From here on the device answers DeviceLost to drawing, clearing, presenting and locking, and
    // this holds also for the buffer that is still set.
    device->SimulateLoss(GraphicsResult::DeviceLost);
    EXPECT_TRUE(texture->IsLost() && buffer->IsLost());
    void* room;
    EXPECT_EQ(buffer->Lock(0, 0, 0, room), GraphicsResult::DeviceLost);
    EXPECT_EQ(device->Draw(Primitive::TriangleList, 0, 1), GraphicsResult::DeviceLost);
    EXPECT_EQ(device->Clear(7, 0, 1, 0), GraphicsResult::DeviceLost);
    EXPECT_EQ(device->Present(), GraphicsResult::DeviceLost);
    EXPECT_EQ(device->TestLevel(), GraphicsResult::DeviceLost);
    // The second stage of a loss: the display is back, and the device waits for Reset.
    device->SimulateLoss(GraphicsResult::NotReset);
    EXPECT_EQ(device->TestLevel(), GraphicsResult::NotReset);

    buffer.reset();
    // Dropped so that the next draw makes a new texture instead of using the lost one.
    texture.reset();
    ASSERT_EQ(device->Reset({.width = Width, .height = Height}), GraphicsResult::Ok);
    // Reset is called directly and not through Create, so the states that Create sets must be
    // repeated here. Keep the two in step, or the pictures will differ.
    device->SetRenderState(RenderState::Lighting, 0);
    device->SetRenderState(RenderState::CullMode, Word(CullMode::None));
    device->SetStageState(0, StageState::AlphaArgument1, Word(TextureArgument::Diffuse));
    device->SetVertexShader(VertexWord);
    draw(false);
    EXPECT_EQ(Read(device->BackBuffer()), before);
    // The texture is still held at this point, so it outlives its device.
    device.reset();
    EXPECT_TRUE(texture->IsLost());  // and is released behind its device
}

TEST_F(Scene, PresentKeepsThePicture) {
    std::shared_ptr<GraphicsImage> captured;
    // Made by the device from SetUp and used with both later ones: being in memory, it has to
    // survive the end of its device.
    ASSERT_EQ(
        device->CreateImage(
            {.code = PixelCode::R8G8B8, .width = Width, .height = Height, .place = ImageDescription::Place::Memory},
            captured),
        GraphicsResult::Ok);
    for (const uint32_t samples : {1u, 2u}) {
        Create({.width = Width, .height = Height, .samples = samples});
        Draw(Quad({10, 20, 110, 70}, 0xFFFF8040));
        ASSERT_EQ(device->Present(), GraphicsResult::Ok);
        // Changes only the back buffer; the front buffer must go on showing the picture that was
        // presented.
        Fill(0xFFFFFFFF);  // the next picture begins
        const GraphicsSurface surface(captured);
        ASSERT_EQ(device->ReadFrontBuffer(surface), GraphicsResult::Ok);
        LockedPixels pixels;
        ASSERT_EQ(surface.Lock(pixels, nullptr, LockReadOnly), GraphicsResult::Ok);
        const auto at = [&](size_t x, size_t y) {
            // R8G8B8 has three bytes per pixel with blue first, so red is at offset 2.
            return std::to_integer<int>(pixels.bits[y * pixels.pitch + x * 3 + 2]);
        };
        // Just inside and just outside two opposite corners. The edges fall between pixels, so two
        // samples must give the same sharp border as one.
        EXPECT_EQ(at(10, 20), 255);
        EXPECT_EQ(at(9, 20), 0);
        EXPECT_EQ(at(109, 69), 255);
        EXPECT_EQ(at(110, 69), 0);
        ASSERT_EQ(surface.Unlock(), GraphicsResult::Ok);
    }
}

TEST(GraphicsAdapters, TestsReplaceTheMachine) {
    // A copy, because the list it comes from is replaced below.
    const GraphicsAdapter real = GraphicsAdapters().at(0);
    EXPECT_TRUE(real.CanShow(PixelCode::X8R8G8B8, PixelCode::A8R8G8B8));
    EXPECT_FALSE(real.CanTexture(PixelCode::R8G8B8));
    EXPECT_TRUE(real.CanTexture(PixelCode::Dxt1) && real.CanTexture(PixelCode::Dxt5) &&
                real.CanDepth(PixelCode::D24S8));

    GraphicsAdapter picky = real;
    // The first refusal answers the request for PureHardware and the second the one for Hardware,
    // so a caller that steps down through the kinds ends at Software.
    picky.refusals[0] = GraphicsResult::InvalidCall;
    picky.refusals[1] = GraphicsResult::OutOfVideoMemory;
    SetGraphicsAdapters({picky});
    std::unique_ptr<GraphicsDevice> device;
    const PresentSettings settings{.width = 64, .height = 64};
    EXPECT_EQ(CreateGraphicsDevice(0, VertexProcessing::PureHardware, settings, device), GraphicsResult::InvalidCall);
    EXPECT_EQ(CreateGraphicsDevice(0, VertexProcessing::Hardware, settings, device), GraphicsResult::OutOfVideoMemory);
    EXPECT_EQ(CreateGraphicsDevice(0, VertexProcessing::Software, settings, device), GraphicsResult::Ok);
    // With an empty list there is no adapter 0, and creation fails whatever the kind.
    SetGraphicsAdapters({});
    EXPECT_EQ(CreateGraphicsDevice(0, VertexProcessing::Software, settings, device), GraphicsResult::InvalidCall);
    ForgetGraphicsAdapters();
}

}  // namespace

}  // namespace platform
