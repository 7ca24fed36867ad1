#pragma once

// All top-level windows of the program as the user sees them: where they stand, in which order, and a copy of what was
// painted last. Threads with windows write here what they want; the desktop's thread reads it and makes it so. With the
// picture display nobody does, and this is all there is.
//
// One lock guards everything; nobody calls into a window while holding it.

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "platform/win/Display.h"
#include "platform/win/Surface.h"

namespace platform {

struct ScreenWindow {
    Window window;
    Window owner;
    uint32_t style = 0;
    uint32_t exStyle = 0;
    bool openGl = false;
    bool isMenu = false;  // takes no focus and has no frame
    std::function<bool(Picture&)> source;

    // What the program wants. `version` changes with any of it.
    uint32_t version = 1;
    PixelRect place;
    Size minSize;
    std::u16string title;
    DrawHandle icon;
    ShowMode shown = ShowMode::Hide;
    bool isTopMost = false;
    bool isFastest = false;
    uint32_t raised = 0;  // how often it was brought to the front

    Surface picture;
    Region fresh;  // painted and not yet taken over by the desktop

    bool IsThere() const { return shown != ShowMode::Hide && shown != ShowMode::Minimized; }
};

struct TextInputWish {
    Window window;
    bool on = true;
    PixelRect field;
    uint32_t endings = 0;  // how often it was turned off
};

// Puts the screen's content on a desktop.
class Desktop {
public:
    virtual ~Desktop() = default;
    virtual const DisplayMetrics& Metrics() const = 0;
    virtual void Wake() = 0;  // the screen has changed
    // Runs something on the desktop's thread and waits for it.
    virtual void Run(const std::function<void()>& task) = 0;
    virtual SDL_Window* Native(Window window) = 0;
    virtual void MovePointer(Point point) = 0;
    virtual std::string KeyNameAt(uint8_t scanCode) = 0;  // as it stands on the user's keyboard
    virtual bool SetClipboard(const std::string& utf8) = 0;
    virtual bool GetClipboard(std::string& utf8) = 0;
};

class Screen {
public:
    // Opens the display that the environment asks for on first use.
    static Screen& Get();
    bool IsOpen() const { return isOpen; }
    void Close() { isOpen = false; }  // the display is gone, and no window can be made any more
    const DisplayMetrics& Metrics() const { return metrics; }
    Desktop* GetDesktop() const { return desktop.get(); }
    // Each without what the desktop's own bars take.
    void SetMonitors(std::vector<PixelRect> places);
    // The one on which most of a rectangle lies, else the first.
    PixelRect MonitorAt(const PixelRect& rect);
    // What the user looks at: the topmost window that is shown.
    PixelRect TopmostPlace();

    void Add(ScreenWindow window);
    void Remove(Window window);
    // Changes what is wanted of one window.
    void Change(Window window, const std::function<void(ScreenWindow&)>& change);
    // Before all others, its owned windows before it.
    void Raise(Window window);
    void Show(Window window, const Surface& surface, const Region& painted);

    bool HasWindows();
    // The topmost shown window at a point.
    Window At(Point point);

    // For the desktop's thread: calls with every window, under the lock.
    void ForEach(const std::function<void(ScreenWindow&)>& call);
    bool TakePicture(Window window, Picture& out);
    bool TakePicture(Picture& out);

    void SetCursorShape(DrawHandle cursor);
    DrawHandle CursorShape();
    void SetTextWish(const TextInputWish& wish);
    TextInputWish TextWish();
    void SetTextKeys(std::span<const uint8_t> scanCodes);
    // For the desktop's thread: true when it is such a key, and text begins.
    bool BeginText(uint8_t scanCode);
    void SetRelativeMouse(Window window);
    Window RelativeMouse();
    void MovePointer(Point point);

private:
    Screen();

    ScreenWindow* Find(Window window);
    void Wake();

    std::mutex mutex;
    std::vector<std::unique_ptr<ScreenWindow>> windows;  // from the topmost
    std::unique_ptr<Desktop> desktop;
    DisplayMetrics metrics;
    std::vector<PixelRect> monitors;
    std::atomic<bool> isOpen{false};
    DrawHandle cursor;
    TextInputWish textWish;
    std::array<bool, 256> isTextKey{};
    Window relativeMouse;
};

// Null when there is no desktop to be had.
std::unique_ptr<Desktop> OpenSdlDesktop(Screen& screen);

}  // namespace platform
