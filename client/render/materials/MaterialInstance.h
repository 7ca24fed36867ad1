#pragma once

// A material with modifiers laid over it, in a copy of its own.

#include "client/render/materials/Material.h"

class MaterialInstance final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MaterialInstance;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool PostLoad() override;
    void OnUnused() override;
    void Reset() override;
    bool CopyTo(DataObject& target) const override;

    void SetMaterial(RefHandle<Material> newSource);
    // False when it cannot be had.
    bool SetMaterialId(DataID id);
    bool InsertModifier(uint32_t index, RefHandle<MaterialModifier> modifier);
    bool RemoveModifier(uint32_t index);
    // A copy of the modifier, over all others.
    void LayOver(const MaterialModifier& modifier);
    // As it is stored: without what was laid over it, and with its own material.
    void Restore();

    // Makes the copy anew after a change. False without a material.
    bool Rebuild();
    // What is drawn with. Null before the first Rebuild, and without a material.
    Material* Drawn() const { return privateCopy.Get(); }
    const RefHandle<Material>& Source() const { return source; }
    // By which changes of a thing's look find the materials that they are for.
    uint32_t Kind() const { return mode; }
    void SetKind(uint32_t kind) { mode = kind; }

    PString name;
    PString variant = "Default";
    // What is stored; the game works with the objects.
    DataID materialId = 0;
    std::vector<DataID> modifierIds;

private:
    uint32_t mode = 2;
    RefHandle<Material> source;
    std::vector<RefHandle<MaterialModifier>> modifiers;
    RefHandle<Material> privateCopy;
    bool isDirty = true;
};
