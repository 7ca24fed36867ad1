/*
 * Turns the triangles of a level into welded corners and joined edges, and derives from them the
 * outline that an eye sees and the closed volume that a shadow fills. The constructor welds first,
 * because edges can only meet when vertices at one place share a number. BuildVolume and
 * FindOutline take the positions anew each time, so vertices may move while triangles and edges
 * stay. Ask IsEmpty before either: after a bad index there are triangles without edges.
 */
#include "client/render/meshes/ShadowShape.h"

#include <bit>
#include <cmath>

#include "client/render/geometry/VertexWriter.h"

namespace {

// Numbers, from 0 on, in a row for some of them each. A hash tells the row, and each is a chain, the oldest first.
// Who looks through a row meets others, too, and tells them apart himself.
class Rows {
public:
    // A power of two lets a mask pick the row: for 100 numbers, 100 / 4 + 1 = 26 becomes 32 rows.
    explicit Rows(size_t most) : rows(std::bit_ceil(most / 4 + 1)) {}

    // Numbers follow the order of adding, so the caller must append one entry to its own list for
    // each Add, or numbers and entries drift apart.
    void Add(uint64_t hash) {
        const auto number = static_cast<uint32_t>(next.size());
        next.push_back(ShadowShape::None);
        Row& row = rows[hash & (rows.size() - 1)];
        (row.first == ShadowShape::None ? row.first : next[row.last]) = number;
        row.last = number;
    }
    uint32_t& First(uint64_t hash) { return rows[hash & (rows.size() - 1)].first; }
    uint32_t& Next(uint32_t number) { return next[number]; }

private:
    struct Row {
        uint32_t first = ShadowShape::None, last = 0;
    };
    std::vector<Row> rows;
    std::vector<uint32_t> next;
};

// The order of a and b matters, so an edge and its reverse get different hashes as a rule. The
// shifts bring high bits down to the low ones that pick a row.
uint64_t Mixed(uint64_t a, uint64_t b) {
    const uint64_t first = a * 0x9E3779B97F4A7C15, both = ((first ^ first >> 32) + b) * 0xD6E8FEB86659FD93;
    return both ^ both >> 32;
}

// Finds the first of all places that lies next to a point. They are kept by cubes a few tolerances wide, so that a
// point has few neighbours to look at, however many there are.
class PlaceFinder {
public:
    explicit PlaceFinder(size_t most) : rows(most) {}

    void Add(const Vector& place) {
        rows.Add(HashOf(CubeOf(place.x), CubeOf(place.y), CubeOf(place.z)));
        places.push_back(place);
    }
    uint32_t Find(const Vector& point) {
        uint32_t first = ShadowShape::None;
        // A cube is 4 tolerances wide and the search spans 2, so it meets at most two cubes along
        // an axis: a point at 2 tolerances looks in cubes 0 and 1, a point at 0 only in cube 0.
        for (int64_t x = CubeOf(point.x - Tolerance); x <= CubeOf(point.x + Tolerance); x++) {
            for (int64_t y = CubeOf(point.y - Tolerance); y <= CubeOf(point.y + Tolerance); y++) {
                for (int64_t z = CubeOf(point.z - Tolerance); z <= CubeOf(point.z + Tolerance); z++) {
                    uint32_t each = rows.First(HashOf(x, y, z));
                    // Numbers rise along a chain, so the walk can stop at the best one found so
                    // far. None ends it too, before `places` is read with it, because `first` is
                    // never above None.
                    while (each < first && !places[each].IsEqual(point))
                        each = rows.Next(each);
                    first = std::min(first, each);
                }
            }
        }
        return first;
    }

private:
    static uint64_t HashOf(int64_t x, int64_t y, int64_t z) {
        return Mixed(Mixed(static_cast<uint64_t>(x), static_cast<uint64_t>(y)), static_cast<uint64_t>(z));
    }
    static int64_t CubeOf(float value) {
        constexpr double side = 4 * Tolerance, farthest = 1e15;
        const double cube = std::round(value / side);  // so round numbers, which people like, lie in the middle
        return std::fabs(cube) < farthest ? static_cast<int64_t>(cube) : 0;  // also for what is no number
    }

    Rows rows;
    std::vector<Vector> places;
};

}  // namespace

ShadowShape::ShadowShape(const VertexArray& vertices, const DynamicBufferArray& level) {
    if (WeldCorners(vertices, level)) JoinEdges();
}

// Each vertex is searched for once and then remembered in cornerOf. A box with 4 vertices for each
// face, 24 in all, ends with 8 corners. The batches share these, so edges join across materials,
// too.
bool ShadowShape::WeldCorners(const VertexArray& vertices, const DynamicBufferArray& level) {
    PlaceFinder finder(vertices.Count());
    std::vector<uint32_t> cornerOf(vertices.Count(), None);  // of each vertex
    const auto countOf = [](const DynamicBuffer& batch) { return batch.indices ? batch.indices->Count() / 3 : 0; };
    size_t total = 0;
    for (const DynamicBuffer& batch : level.entries)
        total += countOf(batch);
    triangles.reserve(total);
    for (const DynamicBuffer& batch : level.entries) {
        const uint32_t count = countOf(batch);
        for (uint32_t i = 0; i < count; i++) {
            Triangle& triangle = triangles.emplace_back();
            for (uint32_t k = 0; k < 3; k++) {
                const uint32_t vertex = batch.indices->Index(3 * i + k);
                if (vertex >= vertices.Count()) return false;
                uint32_t& corner = cornerOf[vertex];
                if (corner == None) corner = finder.Find(vertices.Position(vertex));
                if (corner == None) {
                    corner = static_cast<uint32_t>(corners.size());
                    corners.push_back(vertex);
                    finder.Add(vertices.Position(vertex));
                }
                triangle.corners[k] = corner;
            }
        }
    }
    return true;
}

// The second triangle of an edge runs along it the other way. Of several edges that wait for one, it gets the oldest.
void ShadowShape::JoinEdges() {
    Rows rows(triangles.size() * 3);
    edges.reserve(triangles.size() * 3 / 2);
    for (uint32_t i = 0; i < triangles.size(); i++) {
        Triangle& triangle = triangles[i];
        for (uint32_t k = 0; k < 3; k++) {
            const uint32_t from = triangle.corners[k], to = triangle.corners[(k + 1) % 3];
            // Looks for the same edge run the other way. Triangle 0, 1, 2 leaves an edge from 1 to
            // 2; triangle 2, 1, 3 starts from 2 to 1 and becomes its second, so the two have 5
            // edges together. An edge with two triangles is passed over, and a third triangle
            // starts a new one.
            uint32_t* link = &rows.First(Mixed(to, from));
            while (*link != None &&
                   !(edges[*link].from == to && edges[*link].to == from && edges[*link].second == None)) {
                uint32_t& next = rows.Next(*link);
                // Settled edges are unlinked to keep the chains short. The last must stay, because
                // Row::last still names it and Add would hang the next edge where no walk arrives.
                const bool isSettled = edges[*link].second != None && next != None;  // the last one holds the row
                if (isSettled) {
                    *link = next;
                } else {
                    link = &next;
                }
            }
            // Must be read before rows.Add, whose growing list may move what `link` points to.
            uint32_t edge = *link;
            triangle.isSecond[k] = edge != None;
            if (edge == None) {
                edge = static_cast<uint32_t>(edges.size());
                edges.push_back({from, to, i});
                rows.Add(Mixed(from, to));
            } else {
                edges[edge].second = i;
            }
            triangle.edges[k] = edge;
        }
    }
}

std::vector<Vector> ShadowShape::FindPlaces(const VertexArray& vertices) const {
    static const DrawId still;
    const VertexWriter reader(vertices.Layout(), platform::VertexPosition,
                              RenderDevice::Get() ? RenderDevice::Get()->CurrentDrawId() : still);
    std::vector<Vector> places;
    places.reserve(corners.size());
    for (const uint32_t vertex : corners)
        places.push_back(reader.Position(vertices.Vertex(vertex)));
    return places;
}

void ShadowShape::FindOutline(const VertexArray& vertices, const Matrix4& placement, const Vector& eye,
                              std::vector<OutlineEdge>& out) const {
    std::vector<Vector> places = FindPlaces(vertices);
    for (Vector& each : places)
        each = placement.Move(each);
    std::vector<uint8_t> isSeen;
    isSeen.reserve(triangles.size());
    // A triangle is seen when its normal points against the way from the eye: the normal (0, 0, 1)
    // at the origin and an eye 5 above it give -5. Edge-on gives 0 and counts as unseen.
    for (const Triangle& triangle : triangles)
        isSeen.push_back(NormalOf(triangle, places).Dot(places[triangle.corners[0]] - eye) < 0);
    for (const Edge& edge : edges) {
        if (edge.second == None || isSeen[edge.first] == isSeen[edge.second]) continue;
        const Triangle& seen = triangles[isSeen[edge.first] ? edge.first : edge.second];
        // The ends keep the direction of the first triangle, even when the second is the one that
        // is seen.
        out.push_back({places[edge.from], places[edge.to], NormalOf(seen, places)});
    }
}

void ShadowShape::BuildVolume(const VertexArray& vertices, const Vector& light, bool isOnItself,
                              ShadowVolumes::Volume& out) const {
    constexpr float length = 60, gap = 0.001f, lengthOnItself = 0.5f, gapOnItself = 0.05f;
    constexpr uint32_t leastTriangles = 4, mostVertices = 0x10000;
    // Fewer than 4 flat triangles cannot enclose a body; `out` stays untouched.
    if (triangles.size() < leastTriangles) return;
    const std::vector<Vector> places = FindPlaces(vertices);
    std::vector<uint8_t> isLit(triangles.size());
    // `light` points the way the light travels, and triangles edge-on to it count as lit. Of an
    // upright box lit straight from above, 10 of 12 are lit, which gives 16 vertices and 28
    // triangles: 20 for the two ends and 8 for the walls around the bottom.
    for (size_t i = 0; i < triangles.size(); i++)
        isLit[i] = NormalOf(triangles[i], places).Dot(light) < Tolerance;

    // Triangles share their corners: each stands twice, where the volume begins and where it ends.
    const Vector begin = light * (isOnItself ? gapOnItself : gap), end = light * (isOnItself ? lengthOnItself : length);
    std::vector<uint32_t> placeOf(corners.size(), None);
    const auto find = [&](uint32_t corner) {
        uint32_t& place = placeOf[corner];
        if (place != None) return place;
        place = static_cast<uint32_t>(out.vertices.size());
        out.vertices.push_back(places[corner] + begin);
        out.vertices.push_back(places[corner] + end);
        return place;
    };
    const auto addTriangle = [&out](uint32_t a, uint32_t b, uint32_t c) {
        for (const uint32_t each : {a, b, c})
            out.indices.push_back(static_cast<uint16_t>(each));
    };
    for (size_t i = 0; i < triangles.size(); i++) {
        if (!isLit[i]) continue;
        // One triangle adds at most 6 vertices, and 16-bit indices reach no further than 65535. A
        // volume that might pass this is dropped whole, with anything `out` held before.
        if (out.vertices.size() + 6 > mostVertices) return static_cast<void>(out = {});
        const Triangle& triangle = triangles[i];
        const uint32_t at[] = {find(triangle.corners[0]), find(triangle.corners[1]), find(triangle.corners[2])};
        addTriangle(at[0], at[1], at[2]);
        // A corner's two ends are neighbours in the list, so + 1 leads to the far one. The order
        // is reversed to make this end face outwards.
        addTriangle(at[2] + 1, at[1] + 1, at[0] + 1);
        for (uint32_t k = 0; k < 3; k++) {
            const Edge& edge = edges[triangle.edges[k]];
            const uint32_t other = triangle.isSecond[k] ? edge.first : edge.second;
            // Walls stand only where the lit part stops, at an unlit neighbour or an open rim.
            // Between two lit triangles they would lie inside the volume.
            if (other != None && isLit[other]) continue;
            const uint32_t from = at[k], to = at[(k + 1) % 3];
            addTriangle(from, from + 1, to);
            addTriangle(from + 1, to + 1, to);
        }
    }
}
