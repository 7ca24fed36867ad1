#pragma once

// A room or a passage of a building or a mine. Its portals lead to other rooms and to the land outside.

#include "client/render/Light.h"
#include "client/render/meshes/CellMesh.h"
#include "client/render/meshes/ResourceHandle.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/CellRecord.h"
#include "client/scene/world/IWorldObject.h"

class WorldCell final : public CellBase, public CellRecord {
public:
    static constexpr uint32_t Type = data_type::WorldCell;

    WorldCell() = default;
    ~WorldCell() override { WorldCell::Reset(); }

    // What its properties say.
    DataID surfaceId = 0;
    uint32_t appearanceKey = NoAppearance;  // a variation of the mesh, and how strong it is
    float appearanceValue = 0;
    EnumValue lightingKind{2};
    EnumValue detailKind{0x40000002};

    // --- while it is in use ---
    // Null when it has none.
    const CellMesh* Mesh() const;
    ResourceHandle mesh;
    Matrix4 worldMatrix;  // from its axes into those of its block
    BBox bounds;          // in its block
    std::vector<RefHandle<Light>> lights;

    // No two rooms lie in the same light, even if they share a mesh. False without a mesh.
    bool TakeOwnVertices();
    float GetDetail() const;  // from 0 to 1, as PartDraw has it
    bool HasOutdoorPortal() const;
    // Whether a ray from outside comes in before that part of its length, which becomes the part up to there.
    bool FindEntry(const Ray& ray, uint32_t fromCell, float& fraction) const;
    // Whether something outside reaches into it.
    bool IsReachedFromOutside(const CellQuery& query) const;
    // This one, or the first of those that can be seen from it; null when none does that is loaded.
    WorldCell* FindCellContaining(const Vector& point);
    // Triangles that lie within a box around the place, with their normals, each corner on its own. Marks on the floor
    // are made of them. False without a mesh.
    bool CollectTrianglesInBox(const Position& place, const Vector& halfSize, std::vector<Vector>& places,
                               std::vector<Vector>& normals, bool staysInCell) const;
    void CollectStabDependencies(QualifiedDataIDSet& out) const;

    WorldCell* AsIndoorCell() override { return this; }
    bool ContainsPoint(const Vector& point) const override;
    DataID GetSurfaceAt(const Vector&) const override { return surfaceId; }
    bool GetBoundingPlanes(DynArray<Plane>& planes) const override;
    void CollectProperties(PropertyCollection& out, const Position& place) const override;
    void CollectTouchedCells(CellQuery& query) override;
    CellBase* TraceRay(LOSParameters& query) override;
    void LoadNeighbours() override;
    void ReleaseNeighbours() override;
    void CreateObjects() override;
    void PrepareRelease() override;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return CellRecord::Serialize(cursor, position); }
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    // False without its mesh, and when its portals are not those of the mesh.
    bool PostLoad() override;
    void OnUnused() override;
    void Reset() override;

protected:
    StepResult FindEnvCollisions(Transition& transition) override;

private:
    static constexpr uint32_t NoAppearance = 0x40000001;

    bool BindPortals();
    Ray ToLocal(const Ray& ray) const;
    // The first that the ray leaves by, before that part of its length.
    const CellPortal* FindExit(const Ray& local, float& fraction) const;
    bool TraceWalls(const LOSParameters& query, const Ray& local, float& fraction, Vector& normal) const;
    bool IsReached(const CellPortal& portal, const CellQuery& query) const;
    void ApplyProperties();
    void ApplyCellAppearance();
    void CreateLights();

    std::vector<std::unique_ptr<IWorldObject>> ownObjects;
    uint32_t walkStamp = 0;  // of the last query that came through (CellQuery)
};
