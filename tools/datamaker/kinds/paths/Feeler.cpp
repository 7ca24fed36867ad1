/*
 * Moves a body of two spheres through the collision world and tells where it comes to stand. The
 * object hands itself to each transition, so its own step heights and slope limit apply. PutDown
 * makes a first Stand out of a bare place; Walk goes on from a Stand, whose cell must not be null,
 * and tests a straight way step by step.
 */
#include "tools/datamaker/kinds/paths/Feeler.h"

#include <algorithm>

// One step. `out` is written last and only on success, so it may be the same Stand as `from`, as
// in PutDown.
bool Feeler::Move(const Stand* from, const Position& to, CollisionCell& cell, Stand& out) {
    const Sphere body[] = {{{0, 0, radius}, radius}, {{0, 0, 1.75f - radius}, radius}};
    const TransitionPool::Handle move = pool.MakeTransition();
    if (!move) return false;
    constexpr uint32_t Walking = movement_flag::OnGround | movement_flag::OnWalkable | movement_flag::StaysOnGround;
    const bool stands = from && from->ground.isValid;
    move->InitObject(*this, stands ? Walking : 0);
    move->InitSpheres(body, 1);
    move->InitPath(&cell, from ? &from->place : nullptr, to);
    if (stands) move->SetContactPlaneBoth(from->ground.cellId, from->ground.plane, from->ground.values);
    if (!move->FindTransitionalPosition()) return false;
    out = {move->path.current, move->path.currentCell, move->info.contact};
    return true;
}

bool Feeler::PutDown(const Position& place, CollisionCell& cell, Stand& out) {
    // At most 20 falls of 0.05, so 1 in all. Near limits only the level distance, so how far he
    // fell does not matter.
    constexpr float Near = 0.1f, Fall = 0.05f;
    Stand placed;
    if (!Move(nullptr, place, cell, placed) || !placed.cell) return false;
    // He may hang in the air still.
    for (int i = 0; i < 20 && !placed.ground.isValid; i++) {
        Position below = placed.place;
        below.frame.origin.z -= Fall;
        if (!Move(&placed, below, *placed.cell, placed) || !placed.cell) return false;
    }
    out = placed;
    return placed.ground.isValid && IsWalkable(placed.ground.plane) &&
           place.GetOffset(placed.place).HorizontalLength() < Near;
}

bool Feeler::Walk(const Stand& from, const Vector& to, Stand& out) {
    // Short steps, as of who begins to walk, are stopped by stones that long ones climb, and get past what stops those.
    constexpr float Short = 0.07f, Long = 0.5f;
    return Walk(from, to, Short, out) && Walk(from, to, Long, out);
}

bool Feeler::Walk(const Stand& from, const Vector& to, float longest, Stand& out) {
    constexpr float Arrived = 0.02f, Aside = 0.03f, LeastProgress = 0.2f;
    const uint32_t block = from.place.cellId;
    const Vector start = from.place.frame.origin, way = (to - start).Horizontal();
    const Vector ahead = way.Normalized(), aside = ahead.Cross({0, 0, 1});
    out = from;
    for (float left = way.Length(); left > Arrived;) {
        const float pace = std::min(left, longest);
        Position next = out.place;
        // Aims at the line, not onward from where he is, which takes back small drift: on a way of
        // 2 with 1.5 left and a pace of 0.5, the aim lies 1 from the start.
        const Vector aim = start + ahead * (way.Length() - left + pace) + LandDefs::BlockOffset(next.cellId, block);
        next.frame.origin = {aim.x, aim.y, next.frame.origin.z};
        Stand reached;
        if (!Move(&out, next, *out.cell, reached) || !reached.cell || !reached.ground.isValid ||
            !IsWalkable(reached.ground.plane))
            return false;
        const Vector gone = reached.place.frame.origin + LandDefs::BlockOffset(block, reached.place.cellId) - start;
        const float progress = left - (way.Length() - gone.Dot(ahead));
        // Asking for a fifth of the pace also makes the loop end, as `left` shrinks with each
        // step.
        if (progress < pace * LeastProgress || std::fabs(gone.Dot(aside)) > Aside) return false;
        left -= progress;
        out = reached;
    }
    return true;
}
