/*
 * Keeps the direction of a placement at unit length, and packs the fields in a fixed order up to
 * the first that fails.
 */
#include "client/qualities/motion/SetPositionStruct.h"

#include <cmath>

bool SetPositionStruct::SetDirection(const Vector& way) {
    const float length = way.Length();
    // Tested before the division; a refused way leaves the earlier direction standing.
    if (!std::isfinite(length) || length < Tolerance) return false;
    direction = way / length;
    return true;
}

bool SetPositionStruct::Serialize(PackCursor& cursor) {
    return position.Serialize(cursor) && PackUInt32(cursor, flags) && direction.Serialize(cursor) &&
           PackUInt32(cursor, scatterX) && PackUInt32(cursor, scatterY) && PackUInt32(cursor, attempts);
}
