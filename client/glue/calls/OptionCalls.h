#pragma once

// How the player wants to play. His script holds all of it, and keeps it when it is told to.

#include "client/glue/calls/WeenieCall.h"
#include "client/qualities/records/GameplayOptionsProfile.h"

namespace weenie_call {

// A copy of all his options. False when there are none yet.
inline const WeenieCall<void(GameplayOptionsProfile& options)> GetOptions{0x11A};
// He applied a page of them, or leaves the world.
inline const WeenieCall<void()> KeepOptions{0x93};
inline const WeenieCall<void()> KeepChatOptions{0x11C};
inline const WeenieCall<void()> KeepWindows{0x11D};

// Where his windows stand.
inline const WeenieCall<bool(UISaveLocations& places)> GetWindowPlaces{0x7C};
inline const WeenieCall<void(const UISaveLocations& places)> SetWindowPlaces{0x7B};

// --- combat ---
inline const WeenieCall<bool()> SelectsTargets{0x86};
inline const WeenieCall<void(bool on)> SetSelectsTargets{0x85};
inline const WeenieCall<bool()> ShowsDamage{0x76};
inline const WeenieCall<void(bool on)> SetShowsDamage{0x75};
inline const WeenieCall<bool()> ShowsDamageOfOthers{0x78};
inline const WeenieCall<void(bool on)> SetShowsDamageOfOthers{0x77};
inline const WeenieCall<bool()> ShowsDamageOfPlayers{0x106};
inline const WeenieCall<void(bool on)> SetShowsDamageOfPlayers{0x105};
// From 0 to 1.
inline const WeenieCall<float()> DamageRange{0x7A};
inline const WeenieCall<void(float range)> SetDamageRange{0x79};

// --- radar and names ---
// What is seen on the radar, a bit for each kind.
inline const WeenieCall<uint32_t()> RadarKinds{0x80};
inline const WeenieCall<void(uint32_t kinds)> SetRadarKinds{0x7F};
inline const WeenieCall<bool()> ShowsCoordinates{0x7E};
inline const WeenieCall<void(bool on)> SetShowsCoordinates{0x7D};
inline const WeenieCall<bool()> ShowsNamePlates{0x114};
inline const WeenieCall<void(bool on)> SetShowsNamePlates{0x113};

// --- what others may ask him ---
inline const WeenieCall<bool()> AcceptsAllegiance{0x88};
inline const WeenieCall<void(bool on)> SetAcceptsAllegiance{0x87};
inline const WeenieCall<bool()> AcceptsFellowship{0x8A};
inline const WeenieCall<void(bool on)> SetAcceptsFellowship{0x89};
inline const WeenieCall<bool()> AcceptsTrade{0x8C};
inline const WeenieCall<void(bool on)> SetAcceptsTrade{0x8B};

// --- shortcuts ---
inline const WeenieCall<uint32_t()> ShortcutRows{0x111, 1};
inline const WeenieCall<void(uint32_t rows)> SetShortcutRows{0x112};
inline const WeenieCall<bool()> ShowsShortcutNumbers{0x74};
inline const WeenieCall<void(bool on)> SetShowsShortcutNumbers{0x73};
inline const WeenieCall<bool()> AreShortcutsLocked{0x102};
inline const WeenieCall<void(bool on)> SetAreShortcutsLocked{0x101};
inline const WeenieCall<bool()> ScrollsShortcutsAtOnce{0x104};
inline const WeenieCall<void(bool on)> SetScrollsShortcutsAtOnce{0x103};

// --- other windows ---
// Things are melted without a question.
inline const WeenieCall<bool()> MeltsAtOnce{0x107};
inline const WeenieCall<void(bool on)> SetMeltsAtOnce{0x108};
inline const WeenieCall<bool()> ShowsLatencyGraph{0x109};
inline const WeenieCall<void(bool on)> SetShowsLatencyGraph{0x10A};
inline const WeenieCall<bool()> ShowsFellowsOnMap{0x10B};
inline const WeenieCall<void(bool on)> SetShowsFellowsOnMap{0x10C};
inline const WeenieCall<bool()> ShowsPets{0x10D};
inline const WeenieCall<void(bool on)> SetShowsPets{0x10E};
// On one page instead of several.
inline const WeenieCall<bool()> ExaminesOnOnePage{0x10F};
inline const WeenieCall<void(bool on)> SetExaminesOnOnePage{0x110};

// --- chat: windows have numbers from 1 on, and channels are rows of the page or bits ---
inline const WeenieCall<bool(uint32_t window, uint32_t channels)> SetChannelFilter{0x83};
inline const WeenieCall<bool(uint32_t window, uint32_t channel)> SetWindowChannel{0x117};
inline const WeenieCall<bool(uint32_t window, float opacity)> SetWindowOpacity{0x118};
inline const WeenieCall<bool(uint32_t channel, uint32_t size)> SetChannelFontSize{0x115};
inline const WeenieCall<bool(uint32_t channel, uint32_t color)> SetChannelColor{0x116};
inline const WeenieCall<bool(uint32_t channel, bool popsUp)> SetChannelPopup{0x119};

}  // namespace weenie_call
