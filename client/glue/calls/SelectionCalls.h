#pragma once

// Whom and what the player selects, uses and fights.

#include "client/glue/calls/WeenieCall.h"
#include "core/math/RGBAColor.h"

namespace weenie_call {

// The null id selects nothing.
inline const WeenieCall<void(InstanceID object)> Select{0x02};
inline const WeenieCall<InstanceID()> Selected{0x03};
inline const WeenieCall<InstanceID()> SelectedBefore{0x04};
inline const WeenieCall<bool()> UseSelected{0x06};
// Whether he stays with whom he has selected although the server proposes another one.
inline const WeenieCall<bool()> KeepsTarget{0x69};
// Somebody whom he had selected has died or gone.
inline const WeenieCall<bool(InstanceID object)> LoseTarget{0xCF};

inline const WeenieCall<bool()> IsAttacking{0x05};
inline const WeenieCall<bool(bool on)> SetAttacking{0x08};
inline const WeenieCall<bool(InstanceID object)> MayAttack{0x0A};
inline const WeenieCall<void()> Dismount{0xF1};

// Of any object: the colour in which its name and its mark on the radar are seen, and of which kind it is. False when
// it has none.
inline const WeenieCall<bool(RGBAColor& color, uint32_t& kind)> GetNameColor{0xC4};
// What so many of it are called.
inline const WeenieCall<StringInfo(uint32_t amount)> NameOfAmount{0xC7};

}  // namespace weenie_call
