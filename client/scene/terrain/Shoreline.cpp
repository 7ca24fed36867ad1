#include "client/scene/terrain/Shoreline.h"

#include <algorithm>
#include <cmath>

#include "client/scene/terrain/LandVertices.h"
#include "core/Random.h"

// The first pair of coordinates goes along the shore and over the band, the second one is 0 at the land and 1 outside.
struct ShoreVertex {
    static constexpr uint32_t Format = 0x212;
    Vector position, normal;
    float u, v, along, across;
};
static_assert(sizeof(ShoreVertex) == 40);

namespace {

constexpr float Widest = 12, Inland = 0.05f, AboveWater = 0.03f;
constexpr float LatestPhase = 0.8f;

}  // namespace

void Shoreline::Clear() {
    points.clear();
    known.clear();
    bands.clear();
}

uint32_t Shoreline::AddPoint(const Vector& place, DataID material) {
    const auto round = [](float metres) { return static_cast<int32_t>(std::lround(metres * 1000)); };
    const auto [found, isNew] = known.try_emplace({round(place.x), round(place.y), round(place.z)}, points.size());
    if (isNew) points.push_back({place, {}, {NoPoint, NoPoint}, material});
    return found->second;
}

void Shoreline::Link(uint32_t from, uint32_t to) {
    uint32_t(&links)[2] = points[from].links;
    if (links[0] == to || links[1] == to) return;
    if (links[0] == NoPoint) {
        links[0] = to;
    } else if (links[1] == NoPoint) {
        links[1] = to;
    }
}

void Shoreline::AddTriangle(const Vector& a, const Vector& b, const Vector& c, float level, DataID material) {
    const Vector corners[] = {a, b, c};
    uint32_t crossings[2], count = 0;
    const Vector normal = (b - a).Cross(c - a).Normalized();
    for (size_t i = 0; i < 3; i++) {
        const Vector &from = corners[i], &to = corners[(i + 1) % 3];
        if ((from.z < level) == (to.z < level) || count == 2) continue;
        // In the same way for both triangles that share the edge.
        const bool isTurned = to.z < from.z;
        const Vector &low = isTurned ? to : from, &high = isTurned ? from : to;
        Vector place = low + (high - low) * ((level - low.z) / (high.z - low.z));
        place.z = level;
        crossings[count++] = AddPoint(place, material);
    }
    if (count < 2 || crossings[0] == crossings[1]) return;
    Link(crossings[0], crossings[1]);
    Link(crossings[1], crossings[0]);
    for (const uint32_t each : crossings)
        points[each].normal += normal;
}

// --- the bands ------------------------------------------------------------------------------------------------------

// Closed ones end where they begin.
std::vector<uint32_t> Shoreline::WalkChain(uint32_t from) {
    // Back to an end first, if there is one.
    uint32_t start = from, before = NoPoint;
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
    if (chain.size() > 2 && (ends[0] == start || ends[1] == start)) chain.push_back(start);
    return chain;
}

void Shoreline::AddBand(const std::vector<uint32_t>& chain, std::vector<ShoreVertex>& made) {
    if (chain.size() < 2) return;
    const DataID id = points[chain[0]].material;
    auto band = std::ranges::find(bands, id, [](const auto& each) { return each->id; });
    if (band == bands.end()) {
        band = bands.insert(bands.end(), std::make_unique<Band>());
        (*band)->id = id;
        (*band)->material = CopyMaterial(id);
    }
    const float phase = RandomFloat(0, LatestPhase);
    float length = 0;
    for (size_t i = 0; i < chain.size(); i++) {
        const Point& point = points[chain[i]];
        if (i > 0) length += (point.place - points[chain[i - 1]].place).Length();
        const Vector normal = point.normal.Normalized();
        const Vector outwards = normal.Horizontal().Normalized();
        const Vector place = point.place - outwards * Inland + Vector{0, 0, AboveWater};
        made.push_back({place, {0, 0, 1}, length, phase, length, 0});
        made.push_back({place + outwards * (Widest * normal.z), {0, 0, 1}, length, phase + 1, length, 1});
        if (i == 0) continue;
        const auto last = static_cast<uint32_t>(made.size());
        std::vector<uint32_t>& corners = (*band)->corners;
        corners.insert(corners.end(), {last - 4, last - 3, last - 2, last - 3, last - 1, last - 2});
    }
}

void Shoreline::Build() {
    std::vector<ShoreVertex> made;
    for (uint32_t i = 0; i < points.size(); i++) {
        if (!points[i].isInChain) AddBand(WalkChain(i), made);
    }
    points.clear();
    known.clear();
    if (made.empty() || !vertices.Init(static_cast<uint32_t>(made.size()), ShoreVertex::Format)) return bands.clear();
    std::memcpy(vertices.LockVertices(0, vertices.Count()), made.data(), made.size() * sizeof(ShoreVertex));
    vertices.UnlockVertices(true);
    for (const auto& each : bands)
        FillIndices(each->indices, each->corners, made.size());
}

void Shoreline::Draw(const RGBAColor& color) {
    for (const auto& each : bands) {
        if (each->material) vertices.DrawIndexed(each->indices, {.material = *each->material->Drawn(), .color = color});
    }
}
