// The land beyond the near one, and the near one as it looks from there.
//
// The farther away a block is, the fewer of its vertices are drawn. Where the ground would then look another way, more
// of them stay: so a mountain keeps its shape while the viewer walks towards it.

#include <algorithm>
#include <cstdlib>
#include <map>

#include "client/scene/land/RgnData.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LandVertices.h"
#include "core/math/Scalar.h"

// Laid straight over the locked memory of farVertices, so its fields must agree with Format in
// order and size. FillFarLand puts the ground texture's coordinates into u and v and the clouds'
// into detailU and detailV.
struct FarVertex {
    static constexpr uint32_t Format = 0x2D2;
    Vector position, normal;
    uint32_t diffuse, specular;
    float u, v, detailU, detailV;
};
static_assert(sizeof(FarVertex) == 48);

namespace {

constexpr struct { int32_t x, y; } Sides[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};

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

// --- how much of it is drawn ----------------------------------------------------------------------------------------

// Every second block outwards may have half of the vertices, and each beyond those that are fine.
int32_t LandBlockRenderer::LongestStep(int32_t x, int32_t y) const {
    const int32_t beyond = std::max(std::abs(x), std::abs(y)) - nearRadius;
    const int32_t intervals = LandDefs::BlockVertexIntervals();
    // The greatest power of two that divides the intervals, 8 for 8 and 4 for 12, so that steps
    // end on the block's last vertex.
    const int32_t mostHalvings = intervals & -intervals;  // without a rest
    // Beyond the fine width each block counts twice. With a fine width of 4 and 8 intervals, a
    // block 4 beyond the near ones gives step 4, and one 5 beyond gives 5 + 1 = 6 and step 8.
    const int32_t coarser = beyond + std::max(beyond - fineWidth, 0);
    return coarser < 2 ? 1 : std::min(2 << std::min((coarser - 2) / 2, 16), mostHalvings);
}

namespace {

// By turns the squares are cut from south-west to north-east, and the other way.
bool IsCutNorthEast(const LandBlock& land, int32_t step, int32_t x, int32_t y) {
    // A coarse square covers several of the land's own, whose flags may differ, so it goes by its
    // place: (0, 0) is cut north-east, (1, 0) the other way. LossOf, FarHeightAt and CutPatch all
    // ask here, so that what is measured is what is drawn.
    return step == 1 ? land.SplitFlagAt(x, y) != 0 : !((x ^ y) & 1);
}

// How far from the ground the land is drawn when it goes from vertex to vertex in such steps, and not in half of them.
float LossOf(const LandBlock& land, int32_t step) {
    // The step must be even, as half of it is the stride. Vertices that stay are compared with
    // themselves and lose nothing.
    const int32_t side = LandDefs::VerticesPerBlockSide(), half = step / 2;
    const auto height = [&](int32_t x, int32_t y) { return LandDefs::LandHeightTable()[land.HeightIndex(x, y)]; };
    float loss = 0;
    for (int32_t x = 0; x < side; x += half) {
        for (int32_t y = 0; y < side; y += half) {
            // On a coarse edge a vertex lies between two that stay: with step 4, (2, 4) is held
            // against the mean of (0, 4) and (4, 4). In the middle of a square it is the cut that
            // counts, so (2, 2) takes (0, 0) and (4, 4), or (0, 4) and (4, 0) where it is turned.
            const int32_t besideX = x % step ? half : 0, besideY = y % step ? half : 0;
            const bool isTurned = besideX && besideY && !IsCutNorthEast(land, step, x / step, y / step);
            const int32_t upY = isTurned ? -besideY : besideY;
            const float drawn = (height(x - besideX, y - upY) + height(x + besideX, y + upY)) / 2;
            loss = std::max(loss, std::fabs(height(x, y) - drawn));
        }
    }
    return loss;
}

}  // namespace

float LandBlockRenderer::FarHeightAt(const LandBlock& land, int32_t step, float x, float y) {
    const float spacing = LandDefs::VertexSpacing() * static_cast<float>(step);
    const int32_t last = LandDefs::BlockVertexIntervals() / step - 1;
    const int32_t i = WholePart(x / spacing, 0, last), j = WholePart(y / spacing, 0, last);
    const auto at = [&](int32_t a, int32_t b) {
        return LandDefs::LandHeightTable()[land.HeightIndex((i + a) * step, (j + b) * step)];
    };
    const float u = x / spacing - static_cast<float>(i), v = y / spacing - static_cast<float>(j);
    const float southWest = at(0, 0), southEast = at(1, 0), northWest = at(0, 1), northEast = at(1, 1);
    // Each way starts at a corner of the triangle that holds the point and adds the slopes along
    // its straight sides. With heights 0 south-west, 4 south-east, 2 north-west and 10 north-east,
    // the point u 0.75, v 0.5 is at 6 when cut north-east and at 5 otherwise.
    if (IsCutNorthEast(land, step, i, j)) {
        return u >= v ? southWest + u * (southEast - southWest) + v * (northEast - southEast)
                      : southWest + v * (northWest - southWest) + u * (northEast - northWest);
    }
    return u + v <= 1 ? southWest + u * (southEast - southWest) + v * (northWest - southWest)
                      : northEast + (1 - u) * (northWest - northEast) + (1 - v) * (southEast - northEast);
}

// Doubles the step while the shape that is lost stays too small to notice from there. Without
// land, or where every vertex is drawn anyway, there is nothing to measure and the longest step
// stands.
int32_t LandBlockRenderer::ChooseStep(const PatchBlock& at) const {
    constexpr float Noticed = 0.006f;  // of the distance
    constexpr int32_t MostRefined = 4;
    const int32_t longest = LongestStep(at.x, at.y);
    const auto land = longest > 1 ? LandAt(at) : RefHandle<LandBlock>();
    if (!land) return longest;
    const auto blocksAway = static_cast<float>(std::max(std::abs(at.x), std::abs(at.y)));
    // With a longest step of 8 this starts at 2, untested however rough the land is, and then
    // tries 4 and 8. The loss allowed grows with distance: were a block 200 long, it would be
    // 0.006 * 5 * 200 = 6 at 5 blocks away.
    int32_t step = std::max(longest / MostRefined, 1);
    while (step < longest && LossOf(*land, 2 * step) < Noticed * blocksAway * LandDefs::BlockLength())
        step *= 2;
    return step;
}

const LandBlockRenderer::PatchBlock* LandBlockRenderer::FindFarBlock(int32_t x, int32_t y) const {
    for (size_t i = FirstFarPatch; i < patches.size(); i++) {
        const Patch& patch = *patches[i];
        if (x < patch.west || x > patch.east || y < patch.south || y > patch.north) continue;
        // Blocks lie row by row from the south-west, as AddPatch pushes them: in a patch from (-4,
        // 2) to (-1, 5), block (-2, 3) is number 1 * 4 + 2 = 6.
        return &patch.blocks[static_cast<size_t>((y - patch.south) * (patch.east - patch.west + 1) + x - patch.west)];
    }
    return nullptr;
}

int32_t LandBlockRenderer::StepAt(int32_t x, int32_t y) const {
    const PatchBlock* const block = FindFarBlock(x, y);
    return block ? block->step : 1;
}

// Of two neighbours one never has more than twice the vertices of the other along their edge.
void LandBlockRenderer::ChooseSteps() {
    for (const auto& patch : patches) {
        for (PatchBlock& each : patch->blocks)
            each.step = ChooseStep(each);
    }
    // A step of 8 beside one of 2 becomes 4. That may leave the block too fine for its next
    // neighbour, so all are gone through again until nothing changes. This ends because steps only
    // shrink, and one of 2 or less is not halved, as no neighbour has less than 1.
    for (bool isSettled = false; !isSettled;) {
        isSettled = true;
        for (const auto& patch : patches) {
            for (PatchBlock& each : patch->blocks) {
                for (const auto& [x, y] : Sides) {
                    const PatchBlock* const beside = FindFarBlock(each.x + x, each.y + y);
                    if (!beside || each.step <= 2 * beside->step) continue;
                    each.step /= 2;
                    isSettled = false;
                }
            }
        }
    }
    // Blocks share no vertices, even along an edge: 8 intervals at step 2 make 4 squares and 5 * 5
    // = 25 vertices of their own. The steps must be settled before, and farSunlight is later
    // filled in this same order.
    farCount = 0;
    for (const auto& patch : patches) {
        for (PatchBlock& each : patch->blocks) {
            each.squares = LandDefs::BlockVertexIntervals() / each.step;
            each.first = farCount;
            farCount += static_cast<uint32_t>((each.squares + 1) * (each.squares + 1));
        }
    }
}

// --- patches --------------------------------------------------------------------------------------------------------

bool LandBlockRenderer::LayoutPatches() {
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    if (!surfaces) return false;
    farMaterial = MakeFarMaterial(surfaces->baseTexture, shade);
    farWaterMaterial = CopyWaterMaterial(surfaces->material);
    if (farWaterMaterial && !farWaterMaterial->Drawn()->layers.empty() &&
        !farWaterMaterial->Drawn()->layers[0].stages.empty())
        mirror.layers[0].stages[2].SetTexture(farWaterMaterial->Drawn()->layers[0].stages[0].texture);
    farScale = surfaces->baseScale;
    if (!farMaterial) return false;

    farWaterCount = 0;
    const int32_t r = nearRadius, w = farWidth;
    AddPatch(0, 0, 0, 0);
    AddPatch(-r, -r, r, r);
    const auto addSail = [this](int32_t west, int32_t south, int32_t east, int32_t north) {
        constexpr int32_t Side = 4;  // so that little is drawn that lies beside the picture
        for (int32_t x = west; x <= east; x += Side) {
            for (int32_t y = south; y <= north; y += Side)
                AddPatch(x, y, std::min(x + Side - 1, east), std::min(y + Side - 1, north));
        }
    };
    if (w > 0) {  // like those of a mill
        // Each sail is w deep and 2r + 1 + w long, and the four close the ring without
        // overlapping. With r 1 and w 2 they have 10 blocks each, and 40 is the whole square's 49
        // less the 9 near ones.
        addSail(-w - r, r + 1, r, w + r);
        addSail(r + 1, -r, w + r, w + r);
        addSail(-r, -w - r, w + r, -r - 1);
        addSail(-w - r, -w - r, -r - 1, r);
    }
    return farWaterVertices.Init(farWaterCount, WaterVertex::Format);
}

// Each block gets four water corners whether it has water or not. So firstWater holds good for any
// centre, and Rebuild needs no new layout.
void LandBlockRenderer::AddPatch(int32_t west, int32_t south, int32_t east, int32_t north) {
    Patch& patch = *patches.emplace_back(std::make_unique<Patch>());
    patch.west = west;
    patch.south = south;
    patch.east = east;
    patch.north = north;
    for (int32_t y = south; y <= north; y++) {
        for (int32_t x = west; x <= east; x++) {
            patch.blocks.push_back({.x = x, .y = y, .firstWater = farWaterCount});
            farWaterCount += 4;
        }
    }
}

// Gathers a patch's water by height, so that each level has one run of indices. The heights are
// read back from farWaterVertices, so FillFarWater must have run before; dry blocks are known by
// DeepBelow.
void LandBlockRenderer::SortWater(Patch& patch) {
    patch.waters.clear();
    patch.water.Clear();
    std::map<float, std::vector<uint32_t>> levels;
    for (const PatchBlock& block : patch.blocks) {
        const uint32_t corner = block.firstWater;
        const float level = farWaterVertices.Position(corner).z;
        if (level == DeepBelow) continue;
        std::vector<uint32_t>& corners = levels[level];
        corners.insert(corners.end(), {corner + 2, corner, corner + 1, corner + 2, corner + 1, corner + 3});
    }
    std::vector<uint32_t> all;
    for (const auto& [level, corners] : levels) {
        patch.waters.push_back({level, static_cast<uint32_t>(all.size()), static_cast<uint32_t>(corners.size()) / 3});
        all.insert(all.end(), corners.begin(), corners.end());
    }
    if (!all.empty()) FillIndices(patch.water, all, farWaterCount);
}

// Triangles for all squares, and upright ones, seen from both sides, where a neighbour has fewer vertices on the edge.
void LandBlockRenderer::CutPatch(Patch& patch) {
    std::vector<uint32_t> terrain;
    const auto vertexOf = [](const PatchBlock& block, int32_t x, int32_t y) {
        return block.first + static_cast<uint32_t>(y * (block.squares + 1) + x);
    };
    for (const PatchBlock& block : patch.blocks) {
        const auto land = LandAt(block);
        for (int32_t y = 0; y < block.squares; y++) {
            for (int32_t x = 0; x < block.squares; x++) {
                const uint32_t a = vertexOf(block, x, y), b = vertexOf(block, x, y + 1);
                if (land && IsCutNorthEast(*land, block.step, x, y)) {
                    terrain.insert(terrain.end(), {b, a, b + 1, a, a + 1, b + 1});
                } else {
                    terrain.insert(terrain.end(), {b, a, a + 1, b, a + 1, b + 1});
                }
            }
        }
        for (const auto& [sideX, sideY] : Sides) {
            const PatchBlock* const coarse = FindFarBlock(block.x + sideX, block.y + sideY);
            if (!coarse || coarse->squares >= block.squares) continue;
            const auto onEdge = [&](const PatchBlock& of, int32_t along, bool isOwn) {
                // East and north are a block's last edge and the neighbour's first; west and south
                // are the other way round. Towards the east the block's own vertices are at
                // squares and the neighbour's at 0.
                const int32_t across = (sideX + sideY > 0) == isOwn ? of.squares : 0;
                return sideX ? vertexOf(of, across, along) : vertexOf(of, along, across);
            };
            for (int32_t i = 0; i < coarse->squares; i++) {
                const uint32_t from = onEdge(*coarse, i, false), to = onEdge(*coarse, i + 1, false);
                // ChooseSteps has seen to it that the neighbour has just half the squares. Its
                // corners 1 and 2 stand at the block's own 2 and 4, so own vertex 3 lies free
                // between them and the triangle closes the gap. A greater difference would leave
                // holes.
                const uint32_t between = onEdge(block, 2 * i + 1, true);
                terrain.insert(terrain.end(), {from, to, between, to, from, between});
            }
        }
    }
    FillIndices(patch.terrain, terrain, farCount);
}

RefHandle<LandBlock> LandBlockRenderer::LandAt(const PatchBlock& place) const {
    const DataID id = LandDefs::LandBlockIdAtOffset(centre, place.x, place.y);
    auto land = id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
    if (land) land->PrepareSurfaces();
    return land;
}

void LandBlockRenderer::BuildFarMeshes() {
    ChooseSteps();
    waterPlaces.clear();
    farSunlight.clear();
    if (!farVertices.Init(farCount, FarVertex::Format)) return;
    auto* const vertices = reinterpret_cast<FarVertex*>(farVertices.LockVertices(0, farCount));
    auto* const waterCorners = reinterpret_cast<WaterVertex*>(farWaterVertices.LockVertices(0, farWaterCount));
    for (const auto& patch : patches) {
        patch->terrainBounds.Reset();
        patch->waterBounds.Reset();
        for (const PatchBlock& each : patch->blocks) {
            const auto land = LandAt(each);
            const std::span corners(vertices + each.first,
                                    static_cast<size_t>((each.squares + 1) * (each.squares + 1)));
            FillFarLand(each, land.Get(), corners);
            for (const FarVertex& corner : corners)
                patch->terrainBounds.AddPoint(corner.position);
            FillFarWater(each, land.Get(), std::span<WaterVertex, 4>(waterCorners + each.firstWater, 4));
            // Dry corners lie at DeepBelow and would stretch the water's box far down.
            if (!land || !land->hasWater) continue;
            for (const WaterVertex& corner : std::span(waterCorners + each.firstWater, 4))
                patch->waterBounds.AddPoint(corner.position);
            // The first patch is the centre block alone, which comes again among the near ones.
            // Added twice, its water would count double in FindWaterLevels.
            if (patch != patches.front()) AddWaterPlace(*land, corners);
        }
    }
    // Both are unlocked before the next steps, as ApplySunlight locks farVertices itself and
    // SortWater reads positions from farWaterVertices.
    farVertices.UnlockVertices(true);
    farWaterVertices.UnlockVertices(true);
    ApplySunlight(farVertices, farSunlight);
    for (const auto& patch : patches) {
        CutPatch(*patch);
        SortWater(*patch);
    }
}

// A texture's coordinates are told for the corner of the block and go on from there.
void LandBlockRenderer::FillFarLand(const PatchBlock& at, const LandBlock* land, std::span<FarVertex> out) {
    const float length = LandDefs::BlockLength(), spacing = length / static_cast<float>(at.squares);
    const Vector offset = Vector{static_cast<float>(at.x), static_cast<float>(at.y), 0} * length;
    const float u = TextureStart(CentreX() + at.x, length, farScale),
                v = TextureStart(CentreY() + at.y, length, farScale);
    auto vertex = out.begin();
    for (int32_t y = 0; y <= at.squares; y++) {
        for (int32_t x = 0; x <= at.squares; x++, vertex++) {
            const Vector place{static_cast<float>(x) * spacing, static_cast<float>(y) * spacing, 0};
            const auto [cloudU, cloudV] = CloudPlace(offset + place);
            *vertex = {offset + place,         {0, 0, 1}, UINT32_MAX, UINT32_MAX, u + place.x * farScale,
                       v + place.y * farScale, cloudU,    cloudV};
            // Where there is no land, level ground at height 0 remains, sunlit from each place.
            // One byte is pushed per vertex, in the vertices' order, since ApplySunlight pairs
            // them by number.
            farSunlight.push_back(UINT8_MAX);
            if (!land) continue;
            const uint32_t from = land->VertexIndex(x * at.step, y * at.step);
            vertex->position.z = LandDefs::LandHeightTable()[land->HeightIndex(x * at.step, y * at.step)];
            vertex->normal = land->normals[from];
            vertex->specular = PackClamped(land->terrainSurfaces[from].secondColor);
            farSunlight.back() = SunlightOf(*land, from);
        }
    }
}

// A dry block still writes its four corners, as their places in the buffer are fixed. A texture
// length below 1 counts as 1, which keeps 0 out of the division.
void LandBlockRenderer::FillFarWater(const PatchBlock& at, const LandBlock* land, std::span<WaterVertex, 4> out) const {
    const bool hasWater = land && land->hasWater;
    const float length = LandDefs::BlockLength(), scale = hasWater ? 1 / std::max(land->waterTextureLength, 1.0f) : 0;
    const float u = TextureStart(CentreX() + at.x, length, scale), v = TextureStart(CentreY() + at.y, length, scale);
    for (size_t i = 0; i < out.size(); i++) {
        const float x = i & 1 ? length : 0, y = i & 2 ? length : 0;
        out[i] = {{static_cast<float>(at.x) * length + x, static_cast<float>(at.y) * length + y,
                   hasWater ? land->WaterLevel() : DeepBelow},
                  {0, 0, 1},
                  0,
                  u + x * scale,
                  v + y * scale};
    }
}

// --- water that is seen ---------------------------------------------------------------------------------------------

void LandBlockRenderer::AddWaterPlace(const LandBlock& land, std::span<const FarVertex> ground) {
    // Only the vertices that are drawn are asked, so a coarse block tells its water roughly: 10 of
    // 25 beneath the surface give a share of 0.4 around their mean place. Water with no vertex
    // beneath it is left out.
    Vector sum;
    float covered = 0;
    for (const FarVertex& each : ground) {
        if (each.position.z >= land.WaterLevel()) continue;
        sum = sum + each.position;
        covered++;
    }
    if (covered == 0) return;
    const Vector middle = sum * (1 / covered);
    waterPlaces.push_back({{middle.x, middle.y, land.WaterLevel()}, covered / static_cast<float>(ground.size())});
}

// Whether hills stand between the two.
bool LandBlockRenderer::IsHidden(const Vector& place, const Vector& eye) const {
    constexpr float Step = 48;
    const Vector way = place - eye;
    // Both ends are left out. At a distance of 200 the line is looked at after 48, 96, 144 and
    // 192; at 48 or less there is no such point and nothing can hide the water. Land that cannot
    // be fetched hides nothing either.
    const float count = way.HorizontalLength() / Step, length = LandDefs::BlockLength();
    for (float i = 1; i < count; i++) {
        const Vector at = eye + way * (i / count);
        const float x = std::floor(at.x / length), y = std::floor(at.y / length);
        const DataID id = LandDefs::LandBlockIdAtOffset(centre, static_cast<int32_t>(x), static_cast<int32_t>(y));
        const auto land = id ? FetchData<LandBlock>(id) : RefHandle<LandBlock>();
        if (land && FarHeightAt(*land, 1, at.x - x * length, at.y - y * length) > at.z) return true;
    }
    return false;
}

// The one that lies before the viewer's feet comes first, and then that which takes the most room in the picture.
std::vector<float> LandBlockRenderer::FindWaterLevels(const Position& viewer, float height) const {
    constexpr float InSight = 0.5f;  // the cosine of an angle that is wider than any picture
    constexpr float BeforeHim = 8;   // metres
    constexpr float Strip = 0.002f;  // in steradians: so little water far away mirrors nothing that one would miss
    const Vector ahead = viewer.frame.GetForward().Horizontal().Normalized();
    Position near(viewer.cellId, Frame(viewer.frame.origin + ahead * BeforeHim, {}));
    const auto land =
        near.AdjustToOutside() ? FetchData<LandBlock>(near.cellId | LandDefs::LandBlockIndex) : RefHandle<LandBlock>();
    const Vector& place = near.frame.origin;
    std::map<float, float> sizes;
    // FLT_MAX puts this level first, and it stays FLT_MAX when the sizes below are added to it.
    if (land && land->hasWater && height > land->WaterLevel() &&
        FarHeightAt(*land, 1, place.x, place.y) < land->WaterLevel())
        sizes[land->WaterLevel()] = FLT_MAX;
    const float length = LandDefs::BlockLength();
    Vector eye = viewer.frame.origin + LandDefs::BlockOffset(centre, viewer.cellId);
    eye.z = height;
    for (const WaterPlace& each : waterPlaces) {
        const Vector way = (each.middle - eye).Horizontal();
        // Held to a third of a block at least, or water right underfoot would make the size grow
        // without bound.
        const float above = height - each.middle.z, distance = std::max(way.Length(), length / 3);
        // From the surface or below it no mirror is seen. Direction counts only beyond a block's
        // length, since nearer water can reach into the picture though its middle lies behind the
        // viewer.
        if (above <= 0 || (distance > length && way.Dot(ahead) < InSight * distance)) continue;
        // The area, times above / distance for the slant, over the distance squared. Half of a
        // block 200 long, seen from 10 above, has 20000 * 10 / 400^3 = 0.0031 at 400 and passes
        // Strip; at 500 it has 0.0016 and does not.
        const float size = each.share * length * length * above / (distance * distance * distance);
        if (!IsHidden(each.middle, eye)) sizes[each.middle.z] += size;
    }
    std::vector<float> levels;
    for (const auto& [level, size] : sizes) {
        // The sum of a level is judged, so several small waters of one height can count together.
        if (size > Strip) levels.push_back(level);
    }
    std::ranges::sort(levels, std::greater(), [&sizes](float level) { return sizes[level]; });
    return levels;
}
