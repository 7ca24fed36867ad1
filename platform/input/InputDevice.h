#pragma once

// Keyboards, mice and controllers as games read them: once a frame, everything that happened since the last look, in
// order. Windows get the same input as messages; neither way takes anything from the other.
//
// A device tells nothing until it is acquired, and loses that when its window is no longer the one that the user works
// with, or when it is unplugged. It then tells the release of all that was held, and after that only its status; once
// the reason is gone it can be acquired again. Devices belong to the thread of their window.

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/win/Window.h"

namespace platform {

// Published numbers.
enum class DeviceKind : uint8_t {
    Mouse = 18,
    Keyboard = 19,
    Joystick = 20,
    Gamepad = 21,
    Driving = 22,
    Flight = 23,
    Supplemental = 28,
};

// Where controls stand in a device's data; those of a keyboard stand at their scan codes, see Keys.h.
namespace device_offset {
constexpr uint32_t X = 0;  // the six axes of a controller stand 4 apart: X, Y, Z and the turns about them
constexpr uint32_t Y = 4;
constexpr uint32_t Wheel = 8;
constexpr uint32_t MouseButton = 12;       // left, right, middle, the others
constexpr uint32_t ControllerButton = 48;  // and those that follow
constexpr uint32_t End = 256;
}  // namespace device_offset

struct DeviceEvent {
    static constexpr int32_t Down = 0x80;

    uint32_t offset;
    // Keys and buttons: Down, or 0 when let go; a key that is held tells nothing more. The mouse: how far it was moved;
    // its wheel 120 a notch, away from the user positive. Controller axes: where they stand, from -16 to 16; the middle
    // tenth is 0.
    int32_t data;
    uint32_t time;  // Ticks()
};

enum class DeviceStatus : uint8_t { Ready, NotAcquired, Lost, Unplugged };

class InputDevice {
public:
    virtual ~InputDevice() = default;

    virtual DeviceKind Kind() const = 0;
    // False while the user works with another window, or the device is not there.
    virtual bool Acquire() = 0;
    // What was not read yet is forgotten.
    virtual void Unacquire() = 0;
    // Looks at the device. Ready also as long as there is something left to read.
    virtual DeviceStatus Poll() = 0;
    // The events that found room, oldest first.
    virtual std::span<DeviceEvent> Read(std::span<DeviceEvent> room) = 0;
    // What the user calls a control, a key by what is printed on it; empty for one that the device has not.
    virtual std::string ControlName(uint32_t offset) const = 0;
};

std::unique_ptr<InputDevice> OpenKeyboard(Window window);
// An exclusive mouse, while it is acquired, keeps the pointer to itself: it can be moved on and on, and points at
// nothing.
enum class MouseUse : uint8_t { Shared, Exclusive };
std::unique_ptr<InputDevice> OpenMouse(Window window, MouseUse use);

struct ControllerInfo {
    DeviceKind kind;
    std::string name;
    std::string id;  // the same whenever it is plugged in
};
// Those that are plugged in now. False when the system cannot tell.
[[nodiscard]] bool ListControllers(std::vector<ControllerInfo>& out);
// Null when it is gone. One that is unplugged later can be acquired again when it comes back.
std::unique_ptr<InputDevice> OpenController(const ControllerInfo& controller, Window window);

}  // namespace platform
