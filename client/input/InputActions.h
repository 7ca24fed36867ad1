#pragma once

// The actions that the program itself knows. All others are data: the action map says what they do.

#include <cstdint>

namespace input_action {
constexpr uint32_t CursorX = 0x40000001;
constexpr uint32_t CursorY = 0x40000002;
constexpr bool IsOfCursor(uint32_t action) {
    return action == CursorX || action == CursorY;
}
constexpr uint32_t FirstClick = 0x40000004;  // the three mouse buttons
constexpr uint32_t LastClick = 0x40000006;
constexpr uint32_t ClickToDoubleClick = 3;  // added to a click
constexpr uint32_t FirstTextAction = 0x4000000D;
constexpr uint32_t LastTextAction = 0x4000001C;
constexpr uint32_t LoneTextAction = 0x4000001E;
constexpr uint32_t NotifiedMotions[] = {0x40000024, 0x40000025};
constexpr uint32_t Latched = 0x40000027;  // goes on until another motion ends it
constexpr uint32_t EndsLatched[] = {0x40000020, 0x40000021, 0x400000A3};
// Work while the help window is open.
constexpr uint32_t FirstHelp = 0x400000BB;
constexpr uint32_t LastHelp = 0x400000BC;
}  // namespace input_action
