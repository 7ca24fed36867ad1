#pragma once

// One mesh of a body, and where it stands there. Bodies that look alike share the mesh, until one changes its own.

#include "client/render/meshes/ResourceHandle.h"
#include "client/render/meshes/SetupData.h"

class VisualPart {
public:
    // False when there is no such mesh.
    [[nodiscard]] bool Load(DataID mesh) { return handle.AcquireMesh(mesh); }

    PartArray& Mesh() const { return *handle.GetItem(); }
    ResourceHandle& Handle() { return handle; }
    // Its vertices follow bones.
    bool IsSkin() const { return Mesh().HasVertices() && Mesh().vertices->Layout().extras != 0; }

    // Among the body's axes. A turned part of a body that is stretched unevenly keeps its shape.
    const AnimTransform& Place() const { return place; }
    const Matrix4& Matrix() const { return matrix; }
    void SetPlace(const AnimTransform& newPlace) {
        place = newPlace;
        place.Apply(matrix, true);
    }

private:
    ResourceHandle handle;
    AnimTransform place;
    Matrix4 matrix;
};
