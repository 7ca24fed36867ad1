/*
 * Creates, places, shows and destroys windows, and keeps the process-wide tables of windows and of
 * classes, each under its own mutex. The tree itself has no lock and belongs to the windows'
 * thread. Nearly every step calls a window procedure, which may destroy the window, so the code
 * holds a `WindowRef` and asks `isAlive` before it goes on. Top-level windows are mirrored to
 * `Screen`, while children exist only in the tree and are drawn through damage. A window is listed
 * before its first message and is taken off the lists after its last one.
 */
#include <atomic>
#include <mutex>
#include <unordered_map>

#include "platform/Clock.h"
#include "platform/Text.h"
#include "platform/win/Control.h"
#include "platform/win/Screen.h"
#include "platform/win/Theme.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

constexpr Size DefaultSize{640, 480};
// Bounds the sides before a surface is made, so no request leads to an enormous one.
constexpr int32_t LargestSide = 16384;
constexpr uint32_t PlacedByUser = 0x80000000;  // a flag of Window::Place: the desktop knows already
constexpr uint32_t DragPause = 200;            // milliseconds without a change after which a drag has ended

struct WindowTable {
    std::mutex mutex;
    std::unordered_map<uintptr_t, WindowRef> windows;
};

// Never freed, because a thread that ends late in the process still removes its windows here
// through `WindowThread::End`.
WindowTable& Table() {
    static WindowTable* const table = new WindowTable;
    return *table;
}

// Orders class names without regard to case, so a lookup finds a class however its name is
// written, and two names that differ only in case are one key.
struct NoCaseLess {
    bool operator()(const std::string& a, const std::string& b) const {
        return CompareNoCase(a.c_str(), b.c_str()) < 0;
    }
};

struct ClassTable {
    std::mutex mutex;
    std::map<std::string, std::shared_ptr<const WindowClass>, NoCaseLess> classes;

    // The built-in classes go in before any other, so a later `RegisterClass` under one of their
    // names fails instead of replacing it.
    ClassTable() {
        for (const WindowClass& builtIn : BuiltInClasses()) {
            classes.emplace(builtIn.name, std::make_shared<const WindowClass>(builtIn));
        }
    }
};

ClassTable& Classes() {
    static ClassTable* const table = new ClassTable;
    return *table;
}

// A negative side becomes 0 and a huge one is cut: -5 by 20000 gives 0 by 16384.
Size Sane(Size size) {
    return {std::clamp(size.width, 0, LargestSide), std::clamp(size.height, 0, LargestSide)};
}

// The surface follows the window's size and keeps what it shows.
void ResizeSurface(WindowData& window) {
    // An OpenGL window gets no surface from here. For others an empty window still has a surface
    // of 1 by 1, so there is something to paint on.
    if (window.openGl) return;
    const Size size{std::max(1, window.rect.Width()), std::max(1, window.rect.Height())};
    if (window.surface && window.surface->Extent() == size) return;
    auto surface = std::make_shared<Surface>(size);
    if (window.surface) surface->Take(*window.surface, window.surface->Area());
    window.surface = std::move(surface);
}

// The first sibling is the topmost. No window, `OrderTopMost` and `OrderNotTopMost` all lead to
// the front of the list. With A, B, C and C placed behind A, the order becomes A, C, B. If the
// named window is not among the siblings, the search runs to the end and the window goes to the
// bottom.
void MoveInOrder(WindowData& window, Window above) {
    std::vector<WindowRef>& siblings = SiblingsOf(window);
    // Held before the erase, which may drop the list's reference while the window is still needed.
    const WindowRef self = window.shared_from_this();
    std::erase(siblings, self);
    auto place = siblings.begin();
    if (above == OrderBottom) {
        place = siblings.end();
    } else if (above && above != OrderTopMost && above != OrderNotTopMost) {
        // The window comes to lie behind the one named.
        while (place != siblings.end() && (*place)->handle != above)
            ++place;
        if (place != siblings.end()) ++place;
    }
    siblings.insert(place, self);
}

// Moves and sizes the window; what it uncovers and what it covers now are painted anew.
void ApplyRect(WindowData& window, const PixelRect& rect) {
    const bool resized = rect.Extent() != window.rect.Extent();
    // The parent is damaged at the old place here and at the new one below, so this has to come
    // before `rect` changes.
    if (window.parent) DamageBehind(window, window.rect);
    window.rect = rect;
    if (resized) UpdateClient(window);
    // A top-level window that only moves needs no painting, for its surface moves with it. When it
    // is resized, the surface has to have its new size before the whole is damaged.
    if (!window.parent) {
        if (resized) ResizeSurface(window);
        if (resized) DamageWhole(window);
        return;
    }
    DamageBehind(window, window.rect);
    DamageWhole(window);
}

void TellPlace(const WindowData& window) {
    if (!window.parent) Screen::Get().Change(window.handle, [&](ScreenWindow& shown) { shown.place = window.rect; });
}

// A default width makes the height default too, and a default x makes y default. A top-level
// window of 640 by 480 on a screen of 1920 by 1080 then starts at 640, 300. A child without a size
// starts empty in its parent's corner.
PixelRect FirstPlace(const WindowSpec& spec, const WindowData& window) {
    Size size{spec.width, spec.height};
    if (spec.width == UseDefault) size = window.IsChild() ? Size{} : DefaultSize;
    size = Sane(size);
    if (spec.x != UseDefault) return PixelRect::Of({spec.x, spec.y == UseDefault ? 0 : spec.y}, size);
    if (window.IsChild()) return PixelRect::Of({}, size);
    const Size screen = GetDisplayMetrics().screen;
    return PixelRect::Of({(screen.width - size.width) / 2, (screen.height - size.height) / 2}, size);
}

MinMaxInfo AskMinMax(WindowData& window) {
    const Size screen = GetDisplayMetrics().screen;
    // Filled in beforehand, so the values hold for a window that is not asked, or whose procedure
    // changes nothing.
    MinMaxInfo info{screen, {}, {}, {LargestSide, LargestSide}};
    if (window.Has(style::ThickFrame) || window.Has(style::Caption)) {
        CallProc(window, message::GetMinMaxInfo, 0, reinterpret_cast<intptr_t>(&info));
    }
    return info;
}

// The procedure can refuse with 0 from NcCreate or -1 from Create. The client area is worked out
// in between, so Create already sees the real one. The procedure gets the address of `spec` and
// may change it, and it may destroy the window, hence the questions after both calls.
bool AnnounceBirth(WindowData& window, WindowSpec& spec) {
    const auto parameter = reinterpret_cast<intptr_t>(&spec);
    if (CallProc(window, message::NcCreate, 0, parameter) == 0 || !window.isAlive) return false;
    UpdateClient(window);
    return CallProc(window, message::Create, 0, parameter) != -1 && window.isAlive;
}

void TellParent(WindowData& window, uint32_t what) {
    if (window.parent && !(window.exStyle & ex_style::NoParentNotify)) {
        CallProc(*window.parent, message::ParentNotify, Words(static_cast<int32_t>(what), window.id),
                 static_cast<intptr_t>(window.handle.Number()));
    }
}

// The parent hears Destroy before its children, and the last message of all after them.
void TellDestroyed(const WindowRef& window) {
    // A handler of Destroy may ask for the same destruction again; the mark, set before the
    // message, ends that here and in `DestroyTree`.
    if (window->isDestroying) return;
    window->isDestroying = true;
    CallProc(*window, message::Destroy);
    // The copy is made after the window's own handler ran and holds the children while their
    // handlers change the list.
    for (const WindowRef& child : std::vector(window->children))
        TellDestroyed(child);
}

// Takes the window off every list without telling its procedure. `SiblingsOf` looks at `parent`,
// so that is cleared last. The reference passed in must not be an element of the sibling list,
// because the erase would change it.
void Unlist(const WindowRef& window) {
    window->isAlive = false;
    std::erase_if(window->thread->timers, [&](const WindowTimer& timer) { return timer.window == window->handle; });
    if (!window->parent) Screen::Get().Remove(window->handle);
    RemoveWindow(window->handle);
    std::erase(SiblingsOf(*window), window);
    window->parent = nullptr;  // which may go before the last holder of this one
}

void Forget(const WindowRef& window) {
    // Each child takes itself off the list, so the loop needs a copy. During NcDestroy the window
    // can still be found by its number, and its children are already gone.
    for (const WindowRef& child : std::vector(window->children))
        Forget(child);
    CallProc(*window, message::NcDestroy);
    Unlist(window);
}

}  // namespace

// The result keeps the data in memory but not the window alive: after any message, `isAlive` has
// to be asked again.
WindowRef FindWindow(Window window) {
    const std::lock_guard lock(Table().mutex);
    const auto found = Table().windows.find(window.Number());
    return found == Table().windows.end() ? nullptr : found->second;
}

void AddWindow(const WindowRef& window) {
    const std::lock_guard lock(Table().mutex);
    Table().windows.emplace(window->handle.Number(), window);
}

void RemoveWindow(Window window) {
    // If the table held the last reference, the window's data is destroyed with the mutex free, so
    // a destructor that looks into the table does not block on it.
    WindowRef last;  // ends after the lock
    const std::lock_guard lock(Table().mutex);
    const auto found = Table().windows.find(window.Number());
    if (found == Table().windows.end()) return;
    last = std::move(found->second);
    Table().windows.erase(found);
}

// Counts up instead of reusing numbers, so an old number does not lead to a newer window. The
// first one given is 0x10001, and the atomic keeps threads from getting the same one.
Window NewWindowNumber() {
    static std::atomic<uintptr_t> last{0x10000};  // below are the orders of Window::Place
    return Window(++last);
}

// False when the name is taken, and the class registered first stays as it was.
bool RegisterClass(const WindowClass& description) {
    const std::lock_guard lock(Classes().mutex);
    return Classes().classes.try_emplace(description.name, std::make_shared<const WindowClass>(description)).second;
}

// Windows of the class live on, because each shares its description through `kind`.
bool UnregisterClass(std::string_view name) {
    const std::lock_guard lock(Classes().mutex);
    return Classes().classes.erase(std::string(name)) != 0;
}

std::shared_ptr<const WindowClass> FindClassShared(std::string_view name) {
    const std::lock_guard lock(Classes().mutex);
    const auto found = Classes().classes.find(std::string(name));
    return found == Classes().classes.end() ? nullptr : found->second;
}

// Gives a plain pointer, which lasts only while the class is registered or someone else shares it.
const WindowClass* FindClass(std::string_view name) {
    return FindClassShared(name).get();
}

// This is the list itself, not a copy. Whoever calls procedures while walking it has to copy it
// first.
std::vector<WindowRef>& SiblingsOf(WindowData& window) {
    return window.parent ? window.parent->children : window.thread->topLevels;
}

bool WindowData::ShowsAll() const {
    return (style & style::Visible) && (!parent || parent->ShowsAll());
}

intptr_t CallProc(WindowData& window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    // The procedure may destroy its own window; this keeps the data valid until the call has
    // returned.
    const WindowRef hold = window.shared_from_this();
    return window.proc(window.handle, message, wParam, lParam);
}

void UpdateClient(WindowData& window) {
    // The procedure gets the window's whole area, beginning at 0, 0, and cuts its borders off it.
    PixelRect client = PixelRect::Of({}, window.rect.Extent());
    CallProc(window, message::NcCalcSize, 0, reinterpret_cast<intptr_t>(&client));
    // Borders wider than the window must not give a negative size: in a window 4 wide with borders
    // of 3, left is 3 and right is 1, so right becomes 3 and the width 0.
    window.client = {client.left, client.top, std::max(client.left, client.right), std::max(client.top, client.bottom)};
}

Window CreateWindow(const WindowSpec& wanted) {
    const auto kind = FindClassShared(wanted.className);
    Screen& screen = Screen::Get();
    if (!kind || !screen.IsOpen()) return {};
    const WindowRef parent = FindWindow(wanted.parent);
    const bool isChild = wanted.style & style::Child;
    // A child needs a parent, and a parent that is named has to exist and not be on its way out,
    // or the new window would miss its destruction.
    if ((isChild || wanted.parent) && (!parent || parent->isDestroying)) return {};
    // The lists of the tree have no lock, so parent and child have to share a thread.
    if (isChild && parent->thread != WindowThread::Shared()) return {};

    // A copy, because the procedure is given its address and may change it; the style read after
    // the birth is the changed one.
    WindowSpec spec = wanted;
    const auto window = std::make_shared<WindowData>(NewWindowNumber(), WindowThread::Shared(), kind);
    // Visible is held back until the window is complete; `Show` sets it at the end and sends the
    // messages that belong to it.
    window->style = spec.style & ~style::Visible;
    window->exStyle = spec.exStyle;
    window->id = spec.id;
    window->proc = kind->proc;
    window->text = spec.title;
    window->openGl = spec.openGl && !isChild;
    if (isChild) {
        window->parent = parent.get();
        parent->children.push_back(window);
    } else {
        // The owner is a top-level window even when a child was named. New top-level windows start
        // at the front, new children at the back.
        if (parent) window->owner = parent->Top().handle;
        window->thread->topLevels.insert(window->thread->topLevels.begin(), window);
    }
    window->rect = FirstPlace(spec, *window);
    window->client = PixelRect::Of({}, window->rect.Extent());
    // Listed before the first message, so the procedure can already use the window's number.
    AddWindow(window);
    if (!isChild) {
        ResizeSurface(*window);
        // For a top-level window with a frame or caption this is the first message, before
        // NcCreate, so its procedure has to cope with one that comes before any set-up.
        const MinMaxInfo limits = AskMinMax(*window);
        ScreenWindow shown;
        shown.window = window->handle;
        shown.owner = window->owner;
        shown.style = window->style;
        shown.exStyle = window->exStyle;
        shown.openGl = window->openGl;
        shown.isMenu = spec.className == MenuWindowClass;
        shown.place = window->rect;
        shown.minSize = limits.minTrack;
        shown.title = window->text;
        shown.icon = window->bigIcon ? window->bigIcon : kind->icon;
        shown.isTopMost = window->exStyle & ex_style::TopMost;
        screen.Add(std::move(shown));
        if (window->openGl && screen.GetDesktop() && !SdlWindow(window->handle)) {
            Unlist(window);  // it has heard of no birth, and hears of no end
            return {};
        }
    }
    if (!AnnounceBirth(*window, spec)) {
        // A window that was refused is destroyed in the usual way, so its procedure hears Destroy
        // and NcDestroy and can free what it had made.
        if (window->isAlive) DestroyTree(window);
        return {};
    }
    CallProc(*window, message::Size, static_cast<uintptr_t>(SizeKind::Restored),
             Words(window->client.Width(), window->client.Height()));
    const Point corner = window->rect.Corner() + window->client.Corner();
    CallProc(*window, message::Move, 0, Words(corner.x, corner.y));
    TellParent(*window, message::Create);
    if (window->isAlive && (spec.style & style::Visible)) {
        // Maximized wins when both styles are set.
        const bool big = spec.style & style::Maximized;
        const bool small = spec.style & style::Minimized;
        window->handle.Show(big ? ShowMode::Maximized : small ? ShowMode::Minimized : ShowMode::Show);
    }
    return window->isAlive ? window->handle : Window{};
}

// Works in stages: windows owned by this one go first, then it is hidden and gives up the focus
// while the tree is still whole. Destroy then runs from the parent down, and NcDestroy from the
// children up.
void DestroyTree(const WindowRef& window) {
    if (window->isDestroying) return;
    TellParent(*window, message::Destroy);
    for (const WindowRef& other : std::vector(window->thread->topLevels)) {
        if (other->owner == window->handle) DestroyTree(other);
    }
    // The handlers called so far may have destroyed this window already.
    if (!window->isAlive) return;
    SetShown(window, false);
    LeaveWindow(*window);
    TellDestroyed(window);
    Forget(window);
}

bool Window::Place(const PixelRect& rect, uint32_t flags, Window above) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    WindowPos pos{*this, above, rect, flags};
    // Values to be kept are filled in before the procedure is asked, so it sees the real result.
    // For a window of 300 by 200, the place 50, 60 with `NoSize` gives 50, 60, 300 by 200,
    // whatever size was passed.
    if (flags & place::NoSize) pos.rect = PixelRect::Of(rect.Corner(), window->rect.Extent());
    if (flags & place::NoMove) pos.rect = PixelRect::Of(window->rect.Corner(), pos.rect.Extent());
    CallProc(*window, message::WindowPosChanging, 0, reinterpret_cast<intptr_t>(&pos));
    if (!window->isAlive) return false;

    // The procedure may have changed the rectangle, so the size is limited only now. From here on
    // its flags count, not the caller's.
    pos.rect = PixelRect::Of(pos.rect.Corner(), Sane(pos.rect.Extent()));
    const PixelRect before = window->rect;
    const PixelRect clientBefore = window->client;
    if (!(pos.flags & place::NoOrder)) {
        MoveInOrder(*window, pos.above);
        if (pos.above == OrderTopMost || pos.above == OrderNotTopMost) {
            const bool topMost = pos.above == OrderTopMost;
            window->exStyle = topMost ? window->exStyle | ex_style::TopMost : window->exStyle & ~ex_style::TopMost;
            Screen::Get().Change(*this, [&](ScreenWindow& shown) { shown.isTopMost = topMost; });
        }
        if (!window->parent && !(pos.flags & place::NoActivate)) Screen::Get().Raise(*this);
        // A child that changes its order may show parts that a sibling had covered.
        if (window->parent) DamageWhole(*window);
    }
    if (pos.rect != before) ApplyRect(*window, pos.rect);
    if (pos.flags & place::FrameChanged) {
        UpdateClient(*window);
        DamageWhole(*window);
        if (!window->parent) {
            Screen::Get().Change(*this, [&](ScreenWindow& shown) {
                shown.style = window->style;
                shown.place = window->rect;
            });
        }
    }
    // A place that came from the desktop is not told back to it.
    if (window->rect != before && !(pos.flags & PlacedByUser)) TellPlace(*window);
    if (pos.flags & place::Show) Show(ShowMode::NoActivate);
    if (pos.flags & place::Hide) Hide();
    if (!window->isAlive) return true;

    // WindowPosChanged tells what really changed. A new client area counts as a change of size
    // even when the outer size stayed, as after `FrameChanged`.
    if (window->rect.Corner() == before.Corner()) pos.flags |= place::NoMove;
    if (window->rect.Extent() == before.Extent() && window->client == clientBefore) pos.flags |= place::NoSize;
    CallProc(*window, message::WindowPosChanged, 0, reinterpret_cast<intptr_t>(&pos));
    return true;
}

bool Window::Place(const PixelRect& rect) const {
    return Place(rect, place::NoOrder | place::NoActivate, {});
}

void PlaceByUser(const WindowRef& window, const PixelRect& rect) {
    if (rect == window->rect || rect.IsEmpty()) return;
    WindowThread& thread = *window->thread;
    if (thread.draggedWindow != window->handle) {
        // Only one window per thread is dragged at a time, so another one's drag gets its
        // ExitSizeMove before this one's EnterSizeMove.
        thread.EndDrag();
        thread.draggedWindow = window->handle;
        if (window->handle.Holds(thread.capture)) ReleaseCapture();  // so a list that is open does not stay behind
        CallProc(*window, message::EnterSizeMove);
    }
    // Each step puts the end off again: a step at 5000 ends the drag at 5200 unless another comes.
    // `WindowThread::Next` notices that the time is over, and `UntilTimer` wakes the thread for
    // it.
    thread.dragEnd = Ticks() + DragPause;
    window->handle.Place(rect, place::NoOrder | place::NoActivate | PlacedByUser, {});
}

// Changes only the style and the damage and sends no ShowWindow; `Show` does that.
void SetShown(const WindowRef& window, bool shown) {
    if (shown == window->Has(style::Visible)) return;
    if (shown) {
        window->style |= style::Visible;
        DamageWhole(*window);
    } else {
        window->style &= ~style::Visible;
        if (window->parent) DamageBehind(*window, window->rect);
        // Nothing is left to paint in a window that is hidden, and showing it again damages the
        // whole.
        window->update.Clear();
    }
}

// Returns whether the window was visible before. ShowWindow is sent only on a real change, and its
// handler may destroy the window.
bool Window::Show(ShowMode mode) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    const bool was = window->Has(style::Visible);
    const bool shows = mode != ShowMode::Hide;
    if (was != shows) {
        CallProc(*window, message::ShowWindow, shows, 0);
        if (!window->isAlive) return was;
        SetShown(window, shows);
    }
    if (!window->parent) {
        Screen::Get().Change(*this, [&](ScreenWindow& shown) { shown.shown = mode; });
        const bool small = mode == ShowMode::Minimized;
        const bool wasSmall = window->Has(style::Minimized);
        // `Show` and `NoActivate` leave a minimized window minimized; the other modes that show it
        // set or clear that state. Size is sent only when it changes, with 0 by 0 for minimized,
        // while `client` keeps its values.
        if (shows && mode != ShowMode::Show && mode != ShowMode::NoActivate) {
            window->style = small ? window->style | style::Minimized : window->style & ~style::Minimized;
            if (small != wasSmall) {
                const auto kind = small ? SizeKind::Minimized : SizeKind::Restored;
                CallProc(*window, message::Size, static_cast<uintptr_t>(kind),
                         small ? 0 : Words(window->client.Width(), window->client.Height()));
                if (small && window->isAlive) LeaveWindow(*window);
            }
        }
        const bool takesFocus = !window->IsChild() && !(window->exStyle & ex_style::NoActivate);
        if (shows && !small && mode != ShowMode::NoActivate && takesFocus && window->isAlive) {
            ActivateWindow(window, ActivateKind::Active);
        }
    }
    if (!shows && was) LeaveWindow(*window);
    return was;
}

// Returns whether the window was disabled before, not whether the call worked; false also stands
// for a window that is gone.
bool Window::Enable(bool enable) const {
    const WindowRef window = FindWindow(*this);
    if (!window) return false;
    const bool wasDisabled = window->Has(style::Disabled);
    // Nothing to do: enabling a window that is not disabled compares false with false and returns
    // false.
    if (wasDisabled == !enable) return wasDisabled;
    if (!enable) {
        // Work in progress, such as a pressed mouse, is given up while the window is still
        // enabled. The capture goes too when the window or one inside it has it.
        CallProc(*window, message::CancelMode);
        if (const Window capture = CaptureWindow(); capture == *this || Holds(capture)) ReleaseCapture();
    }
    window->style = enable ? window->style & ~style::Disabled : window->style | style::Disabled;
    // A disabled top-level window keeps its focus for the time after.
    if (!enable && window->parent) LeaveWindow(*window);
    CallProc(*window, message::Enable, enable);
    return wasDisabled;
}

}  // namespace platform
