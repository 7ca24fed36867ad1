#pragma once

// What a window is behind its number. A table of the process leads from number to window; a window leaves it after its
// last message. All fields belong to the window's own thread, except those that never change. Code that sends a message
// may find the window gone afterwards, so it holds a pointer and asks `isAlive`.

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/win/Surface.h"
#include "platform/win/Window.h"

namespace platform {

class Control;
class WindowThread;
struct WindowData;
using WindowRef = std::shared_ptr<WindowData>;

// Of dialogs alone.
struct DialogState {
    ~DialogState() { DeleteObject(ownFont); }

    DrawHandle font;
    DrawHandle ownFont;  // made for this dialog by its template
    int32_t defaultId = 0;
    bool isEnded = false;  // a modal one, by EndDialog
    intptr_t result = 0;
};

struct WindowData : std::enable_shared_from_this<WindowData> {
    WindowData(Window handle, std::shared_ptr<WindowThread> thread, std::shared_ptr<const WindowClass> kind)
        : handle(handle), thread(std::move(thread)), kind(std::move(kind)) {}

    const Window handle;
    const std::shared_ptr<WindowThread> thread;
    const std::shared_ptr<const WindowClass> kind;

    bool isAlive = true;
    bool isDestroying = false;
    uint32_t style = 0;
    uint32_t exStyle = 0;
    int32_t id = 0;
    WindowProc proc = nullptr;
    DialogProc dialogProc = nullptr;
    intptr_t dialogResult = 0;
    std::u16string text;
    DrawHandle bigIcon;
    DrawHandle smallIcon;
    std::map<std::string, uintptr_t, std::less<>> properties;
    std::shared_ptr<Control> control;  // of the built-in classes
    std::unique_ptr<DialogState> dialog;

    WindowData* parent = nullptr;  // never of a top-level window
    Window owner;
    std::vector<WindowRef> children;  // from the topmost

    PixelRect rect;    // in the parent's client area, or on the screen
    PixelRect client;  // within `rect`, from its corner
    std::array<ScrollInfo, 2> scroll;

    Region update;  // to be painted, in the client area
    bool eraseDue = false;
    bool frameDue = false;
    bool redraws = true;

    // Of a top-level window: what its whole tree paints on, and what of it was painted since it was last shown.
    std::shared_ptr<Surface> surface;
    Region painted;
    bool openGl = false;
    Window lastFocus;  // gets the focus back on activation

    bool IsChild() const { return style & style::Child; }
    bool Has(uint32_t bits) const { return (style & bits) == bits; }
    WindowData& Top() { return parent ? parent->Top() : *this; }
    // Where the client area begins on the top-level window's surface.
    Point ClientBase() const { return OuterBase() + client.Corner(); }
    Point OuterBase() const { return parent ? parent->ClientBase() + rect.Corner() : Point{}; }
    PixelRect ClientArea() const { return PixelRect::Of({}, client.Extent()); }
    bool ShowsAll() const;  // it and everything around it is visible
};

// Null for a window that is gone.
WindowRef FindWindow(Window window);
void AddWindow(const WindowRef& window);
void RemoveWindow(Window window);
Window NewWindowNumber();
std::shared_ptr<const WindowClass> FindClassShared(std::string_view name);

// Window tree
std::vector<WindowRef>& SiblingsOf(WindowData& window);
void DestroyTree(const WindowRef& window);
void UpdateClient(WindowData& window);
// Takes over a place that the user chose.
void PlaceByUser(const WindowRef& window, const PixelRect& rect);
void SetShown(const WindowRef& window, bool shown);

// Damage
void Damage(WindowData& window, const PixelRect& rect, bool erase);
void DamageWhole(WindowData& window);                          // with borders
void DamageFrame(WindowData& window);                          // borders and scroll bars alone
void DamageBehind(WindowData& window, const PixelRect& rect);  // in the parent, where something went away
Region VisiblePart(WindowData& window, bool whole);
// The next window that has to paint; borders and scroll bars are painted on the way.
Window DamagedWindow(WindowThread& thread);
void ShowPainted(WindowThread& thread);
void PaintFrame(WindowData& window);
// What the parent shows behind a window, on that window's canvas.
void PaintParentBackground(Window window, Canvas& canvas, const PixelRect& area);

// Focus
void ActivateWindow(const WindowRef& window, ActivateKind how);
void DeactivateThread(WindowThread& thread);
void GiveFocus(const WindowRef& window);
// Enter works the push button that has the focus, else the dialog's default one, and it looks so.
void MarkDefaultButton(const WindowRef& focus);
void LeaveWindow(WindowData& window);  // it is hidden, made small, disabled or destroyed, and others take over

intptr_t CallProc(WindowData& window, uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0);

}  // namespace platform
