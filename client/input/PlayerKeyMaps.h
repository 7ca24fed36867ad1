#pragma once

// The player's own keys: three files, for keys alone, with Shift and with Control. Those of the data files stand in for
// a file that is missing or bad.

// In place of what was loaded before, above the default key map. False without devices.
bool LoadKeyMaps();
