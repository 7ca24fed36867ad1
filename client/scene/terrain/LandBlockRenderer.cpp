#include "client/scene/terrain/LandBlockRenderer.h"

#include <algorithm>

#include "client/scene/sky/SunPlaces.h"
#include "client/scene/terrain/LandVertices.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"

namespace {

constexpr int32_t WaterSquares = 4;  // on a block's side
constexpr uint32_t AllBright = 0xFFFFFFFF;

}  // namespace

bool LandBlockRenderer::Init(int32_t newNearRadius, int32_t newFarWidth) {
    Release();
    nearRadius = newNearRadius;
    farWidth = newFarWidth;
    const PreferencesFile* const file = PreferencesFile::GetInstance();
    isBlending = !file || file->ReadBool(OptionNamed("LandscapeBlending"));
    return LandDefs::VerticesPerBlockSide() > 0 && LayoutPatches();
}

void LandBlockRenderer::Release() {
    centre = 0;
    grounds.clear();
    waters.clear();
    patches.clear();
    farMaterial = farWaterMaterial = {};
    for (VertexBuffer* each : {&groundVertices, &waterVertices, &farVertices, &farWaterVertices})
        each->Clear();
}

void LandBlockRenderer::Rebuild(uint32_t centreCell) {
    centre = centreCell | LandDefs::LandBlockIndex;
    FillNear();
    BuildFarMeshes();
}

void LandBlockRenderer::Refill() {
    if (centre) FillNear();
}

// --- light ----------------------------------------------------------------------------------------------------------

void LandBlockRenderer::SetSunFilter(uint32_t sunPlace) {
    const uint32_t bit = sunPlace == PlaceWithoutShadows ? 0 : SunlightBit(sunPlace);
    if (std::exchange(sunBit, bit) != bit && centre) Rebuild(centre);
}

uint32_t LandBlockRenderer::ColorWord(const LandBlock& block, uint32_t vertex, const RGBAColor& color) const {
    const auto side = static_cast<uint32_t>(LandDefs::VerticesPerBlockSide());
    const uint32_t shadows =
        block.GetLayerBits(static_cast<int32_t>(vertex / side), static_cast<int32_t>(vertex % side));
    return RGBAColor{color.r, color.g, color.b, !sunBit || shadows & sunBit ? 1.0f : 0.0f}.ToARGB();
}

void LandBlockRenderer::ApplyLighting(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient) {
    groundVertices.LightVertices(sun, sunColor, ambient);
    farVertices.LightVertices(sun, sunColor, ambient);
}

// --- the near land --------------------------------------------------------------------------------------------------

void LandBlockRenderer::FillNear() {
    grounds.clear();
    waters.clear();
    std::vector<RefHandle<LandBlock>> blocks;
    std::vector<WaterVertex> water;
    for (int32_t x = -nearRadius; x <= nearRadius; x++) {
        for (int32_t y = -nearRadius; y <= nearRadius; y++) {
            const DataID id = LandDefs::LandBlockIdAtOffset(centre, x, y);
            RefHandle<LandBlock> block = id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
            if (!block) continue;
            block->PrepareScenes();
            if (!block->SurfacesPrepared()) continue;
            CollectSquares(*block);
            FillBlockWater(*block, water);
            blocks.push_back(std::move(block));
        }
    }

    size_t count = 0;
    for (const auto& ground : grounds)
        count += 4 * ground->squares.size();
    if (count == 0 || !groundVertices.Init(static_cast<uint32_t>(count), GroundVertex::Format)) {
        grounds.clear();
    } else {
        auto* const vertices = reinterpret_cast<GroundVertex*>(groundVertices.LockVertices(0, groundVertices.Count()));
        uint32_t first = 0;
        std::vector<uint32_t> indices;
        for (const auto& ground : grounds) {
            indices.clear();
            for (const Square& square : ground->squares) {
                const std::span<GroundVertex, 4> corners(vertices + first, 4);
                WriteSquare(square, corners);
                ground->blend.WriteCellUVs(
                    corners,
                    static_cast<int32_t>(square.block->GetID() >> 24) * LandDefs::BlockVertexIntervals() + square.x,
                    static_cast<int32_t>(square.block->GetID() >> 16 & 0xFF) * LandDefs::BlockVertexIntervals() +
                        square.y);
                if (square.block->SplitFlagAt(square.x, square.y)) {
                    indices.insert(indices.end(), {first + 2, first, first + 3, first, first + 1, first + 3});
                } else {
                    indices.insert(indices.end(), {first, first + 1, first + 2, first + 1, first + 3, first + 2});
                }
                first += 4;
            }
            FillIndices(ground->indices, indices, count);
            ground->squares = {};
        }
        groundVertices.UnlockVertices(true);
    }

    if (water.empty() || !waterVertices.Init(static_cast<uint32_t>(water.size()), WaterVertex::Format)) {
        waters.clear();
        return;
    }
    std::memcpy(waterVertices.LockVertices(0, waterVertices.Count()), water.data(), water.size() * sizeof(WaterVertex));
    waterVertices.UnlockVertices(true);
    for (const auto& each : waters)
        FillIndices(each->indices, each->corners, water.size());
}

void LandBlockRenderer::CollectSquares(const LandBlock& block) {
    const int32_t squares = LandDefs::BlockVertexIntervals();
    for (int32_t x = 0; x < squares; x++) {
        for (int32_t y = 0; y < squares; y++) {
            if (block.IsHole(x, y)) continue;
            const Square square{&block, x, y};
            FindGround(square).squares.push_back(square);
        }
    }
}

LandBlockRenderer::Ground& LandBlockRenderer::FindGround(const Square& square) {
    TerrainBlend::Corners terrain, roads;
    for (int32_t i = 0; i < 4; i++) {
        const uint32_t vertex = square.block->VertexIndex(square.x + (i & 1), square.y + (i >> 1));
        terrain[static_cast<size_t>(i)] = &square.block->terrainSurfaces[vertex];
        roads[static_cast<size_t>(i)] = &square.block->roadSurfaces[vertex];
    }
    // Neighbours are mostly alike, and came last.
    for (auto each = grounds.rbegin(); each != grounds.rend(); ++each) {
        if ((*each)->blend.Matches(terrain, roads)) return **each;
    }
    Ground& made = *grounds.emplace_back(std::make_unique<Ground>());
    (void)made.blend.Build(terrain, roads, isBlending);
    return made;
}

void LandBlockRenderer::WriteSquare(const Square& square, std::span<GroundVertex, 4> corners) const {
    const LandBlock& block = *square.block;
    const Vector offset = OffsetOf(block);
    for (int32_t i = 0; i < 4; i++) {
        const int32_t x = square.x + (i & 1), y = square.y + (i >> 1);
        const uint32_t vertex = block.VertexIndex(x, y);
        GroundVertex& corner = corners[static_cast<size_t>(i)];
        corner.position = offset + Vector{static_cast<float>(x) * LandDefs::VertexSpacing(),
                                          static_cast<float>(y) * LandDefs::VertexSpacing(),
                                          LandDefs::LandHeightTable()[block.HeightIndex(x, y)]};
        corner.normal = block.normals[vertex];
        corner.diffuse = AllBright;
        corner.specular = ColorWord(block, vertex, block.terrainSurfaces[vertex].firstColor);
    }
}

void LandBlockRenderer::FillBlockWater(const LandBlock& block, std::vector<WaterVertex>& vertices) {
    if (!block.hasWater || block.minHeight >= block.WaterLevel()) return;
    auto found = std::ranges::find(waters, block.waterReference1, [](const auto& each) { return each->id; });
    if (found == waters.end()) {
        auto made = std::make_unique<Water>();
        made->id = block.waterReference1;
        made->material = CopyMaterial(made->id);
        found = waters.insert(waters.end(), std::move(made));
    }
    const Vector offset = OffsetOf(block);
    const float length = LandDefs::BlockLength(), side = length / WaterSquares;
    const float scale = 1 / std::max(block.waterScalar, 1.0f);
    const float u = TextureStart(static_cast<int32_t>(block.GetID() >> 24), length, scale);
    const float v = TextureStart(static_cast<int32_t>(block.GetID() >> 16 & 0xFF), length, scale);
    for (int32_t square = 0; square < WaterSquares * WaterSquares; square++) {
        const auto first = static_cast<uint32_t>(vertices.size());
        for (int32_t corner = 0; corner < 4; corner++) {
            const float x = static_cast<float>(square / WaterSquares + (corner & 1)) * side;
            const float y = static_cast<float>(square % WaterSquares + (corner >> 1)) * side;
            vertices.push_back({offset + Vector{x, y, block.WaterLevel()}, {0, 0, 1}, u + x * scale, v + y * scale});
        }
        std::vector<uint32_t>& corners = (*found)->corners;
        corners.insert(corners.end(), {first + 2, first, first + 3, first, first + 1, first + 3});
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

template <class Draw>
void LandBlockRenderer::ForEachSeen(RenderFrame& frame, const LandPass& pass, BBox Patch::*bounds, const Draw& draw) {
    const size_t begin = pass.isCentreOnly ? 0 : pass.isSimple ? 1 : 2;
    const size_t end = pass.isCentreOnly ? 1 : patches.size();
    ClipPoint least, most;
    for (size_t i = begin; i < end; i++) {
        if (frame.IsBoxVisible(*patches[i].*bounds, least, most)) draw(*patches[i]);
    }
}

void LandBlockRenderer::DrawTerrain(RenderFrame& frame, const LandPass& pass) {
    if (!centre) return;
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    if (!pass.isSimple) {
        for (const auto& ground : grounds) {
            if (Material* const material = ground->blend.Drawn())
                groundVertices.DrawIndexed(ground->indices, {.material = *material});
        }
    }
    ForEachSeen(frame, pass, &Patch::terrainBounds,
                [this](Patch& patch) { farVertices.DrawIndexed(patch.terrain, {.material = *farMaterial->Drawn()}); });
}

void LandBlockRenderer::DrawWater(RenderFrame& frame, const RGBAColor& color, const LandPass& pass) {
    if (!centre) return;
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    if (farWaterMaterial) {
        ForEachSeen(frame, pass, &Patch::waterBounds, [&](Patch& patch) {
            farWaterVertices.DrawIndexed(patch.water, {.material = *farWaterMaterial->Drawn(), .color = color});
        });
    }
    if (pass.isSimple) return;
    for (const auto& each : waters) {
        if (each->material)
            waterVertices.DrawIndexed(each->indices, {.material = *each->material->Drawn(), .color = color});
    }
}
