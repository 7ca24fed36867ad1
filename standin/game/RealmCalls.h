#pragma once

// What the server calls in its scripts. The functions have these numbers in sample/scripts/realm.orn, where they are
// told of.

#include "client/script/ScriptCall.h"

namespace standin::realm_call {

// Classes, and the families of natives that belong to them.
inline constexpr int32_t BeingClass = 6900, VisitorClass = 6901, RealmFamily = 6902, SubjectClass = 6903;

template <class Signature>
constexpr ScriptCall<Signature> OfBeing(uint32_t number) {
    return {static_cast<uint32_t>(BeingClass) << 16 | number};
}
template <class Signature>
constexpr ScriptCall<Signature> OfSubject(uint32_t number) {
    return {static_cast<uint32_t>(SubjectClass) << 16 | number};
}

inline constexpr auto Appeared = OfBeing<void()>(1);
inline constexpr auto CameNear = OfBeing<void(OrnObject who)>(2);
inline constexpr auto WentAway = OfBeing<void(OrnObject who)>(3);
inline constexpr auto Arrived = OfBeing<void()>(4);
inline constexpr auto LookedAt = OfBeing<void(OrnObject who)>(5);

inline constexpr auto Begun = OfSubject<void()>(1);
inline constexpr auto Entered = OfSubject<void(OrnObject who)>(2);
inline constexpr auto Left = OfSubject<void(OrnObject who)>(3);
inline constexpr auto Hears = OfSubject<bool(OrnObject who, uint32_t what, const PackBuffer& said)>(4);
inline constexpr auto Turn = OfSubject<void(OrnObject who)>(5);

}  // namespace standin::realm_call
