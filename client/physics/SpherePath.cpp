/*
 * Keeps the tried position and the body's spheres in agreement, and takes them into the axes of a
 * thing. SetCheckPos makes the global spheres anew, while AddOffsetToCheckPos and SetCheckCellId
 * shift them along. None of these touches local, so UpdateGlobalSpheres has to run again after the
 * check position moves.
 */
#include "client/physics/SpherePath.h"

#include "core/math/Polygon.h"

namespace {

Vector Reciprocal(const Vector& scale) {
    return {1 / scale.x, 1 / scale.y, 1 / scale.z};
}

}  // namespace

Vector LocalPath::ToGlobalNormal(const Vector& normal) const {
    // Scale (2, 1, 1) turns the direction (1, 1, 0) into (0.5, 1, 0), which stays upright on the
    // stretched surface. No part of the scale may be 0.
    return position.LocalToGlobalVec(normal.ScaledBy(Reciprocal(scale))).Normalized();
}

Plane LocalPath::ToGlobalPlane(const Plane& plane, const Position& to) const {
    Plane scaled = plane, moved;
    scaled.Scale(Reciprocal(scale));
    moved.Transform(scaled, position, to);
    return moved;
}

void SpherePath::BeginStep() {
    isSteppingDown = isSteppingUp = isCheckingWalkable = collides = isBackOffPending = false;
    remaining = 1;
    walkable.polygon = nullptr;
}

void SpherePath::SetCheckPos(const Position& position, CollisionCell* cell) {
    check = position;
    checkCell = cell;
    // The cells were gathered for the old place.
    isCellArrayValid = false;
    Translate(nullptr);
}

void SpherePath::AddOffsetToCheckPos(const Vector& offset) {
    check.frame.origin += offset;
    isCellArrayValid = false;
    Translate(&offset);
}

void SpherePath::Translate(const Vector* offset) {
    for (int i = 0; i < sphereCount; i++) {
        Sphere& sphere = globalSpheres[i];
        sphere.center = offset ? sphere.center + *offset : check.frame.LocalToGlobal(spheres[i].center);
        sphere.radius = spheres[i].radius;
    }
    globalLowPoint = offset ? globalLowPoint + *offset : check.frame.LocalToGlobal(lowPoint);
}

void SpherePath::SetCheckCellId(uint32_t cellId) {
    const Vector offset = LandDefs::BlockOffset(cellId, check.cellId);
    check.cellId = cellId;
    // Within one block only the id changes. The cell array stays valid either way, as the place is
    // the same.
    if (offset == Vector::Zero) return;
    check.frame.origin += offset;
    Translate(&offset);
}

void SpherePath::UpdateGlobalSpheres(const Position& position, const Vector& scale) {
    const Vector perUnit = Reciprocal(scale);
    local.position = position;
    local.scale = scale;
    for (int i = 0; i < sphereCount; i++) {
        local.spheres[i].center = position.LocalToLocal(check, spheres[i].center).ScaledBy(perUnit);
        // By z alone, so that it stays a sphere: scale 2 makes 0.35 into 0.175.
        local.spheres[i].radius = spheres[i].radius * perUnit.z;
        local.previous[i] = position.LocalToLocal(current, spheres[i].center).ScaledBy(perUnit);
    }
    local.up = position.GlobalToLocalVec({0, 0, 1});
    local.lowPoint = local.spheres[0].center - local.up * local.spheres[0].radius;
}

void SpherePath::SetCollide(const Vector& normal) {
    collides = true;
    // Keeps the check position of the hit for RestoreBackup.
    SaveBackup();
    backOffNormal = normal;
    remaining = 1;
}

void SpherePath::SetBackOff(BackOffMode mode, const Vector& normal) {
    isBackOffPending = true;
    backOffMode = mode;
    // Stored reversed, unlike in SetCollide.
    backOffNormal = -normal;
}

void SpherePath::SetWalkable(const Sphere& sphere, const Polygon& polygon) {
    walkable.polygon = &polygon;
    walkable.sphere = sphere;
    // A copy, because local is overwritten for the next thing; the polygon is only pointed to and
    // must live on.
    walkable.frame = local;
}

bool SpherePath::CheckWalkablePolygon() const {
    if (!walkable.polygon) return false;
    const Sphere half{walkable.sphere.center, walkable.sphere.radius * 0.5f};
    return walkable.polygon->SphereOverAlong(half, walkable.frame.up);
}
