#pragma once

// A polygon as a plain list of corners. Edge i runs from the vertex before vertex i to vertex i, so that edge 0 closes
// the outline. Seen from above, it parts the plane that stands on it: which side is outside tells the winding. When it
// is set, that is the left of the edge, as for outlines that run clockwise; when clear, the right.
//
// What is smaller than the tolerance, in metres or square metres, counts as nothing. Failure leaves the list as far as
// it got.

#include "core/DynArray.h"
#include "core/math/Plane.h"

struct BBox;

class VertexListPolygon {
public:
    DynArray<Vector> vertices;

    uint32_t Count() const { return vertices.Count(); }
    const Vector& Previous(uint32_t index) const { return vertices[(index ? index : Count()) - 1]; }

    // False past the last edge; the plane, also for an edge of no length.
    bool GetEdge(uint32_t index, Ray& edge) const;
    bool GetEdgePlane(uint32_t index, Plane& plane) const;

    float VectorArea() const;
    float AreaXY() const;  // seen from above
    bool IsSmallerThan(float area) const { return VectorArea() < area; }
    bool GetBoundingBox(BBox& box) const;
    // The plane that all vertices lie on, if there is one.
    bool GetPlane(Plane& plane) const;
    bool AllOnPlane(const Plane& plane, float tolerance) const;
    // Edges shorter than `minLength` are not asked in these two.
    bool IsConvex(bool winding, float minLength, float tolerance) const;
    bool PointOutsideEdge(const Vector& point, bool winding, float minLength, float tolerance) const;
    // Puts the point on the polygon by its height; where the polygon is not flat, between its edges.
    bool SolveHeightAt(Vector& point, bool& isOutside, bool winding) const;

    // An edge becomes a vertex in its middle.
    void CollapseEdge(uint32_t index);
    // Lengths are seen from above, unless the polygon is an upright one. Two vertices are left at least, or, when these
    // are too near as well and `clear` is set, none.
    void RemoveShortEdges(float minLength, bool clear, bool isUpright = false);
    bool RemoveReflexVertices(bool winding, float tolerance);

    // The convex outline of all points that were added.
    bool AddPointToHull(const Vector& point, bool winding, float minLength, float tolerance);
    bool BuildHull(const VertexListPolygon& other, float minLength, bool winding, float tolerance);
    // Cuts off whatever lies outside of an edge.
    bool ClipToConvex(float tolerance, float minLength, bool winding);
    bool MakeConvex(float minLength, bool winding, float tolerance);

    // Adds a vertex where one of the other's vertices lies nearer than `reach` to an edge but higher or lower by more
    // than `step`.
    bool AddEdgeJunctions(const VertexListPolygon& other, float reach, float step);
    bool BuildHullAndJoin(const VertexListPolygon& other, float minLength, bool winding, float reach, float step);
    // Lays the vertices on the other polygon.
    bool ProjectHeightsOnto(const VertexListPolygon& other, bool winding);
    // This becomes what two polygons have in common as seen from above, at the height of the first.
    bool Intersect(const VertexListPolygon& first, const VertexListPolygon& second, bool winding, float tolerance);

private:
    // The planes of edges that are long enough, seen from above.
    bool GetLongEdgePlane(uint32_t index, float minLength, Plane& plane) const;
    // Cuts off what lies on the outer side of a plane, if that is something.
    bool CutOutside(const Plane& plane, bool winding, bool& hasCut);
    bool BlendHeightAt(Vector& point, bool& isOutside, bool winding) const;
};

using VertexListPolygonArray = DynArray<VertexListPolygon>;
