#pragma once

// How a thing in the world holds a mesh: the shared one, until it wants to change something, and then a copy of its own
// that still shares the rest.
//
//     ResourceHandle body;
//     if (body.AcquireMesh(id)) body.GetItem()->SelectLod(frame, placement, {.detail = 0.5f});

#include <memory>

#include "client/render/meshes/Mesh.h"

class ResourceHandle {
public:
    // All refuse while there is something in the handle.
    [[nodiscard]] bool AcquireMesh(DataID id);
    [[nodiscard]] bool AcquireCellMesh(DataID id);
    [[nodiscard]] bool AcquireBlank();
    void Release();

    // What all share; null for an empty handle.
    PartArray* GetEntry() const { return mesh ? mesh.Get() : static_cast<PartArray*>(blank.get()); }
    // Its own, null while it has none.
    PartArrayCopy* GetObject() const { return own.get(); }
    // What it draws.
    PartArray* GetItem() const { return own ? own.get() : GetEntry(); }

    // Its own copy, which shares what these flags say (PartArrayCopy::Share). When it cannot be made, all stays as it
    // was.
    [[nodiscard]] bool SelectKind(uint32_t shareFlags);
    // Another mesh in place of a part of that type, or, with AllKinds, of any.
    bool Replace(uint32_t partType, DataID id);
    // On those of its materials that are of that kind, which become its own.
    bool ApplyToInstance(uint32_t partType, const RefHandle<MaterialModifier>& modifier,
                         const RefHandle<Material>& material, uint32_t kind = PartArray::AllKinds);

private:
    bool IsOfType(uint32_t partType) const;

    RefHandle<Mesh> mesh;
    std::unique_ptr<PartArrayCopy> blank;
    std::unique_ptr<PartArrayCopy> own;
};
