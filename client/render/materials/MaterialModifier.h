#pragma once

// Values to be laid over a material: other colours, another texture, another speed. Each names the places that it goes
// to.

#include <vector>

#include "client/data/DataObject.h"

class Material;
class MaterialLayer;

// What a value is. A texture's is the id of the data object.
enum class ParameterKind : uint32_t { Flag = 0, Color = 1000, Wave = 2000, Texture = 3000, None = 0x7FFFFFFF };

// Where a value goes within a layer. Places in a modifier of coordinates or in a stage go by its number.
enum class TargetKind : uint32_t {
    AmbientColor = 0,
    DiffuseColor = 1,
    SpecularColor = 2,
    Power = 3,
    IsTwoSided = 5,
    HasDepthTest = 6,
    WritesDepth = 7,
    HasAlphaTest = 8,
    AlphaReference = 9,
    Texture = 10,
    WrapsU = 11,
    WrapsV = 12,
    Waves = 13,  // the waveforms of a modifier: 13 to 20, again 21 to 28, and the first four as 29 to 32
    LastWave = 32,
    OffsetU = 33,
    OffsetV = 34,
    Angle = 35,
    ScaleU = 36,
    ScaleV = 37,
};

struct ModifierTarget {
    TargetKind targetKind = TargetKind::AmbientColor;
    ParameterKind valueKind = ParameterKind::None;
    uint32_t layerIndex = 0;
    uint32_t slotIndex = 0;  // of the stage or the modifier of coordinates

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
};

struct MaterialModifierEntry {
    PString name;  // by which others bind to it; travels in no record
    uint32_t entryId = 0;
    ParameterKind valueKind = ParameterKind::None;
    std::vector<uint8_t> value;
    PString textureName;
    std::vector<ModifierTarget> targets;

    template <class Value>
    void SetValue(ParameterKind kind, const Value& from) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&from);
        valueKind = kind;
        value.assign(bytes, bytes + sizeof from);
    }
    // False for a value that is too short.
    template <class Value>
    [[nodiscard]] bool GetValue(Value& out) const {
        if (value.size() < sizeof out) return false;
        std::memcpy(&out, value.data(), sizeof out);
        return true;
    }

    // A target that the material lacks, or a value that does not fit one, changes nothing.
    void ApplyTo(Material& material) const;
    void ApplyTo(MaterialLayer& layer, const ModifierTarget& target) const;

    // An entry without a value cannot be read.
    bool Serialize(PackCursor& cursor);
};

class MaterialModifier final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MaterialModifier;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override { entries.clear(); }
    bool CopyTo(DataObject& target) const override;

    std::vector<MaterialModifierEntry> entries;
};
