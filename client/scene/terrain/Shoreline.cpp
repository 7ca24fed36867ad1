/*
 * Finds the line where land triangles cross a water level, joins the crossings into chains and
 * lays two strips of quads along each: one shows the ground through shallow water, the other
 * carries waves. AddTriangle gathers linked points; Build then walks the chains, fills one vertex
 * buffer shared by both kinds of strip and drops the points. The draw methods pick index buffers
 * into it, by water level for the shallows and by material for the foam, so they need Build to
 * have run.
 */
#include "client/scene/terrain/Shoreline.h"

#include <algorithm>
#include <cmath>

#include "client/scene/terrain/LandVertices.h"
#include "core/Random.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

// The first pair of coordinates goes along the shore and over the band, the second one is 0 at the land and 1 outside.
struct ShoreVertex {
    static constexpr uint32_t Format = 0x252;
    Vector position, normal;
    uint32_t clearness;  // its alpha
    float u, v, along, across;
};
// The vertices are copied into the buffer as raw bytes, so no padding may slip in: two vectors of
// 12 bytes, a colour of 4 and four floats make 44.
static_assert(sizeof(ShoreVertex) == 44);

namespace {

constexpr float Widest = 12, Inland = 0.05f, FarthestInland = 2, AboveWater = 0.03f;
constexpr float Shallow = 0.8f;  // metres of water
constexpr float LatestPhase = 0.8f;
constexpr float LeastPond = 20;          // metres around it; waves on smaller ones would run into one another
constexpr uint32_t VerticesOfPoint = 3;  // at the land, where the waves begin, and where the water is no longer shallow

}  // namespace

// Leaves the draw methods nothing to go by, and Build falls back on it when there are no vertices.
// Build adds to the bands it finds, so this comes before a new set of triangles.
void Shoreline::Clear() {
    points.clear();
    known.clear();
    bands.clear();
    shallows.clear();
}

uint32_t Shoreline::AddPoint(const Vector& place, DataID material) {
    // Crossings that differ by rounding alone shall share a key: 1.2341 and 1.2344 both give 1234.
    const auto round = [](float metres) { return static_cast<int32_t>(std::lround(metres * 1000)); };
    // The size before the push is the index the new point will have. A place already known keeps
    // its first material.
    const auto [found, isNew] = known.try_emplace({round(place.x), round(place.y), round(place.z)}, points.size());
    if (isNew) points.push_back({place, {}, {NoPoint, NoPoint}, material});
    return found->second;
}

// Both know each other, or neither the other: so no chain leads into the middle of another.
void Shoreline::Link(uint32_t a, uint32_t b) {
    const auto findPlace = [this](uint32_t point) { return std::ranges::find(points[point].links, NoPoint); };
    uint32_t *const fromA = findPlace(a), *const fromB = findPlace(b);
    // A point has two neighbours at most. This is checked before either side is written, so a
    // refused link changes neither.
    if (std::ranges::count(points[a].links, b) || fromA == std::end(points[a].links) ||
        fromB == std::end(points[b].links))
        return;
    *fromA = b;
    *fromB = a;
}

void Shoreline::AddTriangle(const Vector& a, const Vector& b, const Vector& c, float level, DataID material) {
    const Vector corners[] = {a, b, c};
    uint32_t crossings[2], count = 0;
    // The corners must go round so that this points up, for AddBand takes its horizontal part as
    // the way out to the water.
    const Vector normal = (b - a).Cross(c - a).Normalized();
    for (size_t i = 0; i < 3; i++) {
        const Vector &from = corners[i], &to = corners[(i + 1) % 3];
        // A corner exactly at the level counts as dry, so a triangle has either no crossing or
        // two.
        if ((from.z < level) == (to.z < level) || count == 2) continue;
        // In the same way for both triangles that share the edge.
        const bool isTurned = to.z < from.z;
        const Vector &low = isTurned ? to : from, &high = isTurned ? from : to;
        // With the level at 5, a low end at 4 and a high one at 8, the place is a quarter of the
        // way up.
        Vector place = low + (high - low) * ((level - low.z) / (high.z - low.z));
        // Free of rounding, because AddBand later files the shallows under this height and
        // DrawShallows looks for the same value.
        place.z = level;
        crossings[count++] = AddPoint(place, material);
    }
    // Both crossings are one point where a single corner at the level touches land that is
    // otherwise under water; that makes no stretch of shore.
    if (count < 2 || crossings[0] == crossings[1]) return;
    Link(crossings[0], crossings[1]);
    for (const uint32_t each : crossings)
        points[each].normal += normal;
}

// --- the bands ------------------------------------------------------------------------------------------------------

// Closed ones end where they begin.
std::vector<uint32_t> Shoreline::WalkChain(uint32_t from) {
    // Back to an end first, if there is one.
    uint32_t start = from, before = NoPoint;
    // Each step takes the link that does not lead back. It stops at an end, or in a ring just
    // before `from` comes round again; the number of points bounds it in any case.
    for (size_t i = 0; i < points.size(); i++) {
        const uint32_t next = points[start].links[points[start].links[0] == before && before != NoPoint ? 1 : 0];
        if (next == NoPoint || next == from) break;
        before = std::exchange(start, next);
    }
    std::vector<uint32_t> chain;
    uint32_t at = start;
    while (at != NoPoint && !points[at].isInChain) {
        points[at].isInChain = true;
        chain.push_back(at);
        const uint32_t(&links)[2] = points[at].links;
        const auto isOpen = [this](uint32_t point) { return point != NoPoint && !points[point].isInChain; };
        at = isOpen(links[0]) ? links[0] : isOpen(links[1]) ? links[1] : NoPoint;
    }
    const uint32_t(&ends)[2] = points[chain.back()].links;
    // In a ring the last point is linked to the first, which is added again to close the band;
    // AddBand knows rings by this repeat. Of two points, the link back is merely the one that
    // joins them.
    if (chain.size() > 2 && (ends[0] == start || ends[1] == start)) chain.push_back(start);
    return chain;
}

void Shoreline::AddBand(const std::vector<uint32_t>& chain, std::vector<ShoreVertex>& made) {
    if (chain.size() < 2) return;
    const auto first = static_cast<uint32_t>(made.size());
    // One for the whole chain, so that waves do not break between its points while different
    // shores are out of step.
    const float phase = RandomFloat(0, LatestPhase);
    float length = 0;
    for (size_t i = 0; i < chain.size(); i++) {
        const Point& point = points[chain[i]];
        if (i > 0) length += (point.place - points[chain[i - 1]].place).Length();
        const Vector normal = point.normal.Normalized();
        // An upward normal leans downhill, so its horizontal part points from the land to the
        // water.
        const Vector outwards = normal.Horizontal().Normalized();
        // Height lost in a metre outwards. At 0.1 the shallows are 0.8 / 0.1 = 8 metres wide; at
        // 0.01 they would be 80 and are held to 12.
        const float slope = normal.Horizontal().Length() / std::max(normal.z, Tolerance);
        // It ends in the ground, or the water's edge would be seen beneath it.
        const float inland = std::min(Inland + AboveWater / std::max(slope, Tolerance), FarthestInland);
        const Vector place = point.place - outwards * inland + Vector{0, 0, AboveWater};
        const float clearWidth = std::min(Shallow / std::max(slope, Tolerance), Widest);
        constexpr uint32_t Clear = 0xC0FFFFFF, Covered = 0x00FFFFFF;
        made.push_back({place, {0, 0, 1}, Clear, length, phase, length, 0});
        // Level land gets the full 12 metres, land whose normal has a z of 0.5 only 6.
        made.push_back({place + outwards * (Widest * normal.z), {0, 0, 1}, Covered, length, phase + 1, length, 1});
        made.push_back({place + outwards * clearWidth, {0, 0, 1}, Covered, length, phase, length, 0});
    }
    const bool isPond = chain.front() == chain.back() && length < LeastPond;
    std::vector<uint32_t>& foam = BandOf(points[chain[0]].material).corners;
    // The first point stands for the whole chain, in its level as in its material.
    std::vector<uint32_t>& clearCorners = shallows[points[chain[0]].place.z].corners;
    // The last point begins no quad. Two points make six vertices and one quad a band: 0, 1, 3 and
    // 1, 4, 3 for the foam, 0, 2, 3 and 2, 5, 3 for the shallows.
    for (uint32_t at = first; at + VerticesOfPoint < made.size(); at += VerticesOfPoint) {
        const uint32_t next = at + VerticesOfPoint;
        if (!isPond) foam.insert(foam.end(), {at, at + 1, next, at + 1, next + 1, next});
        clearCorners.insert(clearCorners.end(), {at, at + 2, next, at + 2, next + 2, next});
    }
}

// Of the kind of water, or that of all that have none.
Shoreline::Band& Shoreline::BandOf(DataID material) {
    const auto found = std::ranges::find(bands, material, [](const auto& each) { return each->id; });
    if (found != bands.end()) return **found;
    // Bands are held by pointer, so this reference stays good when the list grows.
    Band& made = *bands.emplace_back(std::make_unique<Band>());
    made.id = material;
    made.material = CopyMaterial(material);
    if (!made.material) made.material = CopyMaterial(MapDataID(single::ShoreFoam, id_map::Singles));
    return made;
}

void Shoreline::Build() {
    std::vector<ShoreVertex> made;
    for (uint32_t i = 0; i < points.size(); i++) {
        // A point without neighbours gives a chain of one, which AddBand passes over.
        if (!points[i].isInChain) AddBand(WalkChain(i), made);
    }
    points.clear();
    known.clear();
    if (made.empty() || !vertices.Init(static_cast<uint32_t>(made.size()), ShoreVertex::Format)) return Clear();
    std::memcpy(vertices.LockVertices(0, vertices.Count()), made.data(), made.size() * sizeof(ShoreVertex));
    vertices.UnlockVertices(true);
    for (const auto& each : bands)
        FillIndices(each->indices, each->corners, made.size());
    for (auto& [level, each] : shallows)
        FillIndices(each.indices, std::exchange(each.corners, {}), made.size());
}

// --- drawing --------------------------------------------------------------------------------------------------------

void Shoreline::DrawShallows(float level, const RefHandle<Texture>& ground) {
    using Argument = platform::TextureArgument;
    using Operation = platform::TextureOperation;
    // Found only by exactly the level that was given to AddTriangle.
    const auto found = shallows.find(level);
    if (found == shallows.end()) return;
    // Made at the first call and kept; just the picture changes from call to call.
    if (clear.layers.empty()) {
        MaterialLayer& layer = clear.layers.emplace_back();
        layer.SetBlend(platform::BlendFactor::SourceAlpha, platform::BlendFactor::InverseSourceAlpha);
        layer.writesDepth = 0;
        // A chain may be walked in either direction, so its triangles may face either way.
        layer.cullMode = platform::CullMode::None;
        TextureRef& picture = layer.stages.emplace_back();
        picture.SetColor(Operation::SelectArgument1, Argument::Texture, Argument::Current);
        // The picture gives the colour and the vertices the alpha, so the ground fades out from
        // the land to the edge of the shallows.
        picture.SetAlpha(Operation::SelectArgument2, Argument::Texture, Argument::Diffuse);
        picture.SetAddress(platform::TextureAddress::Clamp);
        picture.coordinates = coordinate_source::Screen;
    }
    clear.layers[0].stages[0].SetTexture(ground);
    vertices.DrawIndexed(found->second.indices, {.material = clear});
}

void Shoreline::DrawFoam(const RGBAColor& color) {
    for (const auto& each : bands) {
        if (each->material) vertices.DrawIndexed(each->indices, {.material = *each->material->Drawn(), .color = color});
    }
}
