/*
 * Builds the ground and water around a centre block, lights them and hands their triangles to the
 * drawing passes. Init comes first, as it sets the radii and lays out the far patches; Rebuild
 * then fills near and far meshes for a centre, in coordinates that start at that block. Near
 * squares that are painted alike share one Ground, with one material and one run of indices in a
 * common buffer. Sunlight bytes, kept in the vertices' order, become the alpha of the specular
 * colour, from which the weight of the shadows is worked out.
 */
#include "client/scene/terrain/LandBlockRenderer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "client/scene/terrain/LandVertices.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"

namespace {

constexpr uint32_t AllBright = 0xFFFFFFFF;

}  // namespace

bool LandBlockRenderer::Init(int32_t newNearRadius, int32_t newFarWidth, const LandShade& newShade,
                             int32_t newFineWidth) {
    // Most likely the same large pictures serve again, so they stay until the new materials have them.
    const auto materials = std::pair(farMaterial, farWaterMaterial);
    Release();
    shade = newShade;
    // LayoutPatches, at the end, reads the shade and the radii and puts a texture into a stage of
    // mirror, so all this comes before it.
    MakeWaterLayers();
    nearRadius = newNearRadius;
    farWidth = newFarWidth;
    fineWidth = newFineWidth;
    const PreferencesFile* const file = PreferencesFile::GetInstance();
    isBlending = !file || file->ReadBool(OptionNamed("LandscapeBlending"));
    return LandDefs::VerticesPerBlockSide() > 0 && LayoutPatches();
}

void LandBlockRenderer::Release() {
    centre = 0;
    grounds.clear();
    spareGrounds.clear();
    waters.clear();
    quads.clear();
    shoreline.Clear();
    patches.clear();
    farMaterial = farWaterMaterial = {};
    for (VertexBuffer* each : {&groundVertices, &waterVertices, &farVertices, &farWaterVertices})
        each->Clear();
}

// Any cell of the block will do, as its lower part is overwritten. The new vertices begin with a
// white diffuse colour, so ApplyLighting has to be called again afterwards.
void LandBlockRenderer::Rebuild(uint32_t centreCell) {
    centre = centreCell | LandDefs::LandBlockIndex;
    FillNear();
    BuildFarMeshes();
    shineTowards = {};
}

// --- light ----------------------------------------------------------------------------------------------------------

// They drift over the whole world, wherever its middle is now.
GroundVertex::Coordinates LandBlockRenderer::CloudPlace(const Vector& place) const {
    const float length = LandDefs::BlockLength();
    return {TextureStart(CentreX(), length, shade.cloudScale) + place.x * shade.cloudScale,
            TextureStart(CentreY(), length, shade.cloudScale) + place.y * shade.cloudScale};
}

// Vertices are numbered column by column: with 9 to a side, 20 is x 2, y 2. The cast keeps the
// lowest 8 bits, which are those that SunlightBit gives for the eight places with shadows.
uint8_t LandBlockRenderer::SunlightOf(const LandBlock& block, uint32_t vertex) {
    const auto side = static_cast<uint32_t>(LandDefs::VerticesPerBlockSide());
    return static_cast<uint8_t>(
        block.GetLayerBits(static_cast<int32_t>(vertex / side), static_cast<int32_t>(vertex % side)));
}

void LandBlockRenderer::SetSunPlace(const SunShare& newPlace) {
    // The new place is kept even when there is no land yet, so that the next Rebuild writes its
    // vertices for it.
    if (std::exchange(sunPlace, newPlace) == newPlace || !centre) return;
    ApplySunlight(groundVertices, groundSunlight);
    ApplySunlight(farVertices, farSunlight);
}

void LandBlockRenderer::ApplySunlight(VertexBuffer& vertices, const std::vector<uint8_t>& sunlight) const {
    if (sunlight.size() != vertices.Count() || sunlight.empty()) return;
    std::array<uint8_t, 256> amounts;
    const auto shines = [](uint32_t place, size_t bits) {
        return place == PlaceWithoutShadows || (bits & SunlightBit(place)) ? 1.0f : 0.0f;
    };
    // There are only 256 sets of bits, so each amount is worked out once and then looked up per
    // vertex. With a share of 0.75, a vertex that is lit from the first place and not from the
    // second gets 0.75 * 255, rounded to 191.
    for (size_t bits = 0; bits < amounts.size(); bits++) {
        amounts[bits] = static_cast<uint8_t>(
            std::lround(std::lerp(shines(sunPlace.second, bits), shines(sunPlace.first, bits), sunPlace.share) * 255));
    }
    constexpr size_t Alpha = 3;  // the highest byte of the word
    uint8_t* color = vertices.LockVertices(0, vertices.Count()) + vertices.Layout().specular + Alpha;
    for (const uint8_t bits : sunlight) {
        *color = amounts[bits];
        color += vertices.Layout().stride;
    }
    vertices.UnlockVertices(false);
}

// WeighShadows reads the alpha that ApplySunlight wrote, so after SetSunPlace this has to be
// called again for the shadows to follow.
void LandBlockRenderer::ApplyLighting(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient) {
    groundVertices.LightVertices(sun, sunColor, ambient);
    farVertices.LightVertices(sun, sunColor, ambient);
    if (shade.shadows) WeighShadows(sun, sunColor, ambient);
}

// The picture of the shadows is as dark as level ground becomes in them. Where the sun shines less, behind hills and on
// slopes that turn away from it, a shadow takes less; how much, the alpha of each vertex tells.
void LandBlockRenderer::WeighShadows(const Vector& sun, const RGBAColor& sunColor, const RGBAColor& ambient) {
    constexpr size_t Alpha = 3;
    const auto taken = [sunlight = sunColor.r + sunColor.g + sunColor.b,
                        around = ambient.r + ambient.g + ambient.b + Tolerance](float facing) {
        const float light = std::max(facing, 0.0f) * sunlight;
        return light / (light + around);
    };
    // The sun's vector goes the way of its rays, hence the minus. With sunlight 2 and ambient 1 in
    // sum, level ground facing it by 0.8 loses 1.6 / 2.6 and a slope facing it by 0.4 loses 0.8 /
    // 1.8; the share is 0.72, stored as 184. Tolerance keeps 0 out of the division when the sun is
    // below the horizon.
    const float level = std::max(taken(-sun.z), Tolerance);
    const VertexLayout& layout = groundVertices.Layout();
    uint8_t* vertex = groundVertices.LockVertices(0, groundVertices.Count());
    for (uint32_t i = 0; i < groundVertices.Count(); i++, vertex += layout.stride) {
        const float shining = static_cast<float>(vertex[layout.specular + Alpha]) / 255;
        const float share = taken(-reinterpret_cast<const GroundVertex*>(vertex)->normal.Dot(sun) * shining) / level;
        vertex[layout.diffuse + Alpha] = static_cast<uint8_t>(std::min(share, 1.0f) * 255);
    }
    groundVertices.UnlockVertices(false);
}

// --- the near land --------------------------------------------------------------------------------------------------

void LandBlockRenderer::FillNear() {
    // The old grounds are put aside and not dropped, so that TakeGround can fetch back those whose
    // paint is still needed without blending them again.
    std::ranges::move(std::exchange(grounds, {}), std::back_inserter(spareGrounds));
    waters.clear();
    // Each Square holds a bare pointer to its block. This list keeps the blocks alive until
    // FillGround has written the squares.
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

    spareGrounds.clear();
    squaresAhead = 0;
    FillGround();
    if (water.empty() || !waterVertices.Init(static_cast<uint32_t>(water.size()), WaterVertex::Format)) {
        waters.clear();
        return;
    }
    std::memcpy(waterVertices.LockVertices(0, waterVertices.Count()), water.data(), water.size() * sizeof(WaterVertex));
    waterVertices.UnlockVertices(true);
    for (const auto& each : waters)
        FillIndices(each->indices, each->corners, water.size());
}

void LandBlockRenderer::FillGround() {
    const auto perBlock = static_cast<size_t>(LandDefs::BlockVertexIntervals() * LandDefs::BlockVertexIntervals());
    const auto side = static_cast<size_t>(2 * nearRadius + 1);
    // Holes and blocks that are missing keep NoVertex; each square that is written puts its first
    // vertex here.
    quads.assign(side * side * perBlock, NoVertex);
    groundSunlight.clear();
    shoreline.Clear();
    size_t count = 0;
    for (const auto& ground : grounds)
        count += 4 * ground->squares.size();
    if (count == 0 || !groundVertices.Init(static_cast<uint32_t>(count), GroundVertex::Format)) return grounds.clear();

    auto* const vertices = reinterpret_cast<GroundVertex*>(groundVertices.LockVertices(0, groundVertices.Count()));
    uint32_t first = 0;
    std::vector<uint32_t> indices;
    // The grounds lie one after another in the buffer, so each begins where the one before has its
    // vertexEnd. Squares share no vertices, as each has its own texture coordinates.
    for (const auto& ground : grounds) {
        indices.clear();
        for (const Square& square : ground->squares) {
            WriteSquare(square, ground->blend, std::span<GroundVertex, 4>(vertices + first, 4));
            quads[PlaceOfQuad(*square.block, square.x, square.y)] = first;
            for (uint32_t corner = 0; corner < 4; corner++)
                ground->bounds.AddPoint(vertices[first + corner].position);
            for (const uint16_t corner : CutsOf(square.block->SplitFlagAt(square.x, square.y)))
                indices.push_back(first + corner);
            first += 4;
            if (!square.block->hasWater) continue;
            // The last six indices are the two triangles of this very square, which are cut along
            // the water's level for the shore.
            for (size_t i = indices.size() - 6; i < indices.size(); i += 3) {
                shoreline.AddTriangle(vertices[indices[i]].position, vertices[indices[i + 1]].position,
                                      vertices[indices[i + 2]].position, square.block->WaterLevel(),
                                      square.block->shoreMaterial);
            }
        }
        FillIndices(ground->indices, indices, count);
        ground->vertexEnd = first;
        // The pointers to blocks must not outlive FillNear, and a ground that is taken back later
        // has to start without squares.
        ground->squares = {};
    }
    groundVertices.UnlockVertices(true);
    ApplySunlight(groundVertices, groundSunlight);
    shoreline.Build();
}

void LandBlockRenderer::CollectSquares(const LandBlock& block) {
    const int32_t squares = LandDefs::BlockVertexIntervals();
    for (int32_t x = 0; x < squares; x++) {
        for (int32_t y = 0; y < squares; y++) {
            if (block.IsHole(x, y)) continue;
            const Square square{&block, x, y};
            TakeGround(square).squares.push_back(square);
        }
    }
}

// Those that the land had before are spare now. What is new has mostly been made ahead.
LandBlockRenderer::Ground& LandBlockRenderer::TakeGround(const Square& square) {
    // A ground is looked for first among those in use, then among the spare ones, and made only if
    // neither has it. The references stay good while the lists grow, since the grounds are held by
    // pointer.
    if (Ground* const known = FindGround(grounds, square)) return *known;
    Ground* const spare = FindGround(spareGrounds, square);
    if (!spare) return MakeGround(grounds, square);
    const auto place = std::ranges::find(spareGrounds, spare, &std::unique_ptr<Ground>::get);
    grounds.push_back(std::move(*place));
    spareGrounds.erase(place);
    // The old box was measured from the former centre.
    spare->bounds.Reset();
    return *spare;
}

// Goes around the near land, along the blocks that would be near next.
void LandBlockRenderer::PrepareAhead(double until) {
    // The ring begins at its south-west corner and runs east, north, west and south, each side
    // leaving the last corner to the next. With a near radius of 1 it has 4 * 4 = 16 blocks:
    // number 0 is (-2, -2), 4 is (2, -2), 8 is (2, 2) and 12 is (-2, 2). The time is looked at
    // before each square, so the last one may run over.
    const int32_t squares = LandDefs::BlockVertexIntervals(), ring = nearRadius + 1, side = 2 * ring;
    while (centre && squaresAhead < 4 * side * squares * squares && GameClock::Now() < until) {
        // The count has already gone up when place is worked out, so 1 is taken off again. It is
        // kept between calls, and FillNear sets it back to 0.
        const int32_t square = squaresAhead++ % (squares * squares), place = (squaresAhead - 1) / (squares * squares);
        const int32_t along = place % side - ring;
        const int32_t x = place / side == 0 ? along : place / side == 1 ? ring : place / side == 2 ? -along : -ring;
        const int32_t y = place / side == 0 ? -ring : place / side == 1 ? along : place / side == 2 ? ring : -along;
        const DataID id = LandDefs::LandBlockIdAtOffset(centre, x, y);
        const auto block = id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
        if (block) block->PrepareScenes();
        if (!block || !block->SurfacesPrepared()) continue;
        const Square next{block.Get(), square / squares, square % squares};
        // The square serves only to find or blend the paint and is not stored, so the block may go
        // afterwards.
        if (!FindGround(grounds, next) && !FindGround(spareGrounds, next)) (void)MakeGround(spareGrounds, next);
    }
}

void LandBlockRenderer::FindCorners(const Square& square, TerrainBlend::Corners& terrain,
                                    TerrainBlend::Corners& roads) {
    // Bit 0 of the number goes east and bit 1 north: south-west, south-east, north-west,
    // north-east. WriteSquare numbers its vertices in the same way.
    for (int32_t i = 0; i < 4; i++) {
        const uint32_t vertex = square.block->VertexIndex(square.x + (i & 1), square.y + (i >> 1));
        terrain[static_cast<size_t>(i)] = &square.block->terrainSurfaces[vertex];
        roads[static_cast<size_t>(i)] = &square.block->roadSurfaces[vertex];
    }
}

// Null when none of these is painted so.
LandBlockRenderer::Ground* LandBlockRenderer::FindGround(const Grounds& among, const Square& square) {
    TerrainBlend::Corners terrain, roads;
    FindCorners(square, terrain, roads);
    // Neighbours are mostly alike, and came last.
    for (auto each = among.rbegin(); each != among.rend(); ++each) {
        if ((*each)->blend.Matches(terrain, roads)) return each->get();
    }
    return nullptr;
}

LandBlockRenderer::Ground& LandBlockRenderer::MakeGround(Grounds& among, const Square& square) {
    TerrainBlend::Corners terrain, roads;
    FindCorners(square, terrain, roads);
    // The ground joins the list even if its blend fails; VisitTerrain passes over one that has no
    // material to draw.
    Ground& made = *among.emplace_back(std::make_unique<Ground>());
    (void)made.blend.Build(terrain, roads, isBlending, shade);
    return made;
}

void LandBlockRenderer::WriteSquare(const Square& square, const TerrainBlend& blend,
                                    std::span<GroundVertex, 4> corners) {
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
        corner.specular = PackClamped(block.terrainSurfaces[vertex].firstColor);
        corner.sets[LandShade::CloudSet] = CloudPlace(corner.position);
        // Pushed in the order in which the vertices are written, as ApplySunlight counts on it.
        groundSunlight.push_back(SunlightOf(block, vertex));
    }
    const int32_t squares = LandDefs::BlockVertexIntervals();
    // Squares are counted over the whole world, so the pattern runs on across blocks and stays put
    // when the centre moves. With 8 squares to a side, square (1, 5) of block column 2, row 3 is
    // (17, 29).
    blend.WriteCellUVs(corners, static_cast<int32_t>(block.GetID() >> 24) * squares + square.x,
                       static_cast<int32_t>(block.GetID() >> 16 & 0xFF) * squares + square.y);
}

void LandBlockRenderer::FillBlockWater(const LandBlock& block, std::vector<WaterVertex>& vertices) {
    if (!block.hasWater || block.minHeight >= block.WaterLevel()) return;
    // Blocks whose material and level are equal share one Water, and so one run of indices. Water
    // that lies nowhere above its block's lowest ground has been left out before.
    auto found = std::ranges::find_if(
        waters, [&](const auto& each) { return each->id == block.waterMaterial && each->level == block.WaterLevel(); });
    if (found == waters.end()) {
        auto made = std::make_unique<Water>();
        made->id = block.waterMaterial;
        made->level = block.WaterLevel();
        made->material = CopyWaterMaterial(made->id);
        found = waters.insert(waters.end(), std::move(made));
    }
    const Vector offset = OffsetOf(block);
    const float length = LandDefs::BlockLength(), side = length / WaterSquares;
    const float scale = 1 / std::max(block.waterTextureLength, 1.0f);
    const float u = TextureStart(static_cast<int32_t>(block.GetID() >> 24), length, scale);
    const float v = TextureStart(static_cast<int32_t>(block.GetID() >> 16 & 0xFF), length, scale);
    for (int32_t square = 0; square < WaterSquares * WaterSquares; square++) {
        const auto first = static_cast<uint32_t>(vertices.size());
        for (int32_t corner = 0; corner < 4; corner++) {
            const float x = static_cast<float>(square / WaterSquares + (corner & 1)) * side;
            const float y = static_cast<float>(square % WaterSquares + (corner >> 1)) * side;
            vertices.push_back({offset + Vector{x, y, block.WaterLevel()}, {0, 0, 1}, 0, u + x * scale, v + y * scale});
            (*found)->bounds.AddPoint(vertices.back().position);
        }
        std::vector<uint32_t>& corners = (*found)->corners;
        // The indices count through the vertices of all waters together, since FillNear copies
        // them into one buffer.
        corners.insert(corners.end(), {first + 2, first, first + 3, first, first + 1, first + 3});
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

void LandBlockRenderer::VisitTerrain(RenderFrame& frame, const LandPass& pass, const Visit& visit) {
    if (!centre) return;
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    if (!pass.isSimple) {
        ClipPoint least, most;
        for (const auto& ground : grounds) {
            Material* const material = ground->blend.Drawn();
            // A ground's box spans all its squares, which may be scattered over the near land, so
            // it is drawn whole or not at all. One whose lowest point is not under pass.below is
            // left out.
            if (material && ground->bounds.min.z < pass.below && frame.IsBoxVisible(ground->bounds, least, most))
                visit(groundVertices, ground->indices, *material);
        }
    }
    ForEachSeen(frame, pass, &Patch::terrainBounds,
                [&](Patch& patch) { visit(farVertices, patch.terrain, *farMaterial->Drawn()); });
}

// Draws all near grounds with the one material given, without asking what is in sight. The indices
// are those that FillGround left, so Rebuild must have run.
void LandBlockRenderer::DrawNearGround(RenderFrame& frame, Material& material) {
    frame.SetOriginCell(centre);
    frame.SetWorldMatrix({});
    for (const auto& ground : grounds)
        groundVertices.DrawIndexed(ground->indices, {.material = material});
}

void LandBlockRenderer::DrawTerrain(RenderFrame& frame, const LandPass& pass) {
    VisitTerrain(frame, pass, [](VertexBuffer& vertices, IndexBuffer& indices, Material& material) {
        vertices.DrawIndexed(indices, {.material = material});
    });
}
