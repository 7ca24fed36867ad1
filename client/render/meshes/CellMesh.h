#pragma once

// The walls, floor and ceiling of a room, and the openings in them: doors, windows, and floors that are open to the
// room below. What stops bodies are the polygons and the tree that every mesh has (roomPolygons).

#include "client/render/meshes/Mesh.h"

class CellMesh final : public Mesh {
public:
    static constexpr uint32_t Type = data_type::CellMesh;

    // Parts the room from what is outside of it; there is always one.
    BSPTree inside;
    // They face into the room, and stand in the order by which the rooms' records name them.
    PolygonArray portals;
    uint32_t lastWord = 0;

    // The nearest of the triangles that are drawn, which the ray meets from its front.
    [[nodiscard]] bool IntersectDrawn(const Ray& ray, RayHit& out) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool PostLoad() override;
    void Reset() override;

private:
    // Triangles that follow one another mostly lie together, and a ray that is far from them passes them over.
    struct Cluster {
        const IndexBuffer* indices;
        uint32_t first, count;
        BBox bounds;
    };
    std::vector<Cluster> clusters;
};
