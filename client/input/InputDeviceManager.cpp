/*
 * Switches mouse look and text focus, and reports both modes with the active window to the State
 * listeners. A switch to the value already set does nothing; otherwise the value is stored, the
 * subclass's hook runs, and the listeners hear last.
 */
#include "client/input/InputDeviceManager.h"

void InputDeviceManager::SetMouseLook(bool on) {
    if (isMouseLook == on) return;
    isMouseLook = on;
    OnMouseLookChanged(on);
    if (on) {
        // Centred only after the hook has run, so the hook still finds the old cursor position.
        const platform::Size size = GetBackBufferSize();
        cursor = {size.width / 2, size.height / 2};
    }
    TellState(activeWindow);
}

void InputDeviceManager::SetTextFocus(const void* entry) {
    if (textFocus == entry) return;
    textFocus = entry;
    OnTextFocusChanged(entry);
    TellState(activeWindow);
}

void InputDeviceManager::TellState(platform::Window window) {
    activeWindow = window;
    const uint32_t state =
        (textFocus ? input_state::TextFocus : input_state::NoTextFocus) | (isMouseLook ? input_state::MouseLook : 0);
    listeners.Tell(input_interest::State, [&](InputListener& listener) {
        listener.OnInputStateChange(window, state);
        return true;
    });
}
