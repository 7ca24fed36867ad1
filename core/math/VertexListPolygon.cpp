/*
 * Measures, mends and clips outlines by asking on which side of an edge's upright plane a point
 * lies. Outward turns the winding into a sign, so one winding must go through a whole chain of
 * calls and fit the outline. BuildHull grows an outline point by point and hands it to MakeConvex,
 * which drops short edges and cuts off what still reaches out. Intersect makes both outlines
 * convex, cuts the first by the edges of the second, then restores heights and junctions.
 */
#include "core/math/VertexListPolygon.h"

#include "core/math/BBox.h"

namespace {

constexpr float WeldLength = 0.001f;

// Above 0 on the outer side of an edge.
float Outward(const Plane& edge, const Vector& point, bool winding) {
    const float distance = edge.Distance(point);
    return winding ? distance : -distance;
}

// Twice the area as seen along each axis. The terms are large and nearly cancel out, so they need the room.
struct TwiceArea {
    double x = 0, y = 0, z = 0;

    explicit TwiceArea(const VertexListPolygon& polygon) {
        for (uint32_t i = 0; i < polygon.Count(); i++) {
            const Vector& a = polygon.Previous(i);
            const Vector& b = polygon.vertices[i];
            // Round a closed outline the products of a corner with itself cancel, which leaves the
            // sum of the cross products with its sign turned. A unit square that runs
            // counterclockwise from above gives z = -2; AreaXY drops the sign, and GetPlane turns
            // it back, so that its normal points up.
            x += (static_cast<double>(a.z) - b.z) * (static_cast<double>(a.y) + b.y);
            y += (static_cast<double>(a.x) + b.x) * (static_cast<double>(b.z) - a.z);
            z += (static_cast<double>(a.x) + b.x) * (static_cast<double>(a.y) - b.y);
        }
    }
    double Length() const { return std::sqrt(x * x + y * y + z * z); }
};

}  // namespace

bool VertexListPolygon::GetEdge(uint32_t index, Ray& edge) const {
    if (index >= Count()) return false;
    edge.SetFromPoints(Previous(index), vertices[index]);
    return true;
}

bool VertexListPolygon::GetEdgePlane(uint32_t index, Plane& plane) const {
    Ray edge;
    // Negated, so that a length that is not a number fails as well.
    if (!GetEdge(index, edge) || !(edge.length > Tolerance)) return false;
    plane.SetVerticalThrough(Previous(index), vertices[index]);
    return true;
}

bool VertexListPolygon::GetLongEdgePlane(uint32_t index, float minLength, Plane& plane) const {
    // Reads the vertices before GetEdgePlane checks the index, so the index must be in range here.
    return (vertices[index] - Previous(index)).HorizontalLengthSquared() >= minLength * minLength &&
           GetEdgePlane(index, plane);
}

float VertexListPolygon::VectorArea() const {
    return static_cast<float>(TwiceArea(*this).Length() / 2);
}

float VertexListPolygon::AreaXY() const {
    return static_cast<float>(std::fabs(TwiceArea(*this).z) / 2);
}

bool VertexListPolygon::GetBoundingBox(BBox& box) const {
    if (vertices.IsEmpty()) return false;
    box.Reset();
    for (const Vector& vertex : vertices)
        box.AddPoint(vertex);
    return true;
}

// A corner gives no good normal where its edges run almost in line; the area does always.
bool VertexListPolygon::GetPlane(Plane& plane) const {
    const TwiceArea twice(*this);
    const double length = twice.Length();
    // Twice the area against twice the tolerance. An empty list has length 0 and leaves here,
    // before vertices[0] is read.
    if (length < 2 * Tolerance) return false;
    const Vector normal{static_cast<float>(-twice.x / length), static_cast<float>(-twice.y / length),
                        static_cast<float>(-twice.z / length)};
    plane.SetFromNormalAndPoint(normal, vertices[0]);
    return AllOnPlane(plane, Tolerance);
}

bool VertexListPolygon::AllOnPlane(const Plane& plane, float tolerance) const {
    return std::all_of(vertices.begin(), vertices.end(),
                       [&](const Vector& vertex) { return std::fabs(plane.Distance(vertex)) <= tolerance; });
}

bool VertexListPolygon::IsConvex(bool winding, float minLength, float tolerance) const {
    // Without this a mere segment would pass, as neither end lies beyond its edges. An outline
    // that runs against `winding` fails below, since its own corners are on the outer side.
    if (IsSmallerThan(Tolerance)) return false;
    return std::none_of(vertices.begin(), vertices.end(),
                        [&](const Vector& vertex) { return PointOutsideEdge(vertex, winding, minLength, tolerance); });
}

bool VertexListPolygon::PointOutsideEdge(const Vector& point, bool winding, float minLength, float tolerance) const {
    Plane edge;
    for (uint32_t i = 0; i < Count(); i++) {
        if (GetLongEdgePlane(i, minLength, edge) && Outward(edge, point, winding) >= tolerance) return true;
    }
    return false;
}

bool VertexListPolygon::SolveHeightAt(Vector& point, bool& isOutside, bool winding) const {
    Plane plane;
    if (!GetPlane(plane)) return BlendHeightAt(point, isOutside, winding);
    plane.SolveZ(point);
    isOutside = PointOutsideEdge(point, winding, Tolerance, 0.01f);
    return true;
}

// Each edge gives its height at the point's foot on it, and counts for more the nearer it is.
bool VertexListPolygon::BlendHeightAt(Vector& point, bool& isOutside, bool winding) const {
    constexpr float WeightOfNearest = 5000;
    isOutside = false;
    float weights = 0, sum = 0;
    for (uint32_t i = 0; i < Count(); i++) {
        Ray edge;
        Plane plane;
        if (!GetEdge(i, edge) || edge.length < 0.01f || !GetEdgePlane(i, plane)) continue;
        const Vector& direction = edge.direction;
        if (IsNearZero(direction.x) && IsNearZero(direction.y)) continue;

        if (Outward(plane, point, winding) >= Tolerance) isOutside = true;
        const float aside = plane.Distance(point);
        const Vector foot = point - plane.normal * aside;
        // Divides by the larger horizontal part of the direction. Edges where both are near 0 were
        // skipped above.
        const int axis = std::fabs(direction.x) >= std::fabs(direction.y) ? 0 : 1;
        const float along = (foot[axis] - edge.origin[axis]) / direction[axis];
        // How far the foot lies past either end: on an edge of length 4, 6 along gives 2, -1 gives
        // 1 and 3 gives 0.
        const float beyond = std::max({along - edge.length, -along, 0.0f});
        const float distance = std::fabs(aside) + beyond;
        // With one edge 1 away at height 10 and another 3 away at height 20, the weights are 1 and
        // 1/3 and the height is 16.67 / 1.33 = 12.5. A point right on an edge would divide by 0,
        // hence the fixed weight.
        const float weight = distance < Tolerance ? WeightOfNearest : 1 / distance;
        weights += weight;
        sum += weight * (edge.origin.z + along * direction.z);
    }
    if (weights == 0) return false;
    point.z = sum / weights;
    return true;
}

void VertexListPolygon::CollapseEdge(uint32_t index) {
    Ray edge;
    if (!GetEdge(index, edge)) return;
    // Edge 0 starts at the last vertex, so there the middle goes into vertex 0 and the last one is
    // removed. Either way the others keep their order.
    vertices[index ? index - 1 : 0] = edge.GetMidpoint();
    vertices.RemoveAt(index ? index : Count() - 1);
}

void VertexListPolygon::RemoveShortEdges(float minLength, bool clear, bool isUpright) {
    if (Count() == 1) vertices.Clear();
    for (uint32_t i = 0; i < Count();) {
        const Vector way = vertices[i] - Previous(i);
        if ((isUpright ? way.LengthSquared() : way.HorizontalLengthSquared()) >= minLength * minLength) {
            i++;
        } else if (Count() > 2) {
            // `i` stays, because a new edge now has this number and is yet to be measured. Each
            // collapse takes a vertex, so the loop ends.
            CollapseEdge(i);
        } else {
            if (clear) vertices.Clear();
            return;
        }
    }
}

bool VertexListPolygon::RemoveReflexVertices(bool winding, float tolerance) {
    bool complete = true;
    for (uint32_t i = 0; i < Count() && Count() > 2;) {
        const Vector& vertex = vertices[i];
        const Vector& next = vertices[(i + 1) % Count()];
        const bool goesOn = (vertex - Previous(i)).Horizontal().Dot(next - vertex) > 0;
        Plane edge;
        const bool hasPlane = GetEdgePlane(i, edge);
        complete &= hasPlane;
        // Removes a corner that bends outwards or is straight within the tolerance: from (0, 0)
        // over (4, 0) to (8, 0), the next vertex has distance 0, which is above -tolerance. The
        // index stays, so the following vertex is tested against its new neighbour.
        if (hasPlane && goesOn && Outward(edge, next, winding) > -tolerance) {
            vertices.RemoveAt(i);
        } else {
            i++;
        }
    }
    return complete;
}

bool VertexListPolygon::AddPointToHull(const Vector& point, bool winding, float minLength, float tolerance) {
    constexpr uint32_t None = UINT32_MAX;
    if (Count() < 2) return false;
    const auto sees = [&](uint32_t index) {
        Plane edge;
        return GetEdgePlane(index, edge) && Outward(edge, point, winding) > tolerance;
    };
    // The edges that have the point on their outer side, from `first` up to the one before `end`, make way for it.
    uint32_t first = None, end = None;
    // Starts with the edge before edge 0, so that a run of seen edges across the closing edge is
    // found too. Going round, changes come in pairs: `first` and `end` are both set or neither is.
    bool sawLast = sees(Count() - 1);
    for (uint32_t i = 0; i < Count(); i++) {
        const bool seesThis = sees(i);
        if (seesThis != sawLast) (seesThis ? first : end) = i;
        sawLast = seesThis;
    }
    if (first != None && end != None) {
        VertexListPolygon hull;
        // If the point sees edge 2 of a square alone, `first` is 2, `end` is 3 and the new order
        // is point, 2, 3, 0, 1. If it sees edge 3 as well, `end` is 0 and vertex 2 drops out.
        bool complete = hull.vertices.Add(point) && hull.vertices.Add(Previous(end));
        for (uint32_t i = end; i != first; i = (i + 1) % Count())
            complete &= hull.vertices.Add(vertices[i]);
        vertices.Swap(hull.vertices);
        RemoveShortEdges(minLength, false);
        return RemoveReflexVertices(winding, tolerance) && complete;
    }
    if (sawLast) return false;  // so do all others: there is no inside
    // No edge sees the point, so it is inside. The two edges of a segment run opposite ways, and a
    // point off to one side has already made a triangle above; what goes on from here is in line.
    if (Count() > 2) return true;

    // A segment grows along itself.
    const Vector way = (vertices[1] - vertices[0]).Horizontal();
    const float length = way.Length();
    if (length < Tolerance) return false;
    const float along = way.Dot(point - vertices[0]) / length;
    if (along < 0) vertices[0] = point;
    if (along > length) vertices[1] = point;
    return true;
}

bool VertexListPolygon::BuildHull(const VertexListPolygon& other, float minLength, bool winding, float tolerance) {
    // Clears before it reads `other`, which must therefore be a different polygon.
    vertices.Clear();
    bool complete = true;
    for (const Vector& vertex : other.vertices) {
        if (Count() >= 2) {
            complete &= AddPointToHull(vertex, winding, minLength, tolerance);
        } else if (vertices.IsEmpty() || (vertex - vertices[0]).HorizontalLengthSquared() > SquaredTolerance) {
            complete &= vertices.Add(vertex);
        }
    }
    // MakeConvex would clear a hull of no area, so points in one line leave their segment here.
    if (!IsSmallerThan(Tolerance)) complete &= MakeConvex(minLength, winding, 0.001f);
    return complete;
}

bool VertexListPolygon::CutOutside(const Plane& plane, bool winding, bool& hasCut) {
    VertexListPolygon front, back;
    Ray cut;
    if (!plane.SplitPolygon(*this, front, back, cut, WeldLength)) return false;
    VertexListPolygon& outer = winding ? front : back;
    VertexListPolygon& inner = winding ? back : front;
    hasCut = outer.Count() > 0;
    if (hasCut) vertices.Swap(inner.vertices);
    return true;
}

bool VertexListPolygon::ClipToConvex(float tolerance, float minLength, bool winding) {
    // Each cut may add one vertex; an outline that takes more cuts than this is beyond help.
    for (uint32_t cutsLeft = 2 * Count(); cutsLeft > 0; cutsLeft--) {
        bool hasCut = false;
        // A cut changes the edges' numbers, so the walk stops and starts again at edge 0. Success
        // takes one full walk without a cut: a triangle has 6 rounds, so at most 5 cuts.
        for (uint32_t i = 0; i < Count() && !hasCut; i++) {
            Plane edge;
            if (!GetLongEdgePlane(i, minLength, edge)) continue;
            const bool reachesOut = std::any_of(vertices.begin(), vertices.end(), [&](const Vector& vertex) {
                return Outward(edge, vertex, winding) >= tolerance;
            });
            if (reachesOut && !CutOutside(edge, winding, hasCut)) return false;
        }
        if (!hasCut) return true;
    }
    return false;
}

bool VertexListPolygon::MakeConvex(float minLength, bool winding, float tolerance) {
    RemoveShortEdges(minLength, true);
    // Too small an outline ends as an empty list and still succeeds, so a caller that needs a
    // shape must test for one.
    if (IsSmallerThan(Tolerance)) {
        vertices.Clear();
        return true;
    }
    if (IsConvex(winding, minLength, tolerance)) return true;
    const bool clipped = ClipToConvex(tolerance, minLength, winding);
    RemoveShortEdges(minLength, true);
    return IsConvex(winding, minLength, tolerance) && clipped;
}

bool VertexListPolygon::AddEdgeJunctions(const VertexListPolygon& other, float reach, float step) {
    bool complete = true;
    for (const Vector& point : other.vertices) {
        if (std::any_of(vertices.begin(), vertices.end(), [&](const Vector& own) { return own.IsEqual(point); }))
            continue;

        uint32_t nearest = Count();
        float nearestDistance = reach;
        Vector junction;
        for (uint32_t i = 0; i < Count(); i++) {
            Plane edge;
            if (!GetEdgePlane(i, edge)) {
                complete = false;
                continue;
            }
            const float distance = std::fabs(edge.Distance(point));
            const Vector& start = Previous(i);
            const Vector way = vertices[i] - start;
            const float length = way.HorizontalLength();
            const float along = way.Horizontal().Dot(point - start) / length;
            const float part = along / length;
            // The foot has to lie off both ends, so that no junction falls on the edge's own
            // corners. `nearestDistance` starts at `reach` and shrinks, so the nearest edge wins.
            if (distance < nearestDistance && along >= Tolerance && part >= Tolerance && part <= 0.9998f) {
                nearest = i;
                nearestDistance = distance;
                junction = start + way * part;
            }
        }
        // With a step of 0.4, a point 0.5 above the edge is added and one 0.3 above is not. It
        // goes in before vertex `nearest`, which splits that edge, and keeps its own height.
        if (nearest == Count() || std::fabs(junction.z - point.z) <= step) continue;
        complete &= vertices.InsertAt({junction.x, junction.y, point.z}, nearest);
    }
    return complete;
}

bool VertexListPolygon::BuildHullAndJoin(const VertexListPolygon& other, float minLength, bool winding, float reach,
                                         float step) {
    return BuildHull(other, minLength, winding, Tolerance) && !IsSmallerThan(Tolerance) &&
           AddEdgeJunctions(other, reach, step);
}

bool VertexListPolygon::ProjectHeightsOnto(const VertexListPolygon& other, bool winding) {
    bool complete = true;
    for (Vector& vertex : vertices) {
        // At a corner its height is taken as it is; where the polygon is not flat, SolveHeightAt
        // would mix in the other edges.
        const Vector* const same = std::find_if(other.vertices.begin(), other.vertices.end(), [&](const Vector& each) {
            return (each - vertex).HorizontalLengthSquared() < Tolerance;
        });
        bool isOutside;
        if (same != other.vertices.end()) {
            vertex.z = same->z;
        } else {
            complete &= other.SolveHeightAt(vertex, isOutside, winding);
        }
    }
    return complete;
}

bool VertexListPolygon::Intersect(const VertexListPolygon& first, const VertexListPolygon& second, bool winding,
                                  float tolerance) {
    constexpr float MinLength = 0.01f;
    // Neither `first` nor `second` may be this polygon, which is overwritten while they are still
    // read.
    if (first.vertices.IsEmpty() || second.Count() <= 1) return false;

    // What is not convex gives way to its hull.
    VertexListPolygon hulls[2];
    const VertexListPolygon* outlines[] = {&first, &second};
    for (int i = 0; i < 2; i++) {
        if (outlines[i]->IsConvex(winding, MinLength, tolerance)) continue;
        (void)hulls[i].BuildHullAndJoin(*outlines[i], MinLength, winding, Tolerance, tolerance);
        (void)hulls[i].MakeConvex(MinLength, winding, tolerance);
        if (!hulls[i].IsConvex(winding, MinLength, tolerance)) return false;
        outlines[i] = &hulls[i];
    }

    bool complete = vertices.Assign(outlines[0]->vertices);
    for (uint32_t i = 0; i < outlines[1]->Count() && Count() > 0; i++) {
        Plane edge;
        bool hasCut;
        complete &= outlines[1]->GetEdgePlane(i, edge) && CutOutside(edge, winding, hasCut);
        // Emptying the list ends the loop. The answer can still be true then: the two have nothing
        // in common.
        if (IsSmallerThan(Tolerance)) vertices.Clear();
    }
    // Heights come first, since the junctions compare the edges' heights with the corners of the
    // first outline.
    complete &= ProjectHeightsOnto(*outlines[0], winding);
    complete &= AddEdgeJunctions(*outlines[0], 0.2f, 0.4f);
    return complete;
}
