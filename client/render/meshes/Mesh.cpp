/*
 * Adds to the shared parts the polygons and tree of a room, packs them together, and names and
 * loads the materials.
 */
#include "client/render/meshes/Mesh.h"

#include "client/data/FetchData.h"
#include "client/render/RenderDriver.h"

static const DataClass mesh(Mesh::Type, NewDataObject<Mesh>);

bool Mesh::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor) || !SerializeParts(cursor) || !roomPolygons.Serialize(cursor, *vertices))
        return false;
    // Saving works the flag out, loading replaces it with the stored one. A tree is saved only
    // along with the polygons it refers to.
    uint32_t hasTree = !roomPolygons.IsEmpty() && !roomTree.IsEmpty();
    return PackUInt32(cursor, hasTree) &&
           (!hasTree || roomTree.Serialize(cursor, BSPTree::Kind::Surface, roomPolygons));
}

void Mesh::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const PartMaterial& each : materials->entries)
        out.Add(each.materialId);
}

bool Mesh::PostLoad() {
    // Where nothing can be drawn, the mesh counts as loaded without its materials.
    return !DatabaseIsRuntime() || !RenderDriver::Get() || LoadMaterials();
}

void Mesh::Reset() {
    Clear();
    roomTree.Destroy();
    roomPolygons.Destroy();
}
