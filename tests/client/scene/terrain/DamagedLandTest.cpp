// Land whose records are full of nonsense: numbers that no table has, colours and measures that are no numbers, water
// on the lowest and on the highest step. It may look like anything, but does no harm.

#include <limits>
#include <random>

#include "client/render/RenderDriver.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/FgdData.h"
#include "client/scene/land/LndData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LightingEnvironment.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr DataID Region = 0x0F000001, Landscape = 0x36000001, Surfaces = 0x13000001, Terrains = 0x12000001;
// One map serves as water types, water levels and fog profiles at once, so each of its bytes is
// read in three ways.
constexpr DataID Profiles = 0x17000001, Waters = 0x16000001, Map = 0x19000001;
constexpr uint32_t Blocks = 5;

class DamagedLandTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        ASSERT_TRUE(RenderDriver::Create({}) && RenderDevice::Create({.width = 64, .height = 48}, {}));
        frame = std::make_unique<RenderFrame>();
        ASSERT_TRUE(frame->Init());
    }
    // The land and the frame go while the device is still there, and the region is given up before
    // the caches are flushed.
    void TearDown() override {
        land.Release();
        frame.reset();
        RgnData::ClearCurrent();
        database.FlushCaches();
        RenderDevice::ReleaseFrameResources();
        Sandbox::TearDown();
    }

    // Gives 0 to end - 1. The end must be at least 1, since for 0 the subtraction would wrap
    // around.
    uint32_t Below(uint32_t end) { return std::uniform_int_distribution<uint32_t>(0, end - 1)(chance); }
    // Four of these nine numbers are huge, infinite or no number; the others are harmless, so that
    // a record is often only partly broken and gets further into the code.
    float Odd() {
        constexpr float Numbers[] = {0,
                                     1,
                                     -1,
                                     24,
                                     0.5f,
                                     1e30f,
                                     -1e30f,
                                     std::numeric_limits<float>::quiet_NaN(),
                                     std::numeric_limits<float>::infinity()};
        return Numbers[Below(std::size(Numbers))];
    }
    RGBAColor OddColor() { return {Odd(), Odd(), Odd(), Odd()}; }
    // The modes are cast from plain numbers below 9, without asking whether there is such a mode.
    LightingProfile OddProfile() {
        LightingProfile profile;
        profile.fog = {Odd(), Odd(), Odd(), Odd(), Below(3), {}};
        for (BlendSlot& slot : profile.slots)
            slot = {static_cast<BlendMode>(Below(9)), Odd(), Odd()};
        profile.light.sunIntensity = Odd();
        return profile;
    }

    // Stores the records that the region refers to and makes the region current at the end, when
    // all of them can be found.
    void PutRegion(uint32_t cells, uint32_t intervals) {
        LndData landscape;
        landscape.blockCells = cells;
        landscape.cellSubdivisions = intervals;
        // The heights come in no order, so a higher index may well mean lower land.
        for (float& height : landscape.heightTable)
            height = static_cast<float>(Below(700));
        database.Put(Landscape, landscape);
        BmdData map;
        // The map rarely has the 5 x 5 of the region and may be empty. If it has no columns the
        // loop below does not run, and nothing is divided by zero.
        map.Resize(Below(7), Below(7));
        for (uint32_t i = 0; i < map.Rows() * map.Columns(); i++)
            map.SetByte(i / map.Columns(), i % map.Columns(), static_cast<uint8_t>(Below(2) ? 255 : Below(3)));
        database.Put(Map, map);

        SfdData surfaces;
        surfaces.baseScale = Odd();
        // Either list may be empty, and keys may come twice or not at all. The terrain below asks
        // for one of the same four keys, so it does not always find its surface.
        surfaces.terrain.resize(Below(4));
        surfaces.roads.resize(Below(3));
        for (auto* const list : {&surfaces.terrain, &surfaces.roads}) {
            for (SurfaceEntry& entry : *list) {
                entry.key = Below(4);
                SurfaceBand& band = entry.bands.emplace_back();
                for (auto& pairs : band.pairs)
                    pairs.Add({Below(2), Odd(), Odd()});
                for (auto& masks : band.masks)
                    masks.Add({1, 1, 1});
            }
        }
        database.Put(Surfaces, surfaces);
        TrdData terrains;
        terrains.entries.other.emplace().surfaceKey = Below(4);
        database.Put(Terrains, terrains);

        WtdData waters;
        waters.typeMap = waters.levelMap = Map;
        WaterTypeEntry& water = waters.entries.other.emplace();
        water.textureLength = Odd();
        // No record is stored under this number, so the water has to do without its materials.
        water.material = water.shoreMaterial = 1;
        water.layers.resize(3);
        // The depths of the layers are neither ordered nor surely numbers.
        for (WaterLayer& layer : water.layers)
            layer = {Odd(), OddProfile()};
        database.Put(Waters, waters);
        FgdData profiles;
        profiles.profileMap = Map;
        profiles.entries.records.resize(2);
        for (FogProfileEntry& entry : profiles.entries.records)
            entry = {Below(4), OddProfile()};
        database.Put(Profiles, profiles);

        RgnData region;
        region.landscape = Landscape;
        region.blocksX = region.blocksY = Blocks;
        region.List(RegionList::Terrains) = {{0, Terrains}};
        region.List(RegionList::Surfaces) = {{0, Surfaces}};
        region.List(RegionList::Waters) = {{0, Waters}};
        region.List(RegionList::FogProfiles) = {{0, Profiles}};
        database.Put(Region, region);
        ASSERT_TRUE(RgnData::SetCurrent(Region));
    }

    // Comes after PutRegion, so that the blocks have the size that goes with the region just made.
    void PutBlocks() {
        const int32_t side = LandDefs::VerticesPerBlockSide();
        for (uint32_t block = 0; block < Blocks * Blocks; block++) {
            LandBlock made;
            for (int32_t i = 0; i < side * side; i++) {
                made.SetHeightIndex(i / side, i % side, static_cast<uint8_t>(Below(256)));
                for (const TerrainField field : {TerrainField::Terrain, TerrainField::Layers, TerrainField::Road})
                    made.SetField(field, i / side, i % side, Below(256));
            }
            // About one block in eight is left out, as land may be missing. The number has the
            // block's x in the top byte and y in the next: block 7 is 1, 2 and becomes 0x0102FFFF.
            if (Below(8)) database.Put(block / Blocks << 24 | block % Blocks << 16 | 0xFFFF, made);
        }
    }

    MemoryDatabase database;
    std::unique_ptr<RenderFrame> frame;
    LandBlockRenderer land;
    // The seed is fixed, so a failure comes again in the next run with the same standard library.
    std::mt19937 chance{7};
};

TEST_F(DamagedLandTest, IsDrawnWithoutHarm) {
    constexpr struct { uint32_t cells, intervals; } measures[] = {{8, 2}, {2, 3}, {4, 1}, {8, 5}};
    for (int round = 0; round < 8; round++) {
        SCOPED_TRACE(round);
        // Eight rounds go twice through the four measures, each time with other nonsense.
        const auto& [cells, intervals] = measures[round % std::size(measures)];
        // Each round stores new records under the same numbers. Without the flush the land might
        // still be made from those of the round before.
        RgnData::ClearCurrent();
        database.FlushCaches();
        PutRegion(cells, intervals);
        PutBlocks();
        ASSERT_TRUE(land.Init(1, 5));
        LightingEnvironment environment;
        // Two corners of the region, its middle, and a block far outside of it.
        for (const uint32_t cell : {0x00000001u, 0x02020001u, 0x04040001u, 0xFFFF0001u}) {
            land.Rebuild(cell);
            const Position place(cell, Frame({Odd(), Odd(), Odd()}, {}));
            const Plane water{{0, 0, 1}, Odd()};
            environment.SetViewerCell(place, &water);
            (void)environment.Update(place);
            land.SetSunPlace({0, 1, 0.5f});
            land.ApplyLighting(environment.Sun(), environment.Light().sunColor, environment.GetAmbient());

            CameraView camera;
            camera.current = Position(cell, Frame({50, 50, 900}, {}));
            camera.current.frame.SetFacing({0.3f, 0.3f, -1});
            WaterLook look;
            look.foam.a = 1;
            frame->BeginFrame(RenderFrame::ClearAll);
            frame->SetCamera(camera);
            // Terrain and water are drawn in both ways, full and simple.
            for (const LandPass& pass : {LandPass{}, LandPass{.isSimple = true}}) {
                land.DrawTerrain(*frame, pass);
                land.DrawWater(*frame, look, pass);
            }
            ASSERT_TRUE(frame->EndFrame());

            float light = 0;
            LandBlockRenderer::Quad quad;
            // No number at all fails both comparisons, so it is caught here as well as light out
            // of range.
            EXPECT_TRUE(!land.GetLightAt(place, light) || (light >= 0 && light <= 1));
            (void)land.GetQuad(cell, land.SquareOf(Odd()), land.SquareOf(Odd()), quad);
            (void)land.UpdateVertex(cell, static_cast<int32_t>(Below(20)), static_cast<int32_t>(Below(20)));
        }
    }
}

}  // namespace
