/*
 * Lays stored values over the layers of a material. An entry keeps its value as raw bytes, and
 * each of its targets names a layer, a slot and a place there. The type of that place decides how
 * many bytes are read, not the entry's valueKind.
 */
#include "client/render/materials/MaterialModifier.h"

#include "client/render/materials/Material.h"
#include "core/PackFields.h"

static const DataClass materialModifier(MaterialModifier::Type, NewDataObject<MaterialModifier>);

bool MaterialModifierEntry::Serialize(PackCursor& cursor) {
    // An empty value is refused when reading but can still be written.
    return PackFields(cursor, entryId, valueKind, value, targets) && !(cursor.IsUnPacking() && value.empty());
}

void MaterialModifierEntry::ApplyTo(Material& material) const {
    for (const ModifierTarget& target : targets) {
        if (target.layerIndex < material.layers.size()) ApplyTo(material.layers[target.layerIndex], target);
    }
}

void MaterialModifierEntry::ApplyTo(MaterialLayer& layer, const ModifierTarget& target) const {
    // A value shorter than the place leaves it unchanged; of a longer one just the leading bytes
    // count.
    const auto set = [this](auto& place) { (void)GetValue(place); };
    const auto choose = [this](auto& place, auto ifSet, auto ifNot) {
        uint32_t flag;
        if (GetValue(flag)) place = flag ? ifSet : ifNot;
    };
    const uint32_t slot = target.slotIndex;
    // The same slot number is looked up among stages and coordinate modifiers; the target kind
    // decides which pointer is used, and either may be null.
    TextureRef* const stage = slot < layer.stages.size() ? &layer.stages[slot] : nullptr;
    UVModifier* const modifier = slot < layer.modifiers.size() ? &layer.modifiers[slot] : nullptr;
    const auto setWave = [&](uint32_t place) {
        // How many waves there are depends on the modifier, so the place is checked against its
        // own count.
        if (modifier && place < modifier->WaveCount()) set(modifier->waves[place]);
    };
    using platform::TextureAddress;
    switch (target.targetKind) {
        case TargetKind::AmbientColor: return set(layer.ambient);
        case TargetKind::DiffuseColor: return set(layer.diffuse);
        case TargetKind::SpecularColor: return set(layer.specular);
        case TargetKind::Power: return set(layer.power);
        case TargetKind::IsTwoSided:
            return choose(layer.cullMode, platform::CullMode::None, platform::CullMode::Clockwise);
        case TargetKind::HasDepthTest:
            // Without the test every pixel passes, while writing depth remains a separate switch.
            return choose(layer.depthCompare, platform::Compare::LessEqual, platform::Compare::Always);
        case TargetKind::WritesDepth: return choose(layer.writesDepth, 1u, 0u);
        case TargetKind::HasAlphaTest: return choose(layer.hasAlphaTest, 1u, 0u);
        case TargetKind::AlphaReference: return set(layer.alphaWave);
        case TargetKind::Texture: {
            DataID texture;
            // Id 0 is stored too, but Reload then leaves the former texture in the stage.
            if (stage && GetValue(texture)) (void)stage->SetTextureId(textureName, texture);
            return;
        }
        case TargetKind::WrapsU:
            if (stage) choose(stage->addressU, TextureAddress::Wrap, TextureAddress::Clamp);
            return;
        case TargetKind::WrapsV:
            if (stage) choose(stage->addressV, TextureAddress::Wrap, TextureAddress::Clamp);
            return;
        // Offset, angle and scale share waves 0 and 1; what these mean is up to the modifier in
        // the slot.
        case TargetKind::OffsetU:
        case TargetKind::Angle:
        case TargetKind::ScaleU: return setWave(0);
        case TargetKind::OffsetV:
        case TargetKind::ScaleV: return setWave(1);
        // Kinds 13, 21 and 29 all lead to wave 0, as (29 - 13) % 8 is 0; 28 leads to wave 7 and 32
        // to wave 3. Unknown kinds change nothing.
        default:
            if (target.targetKind >= TargetKind::Waves && target.targetKind <= TargetKind::LastWave)
                setWave((static_cast<uint32_t>(target.targetKind) - static_cast<uint32_t>(TargetKind::Waves)) % 8);
    }
}

bool MaterialModifier::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, entries);
}

void MaterialModifier::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const MaterialModifierEntry& each : entries) {
        DataID texture;
        // Here valueKind does matter: a texture id under another kind is not reported as a
        // dependency.
        if (each.valueKind == ParameterKind::Texture && each.GetValue(texture)) out.Add(texture);
    }
}

bool MaterialModifier::CopyTo(DataObject& target) const {
    auto& other = static_cast<MaterialModifier&>(target);
    // Appends to what the target already has, so a plain copy needs an empty target.
    other.entries.insert(other.entries.end(), entries.begin(), entries.end());
    return true;
}
