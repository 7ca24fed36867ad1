/*
 * Works out a whole land from its text: heights, water, cover, sunlight and maps. LandPlan::Of
 * reads the document and hands it to MakePlan, which picks the region, shapes the land, pours the
 * waters, levels the ground under things, and only then covers it and looks for the sun. The
 * heights pass through the region's table of 256 on the way, so later steps see the ground as it
 * is stored. The sizes in LandDefs are shared state that UseRegion sets, so it has to come before
 * anything that asks for them.
 */
#include "tools/datamaker/kinds/land/LandPlan.h"

#include "client/data/FetchData.h"
#include "client/scene/land/LndData.h"
#include "client/scene/sky/SkdData.h"
#include "tools/datamaker/kinds/land/HillShadows.h"
#include "tools/datamaker/kinds/land/LevelGround.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// The nodes belong to the document, which must outlive this.
struct LandText {
    DataID region = 0;
    std::array<int32_t, 2> origin{};
    float sea = 0;
    uint32_t seed = 1;
    LandLines lines;
    PFileNode* shape = nullptr;
    PFileNode* waters = nullptr;
    PFileNode* ground = nullptr;
    PFileNode* roads = nullptr;
    std::vector<float> holes;
    PFileNode* maps = nullptr;
    PString things;
};

bool ReadText(DataMaker& maker, PFileNode& document, LandText& text) {
    constexpr KeywordRules needed{.isRequired = true};
    // Makes a reader that only remembers the node, since these parts can be read only once the
    // region and the grid are known.
    const auto keep = [](PFileNode* LandText::*part) {
        return [part](LandText& target, PFileNode& node) { return (target.*part = &node) != nullptr; };
    };
    Fields<LandText> fields(maker);
    fields.AddId("region", &LandText::region, needed)
        .Add("origin", &LandText::origin)
        .Add("sea", &LandText::sea)
        .Add("seed", &LandText::seed)
        .AddWith("lines", [](LandText& target, PFileNode& node) { return ReadLines(node, target.lines); })
        .AddWith("shape", keep(&LandText::shape), needed)
        .AddWith("waters", keep(&LandText::waters), needed)
        .AddWith("ground", keep(&LandText::ground), needed)
        .AddWith("roads", keep(&LandText::roads))
        .Add("holes", &LandText::holes)
        .AddWith("maps", keep(&LandText::maps))
        .Add("things", &LandText::things);
    return fields.Read(document, text);
}

// The table's heights as the text tells them.
std::array<float, 256> OwnHeights(float sea) {
    // With the sea at 10, a table height of 25 becomes 15. The result never falls from one index
    // to the next, which the search in ToIndices needs.
    std::array<float, 256> heights;
    std::ranges::transform(LandDefs::LandHeightTable(), heights.begin(), [sea](float height) { return height - sea; });
    // Behind the last height there are zeros.
    for (size_t i = 1; i < heights.size(); i++)
        heights[i] = std::max(heights[i], heights[i - 1]);
    return heights;
}

// The nearest for each.
std::vector<uint8_t> ToIndices(const LandField& heights, const std::array<float, 256>& table) {
    std::vector<uint8_t> indices(heights.values.size());
    for (size_t i = 0; i < indices.size(); i++) {
        // Finds the first height not below the wanted one, then steps back if the one before is
        // nearer: between 10 and 12, a height of 10.8 takes the 10. Halfway, the upper one wins,
        // and what is above the whole table gets 255.
        const auto above = std::ranges::lower_bound(table, heights.values[i]);
        const auto place = above == table.end() ? 255 : above - table.begin();
        const bool isLower = place > 0 && heights.values[i] - table[static_cast<size_t>(place) - 1] <
                                              table[static_cast<size_t>(place)] - heights.values[i];
        indices[i] = static_cast<uint8_t>(place - isLower);
    }
    return indices;
}

// Each map starts as zeros, and its values are laid on in the order of the text, so later ones
// cover earlier ones. A value without a range fills the whole map.
bool ReadMaps(PFileNode& node, LandPlan& plan) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        std::vector<uint8_t>& bytes = plan.maps[each->GetString().Text()];
        bytes.assign(plan.blocks.Size(), 0);
        for (const RefHandle<PFileNode>& value : each->Children()) {
            uint32_t byte = 0;
            int32_t range[4] = {0, 0, plan.blocks.rows - 1, plan.blocks.columns - 1};
            if (!value->GetUInt(byte) || byte > 255 || (value->ChildCount() && !plan.blocks.ReadRange(*value, range)))
                return value->ReportError("these are no blocks"), false;
            // Both ends of the range belong to it: columns 3 to 5 are 3 bytes in each row.
            for (int32_t x = range[0]; x <= range[2]; x++)
                std::fill_n(&bytes[plan.blocks.Index(x, range[1])], range[3] - range[1] + 1,
                            static_cast<uint8_t>(byte));
        }
    }
    return true;
}

// What the plan needs of its region.
struct RegionParts {
    RefHandle<TrdData> terrains;
    RefHandle<DydData> day;

    // UseRegion also makes this region the current one, so MakePlan builds this before it asks
    // LandDefs for sizes. If any part is missing, its handle stays empty and AreThere answers
    // false.
    explicit RegionParts(DataID id) {
        const RefHandle<RgnData> region = UseRegion(id);
        if (!region) return;
        terrains = FetchData<TrdData>(region->Selected(RegionList::Terrains));
        const auto schedule = FetchData<SkdData>(region->Selected(RegionList::SkySchedules));
        day = FetchData<DydData>(schedule ? schedule->DayDescriptionAt(0) : 0);
    }
    bool AreThere() const { return terrains && day; }
};

std::shared_ptr<const LandPlan> MakePlan(DataMaker& maker, PFileNode& document) {
    LandText text;
    if (!ReadText(maker, document, text)) return nullptr;
    const RegionParts parts(text.region);
    if (!parts.AreThere())
        return maker.Fail("the land's region lacks a landscape, a size that it can have, kinds of ground or a day"),
               nullptr;

    const auto plan = std::make_shared<LandPlan>();
    plan->region = text.region;
    LandBlocks& blocks = plan->blocks;
    blocks = {LandDefs::BlocksX(), LandDefs::BlocksY(), LandDefs::BlockVertexIntervals(), text.origin[0],
              text.origin[1]};
    // Neighbouring blocks share their edge vertices, hence one more than the intervals: 3 blocks
    // of 8 make 25. The corner lies so that the origin block begins at 0, 0 in the text's metres.
    plan->grid = {blocks.columns * blocks.intervals + 1,
                  blocks.rows * blocks.intervals + 1,
                  LandDefs::VertexSpacing(),
                  {static_cast<float>(-blocks.originX) * LandDefs::BlockLength(),
                   static_cast<float>(-blocks.originY) * LandDefs::BlockLength()}};
    plan->sea = text.sea;

    LandField heights(plan->grid);
    const std::array<float, 256> table = OwnHeights(text.sea);
    LandWaters waters;
    if (!ShapeLand(*text.shape, text.lines, text.seed, heights) ||
        !PourWaters(*text.waters, blocks, table, heights, waters)) {
        return nullptr;
    }
    plan->heights = ToIndices(heights, table);
    std::vector<Thing> things;
    if (!text.things.IsEmpty() && !ReadThings(maker, text.things.Text(), things)) return nullptr;
    LevelGround(things, plan->grid, plan->heights);
    // Read back from the indices, after the levelling, so that rules, roads and shadows go by the
    // stored heights rather than the smooth ones.
    std::ranges::transform(plan->heights, heights.values.begin(), [&table](uint8_t index) { return table[index]; });

    LandField water(plan->grid);
    for (int32_t x = 0; x < plan->grid.rows; x++) {
        // Water levels are table indices, one for each block, so all vertices of a block get the
        // same height.
        for (int32_t y = 0; y < plan->grid.columns; y++)
            water.At(x, y) = table[waters.levels[blocks.OfVertex(x, y)]] + WaterRise;
    }
    const CoverGround ground{heights, water, text.lines, *parts.terrains};
    if (!CoverLand(*text.ground, ground, plan->cover) || (text.roads && !LayRoads(*text.roads, ground, plan->cover)))
        return nullptr;
    // Pairs of x and y in metres, each taking the nearest vertex. They come after ground and
    // roads, which would otherwise paint over them.
    for (size_t i = 0; i + 1 < text.holes.size(); i += 2) {
        plan->cover.kinds[plan->grid.Index(plan->grid.RowOf(text.holes[i]), plan->grid.ColumnOf(text.holes[i + 1]))] =
            LandPlan::HoleKind;
    }
    plan->sunlight = FindSunlight(heights, *parts.day);
    if (text.maps && !ReadMaps(*text.maps, *plan)) return nullptr;
    // These come last, and replace maps of the same names from the text. The levels are moved away
    // here, so the water heights must be done by now.
    plan->maps["water_level"] = std::move(waters.levels);
    plan->maps["water_type"] = std::move(waters.types);
    return plan;
}

}  // namespace

// Makes the region's landscape and size the current ones, for all code that asks LandDefs. An
// empty handle means that the region, its landscape or its size would not do.
RefHandle<RgnData> UseRegion(DataID id) {
    RefHandle<RgnData> region = FetchData<RgnData>(id);
    if (!region || !LndData::LoadCurrent(region->landscape)) return {};
    LndData::SetGridDimensions(region->blocksY, region->blocksX);
    // A size that no land can have changes nothing.
    const bool isTaken = LandDefs::BlocksX() == region->blocksX && LandDefs::BlocksY() == region->blocksY;
    return isTaken ? region : RefHandle<RgnData>();
}

// The land's maps and its blocks stand in two data files, and are made of one plan.
std::shared_ptr<const LandPlan> LandPlan::Of(DataMaker& maker, const std::string& source) {
    const auto plan = maker.WorkOut<LandPlan>(source, [&]() -> std::shared_ptr<const LandPlan> {
        PFileNode document;
        if (!maker.ReadDocument(source, document)) return nullptr;
        auto made = MakePlan(maker, document);
        // Asked even when no plan was made, so that what was reported at the nodes is told; a plan
        // is dropped if this answers false.
        return TellReports(document) ? made : nullptr;
    });
    // The region is chosen again, as another one may have become current since this plan was made.
    return plan && UseRegion(plan->region) ? plan : nullptr;
}
