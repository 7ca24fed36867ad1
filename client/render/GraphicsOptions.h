#pragma once

// What the player chooses about the picture's quality: each option by itself, or one of five presets for most of them.
// Which preset the options come to is kept in the preferences file; 0 is none of them.

#include <cstdint>

namespace graphics_options {

constexpr uint32_t Presets = 5;

// Makes them known to the preferences, and follows the preset that the file names.
void Register();
// The options' listeners are told of what changes, which counts as saved. A number that is no preset only tells them.
void ApplyPreset(uint32_t preset);
// The first preset that the options have all values of.
uint32_t FindPreset();
// False when there is no file, or it cannot be written.
bool StorePreset();

}  // namespace graphics_options
