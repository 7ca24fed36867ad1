/*
 * Keeps a material's layers and parameters in step while layers are removed, loaded, copied and
 * changed by modifiers. After reading, PostLoad removes the layers that do not suit the device,
 * and the places they had in storage are remembered. The material's own targets are renumbered to
 * the layers that remain, whereas Apply translates the targets of outside modifiers through that
 * list.
 */
#include "client/render/materials/Material.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"
#include "platform/Text.h"

static const DataClass material(Material::Type, NewDataObject<Material>);

bool Material::Serialize(PackCursor& cursor) {
    // Layers that are read are counted as stored, so places dropped before would mislead Apply.
    if (cursor.IsUnPacking()) dropped.clear();
    return DataObject::Serialize(cursor) && parameters.Serialize(cursor) && PackFields(cursor, layers, materialFlag);
}

void Material::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    parameters.CollectDependencies(requestKind, out);
    for (const MaterialLayer& layer : layers) {
        for (const TextureRef& stage : layer.stages)
            out.Add(stage.textureId);
    }
}

void Material::DropLayers(uint32_t deviceLevel) {
    // The index moves on only past a layer that stays, because erasing brings the next one to the
    // same place.
    for (size_t i = 0; i < layers.size();) {
        if (layers[i].IsOnDevice(deviceLevel)) {
            i++;
            continue;
        }
        layers.erase(layers.begin() + static_cast<std::ptrdiff_t>(i));
        for (MaterialModifierEntry& entry : parameters.entries) {
            std::erase_if(entry.targets, [i](const ModifierTarget& target) { return target.layerIndex == i; });
            // The comparison counts as 1 or 0, so targets above the gap move down by one.
            for (ModifierTarget& target : entry.targets)
                target.layerIndex -= target.layerIndex > i;
        }
        // Turns the present place into the stored one by stepping over earlier losses. With place
        // 1 already dropped, the layer now at 1 was stored at 2. This needs the list in ascending
        // order, which the insertion keeps.
        auto stored = static_cast<uint32_t>(i);
        for (const uint32_t gone : dropped)
            stored += gone <= stored;
        dropped.insert(std::ranges::upper_bound(dropped, stored), stored);
    }
}

bool Material::PostLoad() {
    if (!DatabaseIsRuntime()) return true;
    // Dropping comes first, so no textures are loaded for layers that go. Parameters are applied
    // last, when their targets are renumbered. Without a device the level is 0.
    DropLayers(RenderDevice::Get() ? RenderDevice::Get()->Capabilities().level : 0);
    bool isGood = true;
    for (MaterialLayer& layer : layers) {
        // A texture that fails does not stop the others from being loaded; it only shows in the
        // result.
        for (TextureRef& stage : layer.stages)
            isGood &= stage.Reload();
    }
    for (const MaterialModifierEntry& entry : parameters.entries)
        entry.ApplyTo(*this);
    return isGood;
}

void Material::OnUnused() {
    if (!DatabaseIsRuntime()) return;
    for (MaterialLayer& layer : layers) {
        for (TextureRef& stage : layer.stages)
            stage.ReleaseTexture();
    }
}

void Material::Reset() {
    layers.clear();
    parameters.Reset();
    dropped.clear();
    materialFlag = 1;
}

bool Material::CopyTo(DataObject& target) const {
    auto& other = static_cast<Material&>(target);
    other.layers.insert(other.layers.end(), layers.begin(), layers.end());
    // Goes over all layers of the target, including those it had before.
    for (MaterialLayer& each : other.layers)
        each.ForgetShaders();
    other.dropped = dropped;
    other.materialFlag = materialFlag;
    return parameters.CopyTo(other.parameters);
}

bool Material::BindParameter(const PString& name, TargetKind targetKind, ParameterKind valueKind, uint32_t layer,
                             uint32_t slot) {
    if (!name.AsView().starts_with('$')) return false;
    const auto found = std::ranges::find_if(parameters.entries, [&](const MaterialModifierEntry& entry) {
        return entry.valueKind == valueKind && platform::CompareNoCase(entry.name.Text(), name.Text() + 1) == 0;
    });
    if (found == parameters.entries.end()) return false;
    // The layer is counted among those present now, not as stored.
    found->targets.push_back({targetKind, valueKind, layer, slot});
    return true;
}

bool Material::FindParameterName(PString& out, TargetKind targetKind, uint32_t layer, uint32_t slot) const {
    for (const MaterialModifierEntry& entry : parameters.entries) {
        for (const ModifierTarget& target : entry.targets) {
            if (target.targetKind != targetKind || target.layerIndex != layer || target.slotIndex != slot) continue;
            out = entry.name;
            return true;
        }
    }
    return false;
}

void Material::Apply(const MaterialModifier& modifier) {
    for (const MaterialModifierEntry& entry : modifier.entries) {
        for (const ModifierTarget& target : entry.targets) {
            // The dropped places below the target are subtracted. With 1 and 3 dropped, stored
            // layer 4 is now at 2, while a target at 3 is skipped because its layer is gone.
            const auto after = std::ranges::lower_bound(dropped, target.layerIndex);
            if (after != dropped.end() && *after == target.layerIndex) continue;
            const size_t place = target.layerIndex - static_cast<size_t>(after - dropped.begin());
            // A modifier may name more layers than this material has; such targets are passed
            // over.
            if (place < layers.size()) entry.ApplyTo(layers[place], target);
        }
    }
}
