#include "platform/win/X11.h"

#include <SDL_syswm.h>
#include <SDL_video.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>
#include <array>
#include <cstdint>
#include <dlfcn.h>
#include <iterator>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "platform/Number.h"

namespace platform {

namespace {

constexpr KeyCode RightAlt = 108;
constexpr KeyCode BeforeFirst = 8;  // the keys of the usual keyboard follow by their scan codes

constexpr const char* Accents[] = {"`", "´", "^", "~", "¯", "˘", "˙", "¨", "˚", "˝", "ˇ", "¸", "˛"};

// The library is there only where the desktop needs it.
template <class Function>
Function* Find(void* library, const char* name) {
    return reinterpret_cast<Function*>(dlsym(library, name));
}

// SDL's connection, which only a window tells.
Display* FindDisplay() {
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN);
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    const bool isX11 = window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
    SDL_DestroyWindow(window);
    return isX11 ? info.info.x11.display : nullptr;
}

}  // namespace

X11::X11(std::function<void()> call)
    : onLoss(std::move(call)),
      library(dlopen("libX11.so.6", RTLD_LAZY)),
      wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
    if (library && wakeUp >= 0) display = FindDisplay();
    if (display) SurviveErrors();
}

X11::~X11() {
    if (library) dlclose(library);
    if (wakeUp >= 0) close(wakeUp);
}

void X11::SurviveErrors() const {
    // A list may close while a message about its window is still under way. X11 would end the program for that, too.
    if (auto* const set = Find<decltype(XSetErrorHandler)>(library, "XSetErrorHandler"))
        set([](Display*, XErrorEvent*) { return 0; });

    auto* const setLossHandler = Find<decltype(XSetIOErrorHandler)>(library, "XSetIOErrorHandler");
    auto* const setExit = Find<decltype(XSetIOErrorExitHandler)>(library, "XSetIOErrorExitHandler");
    static auto* const unlock = Find<decltype(XUnlockDisplay)>(library, "XUnlockDisplay");
    if (!setLossHandler || !setExit || !unlock) return;
    setLossHandler([](Display*) {
        isGone = true;
        return 0;
    });
    // Who meets the loss has the connection locked, and others would wait for it for good.
    const auto goOn = [](Display* lost, void* self) {
        unlock(lost);
        const X11& x11 = *static_cast<const X11*>(self);
        if (std::this_thread::get_id() == x11.thread) x11.onLoss();
    };
    setExit(display, goOn, const_cast<X11*>(this));
}

double X11::Scale() const {
    auto* const read = Find<decltype(XGetDefault)>(library, "XGetDefault");
    const char* const dots = read ? read(display, "Xft", "dpi") : nullptr;
    const double scale = dots ? ParseDouble(dots) / 96 : 1;
    return scale > 0 ? scale : 1;
}

KeySym X11::SymbolOf(uint8_t keyCode) const {
    auto* const getState = Find<decltype(XkbGetState)>(library, "XkbGetState");
    auto* const getSymbol = Find<decltype(XkbKeycodeToKeysym)>(library, "XkbKeycodeToKeysym");
    if (!getState || !getSymbol) return 0;
    XkbStateRec state{};
    getState(display, XkbUseCoreKbd, &state);
    return getSymbol(display, keyCode, state.group, 0);
}

bool X11::IsAltGr() const {
    const KeySym symbol = SymbolOf(RightAlt);
    return symbol == 0 || symbol == XK_ISO_Level3_Shift || symbol == XK_Mode_switch;
}

std::string X11::AccentAt(uint8_t scanCode) const {
    constexpr uint8_t Last = 0x58;  // behind it, keys have other numbers here
    if (scanCode > Last) return {};
    const KeySym accent = SymbolOf(static_cast<uint8_t>(BeforeFirst + scanCode)) - XK_dead_grave;
    return accent < std::size(Accents) ? Accents[accent] : "";
}

void X11::Wait(int milliseconds) const {
    std::array<pollfd, 2> sources{{{ConnectionNumber(display), POLLIN, 0}, {wakeUp, POLLIN, 0}}};
    poll(sources.data(), sources.size(), milliseconds);
    uint64_t count = 0;
    while (read(wakeUp, &count, sizeof count) > 0) {
    }
}

void X11::Wake() const {
    const uint64_t once = 1;
    [[maybe_unused]] const ssize_t written = write(wakeUp, &once, sizeof once);  // a full counter wakes as well
}

}  // namespace platform
