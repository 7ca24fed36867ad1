#pragma once

// What the layouts call that which hangs over the land, and the marks that things have on the radar.

#include "client/ui/layout/UIName.h"

namespace overlay_name {
constexpr UIName NamePlate("NameTextTemplate"), FloatingText("DamageTextTemplate"), Reticle("TargettingReticle"),
    Indicator("OffScreenIndicator"), SelectionName("SelectionName"), SelectionMeters("SelectionStuff"),
    ObjectId("Token_ObjectID");
}  // namespace overlay_name

namespace radar_mark {
// Neither a mark nor a name.
constexpr uint32_t None = 0x4000000B;
}  // namespace radar_mark
