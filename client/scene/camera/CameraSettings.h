#pragma once

// What the camera does when something happens: it shakes, sees the world in another colour, or looks at what has
// happened. Each effect grows for a while, lasts, and fades again.

#include "client/data/DataObject.h"
#include "client/scene/sky/PackedColor.h"
#include "core/PresentMembers.h"

struct CameraSettingsFields {
    float amplitude = 1;
    float duration = 1;  // seconds, with the times of growing and fading
    float fadeInTime = 0.01f;
    float fadeOutTime = 0.01f;
    uint32_t word = 0;
    // Whom the camera looks at, and out of whom: the source is the thing that it happened to.
    uint32_t viewsFromSource = 0;  // wherever that looks
    uint32_t looksFromSource = 0;
    uint32_t looksAtSource = 0;
    uint32_t returnsToTarget = 0;
    uint32_t isForTargetOnly = 0;  // nothing happens unless the source is the one whom the camera follows
    uint32_t shakes = 0;
    uint32_t changesDistance = 0;
    uint32_t blurs = 0;
    uint32_t colors = 0;
    PackedColor color{{0, 0, 0, 0}};
    uint32_t changesFieldOfView = 0;

    template <class Each>
    static void Members(Each each) {
        using Fields = CameraSettingsFields;
        each("shakes", 0x1, &Fields::shakes);
        each("word", 0x2, &Fields::word);
        each("views_from_source", 0x4, &Fields::viewsFromSource);
        each("looks_from_source", 0x8, &Fields::looksFromSource);
        each("looks_at_source", 0x10, &Fields::looksAtSource);
        each("returns_to_target", 0x20, &Fields::returnsToTarget);
        each("amplitude", 0x40, &Fields::amplitude);
        each("duration", 0x80, &Fields::duration);
        each("fade_in", 0x100, &Fields::fadeInTime);
        each("fade_out", 0x2000, &Fields::fadeOutTime);
        each("blurs", 0x200, &Fields::blurs);
        each("changes_field_of_view", 0x1000, &Fields::changesFieldOfView);
        each("colors", 0x400, &Fields::colors);
        each("color", 0x400, &Fields::color, Accompanies());
        each("is_for_target_only", 0x800, &Fields::isForTargetOnly);
        each("changes_distance", 0x4000, &Fields::changesDistance);
    }
};

class CameraSettings final : public DataObject, public CameraSettingsFields {
public:
    static constexpr uint32_t Type = data_type::CameraSettings;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { Fields() = {}; }

private:
    CameraSettingsFields& Fields() { return *this; }
};
