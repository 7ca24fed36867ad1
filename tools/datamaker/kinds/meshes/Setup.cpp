// Things, made of shapes (SHAPES.md):
//
//     # One room below, one under the roof.
//     house [ 9 6 doors [ 0.8 ] windows [ -2.6 2.9 ] material [ field-stone.mi ] roof [ turf.mi ] ]
//     box [ 1.6 0.35 0.08 at [ -0.6 3.3 0.45 ] material [ grey-planks.mi ] ]
//
// A figure has bones, too (tools/datamaker/ANIMATIONS.md).

#include <algorithm>

#include "client/data/EnumNames.h"
#include "client/data/FetchData.h"
#include "client/render/meshes/SetupData.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

// A bump layer looks for the light's way along the surface.
bool WantsSlopes(const std::set<DataID>& materials) {
    return std::ranges::any_of(materials, [](DataID each) {
        const RefHandle<MaterialInstance> instance = FetchData<MaterialInstance>(each);
        const RefHandle<Material> material =
            instance ? FetchData<Material>(instance->materialId) : RefHandle<Material>();
        return material && std::ranges::any_of(material->layers, [](const MaterialLayer& layer) {
                   return layer.features & shader_feature::Bump;
               });
    });
}

bool MakeMesh(DataMaker& maker, const PFileNode& recipe, Mesh& mesh, const Skeleton* skeleton = nullptr,
              bool vanishes = false, const Vector& middle = {}) {
    MeshBuilder builder;
    builder.vanishes = vanishes;
    builder.skeleton = skeleton;
    builder.place.SetTranslationVector(middle * -1);
    builder.brush.isSolid = !skeleton;  // others collide with the body
    for (uint32_t level = 0; level < MeshBuilder::MostLevels; level++) {
        builder.BeginLevel();
        builder.Seed(1);
        DrawShapes(recipe, builder, maker);
        if (recipe.Diagnostics() && recipe.Diagnostics()->errors) return false;
    }
    PString problem;
    return builder.Finish(mesh, WantsSlopes(builder.Materials()), problem) || maker.Fail(problem.Text());
}

// "part [ type [ Crest ] name [ braid ] of [ shapes ] ]": a mesh of its own. The first one of a type is worn, and the
// others may take its place.
bool AddParts(DataMaker& maker, const PFileNode& document, const Skeleton* skeleton, SetupData& made) {
    std::set<uint32_t> worn;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (!node->ValueIs("part")) continue;
        ShapeText text(*node);
        const PFileNode *const type = text.Find("type"), *const name = text.Find("name"),
                               *const shapes = text.Find("of");
        text.TellUnknown();
        Mesh mesh;
        if (!type || !name || !shapes ||
            !EnumNameToValue(PartData::Names, type->GetChildString(0), mesh.data->partType))
            return node->ReportError("a part has a type, a name, and is made \"of\" shapes"), false;
        if (!MakeMesh(maker, *shapes, mesh, skeleton, true)) return false;
        const DataID id = maker.StorePart(name->GetChildString(0).AsView(), mesh);
        if (!id) return false;
        if (worn.insert(mesh.data->partType).second) made.parts.push_back(id);
    }
    return true;
}

// "body [ 0.35 1.75 ]": radius and height. Others meet a cylinder; it moves as two balls, and climbs what reaches to
// its knees.
void AddBody(const PFileNode& document, SetupData& made) {
    constexpr float StepUp = 0.16f, StepDown = 0.23f;
    const PFileNode* const body = document.FindChild("body");
    if (!body) return;
    const ShapeText text(*body);
    const float radius = text.Number(0, 0.3f), height = text.Number(1, 1);
    made.cylinders.push_back({{}, height, radius});
    made.spheres = {{{0, 0, radius}, radius}, {{0, 0, std::max(height - radius, radius)}, radius}};
    made.stepUpHeight = StepUp * height;
    made.stepDownHeight = StepDown * height;
}

// "holds [ 1 [ at [ 0.24 0.03 0.82 ] of [ RightHand ] ] ]": what is held at place 1 stands there, as long as the figure
// is at rest, and goes with that bone. Without bones it goes with the whole thing.
void AddHoldingPlaces(const PFileNode& document, const Skeleton& skeleton, SetupData& made) {
    const PFileNode* const holds = document.FindChild("holds");
    if (!holds) return;
    for (const RefHandle<PFileNode>& each : holds->Children()) {
        ShapeText text(*each);
        SetupData::Location place;
        place.part = 0;
        const Matrix4 at = PlaceOf(text);
        const PFileNode* const of = text.Find("of");
        const Skeleton::Bone* const bone = of && of->GetSingleChild() ? skeleton.Find(*of->GetSingleChild()) : nullptr;
        text.TellUnknown();
        if (!each->GetUInt(place.key) || place.key == 0) each->ReportError("a holding place has a number");
        if (bone) place.part = static_cast<int32_t>(skeleton.IndexOf(*bone));
        place.placement.origin = at.Row(3) - (bone ? bone->joint : Vector());
        place.placement.scale = {at.Row(0).Length(), at.Row(1).Length(), at.Row(2).Length()};
        Matrix4 turned;
        turned.SetRows(at.Row(0).Normalized(), at.Row(1).Normalized(), at.Row(2).Normalized());
        place.placement.rotation = turned.ToQuaternion();
        made.locationsA.push_back(place);
    }
}

// From where on it is drawn more roughly, and not at all: what is farther away would be a few pixels. The player
// chooses among three rows.
void SetDistances(const Mesh& mesh, bool hasFace, SetupData& made) {
    constexpr float Seen = 115, Half = 4.5f, HalfWithFace = 7, Roughest = 9, Relief = 3, NoRelief = 6;  // sizes away
    constexpr float Shares[] = {0.7f, 0.85f, 1};
    constexpr float SmallestRough = 1.8f;  // nearer by, a hen would lose its legs
    const BBox box = mesh.vertices->Bounds();
    float size = 0.1f;
    for (int corner = 0; corner < 8; corner++)
        size = std::max(size, box.GetCorner(corner).Length());
    for (size_t row = 0; row < std::size(Shares); row++) {
        const float share = std::max(size, SmallestRough) * Shares[row];
        made.distances[row] = {.seen = Seen * size,
                               .finest = 0,
                               .middle = (hasFace ? HalfWithFace : Half) * share,
                               .roughest = Roughest * share,
                               .halfMaterials = Relief * share,
                               .roughMaterials = NoRelief * share};
    }
}

const RecordKind<SetupData> setups(
    [](DataMaker& maker, PFileNode& document, SetupData& made) {
        if (!maker.AddLikeness(document)) return false;
        const Skeleton skeleton(document);
        const bool isFigure = !skeleton.Bones().empty();
        // What is stiff, like a door, goes with its first bone as a whole, and others meet its shape.
        const bool isStiff = isFigure && document.FindChild("stiff");
        Mesh mesh;
        if (!MakeMesh(maker, document, mesh, isFigure && !isStiff ? &skeleton : nullptr, false,
                      isStiff ? skeleton.Bones()[0].joint : Vector()))
            return false;
        made.parts.push_back(maker.StorePart("mesh", mesh));
        if (!AddParts(maker, document, isFigure ? &skeleton : nullptr, made)) return false;
        if (isFigure) {
            skeleton.Fill(made);
            AddBody(document, made);
        } else {
            made.hierarchy.emplace_back();
            made.placements.push_back({SetupData::PlacementTrack::Rest, {AnimTransform()}});
        }
        AddHoldingPlaces(document, skeleton, made);
        SetDistances(mesh, isFigure && !isStiff, made);
        return made.parts[0] && made.ComputeBounds();
    },
    SourceKind::Results::Kept);

const RecordKind<Mesh> meshes([](DataMaker& maker, PFileNode& document, Mesh& made) {
    return MakeMesh(maker, document, made);
});

// Read with the things that have parts of it.
const SourceKind shapes({".shapes"}, [](DataMaker&, const Source&) { return true; });

}  // namespace
