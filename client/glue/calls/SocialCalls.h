#pragma once

// The player among others: his fellowship, his allegiance, and to whom he speaks.

#include "client/glue/calls/WeenieCall.h"

namespace weenie_call {

// --- fellowship ---
inline const WeenieCall<void(const wpstring& name, bool sharesExperience, uint32_t looting)> FoundFellowship{0xA0};
inline const WeenieCall<void()> DisbandFellowship{0xA1};
inline const WeenieCall<void()> LeaveFellowship{0xA2};
inline const WeenieCall<void(InstanceID player)> Recruit{0xA3};
inline const WeenieCall<void(InstanceID fellow)> Dismiss{0xA4};
inline const WeenieCall<void()> AcceptFellowship{0xA5};
inline const WeenieCall<void(uint32_t reason)> DeclineFellowship{0xA6};
inline const WeenieCall<bool(InstanceID object)> IsFellow{0xA7};
// Of what they earn together.
inline const WeenieCall<bool(FlatTable<InstanceID, float>& shares)> GetShares{0xA8};

// --- allegiance ---
inline const WeenieCall<void(InstanceID member)> ViewMember{0xB3};
// To whom he has selected.
inline const WeenieCall<void()> OfferOath{0xB4};
inline const WeenieCall<void(InstanceID member)> BreakOath{0xB5};
inline const WeenieCall<void()> AcceptOath{0xB6};
inline const WeenieCall<void(uint32_t reason)> DeclineOath{0xB7};

// --- speech ---
inline const WeenieCall<void(const wpstring& name)> BeginTell{0xA9};
// The names of those to whom he spoke, and of those who spoke to him, one by one up and down.
inline const WeenieCall<bool(wpstring& name)> ListenerAbove{0xAC};
inline const WeenieCall<bool(wpstring& name)> ListenerBelow{0xAB};
inline const WeenieCall<bool(wpstring& name)> SpeakerAbove{0xAF};
inline const WeenieCall<bool(wpstring& name)> SpeakerBelow{0xAE};
inline const WeenieCall<void(const StringInfo& command)> Perform{0x12F};

}  // namespace weenie_call
