// How squares are painted, by the surfaces of their corners.

#include <gtest/gtest.h>

#include "client/data/ClientDatabase.h"
#include "client/scene/terrain/TerrainBlend.h"
#include "core/math/LandDefs.h"

namespace {

class TerrainBlendTest : public testing::Test {
protected:
    TerrainBlendTest() {
        // The measures are static and may have been left otherwise by other tests. The coordinates
        // checked below depend on them.
        EXPECT_TRUE(LandDefs::SetMeasures({}));
        for (uint32_t i = 0; i < 4; i++) {
            // Each kind has its own texture, with a length of 5, and four masks of its own. The
            // product wraps for the last kind, but the numbers stay distinct.
            kinds[i].pairs[0] = {0x2B000001 + i, 5};
            for (uint32_t mask = 0; mask < 4; mask++)
                kinds[i].masks[mask] = 0x40000010 * (i + 1) + mask;
        }
    }

    // A digit for each corner: which kind it has.
    TerrainBlend::Corners Corners(const char* text) const {
        // The text needs four characters, each a digit from 0 to 3 or a dash for an empty record.
        // The corners point into the fixture. Bit 0 of a corner's index is east and bit 1 north.
        TerrainBlend::Corners corners;
        for (size_t i = 0; i < 4; i++)
            corners[i] = text[i] == '-' ? &nothing : &kinds[static_cast<size_t>(text[i] - '0')];
        return corners;
    }

    SurfaceRecord kinds[4], nothing;
};

// For every layer over the lowest, where its mask is anchored: the corner whose coordinates are 0, 0.
TEST_F(TerrainBlendTest, LayersFollowTheCorners) {
    constexpr struct {
        const char *terrain, *roads, *anchors;
    } cases[] = {
        {"0000", "----", ""},   {"0001", "----", "3"},  {"0010", "----", "2"},  {"0011", "----", "1"},
        {"0100", "----", "1"},  {"1000", "----", "0"},  {"0101", "----", "3"},  {"0110", "----", "21"},
        {"0123", "----", "23"}, {"0012", "----", "23"}, {"1200", "----", "10"}, {"0123", "3---", "23"},
        {"0000", "3333", ""},   {"0000", "33--", "1"},  {"0000", "--33", "2"},  {"0000", "3--3", "2"},
        {"0000", "333-", "0"},  {"0001", "---3", "33"}, {"0000", "3---", "0"},
    };
    // There is one anchor for each layer over the lowest. With terrain 0001 and road ---3 both the
    // other earth and the road lie in corner 3, so the anchors are 33.
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.terrain << " " << each.roads);
        TerrainBlend blend;
        ASSERT_TRUE(blend.Build(Corners(each.terrain), Corners(each.roads), true));
        const std::string anchors = each.anchors;
        ASSERT_EQ(blend.LayerCount(), anchors.size() + 1);
        GroundVertex corners[4] = {};
        blend.WriteCellUVs(corners, 3, 5);
        for (size_t i = 0; i < anchors.size(); i++) {
            // The sets begin with one for the texture of each layer, and those for the masks
            // follow. With three layers, the first mask has set 3.
            const auto& anchor = corners[anchors[i] - '0'].sets[blend.LayerCount() + i];
            EXPECT_TRUE(anchor.u == 0 && anchor.v == 0) << "layer " << i + 1;
        }
        EXPECT_TRUE(blend.Matches(Corners(each.terrain), Corners(each.roads)));
        EXPECT_FALSE(blend.Matches(Corners("3210"), Corners(each.roads)));
    }
    // Without blending, four different corners still give a single layer.
    TerrainBlend plain;
    ASSERT_TRUE(plain.Build(Corners("0123"), Corners("----"), false));
    EXPECT_EQ(plain.LayerCount(), 1u);
}

TEST_F(TerrainBlendTest, RoadsOfTheSameEarthKeepTheirWidths) {
    TerrainBlend road;
    ASSERT_TRUE(road.Build(Corners("0000"), Corners("33--"), true));
    // The record changes behind the pointer that was given to Build, so Matches must compare with
    // the masks of that time, not with the pointers.
    kinds[3].masks[1]++;
    EXPECT_FALSE(road.Matches(Corners("0000"), Corners("33--")));
}

// Also for a texture whose repeats do not fit into the squares.
TEST_F(TerrainBlendTest, TexturesGoOnAcrossEdges) {
    TerrainBlend blend;
    ASSERT_TRUE(blend.Build(Corners("0000"), Corners("----"), true));
    const auto isWhole = [](float number) { return std::fabs(number - std::round(number)) < 0.001f; };
    // A square of 12 holds 2.4 repeats, so the pattern fits again after five squares. Steps of 7
    // meet every remainder of 5, also far from the start. At a shared edge the coordinates may
    // differ by whole repeats without a visible seam.
    for (int32_t i = 0; i < 600; i += 7) {
        GroundVertex here[4], east[4], north[4];
        blend.WriteCellUVs(here, i, i);
        blend.WriteCellUVs(east, i + 1, i);
        blend.WriteCellUVs(north, i, i + 1);
        EXPECT_TRUE(isWhole(here[1].sets[0].u - east[0].sets[0].u) && isWhole(here[1].sets[0].v - east[0].sets[0].v));
        EXPECT_TRUE(isWhole(here[2].sets[0].u - north[0].sets[0].u) && isWhole(here[2].sets[0].v - north[0].sets[0].v));
        EXPECT_NEAR(std::fabs(here[1].sets[0].u - here[0].sets[0].u), 12 / 5.0f, 0.001f);
    }
}

}  // namespace
