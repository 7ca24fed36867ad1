#pragma once

// A cell of the land. Its ground is a square between terrain vertices, or several, of two triangles each, which belong
// to the block. Where a mine or a cellar begins there are none.

#include <vector>

#include "client/scene/world/CellBase.h"
#include "core/math/Polygon.h"

class LandscapeBlock;

class LandCell final : public CellBase {
public:
    // What something that is to stand on the ground asks of it.
    struct Footprint {
        Vector center;
        float radius = 0;
        float normalMax = 0, normalMin = 0;  // the z of a normal that will do
        bool checksHeading = false;
        float headingFrom = 0, headingTo = 360;  // of the slope, in degrees

        // Also when it does not reach the triangle.
        bool Accepts(const Polygon& triangle) const;
    };
    // The room into which a ray would go first.
    struct Doorway {
        WorldCell* room = nullptr;
        float fraction = 1;
    };

    // Small things that grow here, and that are drawn only close to the viewer.
    struct PlacedRecord {
        DataID objectId;
        Frame frame;  // in the block
        Vector scale;
    };

    LandscapeBlock* owner = nullptr;
    float minHeight = 0, maxHeight = 0;    // of the ground
    std::vector<uint32_t> connectedCells;  // rooms with a way out that lie here

    std::vector<PlacedRecord> placedRecords;

    // For each square, in columns from the west: two triangles, the lower one first, or two times null.
    void SetTriangles(std::vector<const Polygon*> newTriangles) { triangles = std::move(newTriangles); }
    std::span<const Polygon* const> Triangles() const { return triangles; }
    // Null where there is no ground.
    const Polygon* FindTriangleAt(const Vector& point) const;
    bool CheckTriangles(const Footprint& footprint) const;
    // Ground and objects; true for a hit that is nearer than the query's. Doorways that are nearer still are told
    // beside. Over this square the ray comes no lower than that.
    bool TraceTriangles(LOSParameters& query, float lowest, Doorway& doorway);

    LandCell* AsOutdoorCell() override { return this; }
    uint32_t GetType() const override { return 0; }
    bool ContainsPoint(const Vector& point) const override;
    bool GetWaterPlane(Plane& out) const override;
    DataID GetSurfaceAt(const Vector& point) const override;
    bool GetBoundingPlanes(DynArray<Plane>& planes) const override;
    void CollectTouchedCells(CellQuery&) override {}
    CellBase* TraceRay(LOSParameters& query) override;
    void LoadNeighbours() override;
    void ReleaseNeighbours() override;
    void PrepareRelease() override;

protected:
    StepResult FindEnvCollisions(Transition& transition) override;
    void OnDynamicObject(IWorldObject& object, CellChange change) override;

private:
    Vector InSquares(const Vector& point) const;
    bool TraceGround(LOSParameters& query) const;
    void PushOut(Transition& transition) const;

    std::vector<const Polygon*> triangles;
};
