/*
 * Takes input events, notes them in a state shared by the whole process, shows them to the
 * listeners and posts them to the window thread concerned. The mutex guards the listeners, the key
 * target and the cursor, while mouse position and keys are atomics that are read without it. Focus
 * and session end go to all window threads, other events to one at most.
 */
#include "platform/win/Input.h"

#include <atomic>
#include <map>
#include <mutex>
#include <utility>

#include "platform/Clock.h"
#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

using Listeners = std::map<int, std::function<void(const InputEvent&)>>;

struct InputState {
    std::mutex mutex;
    // Changes go into a copy that then takes this place, so a submission under way keeps walking
    // the map it took.
    std::shared_ptr<const Listeners> listeners = std::make_shared<Listeners>();  // replaced as a whole
    int lastListener = 0;
    std::shared_ptr<WindowThread> keyTarget;  // whose window the user works with

    std::atomic<int32_t> mouseX{0};
    std::atomic<int32_t> mouseY{0};
    std::array<std::atomic<bool>, 256> keys{};
    // The cursor shows while this is 0 or more.
    int cursorCount = 0;
    DrawHandle cursor;
};

InputState& State() {
    // Never destroyed, so threads that still run while the program exits find it intact.
    static InputState* const state = new InputState;
    return *state;
}

bool IsMouse(InputEvent::Kind kind) {
    using Kind = InputEvent::Kind;
    return kind == Kind::MouseMove || kind == Kind::MouseButton || kind == Kind::MouseWheel;
}

void Remember(const InputEvent& event) {
    // Button 2 sets key 4, and buttons 3 and 4 set keys 5 and 6.
    constexpr uint32_t Buttons[] = {1, 2, 4, 5, 6};  // keys of the same name
    InputState& state = State();
    if (IsMouse(event.kind)) {
        state.mouseX = event.point.x;
        state.mouseY = event.point.y;
    }
    if (event.kind == InputEvent::Kind::Key && event.key < 256) state.keys[event.key] = event.down;
    if (event.kind == InputEvent::Kind::MouseButton && event.button < std::size(Buttons)) {
        state.keys[Buttons[event.button]] = event.down;
    }
}

// A mouse event without a window goes by what lies at its point. If that finds nothing either, the
// key target's thread gets it; the answer is null when there is none.
std::shared_ptr<WindowThread> ThreadFor(const InputEvent& event) {
    Window window = event.window;
    if (!window && IsMouse(event.kind)) window = Screen::Get().At(event.point);
    if (const WindowRef data = FindWindow(window)) return data->thread;
    const std::lock_guard lock(State().mutex);
    return State().keyTarget;
}

// The desktop tells the window that has the focus now; every other thread learns that its own have not.
void SubmitFocus(const InputEvent& event) {
    const WindowRef window = FindWindow(event.window);
    if (window) SetKeyTarget(window->thread);
    InputEvent lost = event;
    lost.window = {};
    // A thread that gets the event without a window deactivates itself in TranslateWindow.
    for (const auto& thread : WindowThread::All())
        thread->PostInput(window && window->thread == thread ? event : lost);
}

}  // namespace

void SetKeyTarget(const std::shared_ptr<WindowThread>& thread) {
    const std::lock_guard lock(State().mutex);
    State().keyTarget = thread;
}

void SubmitInput(const InputEvent& submitted) {
    InputEvent event = submitted;
    if (event.time == 0) event.time = Ticks();
    Remember(event);
    std::shared_ptr<const Listeners> listeners;
    {
        const std::lock_guard lock(State().mutex);
        // The lock ends before the listeners run, so that they may add or remove listeners
        // themselves. One that is removed meanwhile can still see this event.
        listeners = State().listeners;
    }
    for (const auto& entry : *listeners)
        entry.second(event);
    if (event.kind == InputEvent::Kind::Focus) return SubmitFocus(event);
    if (event.kind == InputEvent::Kind::SessionEnd) {
        for (const auto& thread : WindowThread::All())
            thread->PostInput(event);
        return;
    }
    if (const auto thread = ThreadFor(event)) thread->PostInput(event);
}

int AddInputListener(std::function<void(const InputEvent&)> listener) {
    const std::lock_guard lock(State().mutex);
    auto listeners = std::make_shared<Listeners>(*State().listeners);
    listeners->emplace(++State().lastListener, std::move(listener));
    State().listeners = std::move(listeners);
    return State().lastListener;
}

void RemoveInputListener(int number) {
    const std::lock_guard lock(State().mutex);
    auto listeners = std::make_shared<Listeners>(*State().listeners);
    listeners->erase(number);
    State().listeners = std::move(listeners);
}

bool key::IsDownNow(uint32_t key) {
    return key < 256 && State().keys[key];
}

Point CursorPosition() {
    return {State().mouseX, State().mouseY};
}

void SetCursorPosition(Point screen) {
    // Stored at once, so that CursorPosition answers the new place without waiting for a mouse
    // event.
    State().mouseX = screen.x;
    State().mouseY = screen.y;
    Screen::Get().MovePointer(screen);
}

DrawHandle SetCursor(DrawHandle cursor) {
    const std::lock_guard lock(State().mutex);
    const DrawHandle before = std::exchange(State().cursor, cursor);
    // The mutex is held during this call, so the screen must not call back into a function here
    // that locks it. A hidden cursor is remembered and appears with ShowCursor.
    if (before != cursor) Screen::Get().SetCursorShape(State().cursorCount >= 0 ? cursor : DrawHandle{});
    return before;
}

int ShowCursor(bool show) {
    const std::lock_guard lock(State().mutex);
    // Calls add up: after two that hide, from 0 to -2, it takes two that show to bring the cursor
    // back.
    State().cursorCount += show ? 1 : -1;
    Screen::Get().SetCursorShape(State().cursorCount >= 0 ? State().cursor : DrawHandle{});
    return State().cursorCount;
}

void SetRelativeMouse(Window window, bool relative) {
    Screen::Get().SetRelativeMouse(relative ? window : Window{});
}

const Composition& CurrentComposition() {
    return WindowThread::Current().composition;
}

void SetTextInput(Window window, bool on, const PixelRect& field) {
    Screen::Get().SetTextWish({window, on, field});
}

void SetTextKeys(std::span<const uint8_t> scanCodes) {
    Screen::Get().SetTextKeys(scanCodes);
}

}  // namespace platform
