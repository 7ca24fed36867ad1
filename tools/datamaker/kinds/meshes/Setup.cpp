// Things, made of shapes (SHAPES.md):
//
//     # One room below, one under the roof.
//     house [ 9 6 doors [ 0.8 ] windows [ -2.6 2.9 ] material [ field-stone.mi ] roof [ turf.mi ] ]
//     box [ 1.6 0.35 0.08 at [ -0.6 3.3 0.45 ] material [ grey-planks.mi ] ]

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

bool MakeMesh(DataMaker& maker, PFileNode& recipe, Mesh& mesh) {
    MeshBuilder builder;
    for (uint32_t level = 0; level < MeshBuilder::MostLevels; level++) {
        builder.BeginLevel();
        builder.Seed(1);
        DrawShapes(recipe, builder, maker);
        if (recipe.Diagnostics() && recipe.Diagnostics()->errors) return false;
    }
    PString problem;
    return builder.Finish(mesh, WantsSlopes(builder.Materials()), problem) || maker.Fail(problem.Text());
}

const RecordKind<SetupData> setups([](DataMaker& maker, PFileNode& document, SetupData& made) {
    Mesh mesh;
    if (!MakeMesh(maker, document, mesh)) return false;
    made.parts.push_back(maker.StorePart("mesh", mesh));
    made.hierarchy.emplace_back();
    made.placements.push_back({SetupData::PlacementTrack::Rest, {AnimTransform()}});
    return made.parts[0] && made.ComputeBounds();
});

const RecordKind<Mesh> meshes(MakeMesh);

}  // namespace
