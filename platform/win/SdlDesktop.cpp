// The desktop through SDL. One thread of its own does everything that SDL wants done on one thread: it waits for the
// user's input and hands it on, and it makes the desktop's windows like those that the screen wants. So a window keeps
// its picture while the thread that owns it is busy.

#include <SDL.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <future>
#include <map>
#include <optional>
#include <thread>
#include <unistd.h>
#include <utility>

#include "platform/CodePage.h"
#include "platform/Thread.h"
#include "platform/win/DrawObjects.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "platform/win/Screen.h"
#include "platform/win/SdlKeys.h"
#include "platform/win/X11.h"

namespace platform {

namespace {

// Letters and digits go by what the user's keyboard says there, all others by their place.
uint32_t KeyOf(const SDL_Keysym& symbol) {
    // SDL names letters in lower case, while the program's key codes are the capitals: 'q' becomes
    // 'Q' wherever the layout has it.
    if (symbol.sym >= 'a' && symbol.sym <= 'z') return static_cast<uint32_t>(symbol.sym - 'a' + 'A');
    if (symbol.sym >= '0' && symbol.sym <= '9') return static_cast<uint32_t>(symbol.sym);
    const uint8_t scanCode = SdlKeys.scanCodes[symbol.scancode];
    const bool isPad = scanCode >= 0x47 && scanCode <= 0x53 && scanCode != 0x4A && scanCode != 0x4E;
    // With Num Lock off a key of the pad is looked up with the top bit set, 0x47 as 0xC7, which
    // gives it its other meaning. The two codes taken out above mean the same either way.
    if (isPad && !(symbol.mod & KMOD_NUM)) return key::FromScanCode(scanCode | 0x80);
    return key::FromScanCode(scanCode);
}

// What SDL was last told about a window, or has told us. The Follow methods compare a wish with it
// and call SDL for the differences only. What the user does to a window is written here at once,
// so that it is not taken for a wish of the program later.
struct NativeWindow {
    SDL_Window* window = nullptr;
    uint32_t version = 0;
    PixelRect place;
    std::u16string title;
    DrawHandle icon;
    ShowMode shown = ShowMode::Hide;
    // Compared for being different, not for its size; a change asks for the window to be raised
    // once.
    uint32_t raised = 0;
    bool isTopMost = false;
    bool isMenu = false;
    bool hasCaption = false;
    bool isFastest = false;
    bool fillsScreen = false;  // `place` is then what the program believes
    bool needsAll = true;      // the desktop lost the picture
};

using NativeWindows = std::map<uintptr_t, NativeWindow>;  // by the window's number

// What the screen wants of a window, without its picture.
struct WindowWish {
    Window window;
    Window owner;
    uint32_t style;
    uint32_t exStyle;
    bool openGl;
    bool isMenu;
    uint32_t version;
    PixelRect place;
    Size minSize;
    std::u16string title;
    DrawHandle icon;
    ShowMode shown;
    bool isTopMost;
    bool isFastest;
    uint32_t raised;
    bool isFresh;

    // The whole mask has to be there; a style with a part of its bits has no caption.
    bool HasCaption() const { return (style & style::Caption) == style::Caption; }
    // The empty place is ruled out because EnlargedPicture divides by its width and height.
    bool FillsScreen() const { return openGl && !HasCaption() && !place.IsEmpty(); }
};

// Without a desktop SDL falls back on drivers whose windows nobody sees. Whoever asks for one by name means it.
bool ShowsNothing() {
    // To be asked after SDL's video part has begun, since there is no driver name before that and
    // a string cannot be made from null.
    const std::string driver = SDL_GetCurrentVideoDriver();
    return (driver == "offscreen" || driver == "dummy") && !SDL_GetHint(SDL_HINT_VIDEODRIVER);
}

// The picture of a window that fills the screen: enlarged there, while the program goes on counting its own pixels.
class EnlargedPicture {
public:
    explicit EnlargedPicture(const NativeWindow& native) : own(native.place) {
        Size size;
        SDL_GetWindowSize(native.window, &size.width, &size.height);
        shown = LargestWithin(own.Extent(), size);
    }
    // From a point of the program's screen to one in the desktop's window.
    Point Enlarge(Point point) const {
        // With 640 pixels shown on 1000, point 3 goes to (3000 + 639) / 640 = 5, and 5 * 640 /
        // 1000 leads back to 3. Rounded down it would go to 4, and from there back to 2.
        const auto up = [](int64_t value, int32_t from, int32_t to) {  // rounded so that the way back leads there again
            return static_cast<int32_t>((value * to + from - 1) / from);
        };
        const Point inside = point - own.Corner();
        return shown.Corner() +
               Point{up(inside.x, own.Width(), shown.Width()), up(inside.y, own.Height(), shown.Height())};
    }
    Point Shrink(Point point) const {
        // Held within the program's screen, so that a mouse on the empty margin beside the picture
        // counts as being at its nearest edge.
        const auto down = [](int64_t value, int32_t from, int32_t to) {
            return static_cast<int32_t>(std::clamp<int64_t>(value * to / from, 0, to - 1));
        };
        const Point inside = point - shown.Corner();
        return own.Corner() +
               Point{down(inside.x, shown.Width(), own.Width()), down(inside.y, shown.Height(), own.Height())};
    }

private:
    const PixelRect own;
    PixelRect shown;
};

class SdlDesktop : public Desktop {
public:
    // The thread runs before the constructor has returned. Metrics() may be read once
    // WaitUntilOpen has answered, as Open fills it on the other thread without a lock.
    explicit SdlDesktop(Screen& screen) : screen(screen), thread([this] { Serve(); }) {}
    ~SdlDesktop() override { Stop(); }

    // Can be called once only, because a promise gives out its future a single time.
    bool WaitUntilOpen() { return opened.get_future().get(); }
    void Stop();

    const DisplayMetrics& Metrics() const override { return metrics; }
    void Wake() override;
    void Run(const std::function<void()>& task) override;
    SDL_Window* Native(Window window) override;
    void MovePointer(Point point) override;
    std::string KeyNameAt(uint8_t scanCode) override;
    bool SetClipboard(const std::string& utf8) override;
    bool GetClipboard(std::string& utf8) override;

private:
    // Somebody waits for it, on whose stack it lies.
    struct Task {
        const std::function<void()>& work;
        // Guarded by taskMutex, like the list of tasks.
        bool isDone = false;
    };

    void Serve();
    bool Open();
    void LookAtMonitors();
    [[noreturn]] void OutliveDisplay();
    void Do(const std::vector<Task*>& due);

    void TakeEvents();
    void WaitForNews();
    void Take(const SDL_Event& event);
    void TakeWindowEvent(const SDL_WindowEvent& event);
    void TakeMouse(const SDL_Event& event);
    void TakeKey(const SDL_KeyboardEvent& event);
    void TakeKeyAfterText(const SDL_KeyboardEvent& event);
    void TakeComposition(const char* utf8, int32_t start, int32_t length);
    void TellFocus();
    Window WindowOf(uint32_t sdlId) const;
    Point OnScreen(uint32_t sdlId, int32_t x, int32_t y) const;

    void Follow();
    void MakeNative(NativeWindow& native, const WindowWish& wish);
    void FollowWindow(NativeWindow& native, const WindowWish& wish);
    void FollowFrame(NativeWindow& native, const WindowWish& wish);
    static void FillScreen(SDL_Window* window, bool isFastest);
    void FollowShown(NativeWindow& native, const WindowWish& wish);
    void TakeFocus(NativeWindows::iterator to);
    void Upload(NativeWindow& native, Window window);
    void FollowPointer();
    void FollowText();
    void SetIcon(SDL_Window* window, DrawHandle icon);

    Screen& screen;
    DisplayMetrics metrics;  // settled once it is open
    std::promise<bool> opened;
    std::promise<bool> ended;  // false when the thread outlives the display, and never returns
    // Set by the first Wake of a round and cleared by the thread when it has waited, so that many
    // wishes in a row cost one wake.
    std::atomic<bool> isWakePending{false};
    std::atomic<bool> isStopping{false};
    std::mutex taskMutex;
    std::condition_variable taskNews;
    std::vector<Task*> tasks;
    bool isGone = false;  // with the display; nobody does tasks any more
    // Guards wakeEvent, so that no other thread pushes an event into SDL while it is being shut
    // down.
    std::mutex wakeMutex;
    uint32_t wakeEvent = 0;  // while SDL takes events

    // From here on for the desktop's thread alone.
    bool isReading = false;  // SDL reads events; in everything else it does not expect to fail
    std::optional<X11> x11;
    uint32_t rightAlt = key::Alt;  // what it was when it went down
    NativeWindows windows;
    // The window last told to the program as having the keys. While a menu is open SDL may say
    // otherwise.
    Window focused;
    DrawHandle cursor;
    // By the handle's number; each is made once and kept until the thread ends.
    std::map<uintptr_t, SDL_Cursor*> cursors;
    TextInputWish textWish;
    Window relativeMouse;
    bool isComposing = false;  // an input method has an unfinished text
    bool keepsOpenGl = false;

    std::thread thread;  // last, so that all else is there when it begins
};

// Called by the destructor and at the end of the program. Whichever comes second finds the thread
// joined or detached and does nothing.
void SdlDesktop::Stop() {
    const bool isOwnEnd = std::this_thread::get_id() == thread.get_id();  // the desktop itself has gone
    if (!thread.joinable() || isOwnEnd) return;
    {
        const std::lock_guard lock(taskMutex);
        // Set under the mutex, as OutliveDisplay waits for it with a condition variable and could
        // otherwise miss the notice between its look and its sleep.
        isStopping = true;
    }
    taskNews.notify_all();
    // Else an earlier wake that still counts as pending would swallow the one below.
    isWakePending = false;
    // The thread is in OutliveDisplay or on its way there and does not return, so a join would
    // wait forever.
    if (X11::IsGone()) return thread.detach();
    Wake();
    // Waits for the promise instead of joining right away: true comes from the end of Serve, false
    // from OutliveDisplay, whose thread cannot be joined.
    ended.get_future().get() ? thread.join() : thread.detach();  // the display may go at this very moment
}

bool SdlDesktop::Open() {
    // Set before SDL begins, as it reads some of them only then. Without the first, closing the
    // last window would look like a request to end the program. Unaccelerated framebuffers keep
    // the surface that Upload writes to in plain memory. Extended text makes SDL send long
    // compositions as an event of their own, whose text Take has to free. A window that fills the
    // screen is not minimized when it loses the focus.
    constexpr const char* Hints[][2] = {
        {SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"},          {SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"},
        {SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"},           {SDL_HINT_IME_SHOW_UI, "1"},
        {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"}, {SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"},
        {SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1"},          {SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0"}};
    for (const auto& hint : Hints)
        SDL_SetHint(hint[0], hint[1]);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        std::fprintf(stderr, "No display: %s\n", SDL_GetError());
        return false;
    }
    // SDL has begun well, but on a driver without a screen; it is taken down again so that a
    // failed Open leaves nothing behind.
    if (ShowsNothing()) {
        std::fprintf(stderr, "No display\n");
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return false;
    }
    wakeEvent = SDL_RegisterEvents(1);
    SDL_Rect bounds{};
    if (SDL_GetDisplayBounds(0, &bounds) == 0) metrics.screen = {bounds.w, bounds.h};
    LookAtMonitors();
    x11.emplace([this] {
        // Called when the connection to the display breaks. During reading the thread gets back to
        // TakeEvents, which sees it by itself; anywhere else SDL is in the middle of a call that
        // must not go on, so the thread stays here.
        if (!isReading) OutliveDisplay();
    });
    if (x11->IsThere()) metrics.scale = x11->Scale();
    SDL_StartTextInput();
    return true;
}

void SdlDesktop::LookAtMonitors() {
    std::vector<PixelRect> monitors;
    for (int i = 0; i < SDL_GetNumVideoDisplays(); ++i) {
        SDL_Rect room;
        // The usable part, without task bars and the like. A display that cannot be asked is left
        // out. Runs at opening and again whenever SDL tells of a change in the displays.
        if (SDL_GetDisplayUsableBounds(i, &room) == 0)
            monitors.push_back(PixelRect::Of({room.x, room.y}, {room.w, room.h}));
    }
    screen.SetMonitors(std::move(monitors));
}

// The user has logged out. Nothing can be shown or asked any more, and this thread never returns to SDL, which may be
// in the middle of something. A program that does not end itself is ended.
void SdlDesktop::OutliveDisplay() {
    constexpr std::chrono::seconds Patience{10};
    std::fprintf(stderr, "The display is gone, and the program ends\n");
    screen.Close();
    {
        const std::lock_guard lock(taskMutex);
        // From here on Run returns without doing its work. Those who wait already are let go too,
        // though their tasks were not done.
        isGone = true;
    }
    taskNews.notify_all();  // whoever waits goes on
    InputEvent end;
    end.kind = InputEvent::Kind::SessionEnd;
    SubmitInput(end);
    std::unique_lock lock(taskMutex);
    // The program has the time of Patience to react to the SessionEnd and come to Stop. After that
    // _Exit is used, because a normal exit would run the endings registered with atexit, among
    // them Stop, on this very thread.
    if (!taskNews.wait_for(lock, Patience, [this] { return isStopping.load(); })) std::_Exit(1);
    lock.unlock();
    ended.set_value(false);
    // In a loop, since pause returns after each signal that was handled.
    while (true)
        pause();  // until the program is over
}

// SDL is opened, used and closed on this one thread. `opened` is told in either case, so that
// nobody waits in vain, and `ended` last of all, when SDL is no longer needed and a join takes
// only a moment.
void SdlDesktop::Serve() {
    SetThreadName("desktop");
    const bool isOpen = Open();
    opened.set_value(isOpen);
    if (isOpen) {
        TakeEvents();
        // TakeEvents also returns when the display broke during reading. The windows cannot be
        // destroyed then, as that would talk to the display again.
        if (X11::IsGone()) OutliveDisplay();
        for (const auto& entry : windows)
            SDL_DestroyWindow(entry.second.window);
        for (const auto& entry : cursors)
            SDL_FreeCursor(entry.second);
        {
            const std::lock_guard lock(wakeMutex);  // somebody may be waking this thread, which ends already
            wakeEvent = 0;
        }
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    SDL_TLSCleanup();
    ended.set_value(true);
}

// Each round brings the native windows in line with the screen, waits, hands on the events, tells
// where the focus ended, and then does the tasks that others wait for.
void SdlDesktop::TakeEvents() {
    SDL_Event event;
    while (!isStopping && !X11::IsGone()) {
        Follow();
        isReading = true;
        WaitForNews();
        // Cleared before tasks are taken and before the next Follow. A wish that comes after this
        // line wakes the thread again; one that came earlier is seen in this round or by that
        // Follow.
        isWakePending = false;
        std::vector<Task*> due;  // they see the events that came before them
        {
            const std::lock_guard lock(taskMutex);
            due.swap(tasks);
        }
        while (SDL_PollEvent(&event) != 0)
            Take(event);
        isReading = false;
        // The tasks in `due` stay undone; OutliveDisplay frees those who wait for them.
        if (X11::IsGone()) return;
        TellFocus();
        Do(due);
    }
}

void SdlDesktop::Do(const std::vector<Task*>& due) {
    for (Task* const task : due) {
        // Without the lock, so that others can queue tasks meanwhile.
        task->work();
        const std::lock_guard lock(taskMutex);
        // Under the lock, because the task lies on the stack of a thread in Run. As soon as the
        // lock is free that thread may return, so the task is not touched after this.
        task->isDone = true;
        taskNews.notify_all();
    }
}

void SdlDesktop::WaitForNews() {
    constexpr int LongestWait = 1000;  // a signal that asks the program to end is seen at the next round only
    if (!x11->IsThere()) {
        // With null for the event SDL leaves it in its queue, where TakeEvents polls it.
        SDL_WaitEventTimeout(nullptr, LongestWait);
        return;
    }
    // SDL may have read events from the connection into its queue already. Waiting on the
    // connection would not notice those, so the queue is looked at first.
    SDL_PumpEvents();
    if (!SDL_HasEvents(SDL_FIRSTEVENT, SDL_LASTEVENT)) x11->Wait(LongestWait);
}

// For any thread. Without X11 an event of a registered type ends the wait; Take ignores it, as its
// arrival was all that mattered.
void SdlDesktop::Wake() {
    if (isWakePending.exchange(true)) return;
    if (x11 && x11->IsThere()) return x11->Wake();
    const std::lock_guard lock(wakeMutex);
    if (wakeEvent == 0) return;
    SDL_Event event{};
    event.type = wakeEvent;
    SDL_PushEvent(&event);
}

// Has the work done on the desktop's thread and waits for it. When the display is gone it returns
// without having done it, so callers begin with a result that means failure, such as null or
// false.
void SdlDesktop::Run(const std::function<void()>& work) {
    // That thread would otherwise wait for itself. This also lets a task call Run again.
    if (std::this_thread::get_id() == thread.get_id()) return work();
    Task task{work};
    std::unique_lock lock(taskMutex);
    if (isGone) return;
    tasks.push_back(&task);
    lock.unlock();
    Wake();
    lock.lock();
    // Either the task is done, or the thread has stopped doing tasks and will not touch the
    // pointer that stays in the list.
    taskNews.wait(lock, [&] { return task.isDone || isGone; });
}

SDL_Window* SdlDesktop::Native(Window window) {
    SDL_Window* native = nullptr;
    Run([&] {
        // A window that the program has only just created may have no native one yet; this makes
        // it.
        Follow();
        const auto found = windows.find(window.Number());
        if (found != windows.end()) native = found->second.window;
    });
    return native;
}

void SdlDesktop::MovePointer(Point point) {
    Run([=, this] {
        FollowPointer();  // one that is given back first goes where it was taken
        const auto current = windows.find(focused.Number());
        if (current != windows.end() && current->second.fillsScreen) {
            // A picture that fills the screen is enlarged, so a point that the program means has
            // to be moved to where it is shown.
            const Point inside = EnlargedPicture(current->second).Enlarge(point);
            SDL_WarpMouseInWindow(current->second.window, inside.x, inside.y);
        } else {
            SDL_WarpMouseGlobal(point.x, point.y);
        }
    });
}

// X11 is asked first for keys that carry an accent; for the others SDL names what the user's
// layout has at that place.
std::string SdlDesktop::KeyNameAt(uint8_t scanCode) {
    std::string name;
    Run([&] {
        if (x11->IsThere()) name = x11->AccentAt(scanCode);
        if (name.empty()) name = SDL_GetKeyName(SDL_GetKeyFromScancode(SdlKeys.places[scanCode]));
    });
    return name;
}

bool SdlDesktop::SetClipboard(const std::string& utf8) {
    bool done = false;
    Run([&] { done = SDL_SetClipboardText(utf8.c_str()) == 0; });
    return done;
}

// Judged by what the string holds in the end, so it should be empty when handed in. An empty
// clipboard counts as none.
bool SdlDesktop::GetClipboard(std::string& utf8) {
    Run([&] {
        char* const text = SDL_GetClipboardText();
        if (text) utf8 = text;
        // SDL hands out a copy that belongs to the caller.
        SDL_free(text);
    });
    return !utf8.empty();
}

// Input

Window SdlDesktop::WindowOf(uint32_t sdlId) const {
    SDL_Window* const wanted = SDL_GetWindowFromID(sdlId);
    for (const auto& [number, native] : windows) {
        // An id that SDL no longer knows gives null, which must not match an entry whose native
        // window could not be made. The answer is then an empty Window.
        if (wanted && native.window == wanted) return Window(number);
    }
    return {};
}

// SDL counts from the window's corner, the program from the screen's: in a window at 100, 50 the
// point 10, 5 becomes 110, 55. In a window that fills the screen the enlargement is undone
// instead.
Point SdlDesktop::OnScreen(uint32_t sdlId, int32_t x, int32_t y) const {
    const auto found = windows.find(WindowOf(sdlId).Number());
    if (found == windows.end()) return {x, y};
    if (found->second.fillsScreen) return EnlargedPicture(found->second).Shrink({x, y});
    Point corner;
    SDL_GetWindowPosition(found->second.window, &corner.x, &corner.y);
    return corner + Point{x, y};
}

void SdlDesktop::Take(const SDL_Event& event) {
    InputEvent input;
    switch (event.type) {
        case SDL_WINDOWEVENT: return TakeWindowEvent(event.window);
        case SDL_DISPLAYEVENT: return LookAtMonitors();
        case SDL_MOUSEMOTION:
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
        case SDL_MOUSEWHEEL: return TakeMouse(event);
        // While an input method is composing, its last words may still be in the queue behind this
        // key, and have to be told in the right order.
        case SDL_KEYDOWN: return isComposing ? TakeKeyAfterText(event.key) : TakeKey(event.key);
        case SDL_KEYUP: return TakeKey(event.key);
        case SDL_TEXTINPUT:
            input.kind = InputEvent::Kind::Text;
            input.text = FromUtf8(event.text.text);
            return SubmitInput(input);
        case SDL_TEXTEDITING: return TakeComposition(event.edit.text, event.edit.start, event.edit.length);
        case SDL_TEXTEDITING_EXT:
            TakeComposition(event.editExt.text, event.editExt.start, event.editExt.length);
            // For this kind of event the text is allocated and belongs to the receiver; it is free
            // to go, as TakeComposition has made its own copy.
            return SDL_free(event.editExt.text);
        case SDL_QUIT:  // someone asks the program to end; a second time ends it
            // SDL has put its own handlers there, which merely make this event. With the default
            // ones back, the next signal ends the process even if the program hangs.
            std::signal(SIGTERM, SIG_DFL);
            std::signal(SIGINT, SIG_DFL);
            input.kind = InputEvent::Kind::SessionEnd;
            return SubmitInput(input);
        default: return;
    }
}

// A key that an input method leaves to us ends its text. It says so only after the key, whose own text lies between.
void SdlDesktop::TakeKeyAfterText(const SDL_KeyboardEvent& event) {
    // Takes the text events waiting behind the key and tells them in another order. If the queue
    // holds the key's own text A and then the end of the composition E, the program hears E, the
    // key, and A. Without any E it hears the key and then its text, as usual.
    std::array<SDL_Event, 8> texts;
    SDL_PumpEvents();
    const int count = SDL_PeepEvents(texts.data(), static_cast<int>(texts.size()), SDL_GETEVENT, SDL_TEXTEDITING,
                                     SDL_TEXTEDITING_EXT);
    // A failed look into the queue answers -1 and counts as no events.
    auto* const end = texts.begin() + std::max(count, 0);
    auto* const ended =
        std::find_if(texts.begin(), end, [](const SDL_Event& text) { return text.type != SDL_TEXTINPUT; });
    std::for_each(ended, end, [this](const SDL_Event& text) { Take(text); });
    // Not through Take, which would lead back here as long as isComposing is set.
    TakeKey(event);
    std::for_each(texts.begin(), ended, [this](const SDL_Event& text) { Take(text); });
}

// The part that is being worked on is told, or only the cursor, or neither.
void SdlDesktop::TakeComposition(const char* utf8, int32_t start, int32_t length) {
    InputEvent input;
    isComposing = *utf8 != 0;
    input.kind = InputEvent::Kind::Composition;
    input.text = FromUtf8(utf8);
    // Counted as the end of the part being worked on: start 2 and length 3 put the cursor at 5,
    // while a length of -1 leaves it at 2. A negative start means the end of the text.
    input.cursor = start < 0 ? static_cast<int32_t>(input.text.size()) : start + std::max(length, 0);
    SubmitInput(input);
}

void SdlDesktop::TakeWindowEvent(const SDL_WindowEvent& event) {
    using Kind = InputEvent::Kind;
    InputEvent input;
    input.window = WindowOf(event.windowID);
    const auto found = windows.find(input.window.Number());
    if (found == windows.end()) return;
    NativeWindow& native = found->second;
    const bool wasMinimized = native.shown == ShowMode::Minimized;
    switch (event.event) {
        // Painting waits for the next Follow, which then uploads the whole picture.
        case SDL_WINDOWEVENT_EXPOSED: native.needsAll = true; return;
        case SDL_WINDOWEVENT_CLOSE: input.kind = Kind::Close; break;
        case SDL_WINDOWEVENT_LEAVE: input.kind = Kind::MouseOut; break;
        // What the program asked for is no news, and may no longer be so when it hears of it.
        case SDL_WINDOWEVENT_MINIMIZED:
            if (wasMinimized) return;
            native.shown = ShowMode::Minimized;
            input.kind = Kind::Minimized;
            break;
        case SDL_WINDOWEVENT_MAXIMIZED: input.kind = Kind::Maximized; break;
        case SDL_WINDOWEVENT_RESTORED:
            if (!wasMinimized) return;
            native.shown = ShowMode::Restore;
            input.kind = Kind::Restored;
            break;
        case SDL_WINDOWEVENT_MOVED:
        case SDL_WINDOWEVENT_SIZE_CHANGED: {
            Point corner;
            Size size;
            SDL_GetWindowPosition(native.window, &corner.x, &corner.y);
            SDL_GetWindowSize(native.window, &size.width, &size.height);
            const PixelRect place = PixelRect::Of(corner, size);
            // SDL makes a new surface for a new size, with nothing of the old picture in it.
            if (event.event == SDL_WINDOWEVENT_SIZE_CHANGED) native.needsAll = true;
            // The same place is the echo of a move that the program wished for. In a window that
            // fills the screen the real place differs from the one the program believes in, and
            // must not replace it.
            if (place == native.place || native.fillsScreen) return;
            native.place = place;
            // The screen learns the place before the program hears of it. Otherwise the next wish
            // for this window would still carry the old place and move it back.
            screen.ForEach([&](ScreenWindow& window) {
                if (window.window == input.window) window.place = place;
            });
            input.kind = event.event == SDL_WINDOWEVENT_MOVED ? Kind::Moved : Kind::Resized;
            input.rect = place;
            break;
        }
        default: return;
    }
    SubmitInput(input);
}

void SdlDesktop::TakeMouse(const SDL_Event& event) {
    using Kind = InputEvent::Kind;
    // SDL counts left, middle, right as 1, 2, 3, the program left, right, middle as 0, 1, 2. The
    // first entry only fills the unused number 0.
    constexpr uint8_t Buttons[] = {0, 0, 2, 1, 3, 4};  // by SDL's numbers
    InputEvent input;
    // Stays for the wheel, whose branch sets no point of its own; the other two replace it.
    input.point = CursorPosition();
    if (event.type == SDL_MOUSEMOTION) {
        input.kind = Kind::MouseMove;
        input.window = WindowOf(event.motion.windowID);
        input.point = OnScreen(event.motion.windowID, event.motion.x, event.motion.y);
        input.motion = {event.motion.xrel, event.motion.yrel};
    } else if (event.type == SDL_MOUSEWHEEL) {
        input.kind = Kind::MouseWheel;
        input.window = WindowOf(event.wheel.windowID);
        const double turned =
            event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -event.wheel.preciseY : event.wheel.preciseY;
        // One notch is 120, and finer wheels send parts of it: a turn of 0.25 becomes 30. What
        // rounds to nothing is not told.
        input.wheel = static_cast<int32_t>(std::lround(turned * 120));
        if (input.wheel == 0) return;
    } else {
        if (event.button.button >= std::size(Buttons)) return;
        input.kind = Kind::MouseButton;
        input.window = WindowOf(event.button.windowID);
        input.point = OnScreen(event.button.windowID, event.button.x, event.button.y);
        input.button = Buttons[event.button.button];
        input.down = event.type == SDL_MOUSEBUTTONDOWN;
    }
    SubmitInput(input);
}

void SdlDesktop::TakeKey(const SDL_KeyboardEvent& event) {
    InputEvent input;
    input.kind = InputEvent::Kind::Key;
    input.key = KeyOf(event.keysym);
    input.scanCode = SdlKeys.scanCodes[event.keysym.scancode];
    input.down = event.type == SDL_KEYDOWN;
    input.repeat = event.repeat != 0;
    // The layout decides whether this key is Alt or AltGr. It is asked at the first press only,
    // and the answer kept for repeats and the release, so that the program sees the same key go up
    // that went down.
    if (event.keysym.scancode == SDL_SCANCODE_RALT) {
        if (input.down && !input.repeat)
            rightAlt = !x11->IsThere() || x11->IsAltGr() ? key::AltGr : key::Alt;  // others do not tell
        input.key = rightAlt;
    }
    if (input.down && screen.BeginText(input.scanCode)) FollowText();
    SubmitInput(input);
}

// Going from one of our windows to another loses the focus for a moment; only where it ends counts.
void SdlDesktop::TellFocus() {
    SDL_Window* const native = SDL_GetKeyboardFocus();
    const Window now = native ? WindowOf(SDL_GetWindowID(native)) : Window{};
    const auto found = windows.find(now.Number());
    const bool isMenu = found != windows.end() && found->second.isMenu;  // has the keys of the window that opened it
    if (now == focused || isMenu) return;
    focused = now;
    InputEvent input;
    input.kind = InputEvent::Kind::Focus;
    input.window = now;
    SubmitInput(input);
}

// The screen's wishes

void SdlDesktop::Follow() {
    // A copy of everything but the picture, so that no SDL call is made while the screen's list is
    // being walked.
    std::vector<WindowWish> wishes;
    screen.ForEach([&](const ScreenWindow& w) {
        wishes.push_back({w.window, w.owner, w.style, w.exStyle, w.openGl, w.isMenu, w.version, w.place, w.minSize,
                          w.title, w.icon, w.shown, w.isTopMost, w.isFastest, w.raised, !w.fresh.IsEmpty()});
    });
    for (auto entry = windows.begin(); entry != windows.end();) {
        const auto isEntry = [&](const WindowWish& wish) { return wish.window.Number() == entry->first; };
        if (std::any_of(wishes.begin(), wishes.end(), isEntry)) {
            ++entry;
        } else {
            // Has to be asked before the window is destroyed, when SDL can still tell.
            const bool hadFocus = entry->second.window == SDL_GetKeyboardFocus();
            SDL_DestroyWindow(entry->second.window);
            entry = windows.erase(entry);
            // Mostly of use for a menu, where `focused` is still the window that opened it. If the
            // destroyed window was itself the focused one, it is not found any more and nothing
            // happens.
            if (hadFocus) TakeFocus(windows.find(focused.Number()));
        }
    }
    for (auto wish = wishes.rbegin(); wish != wishes.rend(); ++wish) {  // the topmost last
        NativeWindow& native = windows[wish->window.Number()];
        if (!native.window) MakeNative(native, *wish);
        // The window could not be made. Its entry stays without one, and the next round tries
        // again.
        if (!native.window) continue;
        if (native.version != wish->version) FollowWindow(native, *wish);
        // OpenGL windows are painted by their own context. A hidden window keeps its fresh parts
        // until it is shown.
        const bool isShown = native.shown != ShowMode::Hide && !wish->openGl;
        if (isShown && (wish->isFresh || native.needsAll)) Upload(native, wish->window);
    }
    FollowPointer();
}

void SdlDesktop::MakeNative(NativeWindow& native, const WindowWish& wish) {
    // Hidden at first; FollowShown shows it when title, icon and place are settled, so that the
    // user does not see it change.
    uint32_t flags = SDL_WINDOW_HIDDEN;
    if (wish.style & style::ThickFrame) flags |= SDL_WINDOW_RESIZABLE;
    if (!wish.HasCaption()) flags |= SDL_WINDOW_BORDERLESS;
    if (wish.exStyle & ex_style::ToolWindow) flags |= SDL_WINDOW_SKIP_TASKBAR;
    if (wish.isMenu) flags |= SDL_WINDOW_POPUP_MENU | SDL_WINDOW_ALWAYS_ON_TOP;
    if (wish.openGl) {
        flags |= SDL_WINDOW_OPENGL;
        // These count for windows made afterwards, so they are set before SDL_CreateWindow.
        constexpr std::pair<SDL_GLattr, int> Attributes[] = {{SDL_GL_RED_SIZE, 8},
                                                             {SDL_GL_GREEN_SIZE, 8},
                                                             {SDL_GL_BLUE_SIZE, 8},
                                                             {SDL_GL_DEPTH_SIZE, 24},
                                                             {SDL_GL_STENCIL_SIZE, 8}};
        for (const auto& [attribute, value] : Attributes)
            SDL_GL_SetAttribute(attribute, value);
        // Else the driver goes with the last window, perhaps while the program ends and runs the driver's own endings.
        if (!std::exchange(keepsOpenGl, true)) SDL_GL_LoadLibrary(nullptr);
    }
    // Recorded as already told, so that FollowFrame finds no difference right after the creation.
    native.place = wish.place;
    native.title = wish.title;
    native.isMenu = wish.isMenu;
    native.hasCaption = wish.HasCaption();
    native.window = SDL_CreateWindow(ToUtf8(wish.title).c_str(), wish.place.left, wish.place.top,
                                     std::max(1, wish.place.Width()), std::max(1, wish.place.Height()), flags);
    if (!native.window) {
        std::fprintf(stderr, "No window: %s\n", SDL_GetError());
        return;
    }
    // Works if the owner has its native window already, which is why it helps that Follow goes
    // from the bottom up.
    const auto owner = windows.find(wish.owner.Number());
    if (owner != windows.end() && owner->second.window && !wish.isMenu)
        SDL_SetWindowModalFor(native.window, owner->second.window);
}

// The order counts: FollowFrame settles fillsScreen, which decides about staying on top, and
// showing comes last, when all the rest is in place.
void SdlDesktop::FollowWindow(NativeWindow& native, const WindowWish& wish) {
    native.version = wish.version;
    if (native.title != wish.title) SDL_SetWindowTitle(native.window, ToUtf8(wish.title).c_str());
    native.title = wish.title;
    if (native.icon != wish.icon) SetIcon(native.window, wish.icon);
    native.icon = wish.icon;
    // SDL refuses a minimum that is not positive, and zero here means that there is none.
    if (wish.minSize.width > 0 && wish.minSize.height > 0) {
        SDL_SetWindowMinimumSize(native.window, wish.minSize.width, wish.minSize.height);
    }
    FollowFrame(native, wish);
    // The user leaves a game that fills the screen for another program, which must then be seen.
    const bool isTopMost = wish.isTopMost && !native.fillsScreen;
    if (std::exchange(native.isTopMost, isTopMost) != isTopMost)
        SDL_SetWindowAlwaysOnTop(native.window, isTopMost ? SDL_TRUE : SDL_FALSE);
    FollowShown(native, wish);
}

void SdlDesktop::FollowFrame(NativeWindow& native, const WindowWish& wish) {
    const PixelRect before = std::exchange(native.place, wish.place);
    const bool filledScreen = std::exchange(native.fillsScreen, wish.FillsScreen());
    // First of all, because border, size and position are meant for a window that is no longer
    // full screen.
    if (filledScreen && !native.fillsScreen) SDL_SetWindowFullscreen(native.window, 0);
    if (std::exchange(native.hasCaption, wish.HasCaption()) != wish.HasCaption())
        SDL_SetWindowBordered(native.window, wish.HasCaption() ? SDL_TRUE : SDL_FALSE);
    const bool wasFastest = std::exchange(native.isFastest, wish.isFastest);
    if (native.fillsScreen) {
        // Only when it begins to fill the screen or the wish for the fastest mode changes, since
        // each call may switch the display's mode.
        if (!filledScreen || wasFastest != native.isFastest) FillScreen(native.window, native.isFastest);
        return;
    }
    // After filling the screen both size and position are set even if the wished place is the same
    // as before, as FillScreen has given the window others.
    if ((filledScreen || before.Extent() != wish.place.Extent()) && !wish.place.IsEmpty()) {
        SDL_SetWindowSize(native.window, wish.place.Width(), wish.place.Height());
        native.needsAll = true;
    }
    if (filledScreen || before.Corner() != wish.place.Corner())
        SDL_SetWindowPosition(native.window, wish.place.left, wish.place.top);
}

// Whether the display has a mode that differs from its own by showing more pictures a second.
bool FindFasterMode(int display, SDL_DisplayMode& found) {
    SDL_DisplayMode own, mode;
    if (SDL_GetDesktopDisplayMode(display, &own) != 0) return false;
    found = own;
    // SDL answers with an error behind the last mode, which ends the loop. Of modes alike at 60,
    // 120 and 144 pictures a second, on a display that runs at 60, the one with 144 is left in
    // `found`.
    for (int i = 0; SDL_GetDisplayMode(display, i, &mode) == 0; i++) {
        const bool isAlike = mode.w == own.w && mode.h == own.h && mode.format == own.format;
        if (isAlike && mode.refresh_rate > found.refresh_rate) found = mode;
    }
    return found.refresh_rate > own.refresh_rate;
}

// Where no window manager does it, nobody else gives the window the screen's size.
void SdlDesktop::FillScreen(SDL_Window* window, bool isFastest) {
    // A negative index means that SDL cannot tell; the first display is taken then.
    const int display = std::max(SDL_GetWindowDisplayIndex(window), 0);
    SDL_Rect bounds;
    if (SDL_GetDisplayBounds(display, &bounds) == 0) {
        SDL_SetWindowSize(window, bounds.w, bounds.h);
        SDL_SetWindowPosition(window, bounds.x, bounds.y);
    }
    SDL_DisplayMode mode;
    // The mode must be set before the window goes full screen with it. If there is no faster one,
    // or any step fails, the window fills the screen in the mode that the display has.
    const bool isSet = isFastest && FindFasterMode(display, mode) && SDL_SetWindowDisplayMode(window, &mode) == 0 &&
                       SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN) == 0;
    if (!isSet) SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN_DESKTOP);
}

void SdlDesktop::FollowShown(NativeWindow& native, const WindowWish& wish) {
    const ShowMode before = std::exchange(native.shown, wish.shown);
    const bool wasHidden = before == ShowMode::Hide;
    if (before != wish.shown) {
        native.needsAll = true;
        // Read before the calls below change them, so that the last one knows whether the window
        // was minimized until now.
        const uint32_t flags = SDL_GetWindowFlags(native.window);
        if (wish.shown == ShowMode::Hide) {
            SDL_HideWindow(native.window);
        } else if (wish.shown == ShowMode::Minimized) {
            // When the user has minimized it himself, SDL need not be asked again.
            if (!(flags & SDL_WINDOW_MINIMIZED)) SDL_MinimizeWindow(native.window);
        } else {
            if (wasHidden) SDL_ShowWindow(native.window);
            if (wish.shown == ShowMode::Maximized) SDL_MaximizeWindow(native.window);
            if (flags & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(native.window);
        }
        // Nobody reads a game with the mouse moving, so the screen would go dark.
        if (wish.openGl) wish.shown == ShowMode::Hide ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
    }
    const bool isRaised = std::exchange(native.raised, wish.raised) != wish.raised;
    // Menus are left out because raising one would take the keys from the window that opened it,
    // and a window that has the focus needs nothing.
    if (isRaised && wish.shown != ShowMode::Hide && !wish.isMenu && native.window != SDL_GetKeyboardFocus()) {
        SDL_RaiseWindow(native.window);
        TakeFocus(windows.find(wish.window.Number()));
    }
}

// Not every desktop moves the focus between a program's windows by itself. While the user works with another program it
// is left alone.
void SdlDesktop::TakeFocus(NativeWindows::iterator to) {
    // `focused` is empty while another program has the keys. The window may also be missing or
    // never have been made.
    if (focused && to != windows.end() && to->second.window) SDL_SetWindowInputFocus(to->second.window);
}

void SdlDesktop::SetIcon(SDL_Window* window, DrawHandle icon) {
    const auto object = FindObject<PictureObject>(icon);
    if (!object) return;
    Surface& picture = object->picture;
    // The surface borrows the picture's pixels, 4 bytes each without gaps between the rows. SDL
    // keeps a copy of its own for the icon, so the surface can go at once; `object` holds the
    // pixels until then.
    SDL_Surface* const surface =
        SDL_CreateRGBSurfaceWithFormatFrom(picture.Row(0), picture.Extent().width, picture.Extent().height, 32,
                                           picture.Extent().width * 4, SDL_PIXELFORMAT_ARGB8888);
    if (surface) SDL_SetWindowIcon(window, surface);
    SDL_FreeSurface(surface);
}

// Only what was painted since the last time goes to the desktop.
void SdlDesktop::Upload(NativeWindow& native, Window window) {
    // Asked for each time, because a change of size makes the former surface invalid.
    SDL_Surface* const surface = SDL_GetWindowSurface(native.window);
    if (!surface || surface->format->BytesPerPixel != 4) return;
    std::vector<SDL_Rect> changed;
    screen.ForEach([&](ScreenWindow& wanted) {
        if (wanted.window != window) return;
        // Just after a change of size the window and the picture may differ for a moment; only
        // what both have can be copied.
        const PixelRect area = Intersect(PixelRect::Of({}, {surface->w, surface->h}), wanted.picture.Area());
        // The mark is used up here, together with the fresh parts, so that the next round uploads
        // only what is painted after this.
        Region parts = std::exchange(native.needsAll, false) ? Region(area) : wanted.fresh;
        parts.Clip(area);
        wanted.fresh.Clear();
        // The pitch is in bytes and the Surface counts pixels: 3200 bytes are a row of 800.
        Surface target(static_cast<uint32_t*>(surface->pixels), surface->pitch / 4, {surface->w, surface->h});
        for (const PixelRect& part : parts.Parts()) {
            target.Take(wanted.picture, part);
            changed.push_back({part.left, part.top, part.Width(), part.Height()});
        }
    });
    // One call for all parts, after the walk through the screen's windows is over.
    if (!changed.empty()) SDL_UpdateWindowSurfaceRects(native.window, changed.data(), static_cast<int>(changed.size()));
}

void SdlDesktop::FollowPointer() {
    constexpr SDL_SystemCursor Shapes[] = {
        SDL_SYSTEM_CURSOR_ARROW,    SDL_SYSTEM_CURSOR_IBEAM,    SDL_SYSTEM_CURSOR_WAIT,   SDL_SYSTEM_CURSOR_CROSSHAIR,
        SDL_SYSTEM_CURSOR_HAND,     SDL_SYSTEM_CURSOR_SIZEALL,  SDL_SYSTEM_CURSOR_SIZEWE, SDL_SYSTEM_CURSOR_SIZENS,
        SDL_SYSTEM_CURSOR_SIZENWSE, SDL_SYSTEM_CURSOR_SIZENESW, SDL_SYSTEM_CURSOR_NO};
    const DrawHandle wanted = screen.CursorShape();
    if (wanted != cursor) {
        cursor = wanted;
        // A reference into the map, so a cursor made below is kept there under its number and
        // found the next time.
        SDL_Cursor*& native = cursors[wanted.number];
        const auto object = FindObject<PictureObject>(wanted);
        // A shape of zero or more is an index into the table above and has to stay below its
        // eleven entries; a negative one means that the cursor has a picture of its own.
        if (!native && object && object->systemShape >= 0) native = SDL_CreateSystemCursor(Shapes[object->systemShape]);
        if (!native && object && object->systemShape < 0) {
            const Size size = object->picture.Extent();
            SDL_Surface* const picture = SDL_CreateRGBSurfaceWithFormatFrom(
                object->picture.Row(0), size.width, size.height, 32, size.width * 4, SDL_PIXELFORMAT_ARGB8888);
            if (picture) native = SDL_CreateColorCursor(picture, object->hotSpot.x, object->hotSpot.y);
            SDL_FreeSurface(picture);
        }
        if (native) SDL_SetCursor(native);
        // A handle without an object, or one whose cursor could not be made, hides the pointer.
        SDL_ShowCursor(native ? SDL_ENABLE : SDL_DISABLE);
    }
    const Window relative = screen.RelativeMouse();
    if (relative != relativeMouse) SDL_SetRelativeMouseMode(relative ? SDL_TRUE : SDL_FALSE);
    relativeMouse = relative;
    FollowText();
}

// `endings` is compared for being different. When it changes while text is wanted, the input is
// stopped and started again, which ends a composition but lets the user type on.
void SdlDesktop::FollowText() {
    const TextInputWish text = screen.TextWish();
    if (text.endings != textWish.endings) SDL_StopTextInput();  // so an input method gives up what it was composing
    if (text.on && (!textWish.on || text.endings != textWish.endings)) SDL_StartTextInput();
    // Told again when the field or its window changes, so that the list of an input method appears
    // beside it.
    if (text.on && !(text.field == textWish.field && text.window == textWish.window)) {
        const SDL_Rect field{text.field.left, text.field.top, text.field.Width(), text.field.Height()};
        SDL_SetTextInputRect(&field);
    }
    textWish = text;
}

}  // namespace

// Null when there is no display; the destructor then joins the thread, which has ended by itself.
std::unique_ptr<Desktop> OpenSdlDesktop(Screen& screen) {
    auto desktop = std::make_unique<SdlDesktop>(screen);
    if (!desktop->WaitUntilOpen()) return nullptr;
    // The thread ends before the program takes down what it uses.
    static SdlDesktop* running = nullptr;
    running = desktop.get();
    // The function for atexit can capture nothing, so it finds the desktop through a static
    // pointer.
    std::atexit([] { running->Stop(); });
    return desktop;
}

}  // namespace platform
