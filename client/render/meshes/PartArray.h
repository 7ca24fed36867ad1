#pragma once

// What is drawn of one part of a thing: vertices, levels of detail that pick from them, and the materials that their
// batches name by position. Things that look alike share all three; who wants to change one has a copy of it.

#include <optional>

#include "client/physics/BSPTree.h"
#include "client/render/geometry/DynamicBufferArray.h"
#include "client/render/materials/MaterialInstance.h"
#include "client/render/meshes/ShadowShape.h"
#include "core/ids/Enumerations.h"

class RenderFrame;

class DegradeLevels final : public RefCounted {
public:
    static constexpr uint32_t ListCount = 3;

    void SetCount(uint32_t count);
    // After a change of the levels.
    void RebuildLists();
    // What of a level throws shadows, from its first shadow on. Null when nothing does.
    const ShadowShape* ShadowShapeOf(uint32_t level, const VertexArray& vertices);

    std::vector<DynamicBufferArray> levels;  // the finest first
    // For drawers that keep to some of them: a level is in list k when bit k of its `lists` is set.
    std::vector<uint32_t> lists[ListCount];

private:
    std::vector<std::unique_ptr<ShadowShape>> shadowShapes;
};

struct PartMaterial {
    DataID materialId = 0;  // of an instance; what is stored
    RefHandle<MaterialInstance> instance;

    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, materialId); }
};

struct PartMaterialTable final : RefCounted {
    std::vector<PartMaterial> entries;
};

struct PartData final : RefCounted {
    static constexpr uint32_t Names = enumeration::PartTypes;  // the enumeration of part types

    uint32_t partType = 2;
    RefHandle<DegradeLevels> levels;
    // What stops bodies. The tree points into the polygons.
    PolygonArray polygons;
    BSPTree tree;
    // For trying things out.
    std::optional<uint32_t> forcedLevel, forcedList;
};

struct PartDraw {
    float detail = 1;  // from 0, the roughest level, to 1
    bool wantsMore = false;
    std::optional<uint32_t> list = {};  // of DegradeLevels
    bool hidesHead = false;             // for who looks out of it
    uint32_t pass = 0;
    RGBAColor color = {};
    RGBAColor light = {};          // GeometryDraw
    Material* material = nullptr;  // in place of the part's own
    bool updatesBounds = false;    // of vertices that follow bones
    bool shadesItself = false;     // where the player wants that
};

class PartArray {
public:
    PartArray() = default;
    PartArray(const PartArray&) = delete;
    PartArray& operator=(const PartArray&) = delete;
    virtual ~PartArray() = default;

    bool HasVertices() const { return vertices && vertices->Count() > 0; }
    // These make the box grow; the first has the bones as they stand.
    void GetBounds(BBox& box) const;
    void GetSavedBounds(BBox& box) const;
    // Of what stops bodies; false when nothing does.
    bool GetPolygonBounds(BBox& box) const;
    float GetRadius() const;
    bool ContainsPoint(const Vector& point) const { return data->tree.ContainsPoint(point); }

    // An entry's instance is fetched by its id. False when one is missing; the others are there.
    bool LoadMaterials();
    void ReleaseMaterials();
    bool SetPartMaterial(uint32_t index, RefHandle<MaterialInstance> instance);
    // For materials of that kind, or with AllKinds for each: over all changes before it. What is null stays as it is.
    static constexpr uint32_t AllKinds = 1;
    virtual void ApplyMaterialModifier(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                                       const RefHandle<Material>& material);
    // Takes all such changes back.
    virtual void ClearMaterialModifiers();

    // Nothing for a part without levels.
    std::optional<uint32_t> ChooseLevel(const PartDraw& draw) const;
    // Draws the level that fits. False when something could not be drawn.
    bool SelectLod(RenderFrame& frame, const Matrix4& placement, const PartDraw& draw);
    // Adds its shadow on others to the frame's, instead of drawing it. False when it throws none.
    bool AddShadow(RenderFrame& frame, const Matrix4& placement, const PartDraw& draw) const;
    // Adds the outline of its roughest shape, as an eye sees it.
    void AddOutline(const Matrix4& placement, const Vector& eye, std::vector<OutlineEdge>& out) const;
    // What is opaque comes first.
    bool DrawPart(RenderFrame& frame, uint32_t level, const PartDraw& draw);
    // Tells the frame's pick of the finest level, where the last one was drawn.
    void AddToPick(RenderFrame& frame, uint64_t id) const;

    // Counts and indices of a damaged record are refused.
    bool SerializeParts(PackCursor& cursor);
    void Clear();

    RefHandle<VertexBuffer> vertices;
    Quaternion orientation;
    RefHandle<PartData> data = MakeRef<PartData>();
    RefHandle<PartMaterialTable> materials = MakeRef<PartMaterialTable>();

private:
    bool AddShadowOf(RenderFrame& frame, uint32_t level, bool isOnItself) const;
};

// A part array that has some of its contents from another one.
class PartArrayCopy final : public PartArray {
public:
    enum Share : uint32_t { Vertices = 1, Data = 2, Materials = 4 };

    // What is not shared is copied. False when that cannot be.
    [[nodiscard]] bool CopyFrom(uint32_t newShareFlags, const PartArray& source);
    uint32_t ShareFlags() const { return shareFlags; }
    // Shared materials are never changed.
    void ApplyMaterialModifier(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                               const RefHandle<Material>& material) override;
    void ClearMaterialModifiers() override;

private:
    uint32_t shareFlags = 0;
};
