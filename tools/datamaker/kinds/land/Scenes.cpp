// What grows at a vertex. One source holds many scenes, which others name as "growth.scenes/birches":
//
//     things [ lanthorp.things ]                       # Things.h
//     scenes [
//         birches [ birch_tall.set [ off [ 5 ] size [ 0.8 1.2 ] with [ fern.set [ chance [ 0.5 ] off [ 3 ] ] ] ] ]
//     ]
//
//     chance [ 0.5 ]      that it stands there at all
//     off [ 5 ]           up to that far away, east or west, north or south
//     size [ 0.8 1.2 ]
//     steepest [ 35 ]     degrees; flattest likewise
//     sunk [ 0.2 ]        metres into the ground
//     leans               with the ground
//     in_water [ 0.2 2 ]  only where the water is that deep
//     on_flat [ 3 ]       all the ground so far around is no steeper
//     with [ ... ]        what stands beside it; of that at most so many: most [ 2 ]
//     times [ 14 ]        so many of it, each with a place of its own
//
// What grows under everybody's feet is drawn only nearby. It is told once, and scenes name it: "underfoot [ meadow ]".

#include "client/scene/land/ScnData.h"
#include "tools/datamaker/kinds/land/TextFields.h"
#include "tools/datamaker/kinds/land/Things.h"

namespace {

using ThingsByName = std::map<std::string, Thing, std::less<>>;

bool ReadGrowing(DataMaker& maker, const ThingsByName& things, PFileNode& node, std::vector<SceneEntry>& entries);

struct Growing {
    PlacementDesc placement;
    float off = 0;
    std::array<float, 2> size{1, 1};
    float steepest = 90;
    float flattest = 0;
    float sunk = 0;
    std::vector<float> inWater;
    uint32_t times = 1;
    PFileNode* with = nullptr;
};

float CosineOf(float degrees) {
    return Cosine(static_cast<double>(degrees * RadiansPerDegree));
}

bool ReadGrowing(DataMaker& maker, const ThingsByName& things, PFileNode& node, std::vector<SceneEntry>& entries) {
    const auto thing = things.find(node.GetString().AsView());
    if (thing == things.end()) return node.ReportError("it is not in the list of things"), false;

    Fields<Growing> fields(maker);
    fields.Add("off", &Growing::off)
        .Add("size", &Growing::size)
        .Add("steepest", &Growing::steepest)
        .Add("flattest", &Growing::flattest)
        .Add("sunk", &Growing::sunk)
        .Add("in_water", &Growing::inWater)
        .Add("times", &Growing::times)
        .AddWith("chance", [](Growing& made, PFileNode& each) { return ReadField(each, made.placement.frequency); })
        .AddWith("leans", [](Growing& made, PFileNode&) { return made.placement.alignToGround = 1; })
        .AddWith("on_flat",
                 [](Growing& made, PFileNode& each) { return ReadField(each, made.placement.footprintRadius); })
        .AddWith("most", [](Growing& made, PFileNode& each) { return ReadField(each, made.placement.childLimit); })
        .AddWith("with", [](Growing& made, PFileNode& each) { return (made.with = &each) != nullptr; });
    Growing made;
    if (!fields.Read(node, made)) return false;

    PlacementDesc& placement = made.placement;
    placement.offsetMin = {-made.off, -made.off, -made.sunk};
    placement.offsetMax = {made.off, made.off, -made.sunk};
    placement.headingMax = 360;
    placement.scaleMin = Vector{1, 1, 1} * made.size[0];
    placement.scaleMax = Vector{1, 1, 1} * made.size[1];
    placement.slopeMin = CosineOf(made.steepest);
    placement.slopeMax = CosineOf(made.flattest);
    placement.footprintNormalMin = placement.slopeMin;
    placement.footprintNormalMax = 1;
    placement.radius = thing->second.trunk;
    placement.belowGround.max = made.sunk * made.size[1] + Tolerance;
    if (made.inWater.size() == 2) {
        placement.waterDepth = {HeightRule::Mode::Between, made.inWater[0], made.inWater[1]};
        placement.belowWater.mode = HeightRule::Mode::AtLeast;
        placement.aboveGround.mode = placement.belowGround.mode = HeightRule::Mode::Never;
    }
    SceneEntry& object = placement.children.emplace_back();
    object.kind = SceneEntry::Kind::Object;
    object.id = maker.PlannedIdOf(thing->first);
    if (made.with) {
        for (const RefHandle<PFileNode>& each : made.with->Children()) {
            if (!ReadGrowing(maker, things, *each, placement.children)) return false;
        }
    }
    SceneEntry entry;
    entry.kind = SceneEntry::Kind::Placement;
    entry.placement.push_back(std::move(placement));
    entries.insert(entries.end(), made.times, entry);
    return true;
}

// Everything in it stands beside the vertex, wherever that is.
bool ReadUnderfoot(DataMaker& maker, const ThingsByName& things, const PFileNode* all, PFileNode& node,
                   ScnData& scene) {
    const PFileNode* const told = all ? all->FindChild(node.GetChildString(0).Text()) : nullptr;
    if (!told) return node.ReportError("nothing of that name grows underfoot"), false;
    PlacementDesc& placement = scene.placement.emplace();
    placement.allowRoads = 1;
    placement.radius = 0;
    for (const RefHandle<PFileNode>& each : told->Children()) {
        if (!ReadGrowing(maker, things, *each, placement.children)) return false;
    }
    return true;
}

const SourceKind scenes({".scenes"}, [](DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    PFileNode* const list = document ? document->FindChild("things") : nullptr;
    PFileNode* const all = document ? document->FindChild("scenes") : nullptr;
    const PFileNode* const underfoot = document ? document->FindChild("underfoot") : nullptr;
    std::vector<Thing> things;
    if (!list || !all || !ReadThings(maker, list->GetChildString(0).Text(), things))
        return maker.Fail("scenes are made of a list of things");
    ThingsByName byName;
    for (Thing& each : things)
        byName.emplace(each.name, std::move(each));
    for (const RefHandle<PFileNode>& node : all->Children()) {
        ScnData scene;
        std::vector<SceneEntry>& entries = scene.variants.emplace_back().entries;
        for (const RefHandle<PFileNode>& each : node->Children()) {
            const bool isGood = each->ValueIs("underfoot") ? ReadUnderfoot(maker, byName, underfoot, *each, scene)
                                                           : ReadGrowing(maker, byName, *each, entries);
            if (!isGood) return false;
        }
        if (!maker.StorePart(node->GetString().AsView(), scene)) return false;
    }
    return true;
});

}  // namespace
