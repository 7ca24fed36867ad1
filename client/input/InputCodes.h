#pragma once

// Every key, button and axis by one number, whichever device it is on. Key maps hold these numbers and the player's
// files their names, so both are published ones.
//
// Shift and Control make layers of keys. A binding wants a set of them held; in such a set each Shift and each Control
// has a bit.

#include <cstdint>
#include <string_view>

#include "core/PString.h"
#include "platform/input/InputDevice.h"

namespace input_code {
constexpr uint32_t Key = 0x81000400;  // and the key's scan code
constexpr uint32_t Return = Key + 0x1C;
constexpr uint32_t LeftControl = Key + 0x1D;
constexpr uint32_t LeftShift = Key + 0x2A;
constexpr uint32_t RightShift = Key + 0x36;
constexpr uint32_t LeftAlt = Key + 0x38;
constexpr uint32_t RightControl = Key + 0x9D;
constexpr uint32_t MouseX = 0x82000300;
constexpr uint32_t MouseY = 0x82000304;
constexpr uint32_t MouseWheel = 0x82000308;
constexpr uint32_t MouseButton = 0x8200040C;  // and the button's number
constexpr uint32_t ScrollUp = 0xFF004704;     // the wheel, as a button for each way
constexpr uint32_t ScrollDown = 0xFF004705;
constexpr uint32_t ControllerButton = 0xFF004400;  // and the button's number
constexpr uint32_t ControllerAxis = 0xFF00C201;
constexpr uint32_t ControllerAxisStep = 0x8000;
}  // namespace input_code

// 0 and the empty text when there is none. Names are met exactly.
uint32_t InputCodeByName(std::string_view name);
PString InputNameByCode(uint32_t code);

// The code of a control of a device. One that has no code keeps its offset.
uint32_t InputCodeOf(platform::DeviceKind device, uint32_t offset, bool areButtonsSwapped);

struct ControlPlace {
    platform::DeviceKind device;  // for all controllers, Joystick
    uint32_t offset;
};
// Where a code's control is. False for a code that no device tells.
bool FindControl(uint32_t code, ControlPlace& out);

// 0 for every other key.
uint32_t ModifierBitOf(uint32_t code);
// The key of the lowest bit; 0 for none.
uint32_t ModifierCodeOf(uint32_t bits);
