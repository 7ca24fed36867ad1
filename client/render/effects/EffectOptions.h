#pragma once

// What the player chooses about the effects of things: how much blood is seen, of which colour, and whether steps raise
// dust. How much may be offered depends on the language of the installed texts.

#include <cstdint>

struct OptionRow;

namespace effect_options {

// Makes them known to the preferences, once those texts are loaded. False while they are not.
bool Declare();

}  // namespace effect_options

// Of an option that is on or off; without preferences, its default.
bool IsEffectWanted(const OptionRow& row);
// Of an effect that shows blood, from that amount on, and of that hue; 0 is any. One that shows none is always wanted.
bool IsGoreWanted(uint32_t leastAmount, uint32_t hue);
