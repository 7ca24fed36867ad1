// Which window is active, has the focus and has the mouse. One window of a thread is active, or none while the user
// works with another program; the focus is in the active window.

#include <utility>

#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// Follows parents, not owners. A window lies within itself.
bool IsWithin(const WindowData& window, const WindowData& around) {
    return &window == &around || (window.parent && IsWithin(*window.parent, around));
}

bool IsEnabledAll(const WindowData& window) {
    return !window.Has(style::Disabled) && (!window.parent || IsEnabledAll(*window.parent));
}

// The flag changes first, so procedures called here see the new state. They may open or close
// windows, hence the loop over a copy of the list.
void TellApp(WindowThread& thread, bool inFront) {
    thread.isForeground = inFront;
    for (const WindowRef& top : std::vector(thread.topLevels))
        CallProc(*top, message::ActivateApp, inFront);
}

void TellActivate(const WindowRef& window, ActivateKind how, Window other) {
    const bool minimized = window->Has(style::Minimized);
    CallProc(*window, message::Activate, Words(static_cast<int32_t>(how), minimized),
             static_cast<intptr_t>(other.Number()));
}

// `thread.focus` is set before anyone is told. The procedure that gets KillFocus or SetFocus may
// move the focus again, so each later step checks that `now` still holds it. A null `to` leaves
// the thread without focus.
void MoveFocus(WindowThread& thread, const WindowRef& to) {
    const Window before = thread.focus;
    const Window now = to ? to->handle : Window{};
    if (before == now) return;
    thread.focus = now;
    before.Send(message::KillFocus, now.Number());
    if (to && thread.focus == now) CallProc(*to, message::SetFocus, before.Number());
    if (to && thread.focus == now) MarkDefaultButton(to);
}

// Who becomes active when a window goes: its owner, else the topmost that can.
WindowRef NextActive(const WindowData& leaving) {
    const auto fits = [&](const WindowRef& window) {
        return window && window.get() != &leaving && window->isAlive && !window->isDestroying &&
               window->Has(style::Visible) && !window->Has(style::Disabled) && !window->Has(style::Minimized) &&
               !(window->exStyle & ex_style::NoActivate);
    };
    const WindowRef owner = FindWindow(leaving.owner);
    // The owner is taken only from the same thread, since activation works on the state of one
    // thread.
    if (fits(owner) && owner->thread == leaving.thread) return owner;
    for (const WindowRef& window : leaving.thread->topLevels) {
        if (fits(window)) return window;
    }
    return nullptr;
}

}  // namespace

// Tells the old window first, then the application, then the new window. The focus is not moved
// here; the old window's is kept in its `lastFocus`. If the window is already active but its
// thread is in the background, the first step is skipped and the window is told again.
void ActivateWindow(const WindowRef& window, ActivateKind how) {
    WindowThread& thread = *window->thread;
    if (thread.active == window->handle && thread.isForeground) return;
    const WindowRef before = FindWindow(thread.active);
    if (before && before != window) {
        // Noted before the message goes out, because the procedure may move the focus.
        before->lastFocus = thread.focus;
        thread.active = {};
        TellActivate(before, ActivateKind::Inactive, window->handle);
    }
    // The old window's procedure may have destroyed this one. No window of the thread is made
    // active here then.
    if (!window->isAlive) return;
    SetKeyTarget(window->thread);
    if (!thread.isForeground) TellApp(thread, true);
    thread.active = window->handle;
    Screen::Get().Raise(window->handle);
    TellActivate(window, how, before ? before->handle : Window{});
}

// Mirrors ActivateWindow: the window hears of it first, then the application, and the focus goes
// last. `lastFocus` has to be noted before MoveFocus clears the focus.
void DeactivateThread(WindowThread& thread) {
    if (!thread.isForeground) return;
    if (const WindowRef active = FindWindow(thread.active)) {
        active->lastFocus = thread.focus;
        thread.active = {};
        TellActivate(active, ActivateKind::Inactive, {});
    }
    TellApp(thread, false);
    MoveFocus(thread, nullptr);
}

void GiveFocus(const WindowRef& window) {
    if (!IsEnabledAll(*window)) return;
    WindowThread& thread = *window->thread;
    const WindowRef top = window->Top().shared_from_this();
    if (thread.active != top->handle) {
        // Noted even if the top window cannot be activated now. The focus then stays where it is,
        // and only this wish is kept.
        top->lastFocus = window->handle;
        if (top->ShowsAll()) ActivateWindow(top, ActivateKind::Active);
    }
    // Activation has run window procedures, so the window may be gone or another one active by
    // now.
    if (window->isAlive && thread.active == top->handle) MoveFocus(thread, window);
}

// For a window that goes away: gives up capture, hover, activation and focus, in this order. Focus
// and capture are looked up first, before messages can change them.
void LeaveWindow(WindowData& window) {
    WindowThread& thread = *window.thread;
    const WindowRef focus = FindWindow(thread.focus);
    const WindowRef capture = FindWindow(thread.capture);
    if (capture && IsWithin(*capture, window)) ReleaseCapture();
    // The mouse may be elsewhere when the window comes back.
    if (thread.hovered == window.handle) std::exchange(thread.hovered, {}).Post(message::MouseLeave);
    if (thread.active == window.handle) {
        // ActivateWindow finds the leaving window still active, so it notes its focus and tells it
        // Inactive itself. The steps below are for the case that no other window can take over.
        if (const WindowRef next = NextActive(window)) return ActivateWindow(next, ActivateKind::Active);
        window.lastFocus = thread.focus;
        thread.active = {};
        TellActivate(window.shared_from_this(), ActivateKind::Inactive, {});
    }
    if (focus && IsWithin(*focus, window)) {
        // A parent that is being destroyed too cannot take the focus, so the thread is left
        // without any.
        const bool parentTakesIt = window.parent && !window.parent->isDestroying;
        MoveFocus(thread, parentTakesIt ? window.parent->shared_from_this() : nullptr);
    }
}

// Returns the window that had the focus before, also when this one cannot take it.
Window Window::Focus() const {
    const Window before = FocusWindow();
    if (const WindowRef window = FindWindow(*this)) GiveFocus(window);
    return before;
}

bool Window::Activate() const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    ActivateWindow(window->Top().shared_from_this(), ActivateKind::Active);
    return true;
}

// The new holder is in place before the old one hears of it and gets the new one's number.
// Capturing twice for the same window sends nothing.
Window Window::Capture() const {
    WindowThread& thread = WindowThread::Current();
    const Window before = std::exchange(thread.capture, *this);
    if (before != *this) before.Send(message::CaptureChanged, 0, static_cast<intptr_t>(number));
    return before;
}

void ReleaseCapture() {
    // An empty window as holder means that none has the mouse; the former one gets CaptureChanged
    // with the empty window's number.
    Window{}.Capture();
}

void Window::TrackLeave() const {
    WindowThread& thread = WindowThread::Current();
    thread.hovered = *this;
    // If the mouse is outside already, the message is posted at once and the tracking ends.
    if (WindowAt(CursorPosition()) != *this) {
        thread.hovered = {};
        Post(message::MouseLeave);
    }
}

Window FocusWindow() {
    return WindowThread::Current().focus;
}

Window CaptureWindow() {
    return WindowThread::Current().capture;
}

Window ActiveWindow() {
    return WindowThread::Current().active;
}

Window ForegroundWindow() {
    const WindowThread& thread = WindowThread::Current();
    // `active` can be set while the thread is in the background, so the flag decides.
    return thread.isForeground ? thread.active : Window{};
}

}  // namespace platform
