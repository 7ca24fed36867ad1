/*
 * Checks the landscape arithmetic: cell and block ids, the measures behind them, positions that
 * span blocks, map texts, rays, vertices and box queries. The measures are static state of
 * LandDefs, so the fixture sets them anew before each of its tests, as some tests leave other
 * measures behind. One constant object puts its questions while static objects are being
 * initialised, and the first test compares the answers it kept. The expected ids hold the block's
 * x and y in the two upper bytes and the cell's number in the lower half.
 */
#include <gtest/gtest.h>
#include <string>

#include "core/DynArray.h"
#include "core/math/BBox.h"
#include "core/math/CellOrigin.h"
#include "core/math/Position.h"
#include "tests/core/math/Near.h"

namespace {

// Asked before any test has made a landscape.
const struct NoLandscape {
    // Members are initialised in the order of their declaration, so x, y, place and ray have to
    // stand above the calls that use them.
    bool hasCell = LandDefs::IsValidCellId(0x12340001) || LandDefs::IsValidLandBlockId(0x1234FFFF);
    uint32_t cell = LandDefs::CellIdFromGlobalXY(0, 0);
    int32_t x = 0, y = 0;
    bool hasCorner = LandDefs::GetBlockCellXY(0x12340001, x, y);
    Vector offset = LandDefs::BlockOffset(0x12340001, 0x13340001);
    float spacing = LandDefs::VertexSpacing() + static_cast<float>(LandDefs::VerticesPerBlockSide());
    float blend = LandDefs::BilinearBlend({0, 0, 0}, 1, 2, 3, 4);
    Position place{0x12340001, Frame({5, 5, 5}, {})};
    bool isOutside = place.AdjustToOutside();
    Ray ray = Ray::Between({0, 0, 0}, {5, 5, 0}), inside;
    uint32_t direction = 0;
    bool leaves = LandDefs::CrossBlockEdge(ray, inside, direction);
    TerrainVertex vertex;
    bool hasVertex = LandDefs::NearestVertex(0x12340001, 1, 1, vertex);
} before{};

TEST(LandDefsTest, KnowsNoPlaceWithoutALandscape) {
    EXPECT_FALSE(before.hasCell || before.hasCorner || before.isOutside || before.leaves || before.hasVertex);
    EXPECT_EQ(before.cell, 0u);
    EXPECT_EQ(before.offset, Vector::Zero);
    EXPECT_EQ(before.spacing, 0);
    EXPECT_EQ(before.blend, 1);
    // AdjustToOutside not only fails here, it also clears the cell id that place began with.
    EXPECT_EQ(before.place.cellId, 0u);
}

// 255 blocks a side of 8 x 8 cells, 24 m each.
class LandTest : public testing::Test {
protected:
    // SetMeasures({}) brings back the default measures. Without both calls a test would run with
    // whatever the one before it left, such as a world of 3 by 5 blocks.
    void SetUp() override {
        ASSERT_TRUE(LandDefs::SetMeasures({}));
        ASSERT_TRUE(LandDefs::SetWorldSize(255, 255));
    }

    static Position At(uint32_t cell, const Vector& origin) { return {cell, Frame(origin, {})}; }
};

TEST_F(LandTest, TellsCellsFromOtherIds) {
    // Within a block, 1 to 0x40 are its 8 x 8 outdoor cells, indoor cells begin at 0x100, and
    // 0xFFFF is the block itself. The next list takes the gaps between these ranges, and blocks
    // numbered 255, one past the last.
    for (const uint32_t index : {1u, 0x40u, 0x100u, 0xFFFDu, 0xFFFFu})
        EXPECT_TRUE(LandDefs::IsValidCellId(0x12340000 | index)) << index;
    for (const uint32_t id : {0u, 0x12340000u, 0x12340041u, 0x123400FFu, 0x1234FFFEu, 0xFF340001u, 0x12FF0001u})
        EXPECT_FALSE(LandDefs::IsValidCellId(id)) << id;

    int32_t x = -7, y = -7;
    // Cells count from 1, by columns: 0x40 is 64, and 63 = 7 * 8 + 7 is column 7, row 7. The other
    // way, (17, 9) is block (2, 1) with column 1, row 1, so 1 * 8 + 1 + 1 = 0x0A.
    EXPECT_TRUE(LandDefs::GetGlobalCellXY(0x12340040, x, y));
    EXPECT_EQ(std::pair(x, y), std::pair(0x12 * 8 + 7, 0x34 * 8 + 7));
    EXPECT_EQ(LandDefs::CellIdFromGlobalXY(x, y), 0x12340040u);
    EXPECT_EQ(LandDefs::CellIdFromGlobalXY(17, 9), 0x0201000Au);
    EXPECT_EQ(LandDefs::CellIdFromGlobalXY(255 * 8, 0), 0u);
    // An indoor cell is a valid id but has no place in the grid of outdoor cells.
    EXPECT_FALSE(LandDefs::GetGlobalCellXY(0x12340100, x, y));

    EXPECT_TRUE(LandDefs::BlockIdToXY(0x1234, x, y));
    EXPECT_EQ(std::pair(x, y), std::pair(0x12, 0x34));
    EXPECT_FALSE(LandDefs::BlockIdToXY(0x12345, x, y));
    EXPECT_FALSE(LandDefs::IsValidLandBlockId(0x12340001));
    EXPECT_TRUE(LandDefs::SameBlock(0, 0));
    EXPECT_FALSE(LandDefs::SameBlock(0, 1));
    EXPECT_FALSE(LandDefs::GetNeighborOffset(9, x, y));
}

TEST_F(LandTest, RefusesMeasuresThatAreOutOfRange) {
    EXPECT_FALSE(LandDefs::SetGeometry(0.05f, 8, 2, 300, 1000, 5));
    EXPECT_FALSE(LandDefs::SetGeometry(24, 12, 2, 300, 1000, 5));
    EXPECT_FALSE(LandDefs::SetGeometry(24, 16, 12, 300, 1000, 5));  // too many triangles in a block
    EXPECT_EQ(LandDefs::CellsPerBlockSide(), 16);                   // what came before a refused measure was taken
    EXPECT_FALSE(LandDefs::SetGeometry(24, 8, 2, 9, 1000, 5));
    // Only the last measure is refused, so those before it hold: a block is 4 * 12 = 48 m long,
    // has 4 * 3 + 1 = 13 vertices along a side, and 255 blocks make 1020 cells. SetMeasures, by
    // contrast, takes all or nothing.
    EXPECT_FALSE(LandDefs::SetGeometry(12, 4, 3, 20, 50, 13));
    EXPECT_EQ(LandDefs::BlockLength(), 48);
    EXPECT_EQ(LandDefs::VerticesPerBlockSide(), 13);
    EXPECT_EQ(LandDefs::GridWidth(), 255 * 4);

    std::array<float, 256> heights;
    heights.fill(30);
    // The result is 256 when the whole table is accepted, level stretches included. Otherwise it
    // is the index where the table fails: entry 7 is 30.5 and the next one falls back to 30.
    EXPECT_EQ(LandDefs::SetHeightTable(heights), 256u);
    heights[7] = 30.5f;
    EXPECT_EQ(LandDefs::SetHeightTable(heights), 7u);
    EXPECT_FALSE(LandDefs::SetWorldSize(0, 5));
    EXPECT_FALSE(LandDefs::SetWorldSize(5, 256));
    EXPECT_EQ(LandDefs::BlocksY(), 255);
}

TEST_F(LandTest, LaysFieldsIntoTheTerrainWord) {
    // Fields are laid from the lowest bit up: 8 + 4 + 0 puts Layers at bit 12, and 16 more put
    // Road at bit 28. Road has 3 bits, so 8 does not fit and the word keeps the ones it had there.
    // A field of no width reads as 0.
    const uint32_t widths[] = {8, 4, 0, 16, 3, 1};
    EXPECT_TRUE(LandDefs::SetVertexLayout(widths));
    uint32_t word = 0xFFFFFFFF;
    LandDefs::Field(TerrainField::Layers).Set(word, 0x1234);
    LandDefs::Field(TerrainField::Road).Set(word, 8);  // does not fit
    EXPECT_EQ(word, 0xF1234FFFu);
    EXPECT_EQ(LandDefs::Field(TerrainField::Layers).Get(word), 0x1234u);
    EXPECT_EQ(LandDefs::Field(TerrainField::C).Get(word), 0u);
    // In 32 bits these widths add up to 24, because the sum wraps around. A check of the sum alone
    // would let them pass.
    const uint32_t tooWide[] = {8, 4, 0xFFFFFFFF, 1, 8, 4};
    EXPECT_FALSE(LandDefs::SetVertexLayout(tooWide));
    EXPECT_EQ(LandDefs::Field(TerrainField::Road).offset, 28u);
}

TEST_F(LandTest, ChangesTheMeasuresWholeOrNotAtAll) {
    // A vertex margin of 11 is more than the cell length of 10, which refuses the whole set, so
    // the cell length stays 24. With a margin of 2 the same set is taken, and the 8 cells left at
    // their default make a block of 80 m.
    LandMeasures measures{.cellLength = 10, .vertexMargin = 11};
    EXPECT_FALSE(LandDefs::SetMeasures(measures));
    EXPECT_EQ(LandDefs::CellLength(), 24);
    measures.vertexMargin = 2;
    EXPECT_TRUE(LandDefs::SetMeasures(measures));
    EXPECT_EQ(LandDefs::BlockLength(), 80);

    EXPECT_TRUE(LandDefs::SetWorldSize(3, 5));
    EXPECT_FALSE(LandDefs::SetWorldSize(0, 5));
    EXPECT_EQ(std::pair(LandDefs::GridWidth(), LandDefs::GridHeight()), std::pair(40, 24));
}

TEST_F(LandTest, MeasuresAcrossBlocks) {
    // One block east and one south, 192 m each. The indoor cell number of the second id plays no
    // part.
    EXPECT_EQ(LandDefs::BlockOffset(0x12340001, 0x13330105), (Vector{192, -192, 0}));
    const Position here = At(0x12340001, {1, 2, 3}), east = At(0x13340001, {1, 2, 3});
    EXPECT_TRUE(At(0x12340001, {-40000, 40000, -500}).IsValid());
    EXPECT_FALSE(At(0x12340001, {0, 50000, 0}).IsValid());  // the world is 48960 m wide
    EXPECT_EQ(here.GetOffset(east), (Vector{192, 0, 0}));
    EXPECT_EQ(here.Distance(east), 192);
    EXPECT_NEAR(here.HeadingTo(east).GetDegrees(), 90, 1e-3);
    // A step of 0.0001 is too short to have a direction, and the heading is then 0.
    EXPECT_EQ(here.HeadingTo(At(0x12340001, {1.0001f, 2, 3})).GetDegrees(), 0);
    EXPECT_NEAR(here.PitchTo(At(0x12340001, {1, 2, 13})), 90, 1e-3);
    EXPECT_EQ(here.PitchTo(here), 0);

    Position turned = east;
    turned.SetHeading(Heading(90));
    // Seen from turned, here lies due west at 270. Less its own heading of 90 that makes 180,
    // straight behind.
    EXPECT_NEAR(turned.RelativeHeading(here).GetDegrees(), 180, 1e-3);
    // Facing east, 5 ahead is +5 in x, so 192 + 1 + 5 = 198 in the block of here. The reverse call
    // has to turn as well as shift: the point lies at (-192, 5) from turned, which is 192 behind
    // it and 5 to its left.
    EXPECT_THAT(here.LocalToGlobal(turned, {0, 5, 0}), Near({198, 2, 3}));
    EXPECT_THAT(turned.LocalToLocal(here, {0, 5, 0}), Near({-5, -192, 0}, 1e-3f));
    EXPECT_THAT(turned.RayTo(here, {0, 0, 0}).GetEnd(), Near({-191, 2, 3}));

    Position between;
    // The result is expressed in the block of the first place: half way from x = 1 to x = 193 is
    // 97.
    between.Interpolate(here, turned, 0.5f);
    EXPECT_EQ(between.cellId, here.cellId);
    EXPECT_THAT(between.frame.origin, Near({97, 2, 3}));
    EXPECT_NEAR(between.frame.GetHeading().GetDegrees(), 45, 1e-3);

    // Sideways the gap is 192 - 90 - 99 = 3. Upwards the first cylinder ends at 3 + 2 = 5 and the
    // second begins at 9, which leaves 4, and 3 and 4 make 5. Below, the radii overlap at equal
    // height, so nothing is left.
    EXPECT_FLOAT_EQ(Position::CylinderDistance(90, 2, here, 99, 2, At(0x13340001, {1, 2, 9})), 5);
    EXPECT_EQ(Position::CylinderDistance(100, 2, here, 99, 2, east), 0);
    const Position north = At(0x12350001, {2, 2, 5.5f});
    // The offset is (1, 192, 2.5) one way and its negative the other way, and the two results have
    // no bit in common.
    EXPECT_EQ(here.RelativeSector(3, north), 16u + 32 + 1);
    EXPECT_EQ(north.RelativeSector(3, here), 8u + 64 + 4);
}

TEST_F(LandTest, FindsTheOutdoorCellOfAPlace) {
    struct Case {
        uint32_t cell;
        Vector origin;
        uint32_t found;
        Vector place;
    };
    // A hair below zero counts as zero, so -0.0001 does not slip into the block to the south. At
    // -1 the place does move one block west, to x = 191, column 7 and row 1: 7 * 8 + 1 + 1 = 0x3A.
    // Where no cell is found the id becomes 0 but the origin stays, even at 1e30, which is far
    // beyond an integer.
    for (const auto& [cell, origin, found, place] : {
             Case{0x02010001, {200, -0.0001f, 5}, 0x03010001, {8, 0, 5}},
             Case{0x0201FFFF, {-1, 30, 5}, 0x0101003A, {191, 30, 5}},
             Case{0x02010100, {30, 30, 5}, 0x0201000A, {30, 30, 5}},
             Case{0x02010041, {30, 30, 5}, 0, {30, 30, 5}},  // no cell
             Case{0x00010001, {-1, 30, 5}, 0, {-1, 30, 5}},  // the world's edge
             Case{0x00010001, {1e30f, 30, 5}, 0, {1e30f, 30, 5}},
         }) {
        Position position = At(cell, origin);
        EXPECT_EQ(position.AdjustToOutside(), found != 0);
        EXPECT_EQ(position.cellId, found);
        EXPECT_THAT(position.frame.origin, Near(place));
    }
}

TEST_F(LandTest, ReadsAndWritesPlacesAsText) {
    Position place;
    // The middle of this world lies on the border of two cells, each way.
    for (const char16_t* text :
         {u"49.8S, 0.4E", u"12.3N, 45.6W", u"0.1N, 99.9E", u"0.0, 0.4E", u"0.4S, 0.0", u"0.0, 0.0"}) {
        ASSERT_TRUE(place.FromMapText(text));
        EXPECT_TRUE(place.IsValid());
        EXPECT_EQ(place.ToMapText(), text);
    }
    // Cell (1024, 512), in the middle of which one stands.
    EXPECT_TRUE(place.FromMapText(u"49.8s 0.4e"));
    // The map counts 100 units from the middle of the world to its edge, so 1020 cells make 10.2 a
    // unit. 49.8 units south is 1020 - 507.96 = 512.04, in cell 512, and 0.4 east is 1024.08, in
    // cell 1024.
    EXPECT_EQ(place.cellId, 0x80400001u);
    EXPECT_EQ(place.frame.origin, (Vector{12, 12, 0}));
    EXPECT_EQ(place.ToGlobalXYText(), u"1024 512");
    // Both halves are needed, one for each axis, and only a zero may go without its letter.
    // Numbers beyond the map are refused too, however large.
    for (const char16_t* bad :
         {u"", u"N", u"12.3X 45.6E", u"12.3N 45.6N", u"12.3N", u"12.3N, 4.5", u"12.3, 4.5E", u"400N 1E", u"1e30N 1E"}) {
        EXPECT_FALSE(place.FromMapText(bad));
    }

    EXPECT_TRUE(place.FromGlobalXYText(u"17 9"));
    EXPECT_EQ(place.cellId, 0x0201000Au);
    EXPECT_EQ(place.frame.origin, (Vector{36, 36, 0}));
    EXPECT_FALSE(place.FromGlobalXYText(u"17 x"));
    EXPECT_FALSE(place.FromGlobalXYText(u"-1 9"));
    // The refused text has left the place without a cell, and these three show how that reads.
    EXPECT_EQ(place.ToGlobalXYText(), u"<error>");
    EXPECT_EQ(place.ToMapText(), u"<error>");
    EXPECT_EQ(place.GetGlobalCellX(), -1);

    EXPECT_TRUE(place.FromString(u"0x02010001 [1.5 2 -3] 90"));
    EXPECT_THAT(place.frame.GetForward(), Near({1, 0, 0}));
    Position again;
    EXPECT_TRUE(again.FromString(place.ToString()));
    EXPECT_TRUE(again.IsEqual(place));
    // One number after the brackets is a heading, but two are no rotation. The cell has been taken
    // by then, so a failed read can leave the place half changed.
    EXPECT_FALSE(again.FromString(u"0x7 [1 2 3] 1 0"));
    EXPECT_EQ(again.cellId, 7u);
    EXPECT_FALSE(again.FromString(u""));
}

// What a reference to a text of the string tables is given.
struct GivenText {
    // Keeps a log of the calls in their order, so that one comparison checks the texts, the
    // variables, the decimals and the sequence.
    std::string calls;
    // Finds the name by hashing the known ones, as a hash cannot be turned back. An unexpected one
    // shows up as "?" in the log.
    static std::string Name(uint32_t hash) {
        for (const char* name :
             {"Inside", "RealMapCoords", "NUM1", "DIR1", "NUM2", "DIR2", "North", "South", "West", "East"}) {
            if (StringHash(name) == hash) return name;
        }
        return "?";
    }
    void Set(uint32_t token, uint32_t table) { calls += platform::Format("%x %s", table, Name(token)); }
    void SetVariableFloat(uint32_t name, double value, int decimals) {
        calls += platform::Format(" %s=%.*f", Name(name), decimals, value);
    }
    void SetVariableToken(uint32_t name, uint32_t token) { calls += " " + Name(name) + "=" + Name(token); }
};

TEST_F(LandTest, GivesTheMapItsTexts) {
    Position place;
    EXPECT_TRUE(place.FromMapText(u"49.8S, 0.4E"));
    GivenText outdoors, indoors;
    place.ToMapCoordinates(outdoors);
    EXPECT_EQ(outdoors.calls, "40000007 RealMapCoords NUM1=49.8 DIR1=South NUM2=0.4 DIR2=East");
    // This turns cell 1 into 0x101, an indoor cell, for which no coordinates are given.
    place.cellId |= 0x100;
    place.ToMapCoordinates(indoors);
    EXPECT_EQ(indoors.calls, "40000007 Inside");
}

TEST_F(LandTest, FollowsRaysFromBlockToBlock) {
    struct Case {
        Vector from, to;
        uint32_t direction;  // 0: the ray stays
        Vector entry;
    };
    // The entry is where the ray crosses, in the neighbour's own coordinates. To (300, 100) it
    // reaches x = 192 after 96 of 204 m, at y = 96 + 4 * 96 / 204 = 97.88. Entering from the north
    // or east gives 191.9998 and not 192, since 192 would belong to the next block again.
    for (const auto& [from, to, direction, entry] : {
             Case{{96, 96, 0}, {150, 150, 5}, 0, {}}, Case{{96, 96, 0}, {96, 288, 96}, 1, {96, 0, 48}},
             Case{{96, 96, 0}, {96, -10, 0}, 2, {96, 191.9998f, 0}},
             Case{{96, 96, 0}, {300, 100, 0}, 3, {0, 97.88f, 0}},
             Case{{96, 96, 0}, {-96, 96, 0}, 4, {191.9998f, 96, 0}},
             Case{{96, 96, 0}, {-96, 288, 0}, 5, {191.9998f, 0, 0}},
             Case{{96, 96, 0}, {-96, -96, 0}, 6, {191.9998f, 191.9998f, 0}},
             Case{{96, 96, 0}, {288, 288, 0}, 7, {0, 0, 0}}, Case{{96, 96, 0}, {288, -96, 0}, 8, {0, 191.9998f, 0}},
             Case{{0, 96, 0}, {0, 288, 0}, 1, {0, 0, 0}},  // along the edge, past a corner
             Case{{-1, 96, 0}, {300, 96, 0}, 0, {}},       // begins outside
         }) {
        Ray ray = Ray::Between(from, to), inside;
        uint32_t code = 0;
        EXPECT_EQ(LandDefs::CrossBlockEdge(ray, inside, code), direction != 0);
        EXPECT_EQ(code, direction);
        if (direction == 0) continue;
        // Adding the neighbour's corner brings its coordinates back to the old block. There the
        // remaining ray must still end at the same place, and the inner part must stop where it
        // begins.
        const Vector corner = LandDefs::NeighbourCorner(direction);
        EXPECT_THAT(ray.origin, Near(entry, 0.01f));
        EXPECT_THAT(ray.GetEnd() + corner, Near(to, 0.01f));
        EXPECT_THAT(inside.origin, Near(from));
        EXPECT_THAT(inside.GetEnd(), Near(ray.origin + corner, 0.01f));
    }
    // Near 1e10 neighbouring floats are 1024 apart, so taking off a block of 192 m may change
    // nothing. The loop must end all the same, and a failure here shows as a hang.
    for (const Vector& far : {Vector{1e10f, 0, 0}, {-1e10f, 3e9f, 1e5f}}) {
        Ray ray = Ray::Between({96, 96, 0}, far), inside;
        uint32_t code;
        while (LandDefs::CrossBlockEdge(ray, inside, code)) {  // it ends
        }
    }
}

TEST_F(LandTest, FindsVerticesAndBlocks) {
    TerrainVertex vertex;
    // 41 / 12 and 61 / 12 round to vertex (3, 5). Sixteen squares a block make that 2 * 16 + 3 =
    // 35 and 16 + 5 = 21 in the world. The corner tells where the vertex lies in the square around
    // the point: (43, 55) is nearer to the top right one, (48, 60).
    EXPECT_TRUE(LandDefs::NearestVertex(0x02010001, 41, 61, vertex));  // vertices are 12 m apart
    EXPECT_EQ(std::pair(vertex.localX, vertex.localY), std::pair(3, 5));
    EXPECT_EQ(std::pair(vertex.globalX, vertex.globalY), std::pair(35, 21));
    EXPECT_EQ(vertex.corner, SquareCorner::BottomLeft);
    EXPECT_EQ(vertex.place, (Vector{36, 60, 0}));
    EXPECT_EQ(vertex.cellId, LandDefs::CellIdFromGlobalXY(17, 10));
    EXPECT_TRUE(LandDefs::NearestVertex(0x02010001, 43, 55, vertex));
    EXPECT_EQ(vertex.corner, SquareCorner::TopRight);
    EXPECT_FALSE(LandDefs::NearestVertex(0xFF010001, 1, 1, vertex));

    const auto blocks = [](uint32_t id, const Vector& min, const Vector& max) {
        DynArray<uint32_t> ids;
        EXPECT_TRUE(LandDefs::BlocksForBox(id, {min, max}, ids));
        return std::vector<uint32_t>(ids.begin(), ids.end());
    };
    // A box that ends exactly on the far edges does not reach the next blocks.
    EXPECT_THAT(blocks(0x0201FFFF, {0, 0, 0}, {192, 192, 0}), testing::ElementsAre(0x0201FFFF));
    EXPECT_THAT(blocks(0x0001FFFF, {-5, 190, 0}, {200, 200, 0}),
                testing::ElementsAre(0x0001FFFF, 0x0002FFFF, 0x0101FFFF, 0x0102FFFF));
    // The box is clipped to the world: all 255 columns, but only rows 1 to 254, as it begins at
    // the south edge of row 1.
    EXPECT_EQ(blocks(0x0201FFFF, {-1e30f, 0, 0}, {1e30f, 1e30f, 0}).size(), 255u * 254);

    // The values go bottom left, bottom right, top left, top right. A quarter across gives 1 below
    // and 9 above, and half way up is 5. Places outside the block are clamped to it, so (500, -5)
    // takes the bottom right value.
    EXPECT_FLOAT_EQ(LandDefs::BilinearBlend({48, 96, 0}, 0, 4, 8, 12), 5);
    EXPECT_EQ(LandDefs::BilinearBlend({500, -5, 0}, 0, 4, 8, 12), 4);
    // Three columns and four rows apart make 5 cells of 24 m.
    EXPECT_EQ(LandDefs::CellDistance(0x02010001, 0x02010001 + 8 * 3 + 4), 120);
    EXPECT_EQ(LandDefs::CellDistanceSquared(0x02010001, 0x02010100), 255 * 192);
}

}  // namespace
