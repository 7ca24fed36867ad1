#pragma once

// Whether one point sees another: who may stand in the way, the ray, and what was found. The scene takes the working ray
// through the cells.

#include "client/physics/EtherealTypes.h"
#include "core/math/Position.h"

class LOSParameters : public PackObj {
public:
    enum class Result : uint32_t { Clear = 0, Blocked = 1, Result2 = 2 };

    EtherealWeenieType weenieFilter;
    EtherealPhysicsType physicsFilter;
    uint32_t mode = 0;  // 0 to 4
    uint32_t wordA = 1;
    uint32_t wordB = 0;
    uint32_t startCell = 0;
    Ray startRay;
    Ray workingRay;
    uint32_t workingCell = 0;
    float scale = 0;  // the part of the working ray before what it met
    Result result = Result::Clear;
    uint32_t endCell = 0;
    Ray resultRay;
    Vector resultPoint;
    int32_t index = -1;
    uint32_t wordD = 0;
    uint32_t wordE = 0;

    void CopyFilters(const EtherealWeenieType& weenies, const EtherealPhysicsType& physics);
    void SetStartRay(const Ray& ray, uint32_t cell);
    void PrepareWorkingRay();
    // From the start to where the working ray ended. False when one of them lies in no cell.
    bool ComputeResultRay();

    bool Serialize(PackCursor& cursor) override;
};
