// Whole frames, as they come out of the device.

#include <gmock/gmock.h>

#include "client/render/D3DRenderDevice.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/frame/ScreenRect.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

using platform::BlendFactor;
using testing::ElementsAre;

// Draws small scenes through RenderFrame on a device and compares the pixels, pick results and
// counters that come back with expected ones. Work goes between BeginFrame and EndFrame: the
// camera is set first, then things are drawn, and the back buffer, samples and pick results are
// read once the frame has ended. The fixture supplies a scene of two balls that can be drawn,
// picked and shifted as a whole, so that the same picture can be made in different ways and
// compared.
class FrameTest : public SceneTest {
protected:
    // Two balls before a camera that looks north, both on the ground of its block; the second is farther away.
    struct Balls {
        VertexBuffer vertices;
        IndexBuffer indices;
        Material material;

        Balls() {
            FillSphere(vertices, indices);
            MaterialLayer& layer = material.layers.emplace_back(MakeScreenLayer(Checks(0xFFE0C080, 0xFF305070), false));
            // Testing and writing depth lets the nearer ball hide the second one, although the
            // second is drawn later.
            layer.depthCompare = platform::Compare::LessEqual;
            layer.writesDepth = 1;
            layer.stages[0].SetAddress(platform::TextureAddress::Wrap);
        }
        // The corner is added to both places, so that the scene can be told from another origin or
        // moved around the eye. Drawing and picking share the world matrix set here, which keeps
        // hits and pixels together.
        void Draw(RenderFrame& frame, const Vector& corner = {}) {
            for (const auto& [id, place] : {std::pair{nearer, Vector{0, 5, 0}}, {2, Vector{1, 9, 0}}}) {
                Matrix4 world;
                world.SetTranslationVector(place + corner);
                frame.SetWorldMatrix(world);
                EXPECT_TRUE(vertices.DrawIndexed(indices, {.material = material}));
                frame.pick.AddGeometry(frame, vertices, indices, {.id = static_cast<uint64_t>(id)},
                                       material.layers[0].cullMode);
            }
        }
        // With 0 the ball is still drawn and still hides what is behind it, but picking does not
        // report it.
        int nearer = 1;  // the id of that ball
    };
    // The eye stands at the same corner as the balls, so the picture should not depend on the
    // corner. A failing ASSERT_TRUE leaves this helper only; the calling test goes on.
    static void DrawFrame(RenderFrame& frame, Balls& balls, uint32_t cell = 0, const Vector& corner = {}) {
        frame.BeginFrame(RenderFrame::ClearAll);
        frame.SetCameraPosition({cell, {corner, {}}});
        balls.Draw(frame, corner);
        ASSERT_TRUE(frame.EndFrame());
    }
    // Pictures are read through a copy in one fixed format, which lets those from different
    // devices and targets be compared pixel by pixel.
    static std::vector<uint32_t> Shown(Surface& picture) {
        Surface copy;
        EXPECT_TRUE(copy.Create(picture.Width(), picture.Height(), 21, true) && copy.CopyFrom(picture));
        return Pixels(copy);
    }
};

TEST_F(FrameTest, TilesMakeOneLargePicture) {
    constexpr uint32_t Never = UINT32_MAX;
    // Captures the scene on a new device of the given window size, one tile per frame, and returns
    // the joined pixels. The inner scope ends the RenderFrame before the shared frame resources
    // are released.
    const auto take = [](const WindowSettings& window, uint32_t across, uint32_t down, uint32_t losesDisplayAt) {
        EXPECT_TRUE(RenderDriver::Create({}) && RenderDevice::Create(window, {}));
        std::vector<uint32_t> picture;
        {
            RenderFrame frame;
            EXPECT_TRUE(frame.Init() && frame.BeginCapture(across, down));
            uint32_t frames = 0;
            // The limit of 10 keeps a capture that never completes from hanging the test; the
            // longest one here needs 7 frames.
            for (; !frame.IsCaptureComplete() && frames < 10; frames++) {
                Balls balls;  // a new display has none
                frame.BeginFrame(RenderFrame::ClearAll);
                frame.SetCameraPosition({});
                balls.Draw(frame);
                // What lies over the whole picture is taken in pieces, too.
                frame.DrawScreenTexture(Checks(0xFF201000, 0xFF000000), {1, 1, 1, 1}, BlendFactor::One,
                                        BlendFactor::One);
                // The display goes after the drawing and before EndFrame, so this tile's picture
                // is lost and has to be taken again. For 3 by 2 tiles that makes 6 + 1 = 7 frames,
                // while EndFrame still succeeds.
                if (frames == losesDisplayAt)
                    RenderDevice::Get()->AsD3DDevice()->Graphics()->SimulateLoss(platform::GraphicsResult::NotReset);
                EXPECT_TRUE(frame.EndFrame());
            }
            EXPECT_EQ(frames, across * down + (losesDisplayAt != Never ? 1 : 0));
            picture = Shown(*frame.EndCapture());
            EXPECT_EQ(frame.Tile().Count(), 1u);
        }
        RenderDevice::ReleaseFrameResources();
        return picture;
    };
    const std::vector<uint32_t> whole = take({.width = 480, .height = 240}, 1, 1, Never);
    // Losing the display at frame 4, the fifth, shows that the four tiles taken before it are
    // kept.
    for (const uint32_t losesDisplayAt : {Never, 4u}) {
        const std::vector<uint32_t> tiles = take({.width = 160, .height = 120}, 3, 2, losesDisplayAt);
        ASSERT_EQ(tiles.size(), whole.size());
        // Both pictures have 480 × 240 = 115200 pixels, so fewer than 230 may differ by more than
        // the tolerance.
        EXPECT_LT(CountDifferences(tiles, whole, 8), whole.size() / 500);
    }
    // Guards against two empty pictures passing as equal: many pixels must differ from the first
    // one.
    EXPECT_GT(CountDifferences(whole, std::vector<uint32_t>(whole.size(), whole[0]), 9), 10000u);
}

TEST_F(FrameTest, PicturesAreTheSameFarFromTheWorldsCorner) {
    ASSERT_TRUE(LandDefs::SetGeometry(24, 8, 2, 300, 1000, 5) && LandDefs::SetWorldSize(255, 255));
    Create();
    RenderFrame frame;
    Balls balls;
    ASSERT_TRUE(frame.Init());
    DrawFrame(frame, balls);
    const std::vector<uint32_t> near = BackBuffer();
    // The eye in one block, the balls told from the next one, 192 metres north.
    frame.SetOriginCell(0xFEFE0001);
    frame.BeginFrame(RenderFrame::ClearAll);
    // A block spans 8 × 24 = 192, so north 190 in this block is 190 - 192 = -2 in the origin's
    // block. That is the corner the balls are given, and the eye stands before them as in the
    // first picture.
    frame.SetCameraPosition({0xFEFD0001, {{64, 190, 0}, {}}});
    balls.Draw(frame, {64, -2, 0});
    ASSERT_TRUE(frame.EndFrame());
    // Counted from the world's corner, places here lie beyond 48000, where neighbouring floats are
    // about 0.004 apart. Counting from a near origin cell keeps such steps out of the picture.
    EXPECT_EQ(CountDifferences(near, BackBuffer(), 2), 0u);
}

TEST_F(FrameTest, PicksWhatIsDrawnNearestFirst) {
    Create();
    RenderFrame frame;
    Balls balls;
    ASSERT_TRUE(frame.Init());
    Vector corner;
    // Picks within one frame: the rectangle is set after the camera and before the balls add their
    // geometry, and finished before the frame ends. The ids keep the order of the results, nearest
    // first.
    const auto pick = [&](const platform::PixelRect& rect) {
        frame.BeginFrame(RenderFrame::ClearAll);
        frame.SetCameraPosition({});
        frame.pick.SetPickRect(frame, rect, 1);
        balls.Draw(frame, corner);
        frame.pick.FinishPickRect();
        (void)frame.EndFrame();
        std::vector<uint64_t> ids;
        for (const PickEntry& each : frame.pick.Results())
            ids.push_back(each.id);
        return ids;
    };
    EXPECT_THAT(pick({0, 0, 160, 120}), ElementsAre(1, 2));
    EXPECT_THAT(pick({70, 60, 71, 61}), ElementsAre(1));
    EXPECT_THAT(pick({0, 0, 5, 5}), ElementsAre());
    EXPECT_TRUE(frame.pick.PickRay().direction.y > 0.5f);
    balls.nearer = 0;
    EXPECT_THAT(pick({83, 59, 84, 60}), ElementsAre()) << "something stands before it";
    EXPECT_THAT(pick({100, 59, 101, 60}), ElementsAre(2)) << "beside it";
    balls.nearer = 1;
    // Pixel by pixel, what is drawn is hit, and the corners of the ball's bounds are not.
    const std::vector<uint32_t> picture = BackBuffer();
    int wrong = 0;
    // Walks along row 50, which crosses the ball above its middle. A pixel counts as wrong if it
    // was hit but left black, or drawn but not hit; the mask drops alpha before the comparison.
    for (int32_t x = 50; x < 120; x++)
        wrong += pick({x, 50, x + 1, 51}).empty() != ((picture[50 * Width + static_cast<uint32_t>(x)] & 0xFFFFFF) == 0);
    EXPECT_LE(wrong, 2) << "edges may be rounded either way";
    // The eye is in the first ball, which has one side.
    corner = {0, -5, 0};
    // One mode shows the inner side of the ball around the eye, the other drops it. Balls::Draw
    // hands the same mode to drawing and picking, so the two must agree both times.
    for (const platform::CullMode mode : {platform::CullMode::Clockwise, platform::CullMode::CounterClockwise}) {
        balls.material.layers[0].cullMode = mode;
        const bool isPicked = !pick({5, 5, 6, 6}).empty();
        EXPECT_EQ(isPicked, (BackBuffer()[5 * Width + 5] & 0xFFFFFF) != 0) << static_cast<int>(mode);
    }
}

TEST_F(FrameTest, BlendsFramesAndTintsThem) {
    Create();
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    // Clears to a color and returns what one pixel of the finished frame holds. The sample is
    // requested within the frame and fetched by its handle after EndFrame; a place outside the
    // picture, such as column Width, gets handle 0.
    const auto colorOf = [&](const RGBAColor& color) {
        frame.SetClearColor(color);
        frame.BeginFrame(RenderFrame::ClearAll);
        EXPECT_EQ(frame.SampleBackBuffer(Width, 0), 0u);
        const uint32_t handle = frame.SampleBackBuffer(3, 4);
        EXPECT_TRUE(frame.EndFrame());
        RGBAColor out;
        EXPECT_TRUE(frame.GetSample(handle, out));
        return out;
    };
    EXPECT_NEAR(colorOf({1, 0, 0, 1}).r, 1, 0.01);
    EXPECT_NEAR(colorOf({0, 0, 1, 1}).r, 0, 0.01) << "nobody wants them blended";
    frame.SetBlending(true);
    frame.SetBlendStrength(0.25f);
    // The first frame after blending is switched on comes out pure red: the blue one before it is
    // not mixed in.
    EXPECT_NEAR(colorOf({1, 0, 0, 1}).r, 1, 0.01);
    // The strength is the share of the earlier picture: 0.25 of red stays, and blue gets 1 - 0.25
    // = 0.75.
    const RGBAColor blended = colorOf({0, 0, 1, 1});
    EXPECT_NEAR(blended.r, 0.25, 0.02);
    EXPECT_NEAR(blended.b, 0.75, 0.02);
    frame.SetBlending(false);

    frame.SetClearColor({0, 0, 0, 0});
    // The expected values fit (1 - channel) × alpha over black: red 0.8 × 0.5 = 0.4, or 102 of
    // 255; green 0.5 × 0.5 = 0.25, or 64; blue, given as 2, would fall below zero and ends at 0.
    frame.lights.SetSunLight({0, 0, -1}, {1, 1, 1, 1}, 1, {1, 1, 1, 1}, {0.2f, 0.5f, 2, 0.5f});
    frame.BeginFrame(RenderFrame::ClearAll);
    frame.DrawScreenTint();
    ASSERT_TRUE(frame.EndFrame());
    EXPECT_NEAR(static_cast<int>(BackBuffer()[0] >> 16 & 255), 102, 2);
    EXPECT_NEAR(static_cast<int>(BackBuffer()[0] >> 8 & 255), 64, 2);
    EXPECT_EQ(BackBuffer()[0] & 255, 0u);
}

TEST_F(FrameTest, TexturesAreDrawnIntoWithinAFrame) {
    Create();
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    const RefHandle<Texture> texture = RenderDevice::Get()->CreateTexture();
    ASSERT_TRUE(texture->Create2D(64, 64, 1, static_cast<uint32_t>(RenderDevice::Get()->Formats().renderTexture),
                                  Texture::RenderTarget));
    const RefHandle<Surface> depth = RenderDevice::Get()->CreateDepthSurface(64, 64);
    // Both ways are tried because a blended frame draws the world elsewhere than into the back
    // buffer, and EndTexture has to lead back to the right target.
    for (const bool isBlended : {false, true}) {
        frame.SetBlending(isBlended);
        frame.SetClearColor({0, 0, 1, 1});
        frame.BeginFrame(RenderFrame::ClearAll);
        const RGBAColor red{1, 0, 0, 1};
        ASSERT_TRUE(frame.BeginTexture(*texture, depth.Get(), &red));
        frame.EndTexture();
        // Adding the red texture to the blue clear color gives magenta. Without the blue, the
        // frame would have lost its contents while the texture was the target.
        frame.DrawScreenTexture(texture, {1, 1, 1, 1}, BlendFactor::One, BlendFactor::One);
        ASSERT_TRUE(frame.EndFrame());
        EXPECT_EQ(BackBuffer()[60 * Width + 80] & 0xFFFFFF, 0xFF00FFu) << "the frame went on, with what it had";
    }
}

// In two passes, as large ones are: the light looks north, like the eye of the other tests.
TEST_F(FrameTest, PicturesOfShadowsShowWhatTheLightSees) {
    Create();
    RenderFrame frame;
    Balls balls;
    ASSERT_TRUE(frame.Init());
    constexpr uint32_t side = 64;
    const RefHandle<Texture> texture = RenderDevice::Get()->CreateTexture();
    ASSERT_TRUE(texture->Create2D(side, side, 1, static_cast<uint32_t>(RenderDevice::Get()->Formats().renderTexture),
                                  Texture::RenderTarget));
    const RefHandle<Surface> depth = RenderDevice::Get()->CreateDepthSurface(side, side);
    // A capture tile is set on purpose: the shadow passes must draw their whole picture regardless
    // of it and leave it as it was, so its count is still 4 afterwards.
    frame.SetTile({2, 2, 1, 1});
    // The first pass starts the picture and draws the balls; the second draws nothing and must not
    // wipe out what the first left.
    for (const bool isNew : {true, false}) {
        // The box encloses the nearer ball at {0, 5, 0} but ends at 6 north, well before the
        // second ball at {1, 9, 0}, which is expected in the picture all the same.
        ASSERT_TRUE(frame.BeginShadowTexturePass(*texture, depth.Get(), {}, {{-1, 4, -1}, {1, 6, 1}}, isNew));
        if (isNew) balls.Draw(frame);
        frame.EndTexture();
    }
    EXPECT_EQ(frame.Tile().Count(), 4u);
    const std::vector<uint32_t> picture = Shown(*texture->GetLevelSurface(0));
    const auto isWhite = [&](uint32_t x, uint32_t y) { return (picture[y * side + x] & 0xFFFFFF) == 0xFFFFFF; };
    EXPECT_FALSE(isWhite(side / 2, side / 2));
    EXPECT_FALSE(isWhite(side - 2, side / 2)) << "the second ball stands farther away";
    EXPECT_TRUE(isWhite(1, 1) && isWhite(1, side - 2));
}

TEST_F(FrameTest, QuadsFillTheirPixelsAndOnlyChangesAreUploaded) {
    Create();
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    DynamicTexture texture;
    EXPECT_FALSE(texture.Create(0, 10, true));
    EXPECT_FALSE(texture.Create(1025, 10, true));
    ASSERT_TRUE(texture.Create(100, 50, true));
    (void)texture.Rect().Fill({1, 1, 1, 1});
    (void)texture.Rect().FillRect({0, 1, 0, 1}, {99, 49, 100, 50});
    TexturedQuad quad(frame.overlay, 1);
    quad.SetTexture(&texture);
    // Texture pixel (0, 0) falls on screen pixel (10, 20) and the green one at (99, 49) on (109,
    // 69). A shift or stretch by one pixel would show in the checks of that corner.
    quad.SetPosition(10, 20);
    // The counter is shared by all dynamic textures and keeps growing, so one frame's uploads are
    // the difference around it. The quad draws with the overlay, without a call here.
    const auto show = [&] {
        const uint64_t before = DynamicTexture::UploadedPixels();
        frame.BeginFrame(RenderFrame::ClearAll);
        EXPECT_TRUE(frame.EndFrame());
        return DynamicTexture::UploadedPixels() - before;
    };
    const auto countLit = [](const std::vector<uint32_t>& pixels) {
        return std::ranges::count_if(pixels, [](uint32_t pixel) { return (pixel & 0xFFFFFF) != 0; });
    };
    EXPECT_EQ(show(), 5000u);
    const std::vector<uint32_t> picture = BackBuffer();
    EXPECT_EQ(countLit(picture), 5000);
    EXPECT_EQ(picture[20 * Width + 10] & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_EQ(picture[69 * Width + 109] & 0xFFFFFF, 0x00FF00u);
    EXPECT_EQ(picture[68 * Width + 109] & 0xFFFFFF, 0xFFFFFFu);

    EXPECT_EQ(show(), 0u);
    (void)texture.Rect().FillRect({1, 0, 0, 1}, {0, 0, 7, 3});
    // Just the changed rectangle goes up, 7 × 3 = 21 pixels; its last column, 6, is column 16 on
    // the screen.
    EXPECT_EQ(show(), 21u);
    EXPECT_EQ(BackBuffer()[20 * Width + 16] & 0xFFFFFF, 0xFF0000u);
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    EXPECT_EQ(show(), 5000u) << "a new device knows nothing of it";
    EXPECT_EQ(countLit(BackBuffer()), 5000);

    platform::Point place;
    EXPECT_TRUE(quad.HitTestPixel(10, 20));
    EXPECT_TRUE(quad.HitTestPixel(109, 69));
    EXPECT_FALSE(quad.HitTestPixel(8, 20));
    EXPECT_FALSE(quad.HitTestPixel(50, 71));
    // The place comes back in the quad's own pixels: 60 - 10 = 50 and 45 - 20 = 25.
    EXPECT_TRUE(quad.HitTestClip(PixelToClip(60, 45, Width, Height), place));
    EXPECT_NEAR(place.x, 50, 1);
    EXPECT_NEAR(place.y, 25, 1);
    // Trying 60 positions catches those where turning a pixel into clip space and back would round
    // past the left edge.
    for (int32_t x = 0; x < 60; x++) {
        quad.SetScreenRect(x, 20, 50, 40);
        EXPECT_TRUE(quad.HitTestPixel(x, 45)) << "its first column at " << x;
    }
}

TEST_F(FrameTest, ACursorThatTheWindowCannotShowIsDrawn) {
    ASSERT_TRUE(RenderDriver::Create({}));
    ASSERT_TRUE(RenderDevice::Create(Window(), {.cursorMode = 2}));
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    frame.BeginFrame(RenderFrame::ClearAll);  // with the device's first frame comes the cursor
    ASSERT_TRUE(frame.EndFrame());
    Surface large, image;
    // One image is a column wider than the 32 by 32 that is accepted, so it must be refused.
    ASSERT_TRUE(large.Create(33, 16, 21, true) && image.Create(32, 32, 21, true));
    (void)image.FullRect().Fill({1, 1, 0, 1});
    EXPECT_FALSE(frame.cursor.SetImageSurface(0, 0, large));
    ASSERT_TRUE(frame.cursor.SetImageSurface(5, 7, image));
    frame.cursor.SetPosition(100, 60);
    // The image is placed so that its point (5, 7) lies on the position: 100 - 5 = 95 and 60 - 7 =
    // 53.
    EXPECT_EQ(frame.cursor.Quad().X(), 95);
    EXPECT_EQ(frame.cursor.Quad().Y(), 53);
    frame.BeginFrame(RenderFrame::ClearAll);
    ASSERT_TRUE(frame.EndFrame());
    EXPECT_EQ(BackBuffer()[53 * Width + 95] & 0xFFFFFF, 0xFFFF00u);
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    frame.BeginFrame(RenderFrame::ClearAll);
    ASSERT_TRUE(frame.EndFrame());
    EXPECT_EQ(BackBuffer()[53 * Width + 95] & 0xFFFFFF, 0xFFFF00u) << "a new device shows the same one";
    EXPECT_EQ(BackBuffer()[52 * Width + 95] & 0xFFFFFF, 0u);
    frame.cursor.Show(false);
    frame.BeginFrame(RenderFrame::ClearAll);
    ASSERT_TRUE(frame.EndFrame());
    EXPECT_EQ(BackBuffer()[53 * Width + 95] & 0xFFFFFF, 0u);
}

// --- the overlay ----------------------------------------------------------------------------------------------------

struct Sign final : Drawable {
    // Constructing a sign enters it in the list. The log is held by reference and has to outlive
    // the sign.
    Sign(OverlayList& in, float depth, std::string& out, char ofName) : Drawable(in, depth), log(out), name(ofName) {}
    // The name is logged before the callback runs, so the log keeps the order of drawing even if
    // the callback changes the list.
    void Draw(RenderFrame&) override {
        log += name;
        if (whenDrawn) whenDrawn();
    }
    std::string& log;
    char name;
    std::function<void()> whenDrawn;
};

TEST_F(FrameTest, OverlaysMayChangeWhileTheyAreDrawn) {
    // Neither a device nor Init is needed to check the order of calls. The frame is declared
    // before the signs, so they are gone before its overlay is.
    RenderFrame frame;
    std::string log;
    const auto draw = [&] {
        log.clear();
        frame.overlay.Draw(frame);
        return log;
    };
    Sign a(frame.overlay, 3, log, 'a');
    auto b = std::make_unique<Sign>(frame.overlay, 1, log, 'b');
    Sign c(frame.overlay, 2, log, 'c');
    EXPECT_EQ(draw(), "acb");
    std::unique_ptr<Sign> d;
    // While a is being drawn, a later entry is destroyed, one is added and one moves ahead of a.
    // The list must survive this without touching the destroyed sign.
    a.whenDrawn = [&] {
        b.reset();
        d = std::make_unique<Sign>(frame.overlay, 0, log, 'd');
        frame.overlay.Move(c, 4);
        // This destroys the function that is running, captures included, so it has to stay the
        // last statement.
        a.whenDrawn = nullptr;
    };
    EXPECT_EQ(draw(), "a") << "what is gone is not drawn, what is new waits";
    // Greater depths are drawn first: c at 4, a at 3, d at 0. In the draw before, c had moved
    // ahead of a and was passed over for that one time.
    EXPECT_EQ(draw(), "cad");
    EXPECT_EQ(frame.overlay.DrawnCount(), 3u);
    EXPECT_EQ(frame.overlay.First(), &c);
    EXPECT_EQ(frame.overlay.Next(), &a);
}

TEST_F(FrameTest, SaysHowFastItIsAndWhereTheCameraStands) {
    FrameRate rate;
    EXPECT_EQ(rate.PerSecond(), 0);
    // 61 ticks enclose 60 intervals of 0.025 seconds, hence 40 per second. The late start matters:
    // near 100000 a float moves in steps of about 0.008, too coarse for such intervals.
    for (int i = 0; i <= 60; i++)
        rate.Tick(100000 + i * 0.025);
    EXPECT_NEAR(rate.PerSecond(), 40, 0.001);

    ASSERT_TRUE(LandDefs::SetGeometry(24, 8, 2, 300, 1000, 5) && LandDefs::SetWorldSize(255, 255));
    EXPECT_EQ(DebugOverlay::CameraText({}), "Camera pos: <none>");
    const Frame place({1, 2, 3.5f}, {});
    // The upper bytes give block 1 by 2, and with 8 cells to a side that is land cell 8 by 16. A
    // low word of 0x0101 counts as indoors and has no such pair.
    EXPECT_THAT(DebugOverlay::CameraText({0x01020001, place}).Text(),
                testing::StartsWith("Camera pos: 0x01020001 (8x16) [1.00 2.00 3.50] 0.0 ("));
    EXPECT_THAT(DebugOverlay::CameraText({0x01020101, place}).Text(),
                testing::StartsWith("Camera pos: 0x01020101 (indoor) [1.00 2.00 3.50] 0.0 ("));

    Create();
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    const auto countLit = [&] {
        frame.BeginFrame(RenderFrame::ClearAll);
        EXPECT_TRUE(frame.EndFrame());
        return std::ranges::count_if(BackBuffer(), [](uint32_t pixel) { return (pixel & 0xFFFFFF) != 0; });
    };
    EXPECT_EQ(countLit(), 0);
    frame.debugOverlay.Show(true);
    EXPECT_GT(countLit(), 100);
}

}  // namespace
