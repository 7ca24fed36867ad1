#pragma once

// What of a level of detail throws its shadow: the corners, each place once, the triangles, and the edges between them.
//
// The shadow's volume begins at the triangles that the light falls on and ends far behind them. It is closed there,
// too: so it is counted right by an eye that is in it.

#include <vector>

#include "client/render/frame/ShadowVolumes.h"
#include "client/render/geometry/DynamicBufferArray.h"

// A piece of the outline of a shape that somebody looks at.
struct OutlineEdge {
    Vector from, to;
    Vector normal;  // of the side that is seen
};

class ShadowShape {
public:
    static constexpr uint32_t None = 0xFFEEFFEE;

    struct Triangle {
        uint32_t corners[3];    // places among the corners
        uint32_t edges[3];      // each from its corner to the next one
        bool isSecond[3] = {};  // of the edge's triangles
    };
    struct Edge {
        uint32_t from, to;
        uint32_t first, second = None;  // its triangles
    };

    // Empty when an index leads to no vertex, and when there are no triangles.
    ShadowShape(const VertexArray& vertices, const DynamicBufferArray& level);
    bool IsEmpty() const { return edges.empty(); }

    // Along a light in the axes of the mesh. `vertices` may have moved since. What throws shadows on itself keeps a
    // little away from them.
    void BuildVolume(const VertexArray& vertices, const Vector& light, bool isOnItself,
                     ShadowVolumes::Volume& out) const;
    // Adds the edges where that ends what an eye sees of the placed shape. The rim of what is thin, like a leaf, is
    // none.
    void FindOutline(const VertexArray& vertices, const Matrix4& placement, const Vector& eye,
                     std::vector<OutlineEdge>& out) const;

    // The vertex that stands for each place.
    const std::vector<uint32_t>& Corners() const { return corners; }
    const std::vector<Triangle>& Triangles() const { return triangles; }
    const std::vector<Edge>& Edges() const { return edges; }

private:
    bool WeldCorners(const VertexArray& vertices, const DynamicBufferArray& level);
    void JoinEdges();
    // Of the corners: bones may have moved them.
    std::vector<Vector> FindPlaces(const VertexArray& vertices) const;
    Vector NormalOf(const Triangle& triangle, const std::vector<Vector>& places) const {
        const auto& [a, b, c] = triangle.corners;
        return (places[b] - places[a]).Cross(places[c] - places[a]).Normalized();
    }

    std::vector<uint32_t> corners;
    std::vector<Triangle> triangles;
    std::vector<Edge> edges;
};
