/*
 * Packs a motion request and computes its change flags by comparing it with a default-constructed
 * one, the shared `absent`.
 */
#include "client/qualities/motion/BehaviorParams.h"

static const BehaviorParams absent;

uint32_t BehaviorParams::ComputeChangeFlags() const {
    return static_cast<uint32_t>(PresentBits(*this, absent));
}

bool BehaviorParams::Serialize(PackCursor& cursor) {
    return PackPresent<uint32_t>(cursor, *this, absent) && std::isfinite(speed) && offset.IsFinite();
}
