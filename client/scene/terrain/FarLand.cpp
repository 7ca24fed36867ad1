// The land beyond the near one, and the near one as it looks from there.

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "client/scene/land/RgnData.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LandVertices.h"

namespace {

struct FarVertex {
    static constexpr uint32_t Format = 0x2D2;
    Vector position, normal;
    uint32_t diffuse, specular;
    float u, v, detailU, detailV;
};
static_assert(sizeof(FarVertex) == 48);

RefHandle<MaterialInstance> MakeFarMaterial(DataID texture, const LandShade& shade) {
    using Argument = platform::TextureArgument;
    MaterialLayer layer;
    TextureRef& stage = layer.stages.emplace_back();
    stage.SetColor(platform::TextureOperation::Modulate4X, Argument::Texture, Argument::Diffuse);
    if (!stage.SetTextureId({}, texture)) return {};
    shade.AddClouds(layer, 1);
    const auto material = MakeRef<Material>();
    material->layers.push_back(std::move(layer));
    auto instance = MakeRef<MaterialInstance>();
    instance->SetMaterial(material);
    return instance->Rebuild() ? instance : RefHandle<MaterialInstance>();
}

}  // namespace

// Every second block outwards has half of the vertices.
int32_t LandBlockRenderer::StepAt(int32_t x, int32_t y) const {
    const int32_t beyond = std::max(std::abs(x), std::abs(y)) - nearRadius;
    if (beyond < 2) return 1;
    return std::min(2 << std::min((beyond - 2) / 2, 16), LandDefs::BlockVertexIntervals());
}

bool LandBlockRenderer::LayoutPatches() {
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    if (!surfaces) return false;
    farMaterial = MakeFarMaterial(surfaces->baseTexture, shade);
    farWaterMaterial = CopyMaterial(surfaces->material);
    farScale = surfaces->baseScale;
    if (!farMaterial) return false;

    farCount = farWaterCount = 0;
    const int32_t r = nearRadius, w = farWidth;
    AddPatch(0, 0, 0, 0);
    AddPatch(-r, -r, r, r);
    if (w > 0) {  // like the sails of a mill
        AddPatch(-w - r, r + 1, r, w + r);
        AddPatch(r + 1, -r, w + r, w + r);
        AddPatch(-r, -w - r, w + r, -r - 1);
        AddPatch(-w - r, -w - r, -r - 1, r);
    }
    for (const auto& patch : patches)
        CutPatch(*patch);
    return farVertices.Init(farCount, FarVertex::Format) && farWaterVertices.Init(farWaterCount, WaterVertex::Format);
}

void LandBlockRenderer::AddPatch(int32_t west, int32_t south, int32_t east, int32_t north) {
    Patch& patch = *patches.emplace_back(std::make_unique<Patch>());
    patch.west = west;
    patch.south = south;
    patch.east = east;
    patch.north = north;
    for (int32_t y = south; y <= north; y++) {
        for (int32_t x = west; x <= east; x++) {
            const int32_t step = StepAt(x, y), squares = LandDefs::BlockVertexIntervals() / step;
            patch.blocks.push_back({x, y, step, squares, farCount, farWaterCount});
            farCount += static_cast<uint32_t>((squares + 1) * (squares + 1));
            farWaterCount += 4;
        }
    }
}

// Triangles for all squares, and upright ones between blocks of which one has more vertices on the common edge.
void LandBlockRenderer::CutPatch(Patch& patch) {
    std::vector<uint32_t> terrain, water;
    const auto vertexOf = [](const PatchBlock& block, int32_t x, int32_t y) {
        return block.first + static_cast<uint32_t>(y * (block.squares + 1) + x);
    };
    const auto blockAt = [&patch](int32_t x, int32_t y) -> const PatchBlock* {
        if (x < patch.west || x > patch.east || y < patch.south || y > patch.north) return nullptr;
        return &patch.blocks[static_cast<size_t>((y - patch.south) * (patch.east - patch.west + 1) + x - patch.west)];
    };
    for (const PatchBlock& block : patch.blocks) {
        for (int32_t y = 0; y < block.squares; y++) {
            for (int32_t x = 0; x < block.squares; x++) {
                const uint32_t a = vertexOf(block, x, y), b = vertexOf(block, x, y + 1);
                if ((x ^ y) & 1) {
                    terrain.insert(terrain.end(), {b, a, a + 1, b, a + 1, b + 1});
                } else {
                    terrain.insert(terrain.end(), {b, a, b + 1, a, a + 1, b + 1});
                }
            }
        }
        const uint32_t corner = block.firstWater;
        water.insert(water.end(), {corner + 2, corner, corner + 1, corner + 2, corner + 1, corner + 3});

        // Seen from this block, the neighbour's edge goes from right to left.
        constexpr struct { int32_t x, y; } sides[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
        for (const auto& [sideX, sideY] : sides) {
            const PatchBlock* const coarse = blockAt(block.x + sideX, block.y + sideY);
            if (!coarse || coarse->squares >= block.squares) continue;
            const auto onEdge = [&](const PatchBlock& of, int32_t place, bool isOwn) {
                const int32_t along = sideX > 0 || sideY < 0 ? place : of.squares - place;
                const int32_t across = (sideX + sideY > 0) == isOwn ? of.squares : 0;
                return sideX ? vertexOf(of, across, along) : vertexOf(of, along, across);
            };
            const int32_t ratio = block.squares / coarse->squares;
            for (int32_t i = 0; i < coarse->squares; i++) {
                terrain.insert(terrain.end(), {onEdge(*coarse, i, false), onEdge(*coarse, i + 1, false),
                                               onEdge(block, ratio * i + ratio / 2, true)});
            }
        }
    }
    FillIndices(patch.terrain, terrain, farCount);
    FillIndices(patch.water, water, farWaterCount);
}

void LandBlockRenderer::BuildFarMeshes() {
    auto* const vertices = reinterpret_cast<FarVertex*>(farVertices.LockVertices(0, farCount));
    auto* const waterCorners = reinterpret_cast<WaterVertex*>(farWaterVertices.LockVertices(0, farWaterCount));
    farSunlight.clear();
    const float length = LandDefs::BlockLength();
    const auto centreX = static_cast<int32_t>(centre >> 24), centreY = static_cast<int32_t>(centre >> 16 & 0xFF);
    for (const auto& patch : patches) {
        patch->terrainBounds.Reset();
        patch->waterBounds.Reset();
        for (const PatchBlock& each : patch->blocks) {
            const DataID id = LandDefs::LandBlockIdAtOffset(centre, each.x, each.y);
            const auto block = id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
            if (block) block->PrepareSurfaces();
            const Vector offset{static_cast<float>(each.x) * length, static_cast<float>(each.y) * length, 0};
            const float spacing = length / static_cast<float>(each.squares);
            const float u = TextureStart(centreX + each.x, length, farScale);
            const float v = TextureStart(centreY + each.y, length, farScale);
            FarVertex* vertex = vertices + each.first;
            for (int32_t y = 0; y <= each.squares; y++) {
                for (int32_t x = 0; x <= each.squares; x++, vertex++) {
                    const Vector place{static_cast<float>(x) * spacing, static_cast<float>(y) * spacing, 0};
                    const auto [cloudU, cloudV] = CloudPlace(offset + place);
                    *vertex = {offset + place,         {0, 0, 1}, UINT32_MAX, UINT32_MAX, u + place.x * farScale,
                               v + place.y * farScale, cloudU,    cloudV};
                    if (block) {
                        const uint32_t from = block->VertexIndex(x * each.step, y * each.step);
                        vertex->position.z =
                            LandDefs::LandHeightTable()[block->HeightIndex(x * each.step, y * each.step)];
                        vertex->normal = block->normals[from];
                        vertex->specular = block->terrainSurfaces[from].secondColor.ToARGB();
                    }
                    farSunlight.push_back(block ? SunlightOf(*block, block->VertexIndex(x * each.step, y * each.step))
                                                : 0xFF);
                    patch->terrainBounds.AddPoint(vertex->position);
                }
            }

            const bool hasWater = block && block->hasWater;
            const float scale = hasWater ? 1 / std::max(block->waterScalar, 1.0f) : 0;
            for (int32_t i = 0; i < 4; i++) {
                const Vector place{static_cast<float>(i & 1) * length, static_cast<float>(i >> 1) * length,
                                   hasWater ? block->WaterLevel() : DeepBelow};
                waterCorners[each.firstWater + static_cast<uint32_t>(i)] = {
                    offset + place,
                    {0, 0, 1},
                    TextureStart(centreX + each.x, length, scale) + place.x * scale,
                    TextureStart(centreY + each.y, length, scale) + place.y * scale};
                if (hasWater) patch->waterBounds.AddPoint(offset + place);
            }
        }
    }
    farVertices.UnlockVertices(true);
    ApplySunlight(farVertices, farSunlight);
    farWaterVertices.UnlockVertices(true);
}
