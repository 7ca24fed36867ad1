#include "client/render/meshes/CellMesh.h"

static const DataClass cellMesh(CellMesh::Type, NewDataObject<CellMesh>);

bool CellMesh::Serialize(PackCursor& cursor) {
    if (!Mesh::Serialize(cursor) || (!cursor.IsUnPacking() && inside.IsEmpty())) return false;
    return inside.Serialize(cursor, BSPTree::Kind::Cell, {}) && portals.Serialize(cursor, *vertices) &&
           PackUInt32(cursor, lastWord);
}

void CellMesh::Reset() {
    Mesh::Reset();
    inside.Destroy();
    portals.Destroy();
    lastWord = 0;
}
