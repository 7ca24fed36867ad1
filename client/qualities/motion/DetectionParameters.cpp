#include "client/qualities/motion/DetectionParameters.h"

#include "core/PackFields.h"

bool DetectionProfile::Serialize(PackCursor& cursor) {
    return PackFields(cursor, reportKinds, position, object, wordA, level, wordC, integers, floats);
}

void DetectionParameters::SetOrigin(const Position& position) {
    origin = position;
    rangeSet = 0;
}

void DetectionParameters::SetRange(float distance, uint32_t word, const Vector& offset) {
    range = distance;
    rangeSet = 1;
    rangeWord = word;
    offsetB = offset;
}

bool DetectionParameters::Serialize(PackCursor& cursor) {
    return PackFields(cursor, options, origin, rangeSet, range, rangeWord, offsetA, offsetB, acceptFailedLine, wordB,
                      target, wordC, wordD, offsetC, aimDistanceLimit, physicsFilter, weenieFilter, volume, reportKinds,
                      includeList, excludeList, secondPhysicsFilter, secondWeenieFilter);
}
