#pragma once

// What game objects tell their scripts. Every class of scripts for them derives from WeenieScript, which has these functions.

#include "client/qualities/PropertyKinds.h"
#include "client/qualities/motion/CollisionProfile.h"
#include "client/script/ScriptCall.h"

namespace weenie_call {

// It is there with all its properties; the server deleted it.
inline constexpr ScriptCall<void()> Created{0x007F0015};
inline constexpr ScriptCall<void()> Deleted{0x007F0016};
inline constexpr ScriptCall<void()> EnteredWorld{0x007F0017};
inline constexpr ScriptCall<void()> LeftWorld{0x007F0018};
// What came of a way that it was to go.
inline constexpr ScriptCall<void(uint32_t result)> Arrived{0x007F001B};
// Texts for who plays it, of a kind.
inline constexpr ScriptCall<void(uint32_t kind, const wpstring& text)> ShowMessage{0x007F002F};
inline constexpr ScriptCall<void(uint32_t kind, const StringInfo& text)> ShowText{0x007F0030};
inline constexpr ScriptCall<void(const CollisionProfile& contacts)> Touched{0x007F0043};
inline constexpr ScriptCall<void(PropertyKind kind, uint32_t property)> PropertyChanged{0x007F0044};

}  // namespace weenie_call
