#pragma once

// A part of a thing as it is stored. All things that show it share this object, and draw it through ResourceHandle. A
// room has a form of its own (CellMesh).

#include "client/data/DataObject.h"
#include "client/render/meshes/PartArray.h"

class Mesh : public DataObject, public PartArray {
public:
    static constexpr uint32_t Type = data_type::Mesh;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    // A mesh that lacks materials is drawn with the others.
    bool PostLoad() override;
    void OnUnused() override { ReleaseMaterials(); }
    void Reset() override;

    // Of the room that has this mesh; what stands in the world keeps to those of its part.
    PolygonArray roomPolygons;
    BSPTree roomTree;
};
