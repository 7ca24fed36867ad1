#pragma once

// What stands on a land block beside the ground: the things that were put there, its indoor cells, its light, and what
// the place is told to be.

#include "client/scene/land/EntityGroupDesc.h"
#include "core/math/RGBAColor.h"

class LandBlockInfo : public DataObject {
public:
    static constexpr uint32_t Type = data_type::LandBlockInfo;

    // By the kind of a thing: who makes it.
    enum ThingKind : uint32_t { Static = 0x40000001, Dynamic = 0x40000002, StaticToo = 0x40000007 };
    static constexpr uint32_t NoViewDistance = 0x40000001;

    uint32_t extraWord = 0;
    EntityGroupDesc entities;
    PropertyCollection properties;
    DataID lightInfoId = 0;
    std::vector<DataID> cellIds;
    uint32_t cellTableCount = 0;

    // These are read from the properties, when the block comes into use.
    EnumValue environmentKind{0x80000005};
    EnumValue viewMode{NoViewDistance};
    // In its rooms, if the mode allows: beyond the distance nothing is seen.
    RGBAColor fogColor;
    float fogStart = 0;
    float viewDistance = 0;
    RGBAColor ambientColor{0, 0, 0, 1};  // of the indoor cells, before any light

    // False when a value is missing; the others are taken all the same.
    bool ApplyProperties(const PropertyCollection& from);
    void CollectCellDependencies(QualifiedDataIDSet& out) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool PostLoad() override { return ApplyProperties(properties), true; }
    void Reset() override;
};
