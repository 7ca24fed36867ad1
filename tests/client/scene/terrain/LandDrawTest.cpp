// The sample's land, as it is drawn.

#include <bit>
#include <cstdlib>

#include "client/data/ClientDatabase.h"
#include "client/render/RenderDriver.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/sky/SunPlaces.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "tests/platform/Sandbox.h"

namespace {

constexpr uint32_t Cell = 0x120F0001;  // on the knoll of the first view
constexpr uint32_t Width = 160, Height = 120;
// CountHoles looks for exactly this colour, so the land must not be painted in it anywhere.
constexpr RGBAColor Behind{1, 0, 1, 1};

class LandDrawTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        // The variable has to be set before the database is opened, and the region can only be
        // chosen once its files are open.
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && RgnData::SetCurrentByNumber(1));
        ASSERT_TRUE(RenderDriver::Create({}) && RenderDevice::Create({.width = Width, .height = Height}, {}));
        picture = std::make_unique<RenderFrame>();
        ASSERT_TRUE(picture->Init());
        picture->SetClearColor(Behind);
    }
    // The land and the picture are released before the device's resources, and the region after
    // the land that was built from it.
    void TearDown() override {
        land.Release();
        picture.reset();
        RgnData::ClearCurrent();
        RenderDevice::ReleaseFrameResources();
        Sandbox::TearDown();
    }

    // How many of some pixels show what is behind the land.
    int CountHoles(const Vector& eye, const Vector& towards, const LandPass& pass) {
        CameraView camera;
        camera.current = Position(Cell, Frame(eye, {}));
        // What is given is a point to look at, not a direction.
        camera.current.frame.SetFacing(towards - eye);
        camera.nearDistance = 1;
        std::vector<uint32_t> samples;
        picture->BeginFrame(RenderFrame::ClearAll);
        picture->SetCamera(camera);
        land.DrawTerrain(*picture, pass);
        // A sample is asked for while the frame is being drawn, and its colour is read after the
        // frame has ended. That is why there are two loops.
        for (uint32_t i = 0; i < Width * Height; i++)
            samples.push_back(picture->SampleBackBuffer(i % Width, i / Width));
        EXPECT_TRUE(picture->EndFrame());
        int holes = 0;
        for (const uint32_t each : samples) {
            RGBAColor color;
            EXPECT_TRUE(picture->GetSample(each, color));
            // The comparison is exact: a pixel where land is mixed with the background does not
            // count as a hole.
            holes += color.r == 1 && color.g == 0 && color.b == 1;
        }
        return holes;
    }

    ClientDatabase database;
    std::unique_ptr<RenderFrame> picture;
    LandBlockRenderer land;
};

TEST_F(LandDrawTest, HasNoGapsBetweenStepsOfDetail) {
    ASSERT_TRUE(land.Init(1, 6));
    land.SetSunPlace({0, 0, 1});
    land.Rebuild(Cell);
    land.ApplyLighting({-0.5f, 0.1f, -0.5f}, {1, 0.8f, 0.6f, 1}, {0.4f, 0.4f, 0.5f, 1});
    EXPECT_GT(land.BlendCount(), 4u);
    EXPECT_LT(land.BlendCount(), 600u) << "what is painted alike is drawn at once";
    for (const LandPass& pass : {LandPass{}, LandPass{.isSimple = true}}) {
        for (const Vector& way : {Vector{1, 0.2f, 0}, Vector{-0.3f, 1, 0}, Vector{-1, 0, 0}, Vector{0, -1, 0}}) {
            // The view goes 700 down for about 350 sideways, so that land should fill the whole
            // picture. Whatever shows the background is then a gap, and not the sky.
            const Vector eye{96, 96, 500};
            EXPECT_EQ(CountHoles(eye, eye + way * 350 - Vector{0, 0, 700}, pass), 0);
        }
    }
    const Vector above{96, 96, 400};
    // From high up, the centre alone does not fill the picture. This also proves that CountHoles
    // finds holes when there are some; from lower down there must be none.
    EXPECT_GT(CountHoles(above, {96, 97, 0}, {.isSimple = true, .isCentreOnly = true}), 0);
    EXPECT_EQ(CountHoles({96, 96, 120}, {96, 97, 0}, {.isSimple = true, .isCentreOnly = true}), 0);
}

TEST_F(LandDrawTest, FarLandKeepsItsShape) {
    constexpr int32_t Far = 7;  // blocks; the mountain lies so far north, and low land in the east
    ASSERT_TRUE(land.Init(1, Far));
    land.Rebuild(Cell);
    // The mountain has the smaller step, which is finer detail, though it is about as far away as
    // the low land.
    EXPECT_LT(land.StepAt(-2, Far), land.StepAt(Far, -3));
    // Steps are compared by their power of two: beside a block with step 4 there may be 2 or 8,
    // but not 1 or 16. The loop ends one block early because it looks at x + 1.
    for (int32_t x = -Far; x < Far; x++) {
        for (int32_t y = -Far; y <= Far; y++)
            EXPECT_LE(std::abs(std::countr_zero(static_cast<uint32_t>(land.StepAt(x, y))) -
                               std::countr_zero(static_cast<uint32_t>(land.StepAt(x + 1, y)))),
                      1);
    }
    // Between vertices that are drawn, a place lies on the ground that is drawn there.
    const auto block = FetchData<LandBlock>(Cell | LandDefs::LandBlockIndex);
    const float spacing = LandDefs::VertexSpacing();
    // With a step of 4, the vertices 4 and 8 are drawn and 6 is not. The height at 6 is therefore
    // the mean of its two neighbours, whatever the block itself has there.
    EXPECT_FLOAT_EQ(LandBlockRenderer::FarHeightAt(*block, 4, 4 * spacing, 8 * spacing), block->HeightAt(4, 8));
    EXPECT_FLOAT_EQ(LandBlockRenderer::FarHeightAt(*block, 4, 6 * spacing, 8 * spacing),
                    (block->HeightAt(4, 8) + block->HeightAt(8, 8)) / 2);
}

// From the tower on its hill, which no water is near.
TEST_F(LandDrawTest, TheWaterCountsThatIsSeenMost) {
    constexpr uint32_t Tower = 0x140F0001;
    // This Height is that of the eye and hides the picture's height from above.
    constexpr float Sea = 32.95f, Lake = 40.95f, Height = 140;
    ASSERT_TRUE(land.Init(1, 7));
    land.Rebuild(Tower);
    const auto levelTowards = [&](const Vector& way) {
        Position eye(Tower, Frame({63, 23, Height}, {}));
        eye.frame.SetFacing(way);
        const std::vector<float> levels = land.FindWaterLevels(eye, Height);
        // The first level is the one that is seen most. With no water the answer is 0, which is
        // neither the sea nor the lake.
        return levels.empty() ? 0 : levels[0];
    };
    EXPECT_NEAR(levelTowards({-1, 0.9f, -0.1f}), Lake, 0.01f);
    EXPECT_NEAR(levelTowards({0, -1, -0.1f}), Sea, 0.01f);
    EXPECT_TRUE(land.FindWaterLevels(Position(Tower, Frame()), Sea - 1).empty()) << "they are above him";
}

TEST_F(LandDrawTest, TheWorldsEdgeIsNoTrouble) {
    ASSERT_TRUE(land.Init(1, 2));
    land.Rebuild(0x00000001);
    // The eye is at the south-western corner of the world and looks level to the south, where
    // there is no land, so some background must be seen.
    EXPECT_GT(CountHoles({0, 0, 300}, {-10, -400, 300}, {}), 0);
    // Init may be called again on land that is in use. With both sizes 0, the one block below the
    // eye must still be there.
    ASSERT_TRUE(land.Init(0, 0));
    land.Rebuild(Cell);
    EXPECT_EQ(CountHoles({96, 96, 120}, {96, 97, 0}, {}), 0);
}

// What is asked of the near land is what is drawn of it, and an edit reaches both.
TEST_F(LandDrawTest, AnswersAndMovesWhatIsDrawn) {
    ASSERT_TRUE(land.Init(1, 1));
    // The sun is placed before the land is built, and without shadows the light asked for below is
    // exactly 1.
    land.SetSunPlace({PlaceWithoutShadows, PlaceWithoutShadows, 1});
    land.Rebuild(Cell);
    const auto block = FetchData<LandBlock>(Cell | LandDefs::LandBlockIndex);
    ASSERT_TRUE(block);
    const int32_t last = LandDefs::BlockVertexIntervals();
    LandBlockRenderer::Quad quad, other;
    // Taking 4 from the top byte goes four blocks to the west, out of the near land.
    EXPECT_FALSE(land.GetQuad(Cell - 0x04000000, 0, 0, quad)) << "far land has none";
    ASSERT_TRUE(land.GetQuad(Cell, last, last, quad)) << "beyond the edge is the last square";
    EXPECT_FLOAT_EQ(quad.corners[3].position.x, LandDefs::BlockLength());
    EXPECT_FLOAT_EQ(quad.corners[3].position.z, block->HeightAt(last, last));
    float sunlight = 0;
    EXPECT_TRUE(land.GetLightAt(Position(Cell, Frame({50, 60, 0}, {})), sunlight));
    EXPECT_FLOAT_EQ(sunlight, 1);

    // The corner of a block belongs to four.
    const uint8_t before = block->HeightIndex(0, 0);
    // The edit goes into the fetched block itself, and UpdateVertex then takes the land along. The
    // index must be at most 246 beforehand, or the sum would leave the table.
    block->SetHeightIndex(0, 0, static_cast<uint8_t>(before + 9));
    ASSERT_TRUE(land.UpdateVertex(Cell, 0, 0));
    const float height = LandDefs::LandHeightTable()[before + 9];
    // Bit 0 stands for the block to the west and bit 1 for the one to the south. In block 3, to
    // the south-west, the vertex is corner 3 of the last square; in the block itself it is corner
    // 0 of the first.
    for (const uint32_t corner : {0u, 1u, 2u, 3u}) {
        const uint32_t there = LandDefs::LandBlockIdAtOffset(Cell, corner & 1 ? -1 : 0, corner & 2 ? -1 : 0);
        ASSERT_TRUE(land.GetQuad(there, corner & 1 ? last - 1 : 0, corner & 2 ? last - 1 : 0, other));
        EXPECT_FLOAT_EQ(other.corners[corner].position.z, height) << corner;
    }
    EXPECT_FALSE(land.UpdateVertex(Cell, last + 1, 0));
    // The block gets its old height back, since others may be handed the same record.
    block->SetHeightIndex(0, 0, before);
}

}  // namespace
