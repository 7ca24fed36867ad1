#include "client/scene/camera/CameraSight.h"

#include <algorithm>
#include <cmath>

#include "client/scene/world/ICameraSubject.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

void CameraSight::SetTarget(InstanceID target) {
    query.emplace();
    (void)query->weenieFilter.AddToFirst(target);
    isKeptNear = false;
}

namespace {

// Who is drawn between two steps may have left his cell by a little.
void FindOwnCell(uint32_t& cellId, Vector& point) {
    CellBase* const cell = FindCellOf(Position(cellId, Frame(point, {})));
    WorldCell* const room = cell ? cell->AsIndoorCell() : nullptr;
    if (!room ||
        (!room->ContainsPoint(point + LandDefs::BlockOffset(room->GetCellId(), cellId)) && room->HasOutdoorPortal())) {
        (void)Position::AdjustToOutside(cellId, point);
    } else {
        point += LandDefs::BlockOffset(room->GetCellId(), cellId);
        cellId = room->GetCellId();
    }
}

}  // namespace

bool CameraSight::Trace(uint32_t cell, const Vector& from, const Vector& way) {
    Ray ray;
    ray.SetFromDelta(from, way);
    query->SetStartRay(ray, cell);
    return TraceLineOfSight(*query);
}

float CameraSight::FreeWay(const Position& from, const Vector& way) {
    if (!query) return 0;
    query->mode = LOSParameters::Normal;
    return Trace(from.cellId, from.frame.origin, way) ? query->resultRay.length : 0;
}

// Of its four corners.
float CameraSight::FreeWayOfWindow(uint32_t cell, const Vector& from, const Vector& way, const Frame& facing,
                                   const Window& window) {
    constexpr float Room = 1.2f, WidestPicture = 2;
    constexpr float Corners[][2] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
    const float high = Room * window.nearDistance * std::tan(window.fieldOfView / 2 * RadiansPerDegree);
    const float length = way.Length();
    float free = length;
    for (const auto& [x, y] : Corners) {
        const Vector beside = facing.GetRight() * (x * high * WidestPicture) + facing.GetUp() * (y * high);
        if (Trace(cell, from + beside, way * (free / length))) free = std::min(free, query->resultRay.length);
    }
    return free;
}

bool CameraSight::Keep(const ICameraSubject& target, float height, bool throughThings, const Window& window,
                       float seconds, Position& wanted) {
    constexpr float Knee = 0.5f, BelowCeiling = 0.02f, Gap = 0.05f;
    constexpr float MovesOff = 5, Little = 0.02f;  // a share of the way in a second
    if (!query) return false;
    // Up to his eyes: there may be another room. On stairs his feet are seen in the steps.
    const float low = std::min(Knee, height);
    uint32_t cell = target.GetWorldPosition().cellId;
    Vector from = target.GetWorldPosition().frame.origin + Vector{0, 0, low};
    FindOwnCell(cell, from);
    query->mode = LOSParameters::NoObjects;
    if (!Trace(cell, from, {0, 0, height - low})) return false;
    cell = query->endCell;
    from = query->resultPoint - Vector{0, 0, BelowCeiling};
    FindOwnCell(cell, from);
    const Vector way = wanted.frame.origin + LandDefs::BlockOffset(cell, wanted.cellId) - from;
    const float length = way.Length();
    if (length < Tolerance) return true;

    query->mode = throughThings ? LOSParameters::NoObjects : LOSParameters::Normal;
    float free = FreeWayOfWindow(cell, from, way, wanted.frame, window);
    isKeptNear |= free < length;
    if (isKeptNear) {
        if (free < length) free = std::max(free - Gap, 0.0f);
        if (free > seenDistance && !throughThings) free -= (free - seenDistance) * std::exp(-MovesOff * seconds);
        isKeptNear = length - free > Little;
    }
    // The eye itself; where it ends, the camera stands.
    if (!Trace(cell, from, way * (free / length))) return false;
    seenDistance = query->resultRay.length;
    if (query->result == LOSParameters::Result::Blocked) seenDistance = std::max(seenDistance - Gap, 0.0f);
    wanted.cellId = query->endCell;
    wanted.frame.origin = from + way * (seenDistance / length) + LandDefs::BlockOffset(query->endCell, cell);
    StepBack(window, wanted);
    return true;
}

// With his face at a wall, the wall would stand between the eye and the window.
void CameraSight::StepBack(const Window& window, Position& eye) {
    constexpr float Corner = 1.6f;  // from the eye to the window's corner, in parts of the way to its middle
    const Vector ahead = eye.frame.GetForward();
    const float reach = window.nearDistance * Corner;
    if (!Trace(eye.cellId, eye.frame.origin, ahead * reach) || query->result != LOSParameters::Result::Blocked) return;
    const float missing = reach - query->resultRay.length;
    if (!Trace(eye.cellId, eye.frame.origin, ahead * -missing)) return;
    const Vector offset = ahead * -query->resultRay.length + LandDefs::BlockOffset(query->endCell, eye.cellId);
    eye.cellId = query->endCell;
    eye.frame.origin += offset;
}
