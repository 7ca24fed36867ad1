/*
 * Holds a mesh that others may hold too, and puts a copy of its own in front of it once something
 * must change. The Acquire calls fill an empty handle, SelectKind copies from the entry, and
 * ApplyToInstance makes such a copy on demand before it changes materials.
 */
#include "client/render/meshes/ResourceHandle.h"

#include "client/data/FetchData.h"
#include "client/render/meshes/CellMesh.h"

bool ResourceHandle::AcquireMesh(DataID id) {
    if (GetEntry()) return false;
    mesh = FetchData<Mesh>(id);
    return mesh.Get() != nullptr;
}

bool ResourceHandle::AcquireCellMesh(DataID id) {
    if (GetEntry()) return false;
    mesh = FetchData<CellMesh>(id);
    return mesh.Get() != nullptr;
}

bool ResourceHandle::AcquireBlank() {
    if (GetEntry()) return false;
    blank = std::make_unique<PartArrayCopy>();
    return true;
}

void ResourceHandle::Release() {
    own.reset();
    blank.reset();
    mesh.Release();
}

bool ResourceHandle::SelectKind(uint32_t shareFlags) {
    if (own && own->ShareFlags() == shareFlags) return true;
    auto copy = std::make_unique<PartArrayCopy>();
    // The copy is taken from the entry and not from the present `own`, so a change of flags drops
    // what was changed so far.
    if (!GetEntry() || !copy->CopyFrom(shareFlags, *GetEntry())) return false;
    own = std::move(copy);
    return true;
}

bool ResourceHandle::IsOfType(uint32_t partType) const {
    return GetItem() && (partType == PartArray::AllKinds || partType == GetItem()->data->partType);
}

bool ResourceHandle::Replace(uint32_t partType, DataID id) {
    if (partType == 0 || !IsOfType(partType)) return false;
    // Acquiring refuses a handle in use, so the old contents go first; after a failed fetch the
    // handle is empty.
    Release();
    return AcquireMesh(id);
}

bool ResourceHandle::ApplyToInstance(uint32_t partType, const RefHandle<MaterialModifier>& modifier,
                                     const RefHandle<Material>& material, uint32_t kind) {
    // The flags 1 | 2 leave out Materials, 4, so these are copied and the shared mesh keeps its
    // own.
    if (!IsOfType(partType) || (!own && !SelectKind(PartArrayCopy::Vertices | PartArrayCopy::Data))) return false;
    own->ApplyMaterialModifier(kind, modifier, material);
    return true;
}
