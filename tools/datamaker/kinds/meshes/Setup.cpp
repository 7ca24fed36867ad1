// Things, made of shapes (SHAPES.md):
//
//     # One room below, one under the roof.
//     house [ 9 6 doors [ 0.8 ] windows [ -2.6 2.9 ] material [ field-stone.mi ] roof [ turf.mi ] ]
//     box [ 1.6 0.35 0.08 at [ -0.6 3.3 0.45 ] material [ grey-planks.mi ] ]
//
// A figure has bones, too (tools/datamaker/ANIMATIONS.md).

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

bool MakeMesh(DataMaker& maker, PFileNode& recipe, Mesh& mesh, const Skeleton* skeleton = nullptr) {
    MeshBuilder builder;
    builder.skeleton = skeleton;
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

// "body [ 0.35 1.75 ]": radius and height. Others meet a cylinder; it moves as two balls, and climbs what reaches to its knees.
void AddBody(const PFileNode& document, SetupData& made) {
    constexpr float StepUp = 0.16f, StepDown = 0.23f;
    const PFileNode* const body = document.FindChild("body");
    if (!body) return;
    const ShapeText text(*body);
    const float radius = text.Number(0, 0.3f), height = text.Number(1, 1);
    made.cylinders.push_back({{}, height, radius});
    made.spheres = {{{0, 0, radius}, radius}, {{0, 0, std::max(height - radius, radius)}, radius}};
    made.words[0] = std::bit_cast<uint32_t>(StepUp * height);
    made.words[1] = std::bit_cast<uint32_t>(StepDown * height);
}

const RecordKind<SetupData> setups(
    [](DataMaker& maker, PFileNode& document, SetupData& made) {
        if (!maker.AddLikeness(document)) return false;
        const Skeleton skeleton(document);
        const bool isFigure = !skeleton.Bones().empty();
        Mesh mesh;
        if (!MakeMesh(maker, document, mesh, isFigure ? &skeleton : nullptr)) return false;
        made.parts.push_back(maker.StorePart("mesh", mesh));
        if (isFigure) {
            skeleton.Fill(made);
            AddBody(document, made);
        } else {
            made.hierarchy.emplace_back();
            made.placements.push_back({SetupData::PlacementTrack::Rest, {AnimTransform()}});
        }
        return made.parts[0] && made.ComputeBounds();
    },
    SourceKind::Results::Kept);

const RecordKind<Mesh> meshes([](DataMaker& maker, PFileNode& document, Mesh& made) {
    return MakeMesh(maker, document, made);
});

// Read with the things that have parts of it.
const SourceKind shapes({".shapes"}, [](DataMaker&, const Source&) { return true; });

}  // namespace
