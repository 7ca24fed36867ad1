#pragma once

// Effects and impulses by times, which are parts of the script's length.

#include "client/anim/AnimHooks.h"
#include "client/data/DataObject.h"

class EffectScript final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::EffectScript;

    std::vector<EffectHook> hooks;
    std::vector<Impulse> impulses;
    float duration = 0;  // seconds

    // Adds what has its time then or before, unless it is there.
    void FireUpTo(float time, EffectTrack& track) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};
