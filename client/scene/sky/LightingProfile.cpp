/*
 * Packs and unpacks a lighting profile: fog and light first, then one word with the blend modes of
 * the slots, then weights for those slots that need them.
 */
#include "client/scene/sky/LightingProfile.h"

namespace {

constexpr uint32_t BitsPerMode = 3;

// Slot i takes the three bits from i * 3 up: Weighted in slot 1 adds 1 << 3 = 8.
uint32_t PackModes(const LightingProfile& profile) {
    uint32_t modes = 0;
    for (uint32_t i = 0; i < LightingProfile::SlotCount; i++)
        modes |= std::min(static_cast<uint32_t>(profile.slots[i].mode), 5u) << i * BitsPerMode;
    return modes;
}

// Smaller is never read back; it counts as Product.
BlendMode ModeAt(uint32_t modes, uint32_t slot) {
    const uint32_t mode = modes >> slot * BitsPerMode & 7;
    return mode <= 4 ? static_cast<BlendMode>(mode) : BlendMode::Product;
}

}  // namespace

bool LightingProfile::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) {
        const FogRecord before = fog;
        *this = {};
        fog.value4 = before.value4;
        fog.isOn = before.isOn;
    }
    PackIfThere(cursor, fog.start, fog.end, fog.tint, fog.value4, fog.isOn, fog.color, light.sunIntensity,
                light.sunColor, light.ambientIntensity, light.ambientColor);
    // When reading, this starts as the modes of a new profile, which stand if the bytes end here.
    uint32_t modes = PackModes(*this);
    PackIfThere(cursor, modes);
    for (uint32_t i = 0; i < SlotCount; i++) {
        BlendSlot& slot = slots[i];
        // The mode must be known before the weights, as it decides whether any follow.
        if (cursor.IsUnPacking()) slot.mode = ModeAt(modes, i);
        if (slot.mode == BlendMode::Weighted) PackIfThere(cursor, slot.skyWeight, slot.profileWeight);
    }
    return true;
}
