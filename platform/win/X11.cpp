#include "platform/win/X11.h"

#include <SDL_syswm.h>
#include <SDL_video.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>
#include <array>
#include <cstdint>
#include <dlfcn.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "platform/Number.h"

namespace platform {

namespace {

constexpr KeyCode RightAlt = 108;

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

bool X11::IsAltGr() const {
    auto* const getState = Find<decltype(XkbGetState)>(library, "XkbGetState");
    auto* const getSymbol = Find<decltype(XkbKeycodeToKeysym)>(library, "XkbKeycodeToKeysym");
    if (!getState || !getSymbol) return true;
    XkbStateRec state{};
    getState(display, XkbUseCoreKbd, &state);
    const KeySym symbol = getSymbol(display, RightAlt, state.group, 0);
    return symbol == XK_ISO_Level3_Shift || symbol == XK_Mode_switch;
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
