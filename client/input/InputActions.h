#pragma once

// The actions that the program itself knows. All others are data: the action map says what they do.

#include <cstdint>

#include "core/ids/Actions.h"

namespace input_action {
constexpr bool IsOfCursor(uint32_t action) {
    return action == action::CURSOR_X || action == action::CURSOR_Y;
}
constexpr uint32_t FirstClick = action::CLICK_LEFT;  // the three mouse buttons
constexpr uint32_t LastClick = action::CLICK_MIDDLE;
constexpr uint32_t ClickToDoubleClick = 3;  // added to a click
constexpr uint32_t FirstTextAction = 0x4000000D;
constexpr uint32_t LastTextAction = action::END;
constexpr uint32_t LoneTextAction = action::CANCEL;
constexpr uint32_t NotifiedMotions[] = {action::TURN_LEFT, action::TURN_RIGHT};
constexpr uint32_t Latched = action::MOVE_ON;  // goes on until another motion ends it
constexpr uint32_t EndsLatched[] = {action::MOVE_FORWARD, action::MOVE_BACKWARD, 0x400000A3};
// Work while the help window is open.
constexpr uint32_t FirstHelp = action::HELP;
constexpr uint32_t LastHelp = 0x400000BC;
}  // namespace input_action
