// How input becomes messages. This happens when its turn in the queue comes, because only then it is known what lies
// under the mouse and who has the focus.

#include <cstdlib>
#include <utility>

#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

constexpr uint32_t ButtonKeys[] = {1, 2, 4};
// Taken from a client mouse message, this gives the one for the same action outside the client
// area.
constexpr uint32_t NcOffset = message::MouseMove - message::NcMouseMove;

uint32_t HeldMouseKeys(const std::array<bool, 256>& keys) {
    uint32_t held = 0;
    if (keys[1]) held |= mouse_key::Left;
    if (keys[2]) held |= mouse_key::Right;
    if (keys[4]) held |= mouse_key::Middle;
    if (keys[key::Shift]) held |= mouse_key::Shift;
    if (keys[key::Control]) held |= mouse_key::Control;
    return held;
}

PixelRect OuterOnScreen(const WindowData& window) {
    // A child's rectangle counts from its parent's client area, and that from the parent's outer
    // corner. With a top-level window at 100,100, its client area at 8,30 and a child at 10,10,
    // the child lies at 118,140.
    if (!window.parent) return window.rect;
    const WindowData& parent = *window.parent;
    return window.rect + OuterOnScreen(parent).Corner() + parent.client.Corner();
}

// The lowest window of a tree that takes the mouse there. Disabled and transparent ones leave it to what lies behind
// them.
WindowRef FindUnder(const WindowRef& window, Point screen, HitTest& hit) {
    const PixelRect outer = OuterOnScreen(*window);
    if (!window->Has(style::Visible) || window->Has(style::Disabled) || !outer.Contains(screen)) return nullptr;
    // Children are only looked for within the client area, so a part of a child that sticks out of
    // it takes no mouse.
    if ((window->client + outer.Corner()).Contains(screen)) {
        // Walks a copy, because the hit test runs window procedures, and these may change the list
        // of children.
        for (const WindowRef& child : std::vector(window->children)) {
            if (WindowRef under = FindUnder(child, screen, hit)) return under;
        }
    }
    // Each window asked overwrites the hit, but the search ends with the first one that accepts,
    // so the caller gets the answer of the window returned.
    hit = static_cast<HitTest>(CallProc(*window, message::NcHitTest, 0, Words(screen.x, screen.y)));
    return hit == HitTest::Transparent || !window->isAlive ? nullptr : window;
}

// The window that keeps a disabled one from being used.
WindowRef Blocking(const WindowRef& disabled) {
    for (const WindowRef& other : disabled->thread->topLevels) {
        // An owned window may itself be disabled by one that it owns, so this follows the chain to
        // its enabled end.
        if (other->owner == disabled->handle && other->Has(style::Visible))
            return other->Has(style::Disabled) ? Blocking(other) : other;
    }
    return nullptr;
}

Message MessageOf(const InputEvent& event, Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    return {window, message, wParam, lParam, event.time, event.point};
}

}  // namespace

Window WindowAt(Point screen) {
    HitTest hit{};
    const WindowRef top = FindWindow(Screen::Get().At(screen));
    // Only windows of the shared thread are searched; a point over another thread's window answers
    // none.
    if (!top || top->thread != WindowThread::Shared()) return {};
    const WindowRef under = FindUnder(top, screen, hit);
    return under ? under->handle : Window{};
}

// True means that out holds a message to deliver. False means that the event was dropped or that
// its effects already took place here through direct calls and posts.
bool WindowThread::Translate(const InputEvent& event, Message& out) {
    using Kind = InputEvent::Kind;
    switch (event.kind) {
        case Kind::MouseMove:
        case Kind::MouseButton:
        case Kind::MouseWheel: return TranslateMouse(event, out);
        case Kind::MouseOut: Hover(nullptr); return false;
        case Kind::Key: return TranslateKey(event, out);
        case Kind::Text:
        case Kind::Composition: return TranslateText(event, out);
        default: return TranslateWindow(event, out);
    }
}

void WindowThread::Hover(const WindowRef& target) {
    // Does nothing while the mouse stays on the window noted or when none is noted. It never notes
    // the new target itself.
    if (!hovered || (target && target->handle == hovered)) return;
    std::exchange(hovered, Window{}).Post(message::MouseLeave);
}

void WindowThread::TellCursor(const WindowRef& target, HitTest hit, uint32_t message) {
    CallProc(*target, message::SetCursor, target->handle.Number(),
             Words(static_cast<int32_t>(hit), static_cast<int32_t>(message)));
}

// Answers whether the press still reaches the window, which is separate from whether it activates:
// with NoAndEat neither happens, with No the press goes through alone. If the top-level window is
// already active in the foreground, the window is not asked.
bool WindowThread::PressActivates(const WindowRef& target, HitTest hit, uint32_t message) {
    const WindowRef top = target->Top().shared_from_this();
    if (active == top->handle && isForeground) return true;
    const auto answer =
        static_cast<MouseActivation>(CallProc(*target, message::MouseActivate, top->handle.Number(),
                                              Words(static_cast<int32_t>(hit), static_cast<int32_t>(message))));
    const bool activates = answer != MouseActivation::No && answer != MouseActivation::NoAndEat;
    if (activates && top->isAlive && !(top->exStyle & ex_style::NoActivate)) ActivateWindow(top, ActivateKind::ByClick);
    return answer != MouseActivation::ActivateAndEat && answer != MouseActivation::NoAndEat;
}

bool WindowThread::TranslateMouse(const InputEvent& event, Message& out) {
    const bool isButton = event.kind == InputEvent::Kind::MouseButton;
    if (isButton && event.button >= std::size(ButtonKeys)) return false;
    // Noted before the returns below, so that a release over a disabled or foreign window does not
    // leave the button held.
    if (isButton) keys[ButtonKeys[event.button]] = event.down;
    messagePoint = event.point;

    // Stays so under capture: the captured window gets client coordinates wherever the mouse is,
    // and no hit test is made.
    HitTest hit = HitTest::Client;
    WindowRef target = FindWindow(capture);
    const bool isCaptured = target != nullptr;
    if (!isCaptured) {
        const WindowRef top = FindWindow(event.window ? event.window : Screen::Get().At(event.point));
        if (!top || top->thread.get() != this) return false;
        if (top->Has(style::Disabled)) {
            const WindowRef blocking = Blocking(top);
            // A press on a window that is disabled by its dialog brings that dialog forward
            // instead.
            if (isButton && event.down && blocking) ActivateWindow(blocking, ActivateKind::ByClick);
            Hover(nullptr);
            return false;
        }
        target = FindUnder(top, event.point, hit);
        Hover(target);
        if (!target) return false;
    }

    uint32_t message = message::MouseMove;
    if (event.kind == InputEvent::Kind::MouseWheel) message = message::MouseWheel;
    // Each button has three messages in a row: down, up, double click. Releasing button 2 thus
    // gives LeftDown + 7, and adding 2 to a press further down makes it a double click.
    if (isButton) message = message::LeftDown + 3u * event.button + (event.down ? 0 : 1);
    if (isButton && event.down) {
        if (!isCaptured && !PressActivates(target, hit, message)) return false;
        const DisplayMetrics& metrics = GetDisplayMetrics();
        const Point way = event.point - lastPress.point;
        const bool isSecond = lastPress.window == target->handle && lastPress.message == message &&
                              event.time - lastPress.time <= metrics.doubleClickTime &&
                              std::abs(way.x) <= metrics.doubleClick.width / 2 &&
                              std::abs(way.y) <= metrics.doubleClick.height / 2;
        // A second press clears the window, so a third quick one counts as a first again rather
        // than as another double click. The distance is measured to either side: a width of 4
        // allows 2 pixels left or right.
        lastPress = {isSecond ? Window{} : target->handle, event.point, message, event.time};
        if (isSecond && (target->kind->style & class_style::DoubleClicks)) message += 2;
    }
    if (!isCaptured && message != message::MouseWheel) TellCursor(target, hit, message);
    // The calls above run window procedures, which may have destroyed the target.
    if (!target->isAlive) return false;

    const uint32_t held = HeldMouseKeys(keys);
    if (message == message::MouseWheel) {
        // The wheel message carries screen coordinates even over the client area, unlike the other
        // client messages.
        out = MessageOf(event, target->handle, message, Words(static_cast<int32_t>(held), event.wheel),
                        Words(event.point.x, event.point.y));
    } else if (hit == HitTest::Client) {
        const Point client = target->handle.FromScreen(event.point);
        out = MessageOf(event, target->handle, message, held, Words(client.x, client.y));
    } else {
        out = MessageOf(event, target->handle, message - NcOffset, static_cast<uintptr_t>(hit),
                        Words(event.point.x, event.point.y));
    }
    return true;
}

bool WindowThread::TranslateKey(const InputEvent& event, Message& out) {
    if (event.key >= keys.size()) return false;
    // Noted even if no window takes the key, so that the table stays right for later messages.
    keys[event.key] = event.down;
    const Window target = focus ? focus : active;
    if (!target || event.key == 0) return false;
    // Control and Alt together type characters on many keyboards, so they do not make a system
    // key.
    const bool alt = keys[key::Alt] && !keys[key::Control];
    const bool isSystem = alt || event.key == key::Alt || event.key == key::F10 || !focus;
    const uint32_t message = (isSystem ? message::SysKeyDown : message::KeyDown) + (event.down ? 0 : 1);
    // The low seven bits of the scan code go to bit 16 and up, its bit 7 to bit 24. A first press
    // with scan code 0x9C gives 0x011C0001, its release without Alt 0xC11C0001.
    uint32_t data = 1 | (event.scanCode & 0x7Fu) << 16 | (event.scanCode & 0x80u) << 17;
    if (alt) data |= 1u << 29;
    if (event.repeat || !event.down) data |= 1u << 30;
    if (!event.down) data |= 1u << 31;
    // Each press starts unmarked. TranslateMessage sets the mark if the program passes the message
    // to it, and TranslateText drops the key's text without it.
    if (event.down) keyWasTranslated = false;
    out = MessageOf(event, target, message, event.key, static_cast<intptr_t>(data));
    // The place of the last mouse event this thread has handled, since key events need not carry
    // one.
    out.point = messagePoint;
    return true;
}

bool WindowThread::TranslateText(const InputEvent& event, Message& out) {
    const WindowRef target = FindWindow(focus);
    if (!target) return false;
    FollowLayout(*target, event.text);
    if (event.kind == InputEvent::Kind::Composition) {
        const bool wasComposing = !composition.text.empty();
        // Set before the calls, because window procedures read it through CurrentComposition while
        // they run.
        composition = {event.text, event.cursor};
        if (!wasComposing && !event.text.empty()) CallProc(*target, message::ImeStartComposition);
        CallProc(*target, message::ImeComposition, 0, composition_part::Text | composition_part::Cursor);
        if (wasComposing && event.text.empty()) CallProc(*target, message::ImeEndComposition);
        return false;
    }
    if (!event.isOfKey) {  // an input method has finished it
        // The finished text can be read only during this one call and is cleared right after it.
        composition = {event.text, static_cast<int32_t>(event.text.size())};
        CallProc(*target, message::ImeComposition, 0, composition_part::Result);
        composition = {};
        return false;
    }
    const bool isCommand =
        keys[key::Control] != keys[key::Alt];  // both together are a key of its own on many keyboards
    if (!keyWasTranslated || isCommand || event.text.empty()) return false;
    PostCharacters(*target, event.text);
    // Takes the first character back from the queue as the answer to this event. Of "ab", the "a"
    // is delivered now and the "b" waits at the front.
    return NextPosted(out, {{}, message::Char, message::Char}, true);
}

void WindowThread::FollowLayout(WindowData& target, std::u16string_view text) {
    // The layout changes only if the present one cannot write the text, and the window hears of it
    // before the characters arrive.
    const KeyboardLayout before = std::exchange(layout, LayoutThatWrote(text, layout));
    if (before != layout) CallProc(target, message::InputLanguageChange, layout.codePage, layout.language);
}

// Characters go before everything that waits.
void WindowThread::PostCharacters(const WindowData& target, std::u16string_view text) {
    const std::lock_guard lock(arrivals.mutex);
    // Backwards, since each one is put at the very front: for "ab" first "b", then "a", which
    // leaves "a" ahead.
    for (auto unit = text.rbegin(); unit != text.rend(); ++unit) {
        arrivals.posted.push_front({{target.handle, message::Char, *unit, 1, messageTime, messagePoint}, nullptr});
    }
}

// Makes characters only for keys whose character follows from the key itself: a few control keys,
// Control with a letter, and letters and digits as system keys. Other text comes with the Text
// event, which needs the mark set here.
bool TranslateMessage(const Message& message) {
    const bool isSystem = message.message == message::SysKeyDown;
    if (!isSystem && message.message != message::KeyDown) return false;
    WindowThread& thread = WindowThread::Current();
    thread.keyWasTranslated = true;
    const auto pressed = static_cast<uint32_t>(message.wParam);
    const bool isLetter = (pressed >= 'A' && pressed <= 'Z') || (pressed >= '0' && pressed <= '9');
    uint32_t character = 0;
    switch (pressed) {
        case key::Back: character = 8; break;
        case key::Tab: character = 9; break;
        case key::Return: character = key::IsDown(key::Control) ? 10 : 13; break;
        case key::Escape: character = 27; break;
        case key::Space: character = isSystem ? ' ' : 0; break;
        default: break;
    }
    // Menu letters come in lower case whatever Shift says: Alt with F gives "f", and digits stay
    // as they are.
    if (isSystem && isLetter) character = pressed >= 'A' ? pressed - 'A' + 'a' : pressed;
    const bool isControl = key::IsDown(key::Control) && !key::IsDown(key::Alt);
    // Control with A to Z gives 1 to 26, so Control with C gives 3. This also replaces the letter
    // chosen above.
    if (isControl && pressed >= 'A' && pressed <= 'Z') character = pressed - 'A' + 1;
    // True even without a character: the answer says that it was a key press, not that a message
    // was posted.
    if (character == 0) return true;
    const uint32_t number = isSystem ? message::SysChar : message::Char;
    thread.PostFront({message.window, number, character, message.lParam, message.time, message.point});
    return true;
}

// Only Close becomes a message; the other kinds act at once and answer false.
bool WindowThread::TranslateWindow(const InputEvent& event, Message& out) {
    using Kind = InputEvent::Kind;
    const WindowRef window = FindWindow(event.window);
    if (event.kind == Kind::Focus) {
        if (!window) {
            DeactivateThread(*this);
        } else if (window->Has(style::Disabled)) {
            // The desktop can give the focus to a disabled window, which must pass it on to the
            // one that blocks it.
            if (const WindowRef blocking = Blocking(window)) ActivateWindow(blocking, ActivateKind::Active);
        } else {
            ActivateWindow(window, ActivateKind::Active);
        }
        return false;
    }
    if (event.kind == Kind::SessionEnd) {
        EndSession();
        return false;
    }
    if (!window) return false;
    switch (event.kind) {
        case Kind::Close:
            out = MessageOf(event, event.window, message::SysCommand, system_command::Close, 0);
            return !window->Has(style::Disabled);
        case Kind::Moved:
        case Kind::Resized: PlaceByUser(window, event.rect); return false;
        case Kind::Minimized:
            // Skipped when the window is already minimized, for instance because the program did
            // it and the desktop merely reports it.
            if (!window->Has(style::Minimized)) event.window.Show(ShowMode::Minimized);
            return false;
        case Kind::Restored:
            if (window->Has(style::Minimized)) event.window.Show(ShowMode::Restore);
            return false;
        default: return false;
    }
}

void WindowThread::EndSession() {
    // A copy, because the window procedures called below may create or destroy top-level windows.
    const std::vector<WindowRef> windows = topLevels;
    bool allAgree = true;
    for (const WindowRef& window : windows) {
        // After the first refusal no further window is asked, but all that are still alive learn
        // the outcome below, with 0 for a refusal.
        if (window->isAlive) allAgree = allAgree && CallProc(*window, message::QueryEndSession) != 0;
    }
    for (const WindowRef& window : windows) {
        if (window->isAlive) CallProc(*window, message::EndSession, allAgree);
    }
}

}  // namespace platform
