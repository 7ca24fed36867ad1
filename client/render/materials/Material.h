#pragma once

// How a surface looks: layers, each drawn over the ones before it, and parameters, which are named values that reach
// places in them.
//
// Layers for other kinds of devices go when the material is made ready. Targets of parameters are counted anew then;
// modifiers of other sources go on counting the layers as they are stored.

#include <memory>
#include <vector>

#include "client/render/materials/MaterialLayer.h"
#include "client/render/materials/MaterialModifier.h"

class Material final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::Material;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool PostLoad() override;
    void OnUnused() override;
    void Reset() override;
    // The other one keeps the layers that it has.
    bool CopyTo(DataObject& target) const override;

    // "$" and the name of a parameter, without regard to case, gets one target more. False when there is none of that
    // name and kind.
    bool BindParameter(const PString& name, TargetKind targetKind, ParameterKind valueKind, uint32_t layer,
                       uint32_t slot);
    // Without the "$".
    bool FindParameterName(PString& out, TargetKind targetKind, uint32_t layer, uint32_t slot) const;
    void Apply(const MaterialModifier& modifier);

    std::vector<MaterialLayer> layers;
    MaterialModifier parameters;
    uint32_t materialFlag = 1;  // only travels with the record

private:
    void DropLayers(uint32_t deviceLevel);

    std::vector<uint32_t> dropped;  // by their stored places, in order
};
