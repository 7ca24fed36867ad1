#pragma once

// Whether one point sees another: who may stand in the way, the ray, and what was found. The scene takes the working
// ray through the cells.

#include "client/physics/EtherealTypes.h"
#include "core/math/Position.h"

class LOSParameters : public PackObj {
public:
    // What stops it: walls, ground and objects; in rooms their drawn triangles alone; no objects; in rooms nothing, up
    // to the next portal, or to one that leads outside.
    enum Mode : uint32_t { Normal = 0, Triangles = 1, NoObjects = 2, ToPortal = 3, ToOutside = 4 };
    enum class Result : uint32_t { Clear = 0, Blocked = 1, Unknown = 2 };  // unknown: what comes next is not loaded

    EtherealWeenieType weenieFilter;
    EtherealPhysicsType physicsFilter;
    uint32_t mode = Normal;
    uint32_t followsPortals = 1;
    uint32_t wordB = 0;  // nothing heeds it, nor the words below
    uint32_t startCell = 0;
    Ray startRay;
    Ray workingRay;
    uint32_t workingCell = 0;
    float scale = 0;  // the part of the working ray before what it met
    Result result = Result::Clear;
    uint32_t endCell = 0;
    Ray resultRay;
    Vector resultPoint;  // where it ended, in the block of the end cell
    int32_t index = -1;  // of the portal that it ended at
    uint32_t wordD = 0;
    uint32_t wordE = 0;
    Vector hitNormal;  // of what stopped it, as far as it is known; not packed

    void CopyFilters(const EtherealWeenieType& weenies, const EtherealPhysicsType& physics);
    void SetStartRay(const Ray& ray, uint32_t cell);
    void PrepareWorkingRay();
    // The working ray, which is in the cell's block, ends there.
    void EndIn(uint32_t cell, Result how);
    // From the start to where the working ray ended. False when one of them lies in no cell.
    bool ComputeResultRay();

    bool Serialize(PackCursor& cursor) override;
};
