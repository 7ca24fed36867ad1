// The keyboard and the mouse. All keyboards that are plugged in count as one, and so do all mice: that is how desktops
// hand them on.

#include "platform/Clock.h"
#include "platform/input/DeviceBuffer.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"

namespace platform {

namespace {

using Take = void (*)(DeviceBuffer& buffer, const InputEvent& event);

// The scan code is itself the offset into the device's state, so an event with scan code 0 has no
// place to go. Auto-repeat is dropped, so that a key held down counts as one press until it is
// released.
void TakeFromKeyboard(DeviceBuffer& buffer, const InputEvent& event) {
    if (event.kind != InputEvent::Kind::Key || event.repeat || event.scanCode == 0) return;
    buffer.Set(event.scanCode, event.down ? DeviceEvent::Down : 0, event.time);
}

void TakeFromMouse(DeviceBuffer& buffer, const InputEvent& event) {
    switch (event.kind) {
        case InputEvent::Kind::MouseMove:
            // Both axes get the time of the one event they came from.
            buffer.Move(device_offset::X, event.motion.x, event.time);
            buffer.Move(device_offset::Y, event.motion.y, event.time);
            return;
        case InputEvent::Kind::MouseWheel: return buffer.Move(device_offset::Wheel, event.wheel, event.time);
        case InputEvent::Kind::MouseButton:
            return buffer.Set(device_offset::MouseButton + event.button, event.down ? DeviceEvent::Down : 0,
                              event.time);
        default: return;
    }
}

std::string KeyName(uint32_t offset) {
    // The bound is checked before the cast to eight bits, which would otherwise turn an offset
    // such as 0x11E into 0x1E and name the wrong key.
    return offset < device_offset::End ? key::NameAt(static_cast<uint8_t>(offset)) : std::string();
}

std::string MouseControlName(uint32_t offset) {
    constexpr const char* Axes[] = {"Mouse X", "Mouse Y", "Wheel"};
    constexpr const char* Buttons[] = {"Left Button", "Right Button", "Middle Button", "Button 4", "Button 5"};
    // Axes lie four bytes apart: offset 4 gives index 1, "Mouse Y", while offset 5 is no axis and
    // goes on to the buttons.
    if (offset <= device_offset::Wheel && offset % 4 == 0) return Axes[offset / 4];
    // An offset below the first button wraps round to a huge unsigned number, so the one
    // comparison below rejects both ends.
    const uint32_t button = offset - device_offset::MouseButton;
    return button < std::size(Buttons) ? Buttons[button] : "";
}

// Serves both devices: the listener feeds events through the given Take function into the buffer,
// and Poll and Read look only at that buffer.
class SystemDevice : public InputDevice {
public:
    SystemDevice(DeviceKind deviceKind, Window inWindow, bool keepsPointer, Take take)
        : kind(deviceKind), window(inWindow), takesPointer(keepsPointer) {
        // The listener may still be running on another thread when the device is gone, so it owns the buffer too.
        listener = AddInputListener([shared = buffer, take, inWindow](const InputEvent& event) {
            // Both Take functions ignore focus events, so this is where a device is lost when
            // another window comes to the front.
            if (event.kind == InputEvent::Kind::Focus && event.window != inWindow) shared->Lose(DeviceStatus::Lost);
            take(*shared, event);
        });
    }
    ~SystemDevice() override {
        Unacquire();
        RemoveInputListener(listener);
    }

    DeviceKind Kind() const override { return kind; }
    bool Acquire() override {
        // The caller has to try again once its window is in front.
        if (ForegroundWindow() != window) return false;
        buffer->Open();
        if (takesPointer) SetRelativeMouse(window, true);
        return true;
    }
    void Unacquire() override {
        if (takesPointer) SetRelativeMouse(window, false);
        buffer->Close();
    }
    DeviceStatus Poll() override { return buffer->Status(); }
    std::span<DeviceEvent> Read(std::span<DeviceEvent> room) override { return buffer->Read(room); }
    std::string ControlName(uint32_t offset) const override {
        return kind == DeviceKind::Keyboard ? KeyName(offset) : MouseControlName(offset);
    }

private:
    const DeviceKind kind;
    const Window window;
    const bool takesPointer;
    const std::shared_ptr<DeviceBuffer> buffer = std::make_shared<DeviceBuffer>();
    int listener = 0;
};

}  // namespace

std::unique_ptr<InputDevice> OpenKeyboard(Window window) {
    return std::make_unique<SystemDevice>(DeviceKind::Keyboard, window, false, TakeFromKeyboard);
}

// Only exclusive use switches the window to relative mouse mode while the device is acquired.
std::unique_ptr<InputDevice> OpenMouse(Window window, MouseUse use) {
    return std::make_unique<SystemDevice>(DeviceKind::Mouse, window, use == MouseUse::Exclusive, TakeFromMouse);
}

}  // namespace platform
