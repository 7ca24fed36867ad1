/*
 * Carries a line of sight from its start to its result. SetStartRay comes first, PrepareWorkingRay
 * then copies the start and resets the progress, and EndIn records where the working ray stopped.
 */
#include "client/qualities/motion/LOSParameters.h"

#include "core/PackFields.h"

void LOSParameters::CopyFilters(const EtherealWeenieType& weenies, const EtherealPhysicsType& physics) {
    weenieFilter = weenies;
    physicsFilter = physics;
}

void LOSParameters::SetStartRay(const Ray& ray, uint32_t cell) {
    startRay = ray;
    startCell = workingCell = cell;
}

void LOSParameters::PrepareWorkingRay() {
    workingRay = startRay;
    workingCell = startCell;
    scale = 1;
    wordB = wordE = 0;
    index = -1;
    hitNormal = {};
}

void LOSParameters::EndIn(uint32_t cell, Result how) {
    endCell = cell;
    result = how;
    // `scale` must be final by now: a length of 40 and a scale of 0.25 end 10 along the ray.
    resultPoint = workingRay.PointAt(workingRay.length * scale);
    (void)ComputeResultRay();
}

bool LOSParameters::ComputeResultRay() {
    // Fails only when exactly one cell is 0. With both 0, the points are joined without an offset.
    if (!startCell != !endCell) return false;
    const Vector end = workingRay.PointAt(workingRay.length * scale);
    // The end is relative to the end cell's block, so it is shifted into the start cell's block to
    // match the start origin.
    const Vector ownEnd = startCell ? end + LandDefs::BlockOffset(startCell, endCell) : end;
    resultRay.SetFromPoints(startRay.origin, ownEnd);
    return true;
}

bool LOSParameters::Serialize(PackCursor& cursor) {
    return PackFields(cursor, weenieFilter, physicsFilter, mode, followsPortals, wordB, startCell, startRay, workingRay,
                      workingCell, scale, result, endCell, resultRay, resultPoint, index, wordD, wordE);
}
