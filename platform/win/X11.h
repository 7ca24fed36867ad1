#pragma once

// What SDL does not do about X11, for the desktop's thread. Where that is not the desktop's language, IsThere is false
// and nothing else may be called.

#include <atomic>
#include <functional>
#include <string>
#include <thread>

struct _XDisplay;

namespace platform {

class X11 {
public:
    // X11 would end the program when the display goes away, from within and in the middle of anything. Here its calls
    // fail instead; `onLoss` is called within the first of them on this thread.
    explicit X11(std::function<void()> onLoss);
    X11(const X11&) = delete;
    X11& operator=(const X11&) = delete;
    ~X11();

    bool IsThere() const { return display != nullptr; }
    static bool IsGone() { return isGone; }

    // Desktops tell their scale as the dots an inch that texts are drawn with.
    double Scale() const;
    // Whether the right Alt key writes, as it does on most keyboards that are not American.
    bool IsAltGr() const;
    // The accent that a key puts on the next letter, which is what stands on it. Empty for all others.
    std::string AccentAt(uint8_t scanCode) const;

    // Until there is something for SDL, somebody calls Wake, or the time is over. SDL's own way to wake talks to the
    // display, which may be gone.
    void Wait(int milliseconds) const;
    void Wake() const;  // on any thread

private:
    void SurviveErrors() const;
    unsigned long SymbolOf(uint8_t keyCode) const;  // 0 when nobody tells

    static inline std::atomic<bool> isGone{false};

    const std::function<void()> onLoss;
    const std::thread::id thread = std::this_thread::get_id();
    void* library = nullptr;
    _XDisplay* display = nullptr;
    int wakeUp = -1;
};

}  // namespace platform
