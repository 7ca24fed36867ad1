/*
 * Carries out the calls on a Window by looking up the data behind its number anew each time, which
 * is why a handle to a vanished window does no harm. Plain fields are read and exchanged directly,
 * mostly through Ask; text and font go by message, so the window's procedure can answer for
 * itself. Sending calls the procedure at once on the window's own thread and otherwise hands the
 * message over and waits. Timers and posted messages are kept by the thread that owns the window.
 */
#include "platform/win/Window.h"

#include <utility>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// Reads a field of a window, or answers a value-initialised one.
template <class Read>
auto Ask(Window window, Read&& read) -> std::decay_t<decltype(read(std::declval<WindowData&>()))> {
    const WindowRef data = FindWindow(window);
    // The empty answer takes the type that `read` returns: 0, false, an empty string or no window.
    // That type is decayed, so callers get a copy and no reference into the window's data.
    if (!data) return {};
    return read(*data);
}

Window HandleOf(const WindowData* window) {
    return window ? window->handle : Window{};
}

Window Sibling(Window window, ptrdiff_t step) {
    return Ask(window, [&](WindowData& data) {
        const std::vector<WindowRef>& siblings = SiblingsOf(data);
        for (size_t i = 0; i < siblings.size(); ++i) {
            if (siblings[i].get() != &data) continue;
            // A step of -1 becomes the largest size_t, and the sum wraps: from 2 it gives 1, from
            // 0 a huge number. The single comparison below therefore catches both ends of the
            // list.
            const size_t other = i + static_cast<size_t>(step);
            return other < siblings.size() ? siblings[other]->handle : Window{};
        }
        return Window{};
    });
}

std::vector<Window> HandlesOf(const std::vector<WindowRef>& windows) {
    // Handles instead of references, so a caller can walk the list while windows come and go.
    std::vector<Window> handles;
    for (const WindowRef& window : windows)
        handles.push_back(window->handle);
    return handles;
}

}  // namespace

bool Window::Exists() const {
    return FindWindow(*this) != nullptr;
}

bool Window::Destroy() const {
    const WindowRef window = FindWindow(*this);
    // Only the owning thread may destroy a window; for others the call changes nothing and answers
    // false.
    if (!window || window->thread != WindowThread::Shared()) return false;
    DestroyTree(window);
    return true;
}

intptr_t Window::Send(uint32_t message, uintptr_t wParam, intptr_t lParam) const {
    intptr_t result = 0;
    // A 0 may also mean that the window is gone; SendWithin tells the two apart.
    return SendWithin(Forever, message, wParam, lParam, &result) ? result : 0;
}

bool Window::SendWithin(uint32_t milliseconds, uint32_t message, uintptr_t wParam, intptr_t lParam,
                        intptr_t* result) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    intptr_t answer = 0;
    // A direct call, to which the time limit does not apply: it lasts as long as the procedure
    // does.
    if (window->thread == WindowThread::Shared()) {
        answer = CallProc(*window, message, wParam, lParam);
    } else {
        // Shared, so the message can outlive this call when the wait runs out while the other
        // thread still holds it. Memory that `lParam` points to is not covered by this; with a
        // time limit, the sender must keep it valid itself.
        const auto sent =
            std::make_shared<SentMessage>(SentMessage{window, message, wParam, lParam, WindowThread::Shared()});
        if (!WindowThread::Current().SendFromHere(sent, milliseconds)) return false;
        answer = sent->result;
    }
    // Written only on success; after a false answer the caller's variable is as it was.
    if (result) *result = answer;
    return true;
}

bool Window::Post(uint32_t message, uintptr_t wParam, intptr_t lParam) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    // Time and cursor position are those of posting, not of the moment when the message is taken
    // out.
    window->thread->Post({{*this, message, wParam, lParam, Ticks(), CursorPosition()}, nullptr});
    return true;
}

std::string Window::ClassName() const {
    return Ask(*this, [](WindowData& data) { return data.kind->name; });
}

uint32_t Window::ClassExtraBytes() const {
    return Ask(*this, [](WindowData& data) { return static_cast<uint32_t>(data.kind->extraBytes); });
}

uint32_t Window::Style() const {
    return Ask(*this, [](WindowData& data) { return data.style; });
}

uint32_t Window::ExStyle() const {
    return Ask(*this, [](WindowData& data) { return data.exStyle; });
}

uint32_t Window::SetStyle(uint32_t style) const {
    return Ask(*this, [&](WindowData& data) { return std::exchange(data.style, style); });
}

uint32_t Window::SetExStyle(uint32_t exStyle) const {
    return Ask(*this, [&](WindowData& data) { return std::exchange(data.exStyle, exStyle); });
}

int32_t Window::Id() const {
    return Ask(*this, [](WindowData& data) { return data.id; });
}

void Window::SetId(int32_t id) const {
    if (const WindowRef window = FindWindow(*this)) window->id = id;
}

WindowProc Window::Proc() const {
    return Ask(*this, [](WindowData& data) { return data.proc; });
}

WindowProc Window::SetProc(WindowProc proc) const {
    return Ask(*this, [&](WindowData& data) { return std::exchange(data.proc, proc); });
}

DialogProc Window::GetDialogProc() const {
    return Ask(*this, [](WindowData& data) { return data.dialogProc; });
}

void Window::SetDialogProc(DialogProc proc) const {
    if (const WindowRef window = FindWindow(*this)) window->dialogProc = proc;
}

intptr_t Window::DialogResult() const {
    return Ask(*this, [](WindowData& data) { return data.dialogResult; });
}

void Window::SetDialogResult(intptr_t result) const {
    if (const WindowRef window = FindWindow(*this)) window->dialogResult = result;
}

uintptr_t Window::Property(std::string_view name) const {
    return Ask(*this, [&](WindowData& data) {
        const auto found = data.properties.find(name);
        // A missing property and one that holds 0 look the same to the caller.
        return found == data.properties.end() ? 0 : found->second;
    });
}

void Window::SetProperty(std::string_view name, uintptr_t value) const {
    // Replaces an earlier value of that name. The name is copied, so the view need not last.
    if (const WindowRef window = FindWindow(*this)) window->properties.insert_or_assign(std::string(name), value);
}

uintptr_t Window::RemoveProperty(std::string_view name) const {
    // The return type is spelled out because the plain 0 and the stored value would otherwise
    // deduce different types.
    return Ask(*this, [&](WindowData& data) -> uintptr_t {
        const auto found = data.properties.find(name);
        if (found == data.properties.end()) return 0;
        // Taken before erasing, which makes `found` invalid.
        const uintptr_t value = found->second;
        data.properties.erase(found);
        return value;
    });
}

std::u16string Window::Text() const {
    std::u16string text(static_cast<size_t>(Send(message::GetTextLength)), u'\0');
    // The count includes the closing zero, for which the string has room behind its last
    // character: a text of 3 is asked for with 4.
    const intptr_t length = Send(message::GetText, text.size() + 1, reinterpret_cast<intptr_t>(text.data()));
    // The text may have become shorter between the two messages, so the second answer decides; the
    // minimum keeps an answer that is too large, or negative, from growing the string.
    text.resize(std::min(text.size(), static_cast<size_t>(length)));
    return text;
}

void Window::SetText(std::u16string_view text) const {
    // A view need not end with a zero, which the message's receiver relies on; the copy has one
    // and lasts until Send returns.
    const std::u16string whole(text);
    Send(message::SetText, 0, reinterpret_cast<intptr_t>(whole.c_str()));
}

DrawHandle Window::Font() const {
    const DrawHandle font{static_cast<uintptr_t>(Send(message::GetFont))};
    // Whatever the window answers is checked, so 0 or a handle of another kind leads to the system
    // font.
    return KindOf(font) == DrawKind::Font ? font : Stock(StockObject::SystemFont);
}

bool Window::IsVisible() const {
    return Ask(*this, [](WindowData& data) { return data.ShowsAll(); });
}

bool Window::IsEnabled() const {
    // Looks at the window's own flag alone; one inside a disabled parent still counts as enabled
    // here, whereas IsVisible takes in the windows around it.
    return Ask(*this, [](WindowData& data) { return !data.Has(style::Disabled); });
}

bool Window::IsMinimized() const {
    return Ask(*this, [](WindowData& data) { return data.Has(style::Minimized); });
}

Window Window::Parent() const {
    return Ask(*this, [](WindowData& data) { return data.parent ? data.parent->handle : data.owner; });
}

Window Window::TopLevel() const {
    return Ask(*this, [](WindowData& data) { return data.Top().handle; });
}

Window Window::FirstChild() const {
    return Ask(*this,
               [](WindowData& data) { return HandleOf(data.children.empty() ? nullptr : data.children[0].get()); });
}

Window Window::NextSibling() const {
    return Sibling(*this, 1);
}

Window Window::PreviousSibling() const {
    return Sibling(*this, -1);
}

std::vector<Window> Window::Children() const {
    return Ask(*this, [](WindowData& data) { return HandlesOf(data.children); });
}

Window Window::Item(int32_t id) const {
    return Ask(*this, [&](WindowData& data) {
        // Direct children only, from the topmost; where several share an id, the first one is
        // found.
        for (const WindowRef& child : data.children) {
            if (child->id == id) return child->handle;
        }
        return Window{};
    });
}

bool Window::Holds(Window other) const {
    return Ask(other, [&](WindowData& data) {
        // Starts at the parent, so a window does not hold itself. Owners are not followed: an
        // owned top-level window is not held by its owner.
        for (const WindowData* around = data.parent; around; around = around->parent) {
            if (around->handle == *this) return true;
        }
        return false;
    });
}

PixelRect Window::ScreenRect() const {
    return Ask(*this, [](WindowData& data) {
        // Only the top-level rectangle is in screen coordinates, so its corner is the start and
        // OuterBase adds the way from there to this window's outer edge. ToScreen does the same
        // with the client area.
        return PixelRect::Of(data.Top().rect.Corner() + data.OuterBase(), data.rect.Extent());
    });
}

PixelRect Window::PlaceRect() const {
    return Ask(*this, [](WindowData& data) { return data.rect; });
}

PixelRect Window::ClientRect() const {
    return Ask(*this, [](WindowData& data) { return data.ClientArea(); });
}

Point Window::ToScreen(Point client) const {
    return Ask(*this, [&](WindowData& data) { return client + data.Top().rect.Corner() + data.ClientBase(); });
}

Point Window::FromScreen(Point screen) const {
    // Takes away where the client area begins: with its origin at (100, 50), the screen point
    // (130, 70) becomes (30, 20). For a window that is gone the origin is (0, 0) and the point
    // comes back unchanged.
    return screen - ToScreen({});
}

PixelRect Window::MapTo(Window other, const PixelRect& rect) const {
    const Point from = *this ? ToScreen({}) : Point{};
    const Point to = other ? other.ToScreen({}) : Point{};
    // Shifts by the distance between the two origins and keeps the size: from (100, 50) to (80,
    // 40), everything moves by (20, 10). A missing window counts as the screen's origin.
    return rect + (from - to);
}

void Window::SetTimer(uintptr_t id, uint32_t milliseconds) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return;
    // Setting an id again replaces its timer and starts the period anew, instead of leaving two in
    // the list.
    KillTimer(id);
    // A period of 0 would be due again at once, without end; it becomes one millisecond.
    const uint32_t period = std::max(1u, milliseconds);
    window->thread->timers.push_back({*this, id, period, Ticks() + period});
}

bool Window::KillTimer(uintptr_t id) const {
    return Ask(*this, [&](WindowData& data) {
        // The list holds the timers of all the thread's windows, so both window and id must match.
        // The answer tells whether there was one.
        return std::erase_if(data.thread->timers,
                             [&](const WindowTimer& timer) { return timer.window == *this && timer.id == id; }) != 0;
    });
}

std::vector<Window> TopLevelWindows() {
    // Only those of the calling thread; windows of other threads do not appear.
    return HandlesOf(WindowThread::Current().topLevels);
}

}  // namespace platform
