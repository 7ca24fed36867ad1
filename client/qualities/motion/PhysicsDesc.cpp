/*
 * Packs a description as a word of flags followed by the members these announce, and checks the
 * numbers after reading. When writing, the flags are worked out afresh from the members, so
 * whatever was put in them before is lost.
 */
#include "client/qualities/motion/PhysicsDesc.h"

#include <algorithm>

namespace {

// Controls say something unless they are 0, although a fresh description has 1.
const PhysicsDesc absentPhysics = [] {
    PhysicsDesc description;
    description.gazePitch = description.gazeHeading = 0;
    return description;
}();

// These bits are values themselves.
constexpr uint32_t RemoteValue = 0x4000, RemoteSwitchB = 0x80000, RemoteSwitchA = 0x100000;

}  // namespace

bool PhysicsDesc::ParentLink::Serialize(PackCursor& cursor) {
    if (!PackMembers(cursor, *this)) return false;
    // The stamp has only 16 bits, so the cursor is aligned again for what follows.
    cursor.Align();
    return true;
}

// A number times 0 is 0, unless it is infinite or none.
bool PhysicsDesc::IsFinite() const {
    float sum = motionScale * 0 + jumpScale * 0 + gazePitch * 0 + gazeHeading * 0;
    for (const Vector* each :
         {&position.frame.origin, &goalPlace.frame.origin, &velocity, &vector2, &omega, &impulse, &goalVelocity}) {
        sum += each->x * 0 + each->y * 0 + each->z * 0;
    }
    for (const auto& each : parameters)
        sum += each.second.target * 0 + each.second.rate * 0;
    // One infinite or undefined term makes the sum NaN, which equals nothing, not even itself.
    // This relies on strict floating-point rules; a fast-math build could break it.
    return sum == 0;
}

bool PhysicsDesc::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) {
        gazePitch = gazeHeading = 0;
    } else {
        flags = static_cast<uint32_t>(PresentBits(*this, absentPhysics)) | (remoteValue ? RemoteValue : 0) |
                (remoteSwitchA ? RemoteSwitchA : 0) | (remoteSwitchB ? RemoteSwitchB : 0);
    }
    if (!PackUInt32(cursor, flags) || !PackMembers(cursor, *this, flags)) return false;
    if (cursor.IsUnPacking()) {
        // A remote value of 7 arrives as 1, since only its bit travels. The bit sets or clears
        // this value, but the two switches below are only turned on.
        remoteValue = flags & RemoteValue ? 1 : 0;
        if (flags & RemoteSwitchA) remoteSwitchA = 1;
        if (flags & RemoteSwitchB) remoteSwitchB = 1;
    }
    cursor.Align();
    // By now the members are overwritten, so a refused description must not be used.
    return !cursor.IsUnPacking() || IsFinite();
}
