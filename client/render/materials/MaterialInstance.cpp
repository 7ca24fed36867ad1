/*
 * Bakes a source material and its modifiers into a private copy, so that the shared source stays
 * as it is. Edits just mark the instance dirty; Rebuild then copies the source and applies the
 * modifiers in list order. What is stored are ids: PostLoad turns them into objects, and OnUnused
 * drops the objects but keeps the ids.
 */
#include "client/render/materials/MaterialInstance.h"

#include "client/data/FetchData.h"

static const DataClass materialInstance(MaterialInstance::Type, NewDataObject<MaterialInstance>);

bool MaterialInstance::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, materialId, mode, modifierIds);
}

void MaterialInstance::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(materialId);
    for (const DataID each : modifierIds)
        out.Add(each);
}

bool MaterialInstance::PostLoad() {
    if (!DatabaseIsRuntime()) return true;
    // Id 0 fails here as well, since SetMaterialId answers whether there is a source in the end.
    if (!SetMaterialId(materialId)) return false;
    bool isGood = true;
    modifiers.clear();
    for (const DataID each : modifierIds) {
        RefHandle<MaterialModifier> modifier = FetchData<MaterialModifier>(each);
        if (modifier) {
            modifiers.push_back(std::move(modifier));
        } else {
            // One missing modifier fails the load, yet the others are still fetched and kept in
            // their order.
            isGood = false;
        }
    }
    return isGood;
}

void MaterialInstance::OnUnused() {
    if (!DatabaseIsRuntime()) return;
    privateCopy.Release();
    source.Release();
    modifiers.clear();
    isDirty = true;
}

void MaterialInstance::Reset() {
    OnUnused();
    name = {};
    variant = "Default";
    materialId = 0;
    modifierIds.clear();
    mode = 2;
}

bool MaterialInstance::CopyTo(DataObject& target) const {
    auto& other = static_cast<MaterialInstance&>(target);
    other.name = name;
    other.variant = variant;
    other.materialId = materialId;
    other.modifierIds = modifierIds;
    other.mode = mode;
    other.source = source;
    other.modifiers = modifiers;
    // The target shares the source and modifiers but not the private copy, so it has to build its
    // own.
    other.isDirty = true;
    return true;
}

void MaterialInstance::SetMaterial(RefHandle<Material> newSource) {
    source = std::move(newSource);
    isDirty = true;
}

bool MaterialInstance::SetMaterialId(DataID id) {
    materialId = id;
    SetMaterial(id ? FetchData<Material>(id) : RefHandle<Material>());
    return source.Get() != nullptr;
}

bool MaterialInstance::InsertModifier(uint32_t index, RefHandle<MaterialModifier> modifier) {
    if (index > modifiers.size() || !modifier) return false;
    modifiers.insert(modifiers.begin() + index, std::move(modifier));
    return isDirty = true;
}

bool MaterialInstance::RemoveModifier(uint32_t index) {
    if (index >= modifiers.size()) return false;
    modifiers.erase(modifiers.begin() + index);
    return isDirty = true;
}

// The clone goes to the end of the list, where Rebuild applies it after all others.
void MaterialInstance::LayOver(const MaterialModifier& modifier) {
    (void)InsertModifier(static_cast<uint32_t>(modifiers.size()),
                         RefHandle<MaterialModifier>::Adopt(static_cast<MaterialModifier*>(modifier.Clone().Detach())));
}

// Only what is stored has an id.
void MaterialInstance::Restore() {
    std::erase_if(modifiers, [](const RefHandle<MaterialModifier>& each) { return each->GetID() == 0; });
    isDirty = true;
    // Fetching by the stored id replaces whatever SetMaterial put in; with id 0 the present source
    // stays.
    if (materialId) (void)SetMaterialId(materialId);
}

bool MaterialInstance::Rebuild() {
    if (!source) return false;
    if (!isDirty) return true;
    // This drops the former copy, so a bare pointer from Drawn must not be kept across a rebuild.
    privateCopy = MakeRef<Material>();
    if (!source->CopyTo(*privateCopy)) return false;
    for (const RefHandle<MaterialModifier>& modifier : modifiers)
        privateCopy->Apply(*modifier);
    // Cleared last, so that a failed copy is tried again at the next call.
    isDirty = false;
    return true;
}
