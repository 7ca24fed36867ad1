#include "client/objects/SafeGround.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/objects/world/WorldObject.h"

void SafeGround::Begin(const Position& place) {
    stood = triedFrom = place;
    std::ranges::fill(trail, place);
    std::ranges::fill(tries, 0);
}

void SafeGround::Follow(WorldObject& player) {
    constexpr float LongestStep = 3;
    if (!player.IsInWorld()) return;
    const Position& here = player.GetPosition();
    // Somebody has put him there.
    if (last.cellId == 0 || last.DistanceSquared(here) > LongestStep * LongestStep) Begin(here);
    last = here;
    if (FallsEndlessly(player)) {
        (void)player.PlaceAt(stood, true);
        player.SetVelocity({});
    } else if (IsCaught(player)) {
        std::ranges::fill(tries, 0);  // he tries anew, also where he has only just arrived and has no way behind him
        (void)player.PlaceAt(trail[2], true);
    }
}

// Below a cliff there is ground.
bool SafeGround::FallsEndlessly(const WorldObject& player) {
    constexpr float Endless = 40;  // metres a second: after 80 metres
    if (player.IsOnGround()) stood = player.GetPosition();
    float height;
    return player.GetVelocity().z <= -Endless && (!player.GetGroundDistance(height) || height < 0);
}

// He has tried all four sides in vain.
bool SafeGround::IsCaught(const WorldObject& player) {
    constexpr float Apart = 0.5f, Room = 0.1f;
    constexpr int32_t Enough = 20;  // steps, in which he would be a metre away
    const Position& here = player.GetPosition();
    if (player.GetMotionMode() != motion_state::Air && trail[0].GetOffset(here).Length() > Apart) {
        std::copy_backward(trail, trail + 2, trail + 3);
        trail[0] = here;
    }
    if (triedFrom.GetOffset(here).Length() > Room) {
        triedFrom = here;
        std::ranges::fill(tries, 0);
    }
    const IMotionController* const controller = player.GetMovementController();
    const Vector wish = controller ? controller->GetMotionInput() : Vector();
    if (wish.Horizontal().IsNearZero()) return false;
    const float side = player.GetHeading().GetDegrees() + std::atan2(wish.x, wish.y) / RadiansPerDegree;
    tries[static_cast<int32_t>(std::floor(side / 90)) & 3]++;
    return std::ranges::all_of(tries, [](int32_t steps) { return steps >= Enough; });
}
