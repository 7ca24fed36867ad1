#pragma once

// The player's own keys: three files, for keys alone, with Shift and with Control. Those of the data files stand in for
// a file that is missing or bad.

#include <cstdint>

class KeyMap;

// In this order.
enum class KeyMapKind : uint8_t { Plain, Shift, Control };
constexpr uint32_t KeyMapKinds = 3;

// In place of what was loaded before, above the default key map. False without devices.
bool LoadKeyMaps();
// Three key maps of the data files, by their keys there, as long as the player's own are not loaded again.
bool LoadPresetKeyMaps(const uint32_t (&keys)[KeyMapKinds]);
// Writes the player's files, and loads them. False, with all files and keys as before, when one cannot be written.
[[nodiscard]] bool SaveKeyMaps(const KeyMap (&maps)[KeyMapKinds]);
