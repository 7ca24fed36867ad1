#pragma once

// A named setting of an object's look, and how far it applies. Names are those of the enumeration AppearanceKeys.

#include "core/PackObj.h"
#include "core/ids/Enumerations.h"

class PFileNode;

struct AppliedAppearanceKey : PackObj {
    static constexpr uint32_t Names = enumeration::AppearanceKeys;
    // In place of a value, it takes the setting away.
    static constexpr float Removed = -1;

    AppliedAppearanceKey() = default;
    AppliedAppearanceKey(uint32_t appearanceKey, float howFar) : key(appearanceKey), value(howFar) {}

    uint32_t key = 0;
    float value = 0;

    friend bool operator==(const AppliedAppearanceKey& a, const AppliedAppearanceKey& b) { return a.key == b.key; }

    void Clear() { *this = {}; }
    bool Serialize(PackCursor& cursor) override { return PackUInt32(cursor, key) && PackUInt32(cursor, value); }
    // The keywords AppearanceKey and Value below the node. Errors are told there.
    [[nodiscard]] bool FromText(const PFileNode& node);
};
