#pragma once

// What the input side tells the rest of the client: who listens, where the cursor is, and the two modes in which the
// same keys and mouse mean something else. DirectInputManager brings it to life with devices.

#include "client/input/InputListener.h"

class InputDeviceManager {
public:
    virtual ~InputDeviceManager() = default;

    void AddListener(InputListener& listener, uint32_t interests) { listeners.Add(listener, interests); }
    void RemoveListener(InputListener& listener, uint32_t interests) { listeners.Remove(listener, interests); }

    // In the client area. The interface sets it from the cursor actions.
    int32_t GetCursorX() const { return cursor.x; }
    int32_t GetCursorY() const { return cursor.y; }
    void SetCursorX(int32_t x) { cursor.x = x; }
    void SetCursorY(int32_t y) { cursor.y = y; }

    // The mouse turns the view; there is no cursor, and afterwards it is where it was.
    bool IsMouseLook() const { return isMouseLook; }
    void SetMouseLook(bool on);

    // Keys write in this text entry, whatever it is, until it is null.
    const void* GetTextFocus() const { return textFocus; }
    void SetTextFocus(const void* entry);

    // Null while the player works with another program.
    platform::Window GetActiveWindow() const { return activeWindow; }

protected:
    virtual platform::Size GetBackBufferSize() const = 0;
    virtual void OnMouseLookChanged(bool on) = 0;
    virtual void OnTextFocusChanged(const void* entry) = 0;

    void TellState(platform::Window window);

    InputListeners listeners;
    platform::Point cursor;

private:
    platform::Window activeWindow;
    const void* textFocus = nullptr;
    bool isMouseLook = false;
};
