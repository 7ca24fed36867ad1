#pragma once

// Where an object is and how it moves, as the server tells it again and again.

#include <algorithm>

#include "core/PackObj.h"
#include "core/PresentMembers.h"
#include "core/math/Heading.h"
#include "core/math/Position.h"

class PositionUpdate : public PackObj {
public:
    enum Flag : uint32_t { Moves = 0x2, OwnMove = 0x4, Flies = 0x8 };  // one either moves or flies

    double time = 0;
    uint32_t cellId = 0;  // 0: nowhere
    Vector origin;
    uint32_t facing = 0;  // packed: where it looks, and the way that it wishes to go
    uint32_t flags = 0;
    uint16_t positionStamp = 0;
    uint16_t teleportStamp = 0;
    uint16_t forcedPositionStamp = 0;
    Vector velocity;  // of who moves or flies

    Heading GetHeading() const {
        Heading heading;
        heading.SetFromByte(static_cast<uint8_t>(facing >> 24));
        return heading;
    }
    // To the right, ahead and up, each from -1 to 1.
    Vector GetWish() const {
        const auto part = [this](int shift) { return static_cast<float>(facing >> shift & 0xFF) / 255 * 2 - 1; };
        return {part(16), part(8), part(0)};
    }
    void SetFacing(const Heading& heading, const Vector& wish) {
        const auto toByte = [](float part) {
            return static_cast<uint32_t>((std::clamp(part, -1.0f, 1.0f) + 1) * 127.5f);
        };
        facing = static_cast<uint32_t>(heading.GetDegrees() * 255 / 360) << 24 | toByte(wish.x) << 16 |
                 toByte(wish.y) << 8 | toByte(wish.z);
    }
    Position GetPosition() const {
        Frame frame(origin, Quaternion::Identity);
        frame.SetHeading(GetHeading());
        return {cellId, frame};
    }

    // A place or speed that is no number is refused.
    bool Serialize(PackCursor& cursor) override {
        const bool isWhole = PackFields(cursor, time, cellId, origin, facing, flags, positionStamp, teleportStamp,
                                        forcedPositionStamp) &&
                             (flags & (Moves | Flies)) != (Moves | Flies) &&
                             (!(flags & (Moves | Flies)) || PackField(cursor, velocity));
        if (isWhole) cursor.Align();
        return isWhole && std::isfinite(time) && origin.IsFinite() && velocity.IsFinite();
    }

    template <class Each>
    static void Members(Each each) {
        each("time", Always, &PositionUpdate::time);
        each("cell_id", Always, &PositionUpdate::cellId);
        each("origin", Always, &PositionUpdate::origin);
        each("facing", Always, &PositionUpdate::facing);
        each("flags", Always, &PositionUpdate::flags);
        each("position_stamp", Always, &PositionUpdate::positionStamp);
        each("teleport_stamp", Always, &PositionUpdate::teleportStamp);
        each("forced_position_stamp", Always, &PositionUpdate::forcedPositionStamp);
        each("velocity", Moves | Flies, &PositionUpdate::velocity);
    }
};
