/*
 * Decides what about the player's object is worth telling, and packs it. The record last is both
 * the message and the memory of what was told: IsNews compares the object with it, then
 * NextMovement overwrites it and returns a pointer to it, good until the next report. Looks have a
 * memory and a pause of their own.
 */
#include "client/objects/PlayerReports.h"

#include <cmath>

#include "client/objects/world/WorldObject.h"
#include "core/GameClock.h"
#include "core/PackFields.h"
#include "core/ids/MotionParameters.h"

bool PlayerMovementRecord::Serialize(PackCursor& cursor) {
    enum Flag : uint32_t { Jumped = 0x2, Moved = 0x4 };
    // The fraction is cut off: -1 becomes 0, 0 becomes 127 and 1 becomes 255. So a wish of 0 is
    // read back as about -0.004.
    const auto toByte = [](float part) { return static_cast<uint32_t>((std::clamp(part, -1.0f, 1.0f) + 1) * 127.5f); };
    const auto fromByte = [](uint32_t byte) { return static_cast<float>(byte & 0xFF) / 255 * 2 - 1; };
    // The heading takes the top byte, and 90 degrees become 63.
    uint32_t facing = static_cast<uint32_t>(heading.GetDegrees() * 255 / 360) << 24 | toByte(wish.x) << 16 |
                      toByte(wish.y) << 8 | toByte(wish.z);
    uint32_t flags = (hasJumped ? Jumped : 0u) | (hasMoved ? Moved : 0u);
    if (!PackFields(cursor, time, place.cellId, place.frame.origin, facing, flags, instanceStamp, stamps)) return false;
    // Must come before the velocity, for a reader learns only from this flag whether one follows.
    hasJumped = flags & Jumped;
    if (cursor.IsUnPacking()) {
        hasMoved = flags & Moved;
        heading.SetFromByte(static_cast<uint8_t>(facing >> 24));
        wish = {fromByte(facing >> 16), fromByte(facing >> 8), fromByte(facing)};
    }
    if (hasJumped && !PackField(cursor, velocity)) return false;
    cursor.Align();
    return true;
}

void PlayerReports::Begin(const WorldObject* object) {
    toldJumps = object ? object->GetJumpCount() : 0;
}

bool PlayerReports::IsNews(const WorldObject& object) {
    constexpr double Pause = 0.2;  // seconds
    // The object was made anew.
    if (toldJumps > object.GetJumpCount()) toldJumps = 0;
    if (toldJumps < object.GetJumpCount()) return true;
    if (!last.wish.IsEqual(object.GetMovementController()->GetMotionInput())) return true;
    if (GameClock::GameTime() - last.time <= Pause) return false;
    const Position& place = object.GetPosition();
    return place.cellId != last.place.cellId || !place.frame.origin.IsEqual(last.place.frame.origin) ||
           !object.GetHeading().IsEqual(last.heading);
}

PlayerMovementRecord* PlayerReports::NextMovement(const WorldObject& object, uint16_t instanceStamp, bool hasMoved) {
    const IMotionController* const controller = object.GetMovementController();
    if (!controller || !object.IsInWorld() || !object.GetPosition().IsValid() || !IsNews(object)) return nullptr;
    last.time = GameClock::GameTime();
    last.place = object.GetPosition();
    last.wish = controller->GetMotionInput();
    // While he still turns, the server hears where he is turning to, not how far he has come.
    last.heading = controller->HasHeadingTarget() ? controller->GetHeadingTarget() : object.GetHeading();
    last.instanceStamp = instanceStamp;
    for (uint32_t i = 0; i < last.stamps.size(); i++)
        last.stamps[i] = object.GetUpdateStamp(i + 1);
    last.hasMoved = hasMoved;
    // With toldJumps 3 and a count of 5, this call and the next tell one jump each; until both are
    // equal, IsNews stays true without waiting for the pause.
    last.hasJumped = toldJumps < object.GetJumpCount();
    if (last.hasJumped) {
        last.velocity = object.GetVelocity();
        toldJumps++;
    }
    return &last;
}

std::optional<PlayerReports::Look> PlayerReports::NextLook(const WorldObject& object) {
    constexpr double Pause = 0.5;  // seconds
    const double now = GameClock::GameTime();
    if (object.GetTargetID() != InstanceID::Null || now - lookTold <= Pause || !object.IsInWorld()) return {};
    const Look look{object.GetMotionParameter(motion_parameter::LookPitch),
                    object.GetMotionParameter(motion_parameter::LookHeading)};
    if (NearlyEqual(look.pitch, lastLook.pitch) && NearlyEqual(look.heading, lastLook.heading)) return {};
    lastLook = look;
    // Set only when a look is told, so after a longer rest the first change goes out at once.
    lookTold = now;
    return look;
}
