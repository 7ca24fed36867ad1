#pragma once

// What game objects tell their scripts. Every class of scripts for them derives from WeenieScript, which has these
// functions.

#include "client/qualities/PropertyKinds.h"
#include "client/qualities/motion/CollisionProfile.h"
#include "client/qualities/motion/MissileParameters.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/script/ScriptCall.h"

namespace weenie_call {

// It is there with all its properties; the server deleted it.
inline constexpr ScriptCall<void()> Created{0x007F0015};
inline constexpr ScriptCall<void()> Deleted{0x007F0016};
inline constexpr ScriptCall<void()> EnteredWorld{0x007F0017};
inline constexpr ScriptCall<void()> LeftWorld{0x007F0018};
// What came of a way that it was to go.
inline constexpr ScriptCall<void(uint32_t result)> Arrived{0x007F001B};
// It has flown as far as it can, or as long.
inline constexpr ScriptCall<void()> RangeEnded{0x007F0019};
inline constexpr ScriptCall<void()> FlightTimeEnded{0x007F001A};
// Texts for who plays it, of a kind.
inline constexpr ScriptCall<void(uint32_t kind, const wpstring& text)> ShowMessage{0x007F002F};
inline constexpr ScriptCall<void(uint32_t kind, const StringInfo& text)> ShowText{0x007F0030};
inline constexpr ScriptCall<void(const CollisionProfile& contacts)> Touched{0x007F0043};
inline constexpr ScriptCall<void(PropertyKind kind, uint32_t property)> PropertyChanged{0x007F0044};

// --- of the class Weenie, from which all things derive that are more than scenery ---
// What stands for a marker in a line that is typed, such as ";target". False when it is none.
inline constexpr ScriptCall<bool(const wpstring& marker, wpstring& text)> ExpandMarker{0x00B4006E};
// A line was typed. Keys that offer names to write to, of those to whom he spoke and of those who spoke to him, begin
// with the last one again.
inline constexpr ScriptCall<void()> BeginWithLastListener{0x00B400AD};
inline constexpr ScriptCall<void()> BeginWithLastSpeaker{0x00B400B0};
// Whether it will not move as the server wants, who says by a number why it might.
inline constexpr ScriptCall<bool(uint32_t reason)> RefusesMotion{0x00B400AA};
// Of a story that it plays: what is seen at a hook, what flies there, and when its effects begin and end.
inline constexpr ScriptCall<void(uint32_t story, uint32_t value, uint32_t kind, FXAndBehaviorInfo& shown)> ShowHook{
    0x00B400BF};
inline constexpr ScriptCall<void(uint32_t story, uint32_t value, InstanceID source, InstanceID target,
                                 MissileInfo& missile)>
    DescribeMissile{0x00B400BE};
inline constexpr ScriptCall<void(uint32_t group)> StoryBegan{0x00B400C1};
inline constexpr ScriptCall<void(uint32_t group)> StoryEnded{0x00B400C2};
// A story has come to what concerns it.
inline constexpr ScriptCall<void(InstanceID source, InstanceID target, uint32_t story, uint32_t a, uint32_t b,
                                 uint32_t c, uint32_t d, uint32_t e)>
    StoryHook{0x00B400C0};
// Who moves it by himself has pressed a key to turn.
inline constexpr ScriptCall<void()> TurnKeyPressed{0x00B400C3};

}  // namespace weenie_call
