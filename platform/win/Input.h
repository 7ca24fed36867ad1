#pragma once

// Input as it comes from the user: the display feeds it, and so do scripts and tests. It goes to the listeners first
// and then into the queue of the window that it belongs to, where it becomes messages.

#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "platform/win/Window.h"

namespace platform {

struct InputEvent {
    enum class Kind : uint8_t {
        MouseMove,    // point, motion
        MouseOut,     // the mouse is over no window of this program any more
        MouseButton,  // button, down, point
        MouseWheel,   // wheel, point
        Key,          // key, scanCode, down, repeat
        Text,         // text, typed or finished by an input method
        Composition,  // text and cursor; an empty text ends it
        Focus,        // the window that the desktop gave the focus to; none when another program has it
        Close,
        Moved,    // rect, on the screen
        Resized,  // rect, on the screen
        Minimized,
        Restored,
        Maximized,
        SessionEnd,
    };

    Kind kind{};
    Window window;       // top-level; none: the one at the mouse, for keys the active one
    uint32_t time = 0;   // Ticks()
    Point point;         // on the screen
    Point motion;        // as the mouse itself moved, also where the pointer cannot
    uint8_t button = 0;  // 0 left, 1 right, 2 middle, 3 and 4 the others
    bool down = false;
    bool repeat = false;
    int32_t wheel = 0;  // 120 a notch, away from the user positive
    uint32_t key = 0;
    uint8_t scanCode = 0;  // bit 7 for extended keys
    int32_t cursor = 0;
    std::u16string text;
    bool isOfKey = false;  // the text belongs to the key just before it; set on submission
    PixelRect rect;
};

// Takes input as if the user had made it. May be called from any thread.
void SubmitInput(const InputEvent& event);

// Sees all input before windows do, on the thread that submits it. Answers a number for RemoveInputListener.
int AddInputListener(std::function<void(const InputEvent&)> listener);
void RemoveInputListener(int number);

// The mouse moves without a pointer and without an end, for looking around.
void SetRelativeMouse(Window window, bool relative);

struct Composition {
    std::u16string text;
    int32_t cursor = 0;
};
// What the user's input method is composing at this moment of the message flow.
const Composition& CurrentComposition();
namespace composition_part {
constexpr uint32_t Text = 0x8;
constexpr uint32_t Cursor = 0x80;
constexpr uint32_t Result = 0x800;
}  // namespace composition_part
// Whether keys make text, as they do from the start, and where the text field is: an input method's own windows lie
// beside it.
void SetTextInput(Window window, bool on, const PixelRect& field = {});  // in the client area
// By their scan codes: from the press of such a key on, keys make text again, until SetTextInput says otherwise. So
// nothing is lost that the user types behind it before the program hears of it.
void SetTextKeys(std::span<const uint8_t> scanCodes);

}  // namespace platform
