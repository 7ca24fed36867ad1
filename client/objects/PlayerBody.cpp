#include "client/objects/PlayerBody.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"

namespace {

constexpr float StepTime = 1.0f / 60;                // seconds
constexpr float Run = 4.6f, Back = 2.2f, Aside = 3;  // metres a second
constexpr float Acceleration = 16, Gravity = 9.81f, JumpSpeed = 4.3f;
constexpr float Turn = 150;  // degrees a second

}  // namespace

std::unique_ptr<PlayerBody> PlayerBody::Create(DataID figure, InstanceID id, VisualObjectCache* bodies) {
    auto body = std::make_unique<PlayerBody>();
    if (!body->Load(figure, {1, 1, 1}, bodies, &body->pose)) return nullptr;
    body->SetID(id);
    body->SetDynamic(true);
    return body;
}

void PlayerBody::SetHeading(const Heading& heading) {
    now.heading = before.heading = heading;
}

void PlayerBody::SetPresence(float share) {
    presence = share;
    SetColor({1, 1, 1, share});
}

// --- its steps ------------------------------------------------------------------------------------------------------

void PlayerBody::Update() {
    constexpr double Longest = 0.25, Moment = 1e-6;  // what a longer pause left out is not made up for
    if (!IsInWorld()) return;
    const double time = GameClock::GameTime();
    stepTime = std::max(stepTime, time - Longest);
    for (; stepTime + static_cast<double>(StepTime) <= time + Moment; stepTime += static_cast<double>(StepTime))
        Step();
    Show(static_cast<float>((time - stepTime) / static_cast<double>(StepTime)));
    MoveLimbs(time);
}

void PlayerBody::MoveLimbs(double time) {
    constexpr double Longest = 0.25;
    const auto seconds = static_cast<float>(std::clamp(time - std::exchange(poseTime, time), 0.0, Longest));
    const Vector ahead{Sine(now.heading.GetRadians()), Cosine(now.heading.GetRadians()), 0};
    const Vector right{ahead.y, -ahead.x, 0};
    pose.Update(Body(), seconds,
                {{pace.Dot(right), pace.Dot(ahead), pace.z}, -motion.turn * Turn, footing.contact.isValid});
}

void PlayerBody::Accelerate() {
    const Vector ahead{Sine(now.heading.GetRadians()), Cosine(now.heading.GetRadians()), 0};
    const Vector right{ahead.y, -ahead.x, 0};
    Vector aim = ahead * (motion.ahead * (motion.ahead > 0 ? Run : Back)) + right * (motion.right * Aside);
    if (aim.Length() > Run) aim = aim.Normalized() * Run;
    Vector& velocity = footing.velocity;
    const Vector change = aim - velocity.Horizontal();
    const float most = Acceleration * StepTime;
    velocity = change.Length() > most ? velocity.Horizontal() + change.Normalized() * most : aim;
    if (!std::exchange(wantsJump, false)) return;
    footing.contact.isValid = false;
    velocity.z = JumpSpeed;
}

void PlayerBody::Step() {
    constexpr float Stair = 0.05f, EvenTime = 0.08f;
    before = now;
    now.heading = Heading(now.heading.GetDegrees() + motion.turn * Turn * StepTime);
    const bool wasOnGround = footing.IsOnWalkable(*this);
    if (wasOnGround) {
        Accelerate();
    } else {
        footing.velocity.z -= Gravity * StepTime;
        wantsJump = false;  // a key that is still down is no second jump
    }
    Position end = now.place;
    end.frame.origin += footing.velocity * StepTime;
    // Who cannot move stays.
    (void)footing.Move(LoadedWorld::Get()->moves, *this, &before.place, end, now.place);
    const Vector way = before.place.GetOffset(now.place);
    pace = way / StepTime;
    // More than a slope makes of such a way.
    if (wasOnGround && footing.IsOnWalkable(*this) && std::fabs(way.z) > Stair + way.HorizontalLength())
        now.lag -= way.z;
    now.lag *= std::exp(-StepTime / EvenTime);
    ReturnFromFall();
    ReturnFromTrap();
}

// Who falls and falls has found a gap in the land, out of which nobody gets by himself.
void PlayerBody::ReturnFromFall() {
    constexpr float Endless = 40;  // metres a second: after 80 metres
    if (footing.IsOnWalkable(*this)) stood = now.place;
    if (footing.velocity.z <= -Endless) PutBack(stood);
}

// Who has tried all four sides in vain is caught between things, and stands again where he came from.
void PlayerBody::ReturnFromTrap() {
    constexpr float Apart = 0.5f, Room = 0.1f;
    constexpr int32_t Enough = 20;  // steps, in which he would be a metre away
    if (footing.IsOnWalkable(*this) && trail[0].GetOffset(now.place).Length() > Apart) {
        std::copy_backward(trail, trail + 2, trail + 3);
        trail[0] = now.place;
    }
    if (triedFrom.GetOffset(now.place).Length() > Room) {
        triedFrom = now.place;
        std::ranges::fill(tries, 0);
    }
    if (motion.ahead == 0 && motion.right == 0) return;
    const float side = now.heading.GetDegrees() + std::atan2(motion.right, motion.ahead) * 57.29578f;
    tries[static_cast<int32_t>(std::floor(side / 90)) & 3]++;
    if (!std::ranges::all_of(tries, [](int32_t steps) { return steps >= Enough; })) return;
    std::ranges::fill(tries, 0);  // he tries anew, also where he has only just arrived and has no way behind him
    PutBack(trail[2]);
}

void PlayerBody::PutBack(const Position& place) {
    CellBase* const cell = GetCell(place.cellId);
    if (!cell) return;
    now.place = place;
    before = now;
    footing.Begin(cell);
    (void)footing.Move(LoadedWorld::Get()->moves, *this, nullptr, Position(now.place), now.place);
}

// --- in the world ---------------------------------------------------------------------------------------------------

void PlayerBody::EnterWorld(CellBase& cell, const Frame& frame) {
    if (IsInWorld()) return;
    now = {Position(cell.GetCellId(), frame), frame.GetHeading()};
    footing.Begin(&cell);
    pace = {};
    std::ranges::fill(trail, now.place);
    triedFrom = now.place;
    // Where there is no room, it gets out by itself.
    (void)footing.Move(LoadedWorld::Get()->moves, *this, nullptr, Position(now.place), now.place);
    before = now;
    stepTime = GameClock::GameTime();
    if (CellBase* const found = GetCell(now.place.cellId)) SetupObject::EnterWorld(*found, now.place.frame);
}

void PlayerBody::LeaveWorld() {
    SetupObject::LeaveWorld();
    footing.cell = nullptr;
}

// Between the last two steps.
void PlayerBody::Show(float fraction) {
    Position seen = now.place;
    seen.InterpolateOrigin(now.place, before.place, 1 - fraction);
    seen.frame.origin.z += std::lerp(before.lag, now.lag, fraction);
    seen.frame.SetHeading(Heading::Interpolate(before.heading, now.heading, fraction));
    if (seen.IsEqual(GetPosition())) return;
    CellBase* const cell = GetCell(seen.cellId);
    if (!cell || seen.cellId == GetPosition().cellId) {
        SetPosition(seen);
        RelinkByBox();
    } else {
        SetupObject::LeaveWorld();
        SetupObject::EnterWorld(*cell, seen.frame);
    }
}
