// Kinds of ground: how they look, and what grows on them. The source leaves three objects: lanthorp.ground/terrains,
// /surfaces and /scenes.
//
//     far     [ far_ground.texture 0.02 ]            # what the far land is painted with, and how often in a metre
//     painted [ B4B4B4 ]                             # that has the grounds' colours already (FarPicture.cpp): the far
//                                                    # land's vertices have this one
//     detail  [ cloud_shade.texture 0.002 0.01 0 ]   # what lies over everything, and how it drifts in a second
//     water   [ water_far.mi ]
//     masks   [ a.texture b.texture c.texture d.texture ]  # one corner, an edge, three corners, two across
//     paints  [ meadow.mat [ 6 81844F ] ]            # a material, the metres that it covers, its colour on the whole
//
//     growth  [ meadow [ sound [ 1 ] nothing [ 6 ] growth.scenes/flowers [ 1 ] ] ]   # by weights
//     ground  [ meadow [ type [ 0 ] grows [ meadow ] grows [ lonely_trees [ 1 ] ] band [ ... ] band [ ... ] ] ]
//     roads   [ earth_road [ type [ 1 ] masks [ ... ] band [ ... ] ] ]
//
// Bands follow one another from flat to steep:
//
//     band [ up_to [ 27 ]                            # degrees
//            paint [ meadow.mat ]                    # of several, each has a weight: [ meadow.mat [ 3 ] moss.mat [ 1 ] ]
//            colour [ 7D8A4A [ 3 ] 8F9453 [ 1 ] ]    # the ground's colours, whatever colour the paint has
//            colour [ 4E4A33 [ 3 6F7A3A ] ]          # from afar another, as that of the leaves above
//            varies [ 0.1 ]                          # lighter and darker, from vertex to vertex
//            steps [ grass.pmat ] ]                  # what it is to those who walk on it

#include "client/scene/land/ScdData.h"
#include "client/scene/land/SfdData.h"
#include "client/scene/land/TrdData.h"
#include "tools/datamaker/kinds/land/FarGround.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// Where one paint meets itself, it goes on; so it has the same size everywhere.
struct Paint {
    DataID material = 0;
    float metres = 0;
    PackedColor color;
};

struct Ground {
    TrdData terrains;
    SfdData surfaces;
    ScdData scenes;
    std::map<std::string, uint32_t> growths;  // keys by name
    std::map<std::string, Paint> paints;
    std::vector<std::string> masks;
    std::optional<PackedColor> painted;
    FarGrounds afar;
};

// Textures are shown at twice their brightness times that of the vertex, so a vertex of half white leaves them as they
// are painted. The far land has no paint of its own: its vertices carry the whole colour, halved for the same reason.
ColourVariation VariationOf(const PackedColor& color, const PackedColor& afar, const PackedColor& paint, float weight,
                            float varies) {
    const auto half = [](float part, float whole) { return whole > 0 ? std::min(part / whole * 0.5f, 1.0f) : 0.5f; };
    ColourVariation variation;
    variation.farColor = RGBAColor{afar.r * 0.5f, afar.g * 0.5f, afar.b * 0.5f, 1};
    variation.nearColor = RGBAColor{half(color.r, paint.r), half(color.g, paint.g), half(color.b, paint.b), 1};
    variation.channels[2] = {-varies * 0.5f, varies * 0.5f, 1};
    variation.weight = weight;
    return variation;
}

struct Band {
    float upTo = 90;
    float varies = 0;
    DataID steps = 0;
    WeightedList<WeightedPair> paint;
    PackedColor painted;  // the colour of the first
    std::string first;
    struct Colour {
        PackedColor near;
        PackedColor afar;
        float weight = 1;
    };
    std::vector<Colour> colours;
};

bool ReadPaint(DataMaker& maker, Ground& ground, PFileNode& node) {
    Paint& paint = ground.paints[node.GetString().Text()];
    paint.material = maker.PlannedIdOf(node.GetString().AsView());
    return (ReadValues(node, paint.metres, paint.color) && paint.metres > 0) ||
           (node.ReportError("how many metres does it cover, and in what colour?"), false);
}

bool ChoosePaint(const Ground& ground, Band& band, PFileNode& node) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        const auto paint = ground.paints.find(each->GetString().Text());
        if (paint == ground.paints.end()) return each->ReportError("there is no such paint"), false;
        float weight = 1;
        if (each->ChildCount() && !ReadField(*each, weight)) return false;
        if (band.paint.IsEmpty()) {
            band.painted = paint->second.color;
            band.first = paint->first;
        }
        band.paint.Add({paint->second.material, weight, paint->second.metres});
    }
    return !band.paint.IsEmpty();
}

bool ReadColours(Band& band, PFileNode& node) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        auto& [near, afar, weight] = band.colours.emplace_back();
        PFileNode *const share = each->GetChild(0), *const other = each->GetChild(1);
        if (!ReadValue(*each, near) || (share && !ReadValue(*share, weight))) return false;
        afar = near;
        if (other && !ReadValue(*other, afar)) return false;
    }
    return !band.colours.empty();
}

bool ReadBand(DataMaker& maker, const Ground& ground, const std::vector<std::string>& masks, PFileNode& node,
              SurfaceEntry& entry, FarGround& farGround) {
    if (masks.size() != 4) return false;
    constexpr KeywordRules needed{.isRequired = true, .leastNodes = 1};
    Fields<Band> fields(maker);
    fields.Add("up_to", &Band::upTo)
        .Add("varies", &Band::varies)
        .AddId("steps", &Band::steps)
        .AddWith(
            "paint", [&ground](Band& band, PFileNode& paint) { return ChoosePaint(ground, band, paint); }, needed)
        .AddWith("colour", ReadColours, needed);
    Band band;
    if (!fields.Read(node, band)) return false;
    SurfaceBand made;
    made.slopeMin = entry.bands.empty() ? 0 : entry.bands.back().slopeMax;
    made.slopeMax = band.upTo >= 90 ? 1 : Sine(static_cast<double>(band.upTo * RadiansPerDegree));
    made.surface = band.steps;
    made.pairs[0] = std::move(band.paint);
    for (size_t i = 0; i < made.masks.size(); i++)
        made.masks[i].Add({maker.PlannedIdOf(masks[i]), 1, 24});
    FarGround::Band& farBand = farGround.bands.emplace_back(made.slopeMax * made.slopeMax, band.first);
    for (const auto& [near, afar, weight] : band.colours) {
        made.colours.Add(VariationOf(near, ground.painted.value_or(afar), band.painted, weight, band.varies));
        farBand.colours.insert(farBand.colours.end(), static_cast<size_t>(std::max(weight, 1.0f)), afar);
    }
    entry.bands.push_back(std::move(made));
    return true;
}

bool ReadMasks(std::vector<std::string>& masks, PFileNode& node) {
    masks.clear();
    for (const RefHandle<PFileNode>& each : node.Children())
        masks.emplace_back(each->GetString().Text());
    return masks.size() == 4;
}

// What grows there for one of the vertex's scene types, or for all others.
bool ReadGrowth(const Ground& ground, TerrainTypeEntry& entry, PFileNode& node) {
    PFileNode* const name = node.GetChild(0);
    const auto key = name ? ground.growths.find(name->GetString().Text()) : ground.growths.end();
    if (key == ground.growths.end()) return node.ReportError("nothing of that name grows here"), false;
    SceneMapping mapping{key->second, 0};
    if (!name->ChildCount()) return entry.otherMapping = mapping, true;
    entry.mappings.push_back(mapping);
    return ReadField(*name, entry.mappings.back().sceneType);
}

bool ReadKind(DataMaker& maker, const Ground& ground, PFileNode& node, TerrainTypeEntry& entry, SurfaceEntry& surface,
              FarGround& afar) {
    std::vector<std::string> masks = ground.masks;
    entry.name = node.GetString();
    bool hasType = false;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        const bool isType = each->ValueIs("type");
        hasType |= isType;
        const bool isGood = isType                   ? ReadField(*each, entry.key)
                            : each->ValueIs("grows") ? ReadGrowth(ground, entry, *each)
                            : each->ValueIs("masks") ? ReadMasks(masks, *each)
                            : each->ValueIs("band")  ? ReadBand(maker, ground, masks, *each, surface, afar)
                                                     : false;
        if (!isGood) return each->ReportError("this makes no sense for a kind of ground"), false;
    }
    if (!hasType || surface.bands.empty()) return node.ReportError("ground has a type and a band"), false;
    surface.bands.back().slopeMax = 1;
    entry.surfaceKey = surface.key = entry.key;
    return true;
}

bool ReadSet(DataMaker& maker, Ground& ground, PFileNode& node) {
    SceneSetEntry& set = ground.scenes.entries.emplace_back();
    set.key = static_cast<uint32_t>(ground.scenes.entries.size());
    ground.growths[node.GetString().Text()] = set.key;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        SceneChoice choice;
        if (each->ValueIs("sound")) {
            if (!ReadField(*each, set.ambientSound)) return false;
            continue;
        }
        if (!each->ValueIs("nothing")) choice.scene = maker.IdOf(each->GetString().AsView());
        if (!ReadField(*each, choice.weight)) return each->ReportError("how often?"), false;
        set.choices.push_back(choice);
    }
    return true;
}

bool ReadTexture(DataMaker& maker, PFileNode& node, DataID& texture, float& scale) {
    texture = maker.PlannedIdOf(node.GetChildString(0).AsView());
    return node.ChildCount() == 2 && ReadValue(*node.GetChild(1), scale);
}

bool ReadGround(DataMaker& maker, PFileNode& document, Ground& ground) {
    // Each of these reads one child of the keyword after the other.
    const auto each = [](auto read) {
        return [read](Ground& target, PFileNode& node) {
            return std::ranges::all_of(node.Children(), [&](const auto& child) { return read(target, *child); });
        };
    };
    constexpr KeywordRules first{.isFirstPass = true};
    Fields<Ground> fields(maker);
    fields
        .AddWith("far",
                 [&](Ground& target, PFileNode& node) {
                     return ReadTexture(maker, node, target.surfaces.baseTexture, target.surfaces.baseScale);
                 })
        .AddWith("detail",
                 [&](Ground& target, PFileNode& node) {
                     target.surfaces.detailTexture = maker.PlannedIdOf(node.GetChildString(0).AsView());
                     return node.ChildCount() == 4 && ReadValue(*node.GetChild(1), target.surfaces.detailScale) &&
                            ReadValue(*node.GetChild(2), target.surfaces.detailScrollU) &&
                            ReadValue(*node.GetChild(3), target.surfaces.detailScrollV);
                 })
        .AddWith("water",
                 [&](Ground& target, PFileNode& node) {
                     return (target.surfaces.material = maker.PlannedIdOf(node.GetChildString(0).AsView())) != 0;
                 })
        .AddWith(
            "painted", [](Ground& target, PFileNode& node) { return ReadField(node, target.painted.emplace()); }, first)
        .AddWith(
            "masks", [](Ground& target, PFileNode& node) { return ReadMasks(target.masks, node); }, first)
        .AddWith("paints", each([&](Ground& target, PFileNode& node) { return ReadPaint(maker, target, node); }), first)
        .AddWith("growth", each([&](Ground& target, PFileNode& node) { return ReadSet(maker, target, node); }), first)
        .AddWith("ground", each([&](Ground& target, PFileNode& node) {
                     TerrainTypeEntry& entry = target.terrains.entries.records.emplace_back();
                     FarGround afar;
                     if (!ReadKind(maker, target, node, entry, target.surfaces.terrain.emplace_back(), afar))
                         return false;
                     target.afar.kinds[entry.key] = std::move(afar);
                     return true;
                 }))
        .AddWith("roads", each([&](Ground& target, PFileNode& node) {
                     TerrainTypeEntry spare;
                     FarGround unseen;
                     return ReadKind(maker, target, node, spare, target.surfaces.roads.emplace_back(), unseen);
                 }));
    return fields.Read(document, ground);
}

const SourceKind groundKind({".ground"}, [](DataMaker& maker, const Source&) {
    Ground ground;
    PFileNode* const document = maker.Document();
    if (!document || !ReadGround(maker, *document, ground)) return false;
    return maker.StorePart("terrains", ground.terrains) && maker.StorePart("surfaces", ground.surfaces) &&
           maker.StorePart("scenes", ground.scenes);
});

}  // namespace

std::shared_ptr<const FarGrounds> FindFarGrounds(DataMaker& maker, const std::string& source) {
    return maker.WorkOut<FarGrounds>(source + " from afar", [&]() -> std::shared_ptr<const FarGrounds> {
        PFileNode document;
        Ground ground;
        if (!maker.ReadDocument(source, document) || !ReadGround(maker, document, ground)) return nullptr;
        ground.afar.painted = ground.painted.value_or(PackedColor(RGBAColor{1, 1, 1, 1}));
        return std::make_shared<FarGrounds>(std::move(ground.afar));
    });
}
