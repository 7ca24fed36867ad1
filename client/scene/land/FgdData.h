#pragma once

// Light and fog of places: what they make of the sky's. A map tells the profile at the south-west corner of each land
// block; in between they are blended.

#include "client/data/DataObject.h"
#include "client/scene/land/KeyedRecords.h"
#include "client/scene/sky/LightingProfile.h"

struct FogProfileEntry {
    uint32_t key = 0;
    LightingProfile profile;

    bool Serialize(PackCursor& cursor);
};

class FgdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::FgdData;

    uint32_t word = 0;
    DataID profileMap = 0;
    std::array<DataID, 3> references{};
    KeyedRecords<FogProfileEntry> entries;

    bool IsEnabled(uint32_t key) const {
        const FogProfileEntry* const entry = entries.Find(key);
        return entry && entry->profile.fog.isOn;
    }
    bool CopyProfile(uint32_t key, LightingProfile& out) const {
        const FogProfileEntry* const entry = entries.Find(key);
        if (entry) out = entry->profile;
        return entry != nullptr;
    }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
