/*
 * Turns the surfaces and roads at a square's four corners into a stack of at most three paints,
 * each above the lowest seen through a mask, and makes a material of it. Build first picks the
 * stack from two tables by which corners are alike, then makes a pass for each paint, joins the
 * lowest two where pixel shaders allow, and adds shadows and clouds last. WriteCellUVs must follow
 * Build, since it fills the coordinate sets in the order the passes expect. Matches compares other
 * corners with those kept by Build, so that squares can share a blend.
 */
#include "client/scene/terrain/TerrainBlend.h"

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"
#include "core/math/LandDefs.h"

namespace {

using Argument = platform::TextureArgument;
using Operation = platform::TextureOperation;

// Which corners are alike.
enum Alike : uint32_t {
    Alike01 = 1,
    Alike02 = 2,
    Alike32 = 4,
    Alike13 = 8,
    Alike03 = 16,
    Alike12 = 32,
    AllAlike = Alike01 | Alike02 | Alike13 | Alike32,
};

// Only the materials count, in their order; masks are compared by Matches where they matter.
bool IsSame(const SurfaceRecord& a, const SurfaceRecord& b) {
    return std::ranges::equal(a.pairs, b.pairs, {}, &SurfaceRecord::Pair::material, &SurfaceRecord::Pair::material);
}
bool IsThere(const SurfaceRecord& road) {
    return road.pairs[0].material != 0;
}

// Sets a bit for each pair of corners with the same materials. For roads both must also have one,
// or two bare corners would pass for a stretch of road.
uint32_t FindAlike(const TerrainBlend::Corners& corners, bool isRoad) {
    constexpr struct {
        uint32_t bit;
        size_t a, b;
    } pairs[] = {{Alike01, 0, 1}, {Alike02, 0, 2}, {Alike32, 3, 2}, {Alike13, 1, 3}, {Alike03, 0, 3}, {Alike12, 1, 2}};
    uint32_t alike = 0;
    for (const auto& [bit, a, b] : pairs) {
        if (IsSame(*corners[a], *corners[b]) && (!isRoad || IsThere(*corners[a]))) alike |= bit;
    }
    return alike;
}

// Of a mask's surface a square shows one corner, two side by side, three, or two across.
enum Mask : uint8_t { OneCorner, TwoCorners, ThreeCorners, AcrossCorners };

// What lies over the lowest surface.
struct Transition {
    uint8_t corner = 0;
    // Differs from `corner` in one row, where corner 1 is painted through the mask of corner 3.
    // Thus corner 3 is the one to compare wherever the pattern is 16.
    uint8_t maskOf = 0;
    Mask mask = OneCorner;
    // Turns the mask. For OneCorner it brings the mask's (0, 0) to the painted corner: side 1 for
    // corner 2, side 2 for corner 3, side 3 for corner 1 and side 4 for corner 0.
    uint8_t side = 0;  // 0: nothing does
};
struct TerrainRow {
    uint32_t alike;  // all of these; the first row that fits counts
    uint8_t lowest;
    Transition transitions[2];
    // Bits 0 to 3 stand for the OneCorner masks of those corners, 16 for the TwoCorners mask of
    // corner 3. Matches reads it.
    uint32_t pattern;
};
// Rows that ask for more come before those that ask for less, or a single pair would hide a fuller
// match. The last asks for nothing and so fits always; it leaves out the surface of corner 1,
// which keeps the stack at three.
constexpr TerrainRow TerrainRows[] = {
    {AllAlike, 0, {}, 0},
    {Alike01 | Alike02, 0, {{3, 3, OneCorner, 2}}, 8},
    {Alike01 | Alike13, 0, {{2, 2, OneCorner, 1}}, 4},
    {Alike01 | Alike32, 2, {{1, 3, TwoCorners, 3}}, 16},
    {Alike01, 0, {{2, 2, OneCorner, 1}, {3, 3, OneCorner, 2}}, 12},
    {Alike32 | Alike02, 3, {{1, 1, OneCorner, 3}}, 2},
    {Alike32 | Alike13, 3, {{0, 0, OneCorner, 4}}, 1},
    {Alike32, 3, {{1, 1, OneCorner, 3}, {0, 0, OneCorner, 4}}, 3},
    {Alike13 | Alike02, 0, {{3, 3, TwoCorners, 2}}, 16},
    {Alike13, 3, {{2, 2, OneCorner, 1}, {0, 0, OneCorner, 4}}, 5},
    {Alike02, 0, {{3, 3, OneCorner, 2}, {1, 1, OneCorner, 3}}, 10},
    {Alike03, 0, {{2, 2, OneCorner, 1}, {1, 1, OneCorner, 3}}, 6},
    {Alike12, 1, {{0, 0, OneCorner, 4}, {3, 3, OneCorner, 2}}, 9},
    {0, 0, {{2, 2, OneCorner, 1}, {3, 3, OneCorner, 2}}, 14},
};

struct RoadRow {
    uint32_t alike;
    uint8_t corner;  // which has the road
    Mask mask;
    uint8_t side;
};
// Here too the fuller rows come first. The last four ask for no likeness, so for them it is the
// look at the corner itself that decides: a road at corner 1 alone passes by corners 2 and 3 and
// takes side 3.
constexpr RoadRow RoadRows[] = {
    {Alike01 | Alike02, 0, ThreeCorners, 4},
    {Alike32 | Alike13, 3, ThreeCorners, 2},
    {Alike01 | Alike13, 1, ThreeCorners, 3},
    {Alike32 | Alike02, 2, ThreeCorners, 1},
    {Alike32, 2, TwoCorners, 1},
    {Alike13, 3, TwoCorners, 2},
    {Alike01, 1, TwoCorners, 3},
    {Alike02, 2, TwoCorners, 4},
    {Alike03, 0, AcrossCorners, 1},
    {Alike12, 1, AcrossCorners, 2},
    {0, 2, OneCorner, 1},
    {0, 3, OneCorner, 2},
    {0, 1, OneCorner, 3},
    {0, 0, OneCorner, 4},
};

// By a mask's side and the square's corner.
constexpr GroundVertex::Coordinates MaskCorners[][4] = {{{0, 1}, {1, 1}, {0, 0}, {1, 0}},
                                                        {{1, 1}, {1, 0}, {0, 1}, {0, 0}},
                                                        {{1, 0}, {0, 0}, {1, 1}, {0, 1}},
                                                        {{0, 0}, {0, 1}, {1, 0}, {1, 1}}};

}  // namespace

// Compares with what the last Build was given. Whether that one blended, and with what shade, is
// not looked at; the caller has to keep such blends apart.
bool TerrainBlend::Matches(const Corners& terrain, const Corners& roads) const {
    for (size_t i = 0; i < terrain.size(); i++) {
        if (!IsSame(*terrain[i], terrainCorners[i]) || !IsSame(*roads[i], roadCorners[i])) return false;
        if (roads[i]->masks != roadCorners[i].masks) return false;  // a road and a path of the same earth
        // Pattern 12, for instance, has bits 2 and 3 set, so terrain masks are compared at those
        // two corners and may differ at the others.
        if (pattern >> i & 1 && terrain[i]->masks[OneCorner] != terrainCorners[i].masks[OneCorner]) return false;
    }
    return !(pattern & 16) || terrain[3]->masks[TwoCorners] == terrainCorners[3].masks[TwoCorners];
}

// --- the choice of layers -------------------------------------------------------------------------------------------

void TerrainBlend::ChooseTerrain(const Corners& terrain, bool isBlending) {
    // Without blending all corners pass for alike, which picks the first row: the paint of corner
    // 0, no masks and pattern 0.
    const uint32_t alike = isBlending ? FindAlike(terrain, false) : AllAlike;
    // A row fits when none of its bits is missing. If corners 0, 1 and 2 are alike, the bits make
    // 35; the first row needs 15 and fails, the second needs 3 and fits.
    const TerrainRow& row =
        *std::ranges::find_if(TerrainRows, [alike](const TerrainRow& each) { return !(each.alike & ~alike); });
    pattern = row.pattern;
    layers.push_back({terrain[row.lowest]->pairs[0]});
    for (const Transition& each : row.transitions) {
        if (each.side)
            layers.push_back({terrain[each.corner]->pairs[0], terrain[each.maskOf]->masks[each.mask], each.side});
    }
}

// Comes after ChooseTerrain, for it lays the road over that stack or replaces it, and has to know
// how much room is left.
void TerrainBlend::ChooseRoad(const Corners& roads) {
    const uint32_t alike = FindAlike(roads, true);
    if ((alike & AllAlike) == AllAlike) {
        // A road at all four corners hides the terrain, so its paint becomes the only layer.
        layers = {{roads[0]->pairs[0]}};
        return;
    }
    const auto* const row = std::ranges::find_if(
        RoadRows, [&](const RoadRow& each) { return !(each.alike & ~alike) && IsThere(*roads[each.corner]); });
    // Three terrain paints leave no room, and the square then goes without its road.
    if (row == std::end(RoadRows) || layers.size() >= MostLayers) return;
    const SurfaceRecord& road = *roads[row->corner];
    if (road.masks[row->mask]) layers.push_back({road.pairs[0], road.masks[row->mask], row->side});
}

// --- how they are drawn ---------------------------------------------------------------------------------------------

// Sets of coordinates: those of all paints, then those of the masks.
MaterialLayer TerrainBlend::MakeLayer(uint32_t place) const {
    // Needs the finished stack, as the place of a mask's coordinates depends on how many paints
    // there are.
    const Layer& from = layers[place];
    MaterialLayer layer;
    layer.stages.resize(place == 0 ? 1 : 2);
    TextureRef& paint = layer.stages[0];
    // Doubled, so a light of one half leaves the paint as it is and stronger light can brighten
    // it.
    paint.SetColor(Operation::Modulate2X, Argument::Texture, Argument::Diffuse);
    paint.coordinates = place;
    const auto source = FetchData<Material>(from.paint.material);
    if (source && !source->layers.empty() && !source->layers[0].stages.empty())
        (void)paint.SetTextureId({}, source->layers[0].stages[0].textureId);
    if (place == 0) return layer;

    layer.SetBlend(platform::BlendFactor::SourceAlpha, platform::BlendFactor::InverseSourceAlpha);
    layer.writesDepth = 0;
    TextureRef& mask = layer.stages[1];
    // The mask gives only its alpha; the colour of the paint passes through.
    mask.SetColor(Operation::SelectArgument2, Argument::Texture, Argument::Current);
    mask.SetAlpha(Operation::SelectArgument1, Argument::Texture, Argument::Current);
    // Otherwise the opposite edge of the mask would bleed in at the border of the square.
    mask.SetAddress(platform::TextureAddress::Clamp);
    // With three paints in sets 0 to 2, the masks have sets 3 and 4. WriteCellUVs must fill them
    // in the same order.
    mask.coordinates = static_cast<uint32_t>(layers.size()) + place - 1;
    (void)mask.SetTextureId({}, from.mask);
    return layer;
}

namespace {

// The reference is good only until the layer gets another stage.
TextureRef& AddDarkening(MaterialLayer& layer, const RefHandle<Texture>& texture, uint32_t coordinates) {
    TextureRef& stage = layer.stages.emplace_back();
    stage.SetTexture(texture);
    stage.SetColor(Operation::Modulate, Argument::Texture, Argument::Current);
    stage.SetAlpha(Operation::SelectArgument2, Argument::Texture, Argument::Current);
    stage.coordinates = coordinates;
    return stage;
}

// As dark as the vertices' alpha tells, between white and the picture of the shadows. For a layer's first stage.
TextureRef MakeShadowStage(const LandShade& shade) {
    TextureRef stage;
    stage.SetTexture(shade.shadows);
    // The picture counts by the vertices' alpha and the factor by the rest. With white as the
    // factor, an alpha of 0.25 and a picture of 0.4 give 0.1 + 0.75 = 0.85.
    stage.SetColor(Operation::BlendDiffuseAlpha, Argument::Texture, Argument::Factor);
    stage.SetAddress(platform::TextureAddress::Clamp);
    stage.coordinates = LandShade::ShadowSet;
    return stage;
}

// Over a single paint. The device's four stages just do.
void AddShade(const LandShade& shade, MaterialLayer& layer) {
    if (shade.shadows) {
        TextureRef light;
        light.SetColor(Operation::Modulate, Argument::Current, Argument::Diffuse);
        light.coordinates = coordinate_source::None;
        // Before the insertion, while the paint is still stage 0. Afterwards it is stage 2 and
        // takes up the light already darkened by the two before it.
        layer.stages[0].SetColor(Operation::Modulate2X, Argument::Texture, Argument::Current);
        layer.stages.insert(layer.stages.begin(), {MakeShadowStage(shade), light});
        layer.SetSecondColor({1, 1, 1, 1});
    }
    // After the insertion, since the drift remembers its stage by number: 3 with shadows, 1
    // without.
    shade.AddClouds(layer, LandShade::CloudSet);
}

// Over several layers it comes as one of its own, which multiplies what they have painted.
MaterialLayer MakeShadeLayer(const LandShade& shade) {
    // Source times destination and nothing added: white leaves the ground as it is, darker values
    // dim it.
    MaterialLayer layer;
    layer.SetBlend(platform::BlendFactor::DestinationColor, platform::BlendFactor::Zero);
    layer.writesDepth = 0;
    layer.SetSecondColor({1, 1, 1, 1});
    if (shade.shadows) layer.stages.push_back(MakeShadowStage(shade));
    shade.AddClouds(layer, LandShade::CloudSet);
    // The clouds are then the first stage, with nothing before them to multiply, and stand alone.
    // This counts on clouds being there when shadows are not, which Build sees to.
    if (!shade.shadows) layer.stages[0].SetColor(Operation::SelectArgument1, Argument::Texture, Argument::Current);
    return layer;
}

// Two paints with the mask between them, and the shadows over both, take a single pass where there are pixel shaders,
// and three where there are none.
constexpr char BlendText[] =
    "ps.1.1\n"
    "tex t0\n"
    "tex t1\n"
    "tex t2\n"
    "lrp r0, t1.a, t2, t0\n"
    "mul_x2_sat r0, r0, v0\n";
// The last two lines do what MakeShadowStage does without shaders: an alpha of 0.25 and a picture
// of 0.4 make r1 0.15 and leave 0.85 of the colour.
constexpr char ShadedBlendText[] =
    "ps.1.1\n"
    "tex t0\n"
    "tex t1\n"
    "tex t2\n"
    "tex t3\n"
    "lrp r0, t1.a, t2, t0\n"
    "mul_x2_sat r0, r0, v0\n"
    "mul r1, v0.a, 1-t3\n"
    "mul r0, r0, 1-r1\n";

bool HasPixelShaders() {
    const RenderDevice* const device = RenderDevice::Get();
    return device && device->Capabilities().pixelShaders;
}

}  // namespace

void LandShade::AddShadows(MaterialLayer& layer, uint32_t coordinates) const {
    if (shadows) AddDarkening(layer, shadows, coordinates).SetAddress(platform::TextureAddress::Clamp);
}

void LandShade::AddClouds(MaterialLayer& layer, uint32_t coordinates) const {
    if (!clouds) return;
    AddDarkening(layer, clouds, coordinates);
    UVModifier drift;
    // The stage just added, so this has to follow AddDarkening at once.
    drift.stage = static_cast<uint32_t>(layer.stages.size()) - 1;
    drift.waves[0].Set(Waveform::Kind::Speed, 0, 1, 0, driftU);
    drift.waves[1].Set(Waveform::Kind::Speed, 0, 1, 0, driftV);
    layer.modifiers.push_back(drift);
}

bool TerrainBlend::Build(const Corners& terrain, const Corners& roads, bool isBlending, const LandShade& shade) {
    for (size_t i = 0; i < terrain.size(); i++) {
        // Copies, so that Matches does not depend on how long the caller's records live.
        terrainCorners[i] = *terrain[i];
        roadCorners[i] = *roads[i];
    }
    layers.clear();
    ChooseTerrain(terrain, isBlending);
    ChooseRoad(roads);
    const auto made = MakeRef<Material>();
    for (uint32_t i = 0; i < layers.size(); i++)
        made->layers.push_back(MakeLayer(i));
    // True from the start if there is nothing to add.
    bool isShaded = !shade.IsThere();
    if (layers.size() > 1 && HasPixelShaders()) {
        MaterialLayer& lowest = made->layers[0];
        const std::vector<TextureRef>& next = made->layers[1].stages;
        // In the order the shader reads them: the lowest paint is t0, then the mask as t1 and the
        // second paint as t2. Each keeps its own set of coordinates.
        lowest.stages.insert(lowest.stages.end(), {next[1], next[0]});
        // The shadows take the fourth and last texture of ps.1.1, so clouds or a third paint send
        // the shade to a pass of its own.
        const bool isAll = layers.size() == 2 && shade.shadows && !shade.clouds;
        if (isAll) lowest.stages.push_back(MakeShadowStage(shade));
        isShaded |= isAll;
        lowest.pixelShaderText = isAll ? ShadedBlendText : BlendText;
        // Its paint and mask are now in the first pass. A third paint stays behind it as a blended
        // pass.
        made->layers.erase(made->layers.begin() + 1);
    }
    if (!isShaded && layers.size() == 1) AddShade(shade, made->layers[0]);
    // Last of all, because it multiplies whatever has been painted before.
    if (!isShaded && layers.size() > 1) made->layers.push_back(MakeShadeLayer(shade));
    material = MakeRef<MaterialInstance>();
    material->SetMaterial(made);
    return material->Rebuild();
}

void TerrainBlend::WriteCellUVs(std::span<GroundVertex, 4> corners, int32_t x, int32_t y) const {
    const size_t count = layers.size();
    for (size_t i = 0; i < count; i++) {
        // From the world's corner, but for whole repeats, which make no difference.
        const float scale = LandDefs::VertexSpacing() / std::max(layers[i].paint.repeat, 0.01f);
        // With a scale of 0.25, square 5 starts at 1.25, that is 0.25, and ends at 0.5, where
        // square 6 begins. Dropping the whole repeats keeps the numbers small far from the world's
        // corner.
        const float u = std::fmod(static_cast<float>(x) * scale, 1.0f);
        const float v = 1 - std::fmod(static_cast<float>(y) * scale, 1.0f);
        for (size_t corner = 0; corner < corners.size(); corner++) {
            // Bit 0 of the corner is a step in x and bit 1 one in y. v falls as y grows, hence the
            // minus.
            corners[corner].sets[i] = {u + (corner & 1 ? scale : 0), v - (corner & 2 ? scale : 0)};
            // The side must be 1 to 4 here; both tables give such a one to every layer above the
            // lowest.
            if (i > 0) corners[corner].sets[count + i - 1] = MaskCorners[layers[i].side - 1][corner];
        }
    }
}
