// A region, and the measures of its landscape.
//
// lanthorp.rgn:
//
//     number [ 1 ]  name [ Lanthorp ]  map [ lanthorp_map.texture ]
//     landscape [ lanthorp.lnd ]  rows [ 34 ]  columns [ 34 ]          # blocks
//     scenes [ lanthorp.ground/scenes ]                                # the first of several counts
//
// lanthorp.lnd:
//
//     lowest [ 0 ]  steps [ 4 [ 24 ] 1 [ 32 ] 0.5 [ 72 ] ]             # heights: steps of 4 m up to 24 m, and so on

#include "client/scene/land/LndData.h"
#include "client/scene/land/RgnData.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// The keyword in the text and the region's list that it fills.
constexpr struct {
    const char* name;
    RegionList list;
} Lists[] = {{"sounds", RegionList::AmbientSounds},
             {"scenes", RegionList::Scenes},
             {"terrains", RegionList::Terrains},
             {"surfaces", RegionList::Surfaces},
             {"detail_maps", RegionList::DetailMaps},
             {"skies", RegionList::SkySchedules},
             {"waters", RegionList::Waters},
             {"fogs", RegionList::FogProfiles},
             {"properties", RegionList::PropertyRegions}};

const RecordKind<RgnData> region([](DataMaker& maker, PFileNode& document, RgnData& made) {
    // The number, name and size must be told; the map, the landscape and the lists may be left
    // out.
    constexpr KeywordRules needed{.isRequired = true};
    Fields<RgnData> fields(maker);
    fields.Add("number", &RgnData::number, needed)
        .Add("name", &RgnData::name, needed)
        .Add("rows", &RgnData::blocksY, needed)
        .Add("columns", &RgnData::blocksX, needed)
        .AddId("map", &RgnData::mapPicture)
        .AddId("landscape", &RgnData::landscape);
    for (const auto& each : Lists) {
        // The list is captured by value, so each keyword keeps its own. Names become ids in the
        // order of the text, which matters where the first of several counts.
        fields.AddWith(each.name, [&maker, list = each.list](RgnData& target, PFileNode& node) {
            for (const RefHandle<PFileNode>& name : node.Children())
                target.List(list).push_back({0, maker.IdOf(name->GetString().AsView())});
            return true;
        });
    }
    return fields.Read(document, made);
});

// Builds the table upward from its first entry, which must already hold the lowest height. From 0,
// "4 [ 24 ] 1 [ 32 ] 0.5 [ 72 ]" fills entries 1 to 6, 7 to 14 and 15 to 94; the rest repeat 72.
// The table thus never falls, as the search for a water's level requires.
bool ReadSteps(LndData& made, PFileNode& node) {
    size_t next = 1;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        float step = 0, end = 0;
        // A step of 0 or less would not climb. Written with a not, the test also refuses what is
        // no number.
        if (!each->GetFloat(step) || !ReadField(*each, end) || !(step > 0)) return false;
        // Half a step of slack keeps rounding errors from adding a tiny last step. From 24 in
        // steps of 4, an end of 27 adds 27, but an end of 26 adds nothing, and the next steps go
        // on from 24.
        while (made.heightTable[next - 1] + step / 2 < end) {
            // Asked before writing, so the table is never overrun; a text that fills it exactly is
            // still good.
            if (next == made.heightTable.size()) return each->ReportError("there are only 256 heights"), false;
            made.heightTable[next] = std::min(made.heightTable[next - 1] + step, end);
            next++;
        }
    }
    // Above the last one there is nothing.
    std::fill(made.heightTable.begin() + static_cast<ptrdiff_t>(next), made.heightTable.end(),
              made.heightTable[next - 1]);
    return true;
}

const RecordKind<LndData> landscape([](DataMaker& maker, PFileNode& document, LndData& made) {
    Fields<LndData> fields(maker);
    // "lowest" goes in the first pass because ReadSteps starts from the entry it writes, wherever
    // the two stand in the text.
    fields
        .AddWith("lowest", [](LndData& target, PFileNode& node) { return ReadField(node, target.heightTable[0]); },
                 {.isFirstPass = true})
        .AddWith("steps", ReadSteps, {.isRequired = true});
    return fields.Read(document, made);
});

}  // namespace
