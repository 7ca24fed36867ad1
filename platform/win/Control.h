#pragma once

// The built-in window classes. A control is one object for one window: made with the window's first message, gone after
// its last. Its `Handle` is the window procedure; a handler may destroy the window, and the object lives until the
// handler returns.

#include <memory>
#include <utility>
#include <vector>

#include "platform/win/Controls.h"
#include "platform/win/WindowData.h"

namespace platform {

class Control {
public:
    explicit Control(Window window) : window(window) {}
    virtual ~Control() = default;
    virtual intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) = 0;

protected:
    uint32_t Style() const { return window.Style(); }
    bool IsEnabled() const { return window.IsEnabled(); }
    bool HasFocus() const { return FocusWindow() == window; }
    // A notice to the parent; the window may be gone afterwards.
    void Notify(uint32_t notice) const;
    // The parent sets the canvas's colours and names the brush for the background.
    DrawHandle AskColors(Canvas& canvas, uint32_t message) const;
    // The same, and fills in the background; with the null brush it is the parent's own that shows.
    void FillBackground(Canvas& canvas, uint32_t message) const;
    // SetFont and GetFont; true when the message was one of them.
    bool HandleFont(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    DrawHandle UsedFont() const { return KindOf(font) == DrawKind::Font ? font : Stock(StockObject::SystemFont); }

    const Window window;
    DrawHandle font;
};

template <class Kind>
intptr_t ControlProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    const WindowRef data = FindWindow(window);
    if (!data) return 0;
    if (!data->control && message == message::NcCreate) data->control = std::make_shared<Kind>(window);
    const std::shared_ptr<Control> control = data->control;
    if (!control) return DefaultProc(window, message, wParam, lParam);
    const intptr_t result = control->Handle(message, wParam, lParam);
    if (message == message::NcDestroy) data->control = nullptr;
    return result;
}

std::vector<WindowClass> BuiltInClasses();
constexpr const char* MenuWindowClass = "#32768";  // lists that open from a control

// One function for each file of controls.
WindowClass ButtonClass();
WindowClass StaticClass();
WindowClass EditClass();
WindowClass ComboBoxClass();
WindowClass ComboListClass();
WindowClass ScrollBarClass();
WindowClass ProgressBarClass();
WindowClass DialogWindowClass();

}  // namespace platform
