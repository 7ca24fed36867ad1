/*
 * Drives the device through whole frames and judges it by the pixels it leaves: blending, depth,
 * fog, viewports, shaders, vertex streaming, presenting to a window, and loss with recovery. Begin
 * clears to blue at depth 0.5, opens the scene and sets the simplest pipeline; DrawHalf then
 * covers the left half with one colour, and the caller ends the scene. Expected colours therefore
 * follow from blue, the drawn colour and its depth against 0.5. Tests that alter the adapter do so
 * before Create.
 */
#include "client/render/NullRenderDevice.h"
#include "client/render/ShaderHandle.h"
#include "platform/win/Display.h"
#include "tests/client/render/Device.h"

namespace {

using platform::BlendFactor;
using platform::Compare;
using platform::GraphicsResult;

// Matches vertex format 0x42: a position, then a packed colour, 16 bytes in all.
struct Vertex {
    float position[3];
    uint32_t color;
};

// The left half of the picture in one colour, at a depth. The device takes vertices from its graphics layer.
void DrawHalf(D3DRenderDevice& device, uint32_t color, float depth) {
    // Positions are used as clip coordinates, where the view runs from -1 to 1. Reaching out to -2
    // and 2 covers the edges for certain, and the side at x = 0 is the middle of the picture. Four
    // corners in a strip make the two triangles drawn below.
    const Vertex corners[] = {
        {{-2, 2, depth}, color}, {{0, 2, depth}, color}, {{-2, -2, depth}, color}, {{0, -2, depth}, color}};
    std::unique_ptr<platform::GraphicsBuffer> buffer;
    void* room;
    // A failed assertion leaves only this function, and the calling test goes on without the
    // drawing.
    ASSERT_EQ(device.Graphics()->CreateBuffer(platform::GraphicsBuffer::Kind::Vertices, sizeof corners, buffer),
              GraphicsResult::Ok);
    ASSERT_EQ(buffer->Lock(0, 0, 0, room), GraphicsResult::Ok);
    std::memcpy(room, corners, sizeof corners);
    ASSERT_EQ(buffer->Unlock(), GraphicsResult::Ok);
    device.Graphics()->SetVertices(buffer.get(), sizeof(Vertex));
    // Has to happen before the function returns, since the buffer is destroyed there.
    ASSERT_EQ(device.Graphics()->Draw(platform::Primitive::TriangleStrip, 0, 2), GraphicsResult::Ok);
}

void Begin(D3DRenderDevice& device) {
    // The depth of 0.5 lets a test draw behind it, at 0.75, or level with it.
    device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth, {0, 0, 1, 1}, 0.5f);
    device.BeginScene();
    device.SetVertexShader(0x42);
    device.SetupFixedFunctions({});
}

constexpr uint32_t Red = 0xFFFF0000, Blue = 0xFF0000FF, HalfRed = 0x80FF0000;

TEST_F(DeviceTest, SwitchesFollowFromOthers) {
    D3DRenderDevice& device = Create();
    // No case switches blending or the depth test on: the device has to work that out from the
    // factors, the comparison and whether depth is written. For "blended", alpha 0x80 is 128 /
    // 255, which gives red 0x80 and leaves 0x7F of the blue ground. The two hidden cases lie at
    // 0.75 behind 0.5, and the first shows that the test runs even when no depth is written.
    const struct {
        const char* name;
        BlendFactor source, destination;
        bool zWrite;
        Compare zFunc;
        uint32_t color, wanted;
    } cases[] = {
        {"plain", BlendFactor::One, BlendFactor::Zero, false, Compare::Always, HalfRed, Red},
        {"blended", BlendFactor::SourceAlpha, BlendFactor::InverseSourceAlpha, false, Compare::Always, HalfRed,
         0xFF80007F},
        {"added", BlendFactor::One, BlendFactor::One, false, Compare::Always, Red, 0xFFFF00FF},
        {"hidden", BlendFactor::One, BlendFactor::Zero, false, Compare::LessEqual, Red, Blue},
        {"hidden and written", BlendFactor::One, BlendFactor::Zero, true, Compare::Less, Red, Blue},
        {"in front of everything", BlendFactor::One, BlendFactor::Zero, true, Compare::Always, Red, Red},
    };
    for (const auto& each : cases) {
        Begin(device);
        device.SetSrcBlend(each.source);
        device.SetDestBlend(each.destination);
        device.SetZWrite(each.zWrite);
        device.SetZFunc(each.zFunc);
        DrawHalf(device, each.color, 0.75f);
        device.EndScene();
        // Column 10 of row 10 lies in the left half. Alpha is forced to 0xFF since only the three
        // colour channels are compared, with one step allowed for rounding.
        const uint32_t found = BackBuffer()[10 * Width + 10] | 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            EXPECT_NEAR(found >> shift & 0xFF, each.wanted >> shift & 0xFF, 1) << each.name << std::hex << " " << found;
        }
    }
}

TEST_F(DeviceTest, FogIsThereWhileBothWantIt) {
    platform::GraphicsAdapter adapter = platform::GraphicsAdapters().at(0);
    // Without pixel shaders the device settles on level 1, which takes its fog from the fixed
    // functions.
    adapter.caps.pixelShaderVersion = 0;  // fixed functions
    platform::SetGraphicsAdapters({adapter});
    D3DRenderDevice& device = Create();
    EXPECT_EQ(device.Capabilities().level, 1u);
    // SetFog says whether there is fog and SetFogEnable whether it is wanted now. Either one alone
    // must leave the red as drawn.
    for (const auto& [isOn, isWanted] : {std::pair{true, true}, {true, false}, {false, true}}) {
        Begin(device);
        // The fog is complete at 0.2 and the half is drawn at 0.5, so where there is fog nothing
        // of the red remains.
        device.SetFog(isOn, {0, 2, 0, 1}, 0.1f, 0.2f);  // more green than there is stays green
        device.SetFogEnable(isWanted);
        DrawHalf(device, Red, 0.5f);
        device.EndScene();
        EXPECT_EQ(BackBuffer()[0] | 0xFF000000, isOn && isWanted ? 0xFF00FF00 : Red);
    }
}

TEST_F(DeviceTest, ViewportsAndClearsKeepToTheTarget) {
    D3DRenderDevice& device = Create();
    // The request starts right of the 160 columns. It is pulled back to the last one, 159, which
    // leaves a width of 1, and from row 10 on only 110 of the 300 rows fit.
    device.SetViewport(900, 10, 300, 300);
    EXPECT_EQ(device.Viewport().x, Width - 1);
    EXPECT_EQ(device.Viewport().width, 1u);
    EXPECT_EQ(device.Viewport().height, Height - 10);
    // A clear colour with alpha 1 is expected with 0x7F in the top byte, and most comparisons in
    // the other tests force that byte to 0xFF.
    device.Clear(RenderDevice::ClearTarget, {1, 0, 0, 1}, 1);
    EXPECT_EQ(BackBuffer()[0], 0x7FFF0000u);  // everything, whatever the viewport is
    EXPECT_EQ(device.Viewport().x, Width - 1);

    const RefHandle<Surface> depth = device.CreateDepthSurface(64, 64);
    std::shared_ptr<platform::GraphicsImage> image;
    ASSERT_EQ(device.Graphics()->CreateImage(
                  {.width = 64, .height = 64, .use = platform::ImageDescription::Use::RenderTarget}, image),
              GraphicsResult::Ok);
    const RefHandle<RenderSurface> texture = MakeRef<RenderSurface>();
    ASSERT_TRUE(texture->Attach(platform::GraphicsSurface(image)));
    ASSERT_TRUE(device.SetRenderTargets(texture.Get(), depth.Get()));
    // New targets reset the viewport to their own full size, so the single column set above is
    // gone.
    EXPECT_EQ(device.Viewport().width, 64u);
    device.Clear(RenderDevice::ClearTarget, {0, 1, 0, 1}, 1);
    EXPECT_EQ(Pixels(*texture)[0], 0x7F00FF00u);
    // Null for both brings back the device's own back buffer and depth. Its red pixel is untouched
    // by the green clear of the texture.
    ASSERT_TRUE(device.SetRenderTargets(nullptr, nullptr));
    EXPECT_EQ(device.GetBackBufferWidth(), Width);
    EXPECT_EQ(BackBuffer()[0], 0x7FFF0000u);
}

TEST_F(DeviceTest, ShadersAndTheirConstants) {
    D3DRenderDevice& device = Create();
    // Empty source and an unknown instruction both give no shader and no exception.
    EXPECT_EQ(device.AssembleVertexShader(0x42, ""), nullptr);
    EXPECT_EQ(device.AssembleVertexShader(0x42, "vs.1.1\nfly r0, v0"), nullptr);
    const float tint[4] = {0, 1, 0, 1};
    // Vertex constants run from 0 to 95, so one fits at 95 and two do not. Pixel constants end at
    // 7.
    EXPECT_TRUE(device.SetVertexShaderConstant(95, tint, 1));
    EXPECT_FALSE(device.SetVertexShaderConstant(95, tint, 2));
    EXPECT_FALSE(device.SetPixelShaderConstant(8, tint, 1));

    Begin(device);
    const std::unique_ptr<ShaderHandle> vertices =
        device.AssembleVertexShader(0x42, "vs.1.1\nmov oPos, v0\nmov oD0, c95");
    // Inverts what the vertex shader hands over: green 0x00FF00 turns into 0xFF00FF.
    const std::unique_ptr<ShaderHandle> pixels = device.AssemblePixelShader("ps.1.1\nmov r0, 1-v0");
    ASSERT_TRUE(vertices && pixels);
    device.SetVertexShader(vertices->Handle());
    DrawHalf(device, Red, 0.5f);
    EXPECT_EQ(BackBuffer()[0] | 0xFF000000, 0xFF00FF00);
    device.SetPixelShader(pixels->Handle());
    DrawHalf(device, Red, 0.5f);
    EXPECT_EQ(BackBuffer()[0] | 0xFF000000, 0xFFFF00FF);
    device.EndScene();
}

// Where there is no desktop, pictures of a window hold what was drawn for it.
TEST_F(DeviceTest, PicturesOfTheWindowShowTheScene) {
    platform::UsePictureDisplay({640, 480});
    platform::RegisterClass({.name = "Scene", .proc = platform::DefaultProc});
    const platform::Window window = platform::CreateWindow({.className = "Scene",
                                                            .style = platform::style::Popup | platform::style::Visible,
                                                            .x = 0,
                                                            .y = 0,
                                                            .width = Width,
                                                            .height = Height,
                                                            .openGl = true});
    // Create of the fixture is no use here, as its settings name no window.
    ASSERT_TRUE(RenderDriver::Create({}));
    ASSERT_TRUE(RenderDevice::Create({.window = window, .width = Width, .height = Height}, {.focusWindow = window}));
    // Draws a single colour, presents it and reads the middle pixel of the window's picture, so
    // the answer shows what reached the window and not just the back buffer.
    const auto show = [&](const RGBAColor& color) {
        (void)RenderDevice::Get()->SetRenderTargets(nullptr, nullptr);
        RenderDevice::Get()->Clear(RenderDevice::ClearTarget, color, 1);
        RenderDevice::Get()->Present();
        platform::Picture picture;
        EXPECT_TRUE(platform::TakePicture(window, picture));
        EXPECT_EQ(picture.channels, 4u);
        uint32_t pixel;
        // The pixel is at row 60, column 80. With a picture 160 wide that is (160 * 60 + 80) * 4 =
        // 38720 bytes in.
        std::memcpy(&pixel, &picture.bits[(size_t{picture.width} * Height / 2 + Width / 2) * 4], 4);
        return pixel;
    };
    EXPECT_EQ(show({0, 1, 0, 1}), 0xFF00FF00);
    ASSERT_TRUE(RenderDevice::ReleaseAllResources());
    EXPECT_EQ(show({1, 0, 0, 1}), Red) << "what the device draws into is no resource";
    // The device draws into the window and so has to go first. TearDown calls this again, which
    // must do no harm.
    RenderDevice::ReleaseFrameResources();
    window.Destroy();
}

TEST_F(DeviceTest, BrightnessRamp) {
    // The last entry at 0 is 255 * 255 = 65025, and at -1 it is 0.6 of that, 39015. At 2 the curve
    // reaches the ceiling between entries 85 and 86, which fits a slope of three: 85 * 255 * 3 =
    // 65025 is below 65535, and 86 * 255 * 3 = 65790 is cut to it.
    EXPECT_EQ(D3DRenderDevice::BrightnessRamp(0).red[255], 65025);
    const platform::GammaRamp most = D3DRenderDevice::BrightnessRamp(2), least = D3DRenderDevice::BrightnessRamp(-1);
    EXPECT_LT(most.green[85], 65535);
    EXPECT_EQ(most.green[86], 65535);
    EXPECT_EQ(least.blue[255], 39015);
}

TEST_F(DeviceTest, StreamedVerticesRunInARing) {
    D3DRenderDevice& device = Create();
    // Large enough for the longest write below, 70000 vertices of 16 bytes.
    const std::vector<uint8_t> vertices(16 * 70000);
    uint32_t start;
    DeviceVertexBuffer ring;
    ASSERT_TRUE(ring.Init(100, 0x42, true));
    EXPECT_EQ(ring.Stride(), 16u);
    const uint32_t generation = ring.Generation();
    ASSERT_TRUE(ring.Write(60, vertices.data(), start));
    // 60 + 40 fills the ring to its last vertex without starting over.
    ASSERT_TRUE(ring.Write(40, vertices.data(), start));
    EXPECT_EQ(start, 60u);
    // Nothing is left behind the 100th vertex, so this write starts at 0 again and overwrites the
    // first. The generation went up once in all, which shows that the exact fit before it did not
    // count as a new round.
    ASSERT_TRUE(ring.Write(60, vertices.data(), start));
    EXPECT_EQ(start, 0u);
    EXPECT_EQ(ring.Generation(), generation + 1);
    // More than the whole capacity can't be written at any position.
    EXPECT_FALSE(ring.Write(101, vertices.data(), start));

    DeviceVertexBuffer kept;
    ASSERT_TRUE(kept.Init(100, 0x42, false));
    EXPECT_TRUE(kept.WriteAt(0, 100, vertices.data()));
    const uint32_t part[] = {1, 2, 3, 4};
    // Vertex 99 is the last one. A single vertex fits there, and two would run past the end.
    EXPECT_TRUE(kept.WriteAt(99, 1, part));
    EXPECT_FALSE(kept.WriteAt(99, 2, vertices.data()));
    void* last;
    // Reads the graphics buffer itself at byte 99 * 16 = 1584 to see that the data arrived and
    // that the refused write left it alone.
    ASSERT_EQ(kept.GetBuffer()->Lock(99 * 16, 16, platform::LockReadOnly, last), platform::GraphicsResult::Ok);
    EXPECT_EQ(std::memcmp(last, part, 16), 0);
    (void)kept.GetBuffer()->Unlock();

    SharedVertexBuffers& shared = RenderDriver::Get()->SharedBuffers();
    DeviceVertexBuffer* buffer = shared.Find(0x42, 100);
    ASSERT_NE(buffer, nullptr);
    EXPECT_EQ(buffer->Capacity(), 8192u);
    // Asking for more vertices finds the same buffer, which keeps its size for the time being.
    EXPECT_EQ(shared.Find(0x42, 60000), buffer);
    const auto nextFrame = [&](uint32_t count) {
        device.BeginScene();
        (void)buffer->Write(count, vertices.data(), start);
        device.EndScene();
        return buffer->Capacity();
    };
    // Grows to the count plus a reserve of 4096, which is 14096, and stays there while the same
    // count fits.
    EXPECT_EQ(nextFrame(10000), 10000u + 4096u);
    EXPECT_EQ(nextFrame(10000), 10000u + 4096u);
    // 70000 + 4096 would be 74096, but the capacity stops at 65535.
    EXPECT_EQ(nextFrame(70000), 65535u);
}

// The display goes in the middle of a frame. Everything comes back, and the next picture is the one before.
TEST_F(DeviceTest, LostAndRecovered) {
    Create();
    static std::string calls;
    calls.clear();
    const RenderDevice::ChangeCallback first = [] { calls += "1"; }, second = [] { calls += "2"; };
    RenderDevice::AddDeviceChangeCallback(first);
    RenderDevice::AddDeviceChangeCallback(second);
    // Registering a callback again has no effect: after the recovery each has run once, in the
    // order they were first added.
    RenderDevice::AddDeviceChangeCallback(first);
    RefHandle<Surface> sign = RenderDevice::Get()->CreateRenderSurface();
    ASSERT_TRUE(sign->Create(16, 16, 21, true));
    ASSERT_TRUE(sign->FullRect().Fill({1, 1, 0, 1}));
    const RefHandle<Surface> depth = RenderDevice::Get()->CreateDepthSurface(Width, Height);
    std::unique_ptr<ShaderHandle> shader;

    const auto draw = [&](bool isInterrupted) {
        // Asked for again on each call, since a pointer from before the recovery may no longer be
        // the current device.
        D3DRenderDevice& device = *RenderDevice::Get()->AsD3DDevice();
        Begin(device);
        // Shaders are not brought back by themselves here. Whoever holds one checks IsReleased and
        // assembles it again.
        if (!shader || shader->IsReleased())
            shader = device.AssembleVertexShader(0x42, "vs.1.1\nmov oPos, v0\nmov oD0, v1");
        device.SetVertexShader(shader->Handle());
        if (isInterrupted) {
            // The frame is finished even so: ending the scene and presenting must cope with a
            // device that has gone, and the loss is noticed from them.
            device.Graphics()->SimulateLoss(GraphicsResult::DeviceLost);
        } else {
            DrawHalf(device, Red, 0.5f);
            const platform::Point corner{100, 50};
            // Null and a count of 0 copy the whole sign. Its corner goes to (100, 50), in the
            // right half, where the red does not reach.
            EXPECT_TRUE(device.CopyRects(*sign, nullptr, 0, *Target(), &corner));
        }
        device.EndScene();
        device.Present();
    };
    draw(false);
    const std::vector<uint32_t> before = BackBuffer();
    EXPECT_EQ(before[50 * Width + 100], 0xFFFFFF00);

    draw(true);
    RenderDevice* lost = RenderDevice::Get();
    EXPECT_TRUE(lost->IsLost());
    // While the display is away there is nothing to do but wait. Only once the device says that it
    // is not reset does the check turn true and recovery make sense.
    EXPECT_FALSE(lost->TestCooperativeLevel());
    lost->AsD3DDevice()->Graphics()->SimulateLoss(GraphicsResult::NotReset);
    ASSERT_TRUE(lost->TestCooperativeLevel());
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    EXPECT_FALSE(RenderDevice::Get()->IsLost());
    EXPECT_EQ(calls, "12");
    // A depth surface made before the loss still fits the recovered device.
    EXPECT_TRUE(RenderDevice::Get()->SetRenderTargets(nullptr, depth.Get()));
    EXPECT_TRUE(RenderDevice::Get()->SetRenderTargets(nullptr, nullptr));
    draw(false);
    // The sign was filled once, before the loss, so equal pictures show that its contents were
    // restored too.
    EXPECT_EQ(BackBuffer(), before);

    // The list of callbacks outlives this test, so they are taken out before Recreate and before
    // the tests that follow.
    RenderDevice::RemoveDeviceChangeCallback(first);
    RenderDevice::RemoveDeviceChangeCallback(second);
    // Settings that the machine refuses leave the old ones in force, and the caller sees them.
    WindowSettings window = Window();
    window.width = 100000;
    DeviceSettings settings;
    ASSERT_TRUE(RenderDevice::Recreate(window, settings));
    EXPECT_EQ(window.width, Width);
    EXPECT_EQ(RenderDevice::Get()->GetBackBufferWidth(), Width);
    // The single box belongs to the refused width, so losing and recovering the device showed
    // none.
    EXPECT_EQ(messages.size(), 1u);
}

}  // namespace
