/*
 * Sets where a detection looks from and packs its parameters. SetOrigin and SetLooker are
 * alternatives: the one called last decides through `isFromLooker`, and the values of the other
 * stay behind.
 */
#include "client/qualities/motion/DetectionParameters.h"

#include "core/PackFields.h"

bool DetectionProfile::Serialize(PackCursor& cursor) {
    return PackFields(cursor, reportKinds, position, object, wordA, level, distance, integers, floats);
}

void DetectionParameters::SetOrigin(const Position& position) {
    origin = position;
    isFromLooker = 0;
}

void DetectionParameters::SetLooker(float height, uint32_t isOffsetScaled, const Vector& newWay) {
    eyeHeight = height;
    isFromLooker = 1;
    isEyeOffsetScaled = isOffsetScaled;
    way = newWay;
}

bool DetectionParameters::Serialize(PackCursor& cursor) {
    // One list serves both directions, so its order is the packed layout, and moving a field
    // changes it for reader and writer alike.
    return PackFields(cursor, options, origin, isFromLooker, eyeHeight, isEyeOffsetScaled, eyeOffset, way,
                      acceptFailedLine, wordB, target, targetHeight, isTargetOffsetScaled, targetOffset,
                      aimDistanceLimit, physicsFilter, weenieFilter, volume, reportKinds, includeList, excludeList,
                      secondPhysicsFilter, secondWeenieFilter);
}
