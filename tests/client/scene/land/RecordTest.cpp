// How the land's records are packed: orders that are not those of their fields, ends that are missing, counts that lie.

#include <gmock/gmock.h>

#include "client/scene/land/BmdData.h"
#include "client/scene/land/LandRandom.h"
#include "client/scene/land/LightInfo.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"
#include "client/scene/land/ScnData.h"
#include "client/scene/land/SfdData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/land/WtdData.h"
#include "tests/client/scene/land/Packed.h"

namespace {

using testing::ElementsAre;

TEST(LandRandomTest, DrawsTheSameForAll) {
    // Compared exactly, since a number that differs in its last bits could fall on the other side
    // of a weight's border.
    EXPECT_EQ(LandRandom(0, 0, 0, 1), 0.0f);
    EXPECT_EQ(LandRandom(1, 2, 3, 1), 0.98834228515625f);
    const std::vector<WeightedPair> pair{{7, 1, 0}, {8, 1, 0}};
    // Two weights of 1 divide the range at 1.0, which itself belongs to the second. A draw beyond
    // their sum of 2 takes the last.
    EXPECT_EQ(ChooseByWeight(pair, 0.999f).value, 7u);
    EXPECT_EQ(ChooseByWeight(pair, 1.0f).value, 8u);
    EXPECT_EQ(ChooseByWeight(pair, 99.0f).value, 8u);
}

TEST(LandRecordTest, PacksABandsMasksInTheirOwnOrder) {
    // Each list gets one element with a first word of its own, 10 to 13 for the masks and 20 to 22
    // for the pairs, so that their order can be read off the packed words.
    SurfaceBand band;
    band.surface = 99;
    for (uint32_t i = 0; i < 4; i++)
        band.masks[i].Add({10 + i, 1, 24});
    for (uint32_t i = 0; i < 3; i++)
        band.pairs[i].Add({20 + i, 1, 24});
    const std::vector<uint32_t> words = Words(Packed(band));
    // The first word of each list's only element: behind six words, the empty list of colours, and five words each.
    std::vector<uint32_t> values;
    for (size_t at = 6 + 2 + 1; at < words.size(); at += 5)
        values.push_back(words[at]);
    // So the first pair comes before the masks, the second mask after the fourth, and the other
    // two pairs at the end.
    EXPECT_THAT(values, ElementsAre(20, 10, 12, 13, 11, 21, 22));
}

TEST(LandRecordTest, ChoosesSurfacesBySlope) {
    SurfaceEntry entry;
    SurfaceRecord record;
    EXPECT_FALSE(entry.Resolve(0, 1, 1, record));
    // Two bands that meet at 0.5, the first with surface 5 and the second with 10, ten times the
    // end of each.
    for (const float end : {0.5f, 1.0f}) {
        SurfaceBand& band = entry.bands.emplace_back();
        band.slopeMin = end - 0.5f;
        band.slopeMax = end;
        band.surface = static_cast<DataID>(end * 10);
        band.pairs[0].Add({5, 1, 6});
        band.masks[0].Add({1, 1, 0});
        band.masks[1].Add({2, 1, 0});
    }
    EXPECT_EQ(entry.SurfaceIdFor(0.25f), 5u);  // squared: exactly at the first band's end
    // The root of 0.26 is about 0.51, just past the first band's end.
    EXPECT_EQ(entry.SurfaceIdFor(0.26f), 10u);
    EXPECT_TRUE(entry.Resolve(0.25f, 1, 1, record));
    EXPECT_EQ(record.pairs[0].material, 5u);

    // A colour that varies keeps within its bounds, and one that does not keeps even its alpha.
    ColourVariation plain;
    plain.nearColor = RGBAColor{0.2f, 0.4f, 0.6f, 0.5f};
    entry.bands[0].colours.Add(plain);
    EXPECT_TRUE(entry.Resolve(0, 3, 4, record));
    EXPECT_EQ(record.firstColor, plain.nearColor);
    // One channel that varies is enough for the other path: blue may now move by 0.1 either way
    // from 0.6.
    plain.channels[2] = {-0.1f, 0.1f, UINT32_MAX};
    entry.bands[0].colours.elements[0] = plain;
    for (uint32_t x = 0; x < 100; x++) {
        ASSERT_TRUE(entry.Resolve(0, x, 4, record));
        EXPECT_NEAR(record.firstColor.b, 0.6f, 0.1001f);
        // The colour's own alpha of 0.5 is not kept once a channel varies.
        EXPECT_EQ(record.firstColor.a, 1);
    }
    // The third and fourth lists of masks were empty all along and did no harm; without the second
    // the band cannot be resolved.
    entry.bands[0].masks[1] = {};
    EXPECT_FALSE(entry.Resolve(0, 1, 1, record));
}

TEST(LandRecordTest, ReadsWhatIsCutShort) {
    ScdData scenes;
    SceneSetEntry& set = scenes.entries.emplace_back();
    set.key = 3;
    set.choices = {{0x02000001, 2, 0}, {0x02000002, 5, 0}};
    std::vector<uint8_t> bytes = Packed(scenes);
    ScdData read;
    // The missing eight bytes take the last choice's weight with them, so it counts as 1 and not
    // as the 5 that was packed.
    ASSERT_TRUE(read.UnPack(std::span(bytes).first(bytes.size() - 8)));
    EXPECT_EQ(read.entries[0].choices[1].weight, 1);
    // With weights of 2 and 1 the first choice reaches up to two thirds, so 0.5 falls to it and
    // 0.9 does not. With 2 and 5 it would end at two sevenths and 0.5 would miss it.
    EXPECT_EQ(read.Choose(3, 0.5f), 0x02000001u);
    EXPECT_EQ(read.Choose(3, 0.9f), 0x02000002u);
    EXPECT_EQ(read.Choose(4, 0.9f), 0u);

    RgnData region;
    region.name = "Lanthorp";
    region.List(RegionList::Scenes) = {{7, 0x11000001}, {8, 0x11000002}};
    region.blocksY = 34;
    bytes = Packed(region);
    RgnData back;
    ASSERT_TRUE(back.UnPack(bytes));
    EXPECT_EQ(back.Selected(RegionList::Scenes), 0x11000001u);
    EXPECT_EQ(back.List(RegionList::Scenes)[1].word, 8u);
    ASSERT_TRUE(back.UnPack(std::span(bytes).first(4 + 4 + 12 + 4)));  // up to the map's picture
    // The record was filled from the whole bytes before, so what the shorter ones do not hold must
    // be set back and not stay from then.
    EXPECT_EQ(back.blocksY, 0);
}

TEST(LandRecordTest, RefusesCountsThatLie) {
    const auto refuses = [](auto&& record, const std::vector<uint32_t>& words) {
        return !UnPack(record, Bytes(words));
    };
    // A thousand elements are announced and a single word follows.
    EXPECT_TRUE(refuses(ScdData(), {0, 1, 1000, 0}));
    EXPECT_TRUE(refuses(TrdData(), {1, 0, 0, 1000, 0}));
    // In 32 bits, 0x10000 times 0x10000 is 0, and a size of 0 would seem to fit into the bytes
    // that are left.
    EXPECT_TRUE(refuses(BmdData(), {1, 0x10000, 0x10000, 0}));  // their product fits into nothing
    EXPECT_TRUE(refuses(LightInfo(), {1, 0xFFFFFFFF}));
    EXPECT_TRUE(refuses(WtdData(), {0, 1, 0, 0, 0, 1, /**/ 5, 0, 0, 0, 0, 0, 0, 0, 0}));  // water without layers
    EXPECT_FALSE(refuses(WtdData(), {0, 1, 0, 0, 0, 1, /**/ 5, 1}));                      // there is none
    RgnData region;
    std::vector<uint8_t> bytes = Packed(region);
    bytes[4 + 4 + 4 + 28] = 200;
    EXPECT_FALSE(region.UnPack(bytes));
}

TEST(LandRecordTest, FindsByKeyOrTakesTheOther) {
    TrdData terrains;
    EXPECT_EQ(terrains.SurfaceKeyFor(3), 0u);
    terrains.entries.other.emplace().surfaceKey = 77;
    EXPECT_EQ(terrains.SurfaceKeyFor(3), 77u);
    // Both records have the key 3. The one that was added first is found, so the answer below is 5
    // and not 6.
    for (const uint32_t surface : {5u, 6u}) {
        TerrainTypeEntry& entry = terrains.entries.records.emplace_back();
        entry.key = 3;
        entry.surfaceKey = surface;
        entry.otherMapping = SceneMapping{9, 0};
        entry.mappings = {{8, 1}};
    }
    const std::vector<uint8_t> bytes = Packed(terrains);
    TrdData read;
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.SurfaceKeyFor(3), 5u);
    EXPECT_EQ(read.SurfaceKeyFor(4), 77u);
    EXPECT_EQ(read.FindEntry(3)->FindMapping(1)->sceneSet, 8u);
    // The entry has a mapping for 1 alone. For 2 its own otherMapping answers, just as the table's
    // other entry does for a key that is missing.
    EXPECT_EQ(read.FindEntry(3)->FindMapping(2)->sceneSet, 9u);
}

TEST(LandRecordTest, MapsAnswerTheirFirstByteOutside) {
    BmdData map;
    EXPECT_EQ(map.ByteAt(0, 0), 0);
    map.Resize(3, 4);
    // The first index runs to 2 and the second to 3, so the byte at (2, 3) is number 11 and holds
    // 61.
    for (uint32_t i = 0; i < 12; i++)
        map.SetByte(i / 4, i % 4, static_cast<uint8_t>(i + 50));
    EXPECT_EQ(map.ByteAt(2, 3), 61);
    // The nearest bytes inside would be 58 for (3, 0) and 53 for (0, 4), so a place outside is not
    // moved to the edge but answered with the byte at (0, 0).
    for (const auto& [x, y] : {std::pair{3, 0}, {0, 4}, {-1, 0}})
        EXPECT_EQ(map.ByteAt(x, y), 50);
}

TEST(LandRecordTest, PacksIndicesInRuns) {
    CellIndexList list{{0x12340105}, {3, 4, 5, 9}};
    const std::vector<uint8_t> bytes = Packed(list);
    // Behind the id stand the count of 4 indices and the size of 6 bytes, which is three 16-bit
    // numbers. The run 3, 4, 5 becomes 0x8003, its start with the top bit set, and its length 3;
    // the 9 stands alone and is filled up to a whole word.
    EXPECT_THAT(Words(bytes), ElementsAre(0x12340105, 4, 6, 0x00038003, 9));
    CellIndexList read;
    ASSERT_TRUE(UnPack(read, bytes));
    EXPECT_EQ(read.indices, list.indices);
    // Each differs from the good words in one respect, so that each check is met by itself. The
    // fourth begins a run at 0x7FFE that would be 0x7000 long.
    const std::vector<uint32_t> damaged[] = {{1, 4, 5, 0x00038003, 9},    // an odd size
                                             {1, 3, 6, 0x00038003, 9},    // more than was told
                                             {1, 5, 6, 0x00038003, 9},    // less
                                             {1, 0x7000, 4, 0x7000FFFE},  // beyond the last index
                                             {1, 2, 2, 0x8003}};          // a run without a length
    for (const auto& words : damaged)
        EXPECT_FALSE(UnPack(read, Bytes(words))) << words[1] << " " << words[2];
    // This index would fit into fifteen bits but is refused, and already when it is packed.
    list.indices = {0x7FFF};
    PackCursor cursor;
    EXPECT_FALSE(list.Serialize(cursor));
}

TEST(LandRecordTest, EndsWhereScenesStandInThemselves) {
    // Builds from the inside out: the entry made so far becomes the child of a new placement,
    // which then takes its place. So levels counts the placements around the object.
    const auto nested = [](uint32_t levels) {
        SceneEntry entry;
        entry.kind = SceneEntry::Kind::Object;
        entry.id = 0x04000001;
        for (uint32_t i = 0; i < levels; i++) {
            SceneEntry outer;
            outer.kind = SceneEntry::Kind::Placement;
            outer.placement.emplace_back().children.push_back(std::move(entry));
            entry = std::move(outer);
        }
        return entry;
    };
    SceneEntry deepest = nested(SceneEntry::MostLevels);
    const std::vector<uint8_t> bytes = Packed(deepest);
    SceneEntry read;
    EXPECT_TRUE(UnPack(read, bytes));
    // Packing keeps the limit as reading does, so no record can be written that could not be read
    // again.
    PackCursor cursor;
    EXPECT_FALSE(nested(SceneEntry::MostLevels + 1).Serialize(cursor));
    // The same in bytes: a level more around the deepest.
    std::vector<uint8_t> deeper(bytes.begin(), bytes.begin() + (bytes.size() - 8) / SceneEntry::MostLevels);
    // The innermost object takes eight bytes and the levels share the others evenly, so one
    // level's share put before the whole makes a record that is a level too deep.
    deeper.insert(deeper.end(), bytes.begin(), bytes.end());
    EXPECT_FALSE(UnPack(read, deeper));
}

}  // namespace
