#include "client/scene/camera/CameraSight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "client/scene/world/ICameraSubject.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

void CameraSight::SetTarget(InstanceID target) {
    query.emplace();
    (void)query->weenieFilter.AddToFirst(target);
    Settle();
}

namespace {

// What is so near to the camera only brings it nearer by a step. Others may follow, so for some seconds it stays there.
constexpr float BeforeIt = 1, Stays = 1.5f;

// Places of its window, beside the way ahead: the corners of the widest picture, and between them what a post may
// cover.
struct WindowPlaces {
    static constexpr size_t Corners = 4;

    WindowPlaces(const CameraSight::Window& window, const Frame& facing) {
        constexpr float Room = 1.2f, WidestPicture = 2;
        constexpr float Parts[][2] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}, {0, 0}, {-0.5f, 0}, {0.5f, 0}};
        ahead = Room * window.nearDistance;
        const float high = ahead * std::tan(window.fieldOfView / 2 * RadiansPerDegree);
        for (size_t i = 0; i < beside.size(); i++)
            beside[i] =
                facing.GetRight() * (Parts[i][0] * high * WidestPicture) + facing.GetUp() * (Parts[i][1] * high);
    }
    float ahead;
    std::array<Vector, 7> beside;
};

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

// In rooms, beams and lamps are in nobody's way but the camera's: what is drawn there counts, too. But a post hides
// little of whom it stands beside, and he may stand in it.
bool CameraSight::TraceSeen(uint32_t cell, const Vector& from, const Vector& way, float beside) {
    constexpr float OfWall = 0.5f;  // stones stand out of it by less
    if (!Trace(cell, from, way)) return false;
    if (query->mode != LOSParameters::Normal || LandDefs::IsOutdoor(cell)) return true;
    const LOSParameters met = *query;
    const float free = met.resultRay.length;
    query->mode = LOSParameters::Triangles;
    const float seen = Trace(cell, from, way) ? query->resultRay.length : free;
    if (seen >= free || (seen < beside && seen + OfWall < free)) *query = met;
    query->mode = LOSParameters::Normal;
    return true;
}

float CameraSight::FreeWay(const Position& from, const Vector& way) {
    if (!query) return 0;
    query->mode = LOSParameters::Normal;
    return Trace(from.cellId, from.frame.origin, way) ? query->resultRay.length : 0;
}

// Of its four corners.
float CameraSight::FreeWayOfWindow(uint32_t cell, const Vector& from, const Vector& way, const Frame& facing,
                                   const Window& window) {
    const WindowPlaces places(window, facing);
    const float length = way.Length();
    float free = length;
    for (const Vector& beside : std::span(places.beside).first(WindowPlaces::Corners)) {
        if (TraceSeen(cell, from + beside, way * (free / length), hidesLittle))
            free = std::min(free, query->resultRay.length);
    }
    return free;
}

// Up to his eyes: there may be another room. On stairs his feet are seen in the steps.
bool CameraSight::FindHead(const ICameraSubject& target, float height, uint32_t& cell, Vector& from) {
    constexpr float Knee = 0.5f, BelowCeiling = 0.02f;
    if (!query) return false;
    const float low = std::min(Knee, height);
    cell = target.GetWorldPosition().cellId;
    from = target.GetWorldPosition().frame.origin + Vector{0, 0, low};
    FindOwnCell(cell, from);
    query->mode = LOSParameters::NoObjects;
    if (!Trace(cell, from, {0, 0, height - low})) return false;
    cell = query->endCell;
    from = query->resultPoint - Vector{0, 0, BelowCeiling};
    FindOwnCell(cell, from);
    return true;
}

// All that lies between him and what he sees.
bool CameraSight::SeesWindow(uint32_t cell, const Vector& from, const Vector& eye, const Frame& facing,
                             const Window& window) {
    constexpr float Rough = 0.1f;   // stones stand out of the walls that stop him
    constexpr float Beyond = 0.2f;  // a ray may end a little behind a wall
    const WindowPlaces places(window, facing);
    return std::ranges::all_of(places.beside, [&](const Vector& beside) {
        const Vector seen = eye + facing.GetForward() * (places.ahead + Rough) + beside;
        const Vector way = seen - from;
        const float length = way.Length();
        return TraceSeen(cell, from, way * (1 + Beyond / length)) && query->resultRay.length > length;
    });
}

bool CameraSight::KeepEyes(const ICameraSubject& target, float height, const Window& window, Position& wanted) {
    constexpr int Halvings = 5;
    uint32_t cell;
    Vector from;
    if (!FindHead(target, height, cell, from)) return false;
    const Vector way = wanted.frame.origin + LandDefs::BlockOffset(cell, wanted.cellId) - from;
    query->mode = LOSParameters::Normal;
    float free = SeesWindow(cell, from, from + way, wanted.frame, window) ? 1 : 0;
    for (float step = free < 1 ? 0.5f : 0; step > std::ldexp(0.5f, -Halvings); step /= 2) {
        if (SeesWindow(cell, from, from + way * (free + step), wanted.frame, window)) free += step;
    }
    if (!Trace(cell, from, way * free)) return false;
    wanted.cellId = query->endCell;
    wanted.frame.origin = from + way * free + LandDefs::BlockOffset(query->endCell, cell);
    StepBack(window, wanted);
    return true;
}

// Posts hide him for a moment alone, and from a little to the side one sees past them. There the camera stays for as
// long as others follow.
void CameraSight::StepAside(uint32_t cell, const Vector& from, const Vector& way, const Frame& facing,
                            const Window& window, float seconds) {
    constexpr float Steps[] = {0.4f, -0.4f, 0.8f, -0.8f};
    constexpr float Moment = 0.4f;                 // seconds
    constexpr float GoesThere = 8, ComesBack = 2;  // a share of the way in a second
    constexpr float BesideHim = 1;
    aside += (wantedAside - aside) * (1 - std::exp(-(wantedAside != 0 ? GoesThere : ComesBack) * seconds));
    timeAside = std::max(timeAside - seconds, 0.0f);
    hidesLittle = BesideHim;
    const auto isFree = [&](float side) {
        const Vector beside = way + facing.GetRight() * side;
        return FreeWayOfWindow(cell, from, beside, facing, window) > beside.Length() - BeforeIt;
    };
    const bool isBeforeWall = !Trace(cell, from, way) || query->resultRay.length < way.Length() - BeforeIt;
    const bool hasPosts = !LandDefs::IsOutdoor(cell) && !isBeforeWall;
    if (hasPosts && wantedAside != 0 && !isFree(0)) timeAside = Stays;
    if (!hasPosts || isFree(aside)) {
        hiddenTime = 0;
        if (timeAside == 0) wantedAside = 0;
        return;
    }
    const float side = wantedAside < 0 ? -1.0f : 1.0f;
    const auto* const found = std::ranges::find_if(Steps, [&](float step) { return isFree(side * step); });
    if (found != std::end(Steps)) {
        wantedAside = side * *found;
        timeAside = Stays;
    }
    hiddenTime += seconds;
    if (hiddenTime < Moment) hidesLittle = std::max(way.Length() - BeforeIt, BesideHim);
}

// Beams bring it nearer. Between them it does not go back and forth.
float CameraSight::StayBelowBeams(uint32_t cell, const Vector& from, const Vector& way, float free, float seconds) {
    const float length = way.Length(), missing = length - free;
    timeBelow = std::max(timeBelow - seconds, 0.0f);
    if (timeBelow == 0) below = 0;
    const bool isBeam = missing > 0 && missing < BeforeIt && !LandDefs::IsOutdoor(cell) && Trace(cell, from, way) &&
                        query->result == LOSParameters::Result::Clear;
    if (isBeam) {
        below = std::max(below, missing);
        timeBelow = Stays;
    }
    return std::min(free, std::max(length - below, 0.0f));
}

bool CameraSight::Keep(const ICameraSubject& target, float height, bool throughThings, const Window& window,
                       float seconds, Position& wanted) {
    constexpr float Gap = 0.05f;
    constexpr float MovesOff = 5, Little = 0.02f;  // a share of the way in a second
    uint32_t cell;
    Vector from;
    if (!FindHead(target, height, cell, from)) return false;
    Vector way = wanted.frame.origin + LandDefs::BlockOffset(cell, wanted.cellId) - from;
    if (way.Length() < Tolerance) return true;

    query->mode = throughThings ? LOSParameters::NoObjects : LOSParameters::Normal;
    StepAside(cell, from, way, wanted.frame, window, seconds);
    way += wanted.frame.GetRight() * aside;
    const float length = way.Length();
    float free = StayBelowBeams(cell, from, way, FreeWayOfWindow(cell, from, way, wanted.frame, window), seconds);
    const bool isBlocked = length - free > Tolerance;  // a way into another block comes back a little shorter
    isKeptNear |= isBlocked;
    if (isKeptNear) {
        if (isBlocked) free = std::max(free - Gap, 0.0f);
        if (free > seenDistance && !throughThings) free -= (free - seenDistance) * std::exp(-MovesOff * seconds);
        isKeptNear = length - free > Little;
    }
    // The eye itself; where it ends, the camera stands.
    if (!TraceSeen(cell, from, way * (free / length), hidesLittle)) return false;
    seenDistance = query->resultRay.length;
    if (query->result == LOSParameters::Result::Blocked) seenDistance = std::max(seenDistance - Gap, 0.0f);
    wanted.cellId = query->endCell;
    wanted.frame.origin = from + way * (seenDistance / length) + LandDefs::BlockOffset(query->endCell, cell);
    StepBack(window, wanted);
    return true;
}

// With his face at a wall or his head at a beam, that would stand between the eye and the window, and he would see
// through it. The eye moves off from it.
void CameraSight::StepBack(const Window& window, Position& eye) {
    constexpr int Sides = 3;  // so many meet in a corner
    constexpr float Gap = 0.01f;
    const WindowPlaces places(window, eye.frame);
    for (int i = 0; i < Sides; i++) {
        bool isFree = true;
        for (const Vector& beside : places.beside) {
            const Vector way = eye.frame.GetForward() * places.ahead + beside;
            if (!TraceSeen(eye.cellId, eye.frame.origin, way)) return;
            if (query->result != LOSParameters::Result::Blocked) continue;
            const Vector& met = query->hitNormal;
            const Vector off = met.IsNearZero() ? -way.Normalized() : met.Dot(way) > 0 ? -met : met;
            const Vector behind = way - way.Normalized() * query->resultRay.length;
            if (!TraceSeen(eye.cellId, eye.frame.origin, off * (Gap - behind.Dot(off)))) return;
            const Vector moved = query->resultRay.GetEnd() - query->resultRay.origin;
            eye.frame.origin += moved + LandDefs::BlockOffset(query->endCell, eye.cellId);
            eye.cellId = query->endCell;
            isFree = false;
        }
        if (isFree) return;
    }
}
