// Cuts outlines into convex polygons: ears off first, until only triangles are left, and then together again what stays
// flat and convex.

#include "client/physics/TreeMaker.h"
#include "core/math/VertexArray.h"

namespace {

constexpr float Flat = 0.005f;             // how far a corner may lie off the plane
constexpr uint32_t MostPolygons = 0xFFFF;  // the last number means none

// Cuts one outline, a ring of vertex numbers. It refers to the vertex array, which must outlive
// it, and measures every turn against the same normal, so that signs mean the same for the outline
// and its parts.
class Cutter {
public:
    Cutter(const VertexArray& source, const Vector& frontNormal) : vertices(source), normal(frontNormal) {}

    // Nothing when the outline crosses itself.
    std::vector<PolygonOutline> Cut(const PolygonOutline& outline) const {
        // Has to come before the convex test, which a star would pass.
        if (TurnsTwice(outline)) return {};
        if (IsFlat(outline) && IsConvex(outline)) return {outline};
        std::vector<PolygonOutline> parts;
        PolygonOutline rest = outline;
        // Each round takes off one corner, so the loop ends: five corners give two ears and the
        // triangle that is left.
        while (rest.size() > 3) {
            const size_t ear = FindEar(rest);
            // The size stands for no ear found; the outline is then given up as a whole.
            if (ear == rest.size()) return {};
            parts.push_back({Before(rest, ear), rest[ear], After(rest, ear)});
            rest.erase(rest.begin() + static_cast<ptrdiff_t>(ear));
        }
        // The last triangle may have no area, but it must not face the other way.
        if (Turn(rest[0], rest[1], rest[2]) < 0) return {};
        parts.push_back(rest);
        // Each join makes the list one shorter, so this ends as well.
        while (JoinTwo(parts)) {
        }
        return parts;
    }

private:
    // Both wrap around: with four corners, 3 comes before 0 and 0 comes after 3.
    static uint16_t Before(const PolygonOutline& outline, size_t i) { return outline[(i ? i : outline.size()) - 1]; }
    static uint16_t After(const PolygonOutline& outline, size_t i) { return outline[(i + 1) % outline.size()]; }

    // Above 0 for a turn to the left.
    float Turn(uint16_t a, uint16_t b, uint16_t c) const {
        const Vector corner = vertices.Position(b);
        // Twice the triangle's area as seen along a unit normal: (0, 0), (2, 0), (2, 2) with the
        // normal up give 4.
        return (corner - vertices.Position(a)).Cross(vertices.Position(c) - corner).Dot(normal);
    }

    bool IsConvex(const PolygonOutline& outline) const {
        for (size_t i = 0; i < outline.size(); i++) {
            const uint16_t a = Before(outline, i), b = outline[i];
            // Turn grows with the length of the edge, and Length is squared, hence the root. The
            // next corner may so lie about Tolerance on the wrong side of the edge, however long
            // that is.
            if (Turn(a, b, After(outline, i)) < -Tolerance * std::sqrt(Length(a, b))) return false;
        }
        return true;
    }

    // All corners of a star that is drawn in one line turn the same way, too.
    bool TurnsTwice(const PolygonOutline& outline) const {
        float sum = 0;
        for (size_t i = 0; i < outline.size(); i++) {
            const uint16_t a = Before(outline, i), b = outline[i], c = After(outline, i);
            const Vector corner = vertices.Position(b);
            const float turn = Turn(a, b, c);
            // One turn to the right rules out such a star; the outline is left to the search for
            // ears.
            if (turn < 0) return false;
            // Adds up the angles of the turns: a square gives 4 times 1.57, or 6.28, a
            // five-pointed star 5 times 2.51, or 12.57.
            sum += std::atan2(turn, (corner - vertices.Position(a)).Dot(vertices.Position(c) - corner));
        }
        return sum > 10;  // between one turn and two
    }

    bool IsFlat(const PolygonOutline& outline) const {
        // Measured against the plane of this very outline, not the cutter's normal, so two parts
        // that meet at a bend are not joined.
        Polygon polygon;
        (void)polygon.SetVertices(0, outline, vertices);
        return std::all_of(polygon.Corners().begin(), polygon.Corners().end(),
                           [&](const Vector& corner) { return std::fabs(polygon.plane.Distance(corner)) < Flat; });
    }

    // A corner that can be cut off: of those, the one with the widest triangle for its size.
    size_t FindEar(const PolygonOutline& outline) const {
        size_t best = outline.size();
        float bestShape = 0;
        for (size_t i = 0; i < outline.size(); i++) {
            const uint16_t a = Before(outline, i), b = outline[i], c = After(outline, i);
            const float area = Turn(a, b, c);
            // Where the outline turns back on itself, as it does after a cut to a hole, there is nothing to keep.
            const float longest = std::max({Length(a, b), Length(b, c), Length(c, a)});
            // Independent of size, as longest is squared: right triangles with legs 1 and 3 give 1
            // / 2 and 9 / 18, while slivers come near 0.
            const float shape = longest > 0 ? area / longest : 0;
            // The first ear is taken even with shape 0, because best still says that there is
            // none.
            if (area < 0 || (best != outline.size() && shape <= bestShape)) continue;
            // Corners are compared by place, not number, since an outline may pass the same place
            // twice. Points on an edge count as inside and spoil the ear.
            const bool isEmpty = std::none_of(outline.begin(), outline.end(), [&](uint16_t other) {
                const Vector place = vertices.Position(other);
                const bool isCorner =
                    place == vertices.Position(a) || place == vertices.Position(b) || place == vertices.Position(c);
                return !isCorner && Turn(a, b, other) >= 0 && Turn(b, c, other) >= 0 && Turn(c, a, other) >= 0;
            });
            if (!isEmpty) continue;
            best = i;
            bestShape = shape;
        }
        return best;
    }
    float Length(uint16_t a, uint16_t b) const { return (vertices.Position(b) - vertices.Position(a)).LengthSquared(); }

    bool JoinTwo(std::vector<PolygonOutline>& parts) const {
        for (size_t i = 0; i < parts.size(); i++) {
            for (size_t j = i + 1; j < parts.size(); j++) {
                PolygonOutline joined;
                if (!Join(parts[i], parts[j], joined) || !IsConvex(joined) || !IsFlat(joined)) continue;
                parts[i] = std::move(joined);
                // j is greater than i, so the joined part keeps its index.
                parts.erase(parts.begin() + static_cast<ptrdiff_t>(j));
                return true;
            }
        }
        return false;
    }

    // Along an edge that both have.
    static bool Join(const PolygonOutline& a, const PolygonOutline& b, PolygonOutline& joined) {
        for (size_t i = 0; i < a.size(); i++) {
            for (size_t j = 0; j < b.size(); j++) {
                // Neighbours that turn the same way run along their common edge in opposite
                // directions.
                if (a[i] != After(b, j) || After(a, i) != b[j]) continue;
                joined.assign(a.begin(), a.begin() + static_cast<ptrdiff_t>(i) + 1);
                // Starts at 2 to leave out the two shared corners. For a = 0 1 2 and b = 0 2 3 the
                // edge is found at i = 2 and j = 0, only 3 is added, and the result is 0 1 2 3.
                for (size_t k = 2; k < b.size(); k++)
                    joined.push_back(b[(j + k) % b.size()]);
                joined.insert(joined.end(), a.begin() + static_cast<ptrdiff_t>(i) + 1, a.end());
                return true;
            }
        }
        return false;
    }

    const VertexArray& vertices;
    const Vector normal;
};

}  // namespace

// The array is emptied first; after a failure it holds the polygons made until then.
bool MakePolygons(std::span<const PolygonOutline> outlines, const VertexArray& vertices, PolygonArray& polygons,
                  PString& problem) {
    polygons.Clear();
    for (size_t i = 0; i < outlines.size(); i++) {
        Polygon whole;
        if (!whole.SetVertices(0, outlines[i], vertices)) {
            problem.Format("surface %u has a vertex that is not there", static_cast<uint32_t>(i));
            return false;
        }
        // An outline without area has no direction to cut by. It is left out and is no error.
        if (whole.plane.normal == Vector::Zero) continue;
        const std::vector<PolygonOutline> parts = Cutter(vertices, whole.plane.normal).Cut(outlines[i]);
        if (parts.empty()) {
            problem.Format("surface %u crosses itself", static_cast<uint32_t>(i));
            return false;
        }
        for (const PolygonOutline& part : parts) {
            Polygon polygon;
            // Numbered by the count so far, so parts that are dropped for want of area leave no
            // gap.
            if (!polygon.SetVertices(static_cast<int16_t>(polygons.Count()), part, vertices)) return false;
            if (polygon.plane.normal == Vector::Zero) continue;
            if (polygons.Count() == MostPolygons || !polygons.Add(std::move(polygon))) {
                problem.Format("there are more than %u polygons", MostPolygons);
                return false;
            }
        }
    }
    return true;
}
