#pragma once

// Windows: a tree of rectangles that receive messages. Top-level windows stand on the screen, children in their
// parents.
//
// A `Window` names a window as long as it lives and nothing afterwards: its number is never used again, so every call
// may be made with a window that is gone and then answers false, zero or nothing. A window belongs to the thread that
// made it. Other threads may ask whether it exists, post to it and send to it; everything else is for its own thread.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/Drawing.h"
#include "platform/win/Geometry.h"
#include "platform/win/Messages.h"

namespace platform {

class Resources;
class Window;

using WindowProc = intptr_t (*)(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);
// Answers whether it handled the message; see Dialog.h.
using DialogProc = intptr_t (*)(Window dialog, uint32_t message, uintptr_t wParam, intptr_t lParam);

namespace style {
constexpr uint32_t Popup = 0x80000000;
constexpr uint32_t Child = 0x40000000;
constexpr uint32_t Minimized = 0x20000000;
constexpr uint32_t Visible = 0x10000000;
constexpr uint32_t Disabled = 0x08000000;
constexpr uint32_t ClipSiblings = 0x04000000;  // does not paint over siblings that lie above it
constexpr uint32_t ClipChildren = 0x02000000;  // does not paint over its children
constexpr uint32_t Maximized = 0x01000000;
constexpr uint32_t Caption = 0x00C00000;
constexpr uint32_t Border = 0x00800000;
constexpr uint32_t VScroll = 0x00200000;
constexpr uint32_t HScroll = 0x00100000;
constexpr uint32_t SystemMenu = 0x00080000;
constexpr uint32_t ThickFrame = 0x00040000;  // the user may change the size
constexpr uint32_t Group = 0x00020000;       // first control of a group; on a top-level window: MinimizeBox
constexpr uint32_t TabStop = 0x00010000;     // on a top-level window: MaximizeBox
constexpr uint32_t MinimizeBox = Group;
constexpr uint32_t MaximizeBox = TabStop;
constexpr uint32_t Overlapped = Caption | SystemMenu | ThickFrame | MinimizeBox | MaximizeBox;
}  // namespace style

namespace ex_style {
constexpr uint32_t NoParentNotify = 0x4;
constexpr uint32_t TopMost = 0x8;
constexpr uint32_t Transparent = 0x20;  // hides nothing of the siblings beneath
constexpr uint32_t ToolWindow = 0x80;   // no entry in the task bar
constexpr uint32_t ClientEdge = 0x200;
constexpr uint32_t ControlParent = 0x10000;  // Tab walks into its children
constexpr uint32_t NoActivate = 0x08000000;
}  // namespace ex_style

namespace class_style {
constexpr uint32_t RedrawOnHeight = 0x1;
constexpr uint32_t RedrawOnWidth = 0x2;
constexpr uint32_t DoubleClicks = 0x8;
}  // namespace class_style

constexpr int32_t UseDefault = INT32_MIN;

struct WindowClass {
    std::string name{};
    uint32_t style = 0;
    WindowProc proc = nullptr;
    size_t extraBytes = 0;
    DrawHandle icon{};
    DrawHandle cursor{};      // none: the window sets its own
    DrawHandle background{};  // none: the window erases itself
    std::string menuName{};
};

// False when a class of that name is there already. Names are compared without regard to case.
bool RegisterClass(const WindowClass& description);
bool UnregisterClass(std::string_view name);
// Null when there is none. Valid until the class is unregistered.
const WindowClass* FindClass(std::string_view name);

enum class ShowMode : uint8_t {
    Hide = 0,
    Normal = 1,
    Minimized = 2,
    Maximized = 3,
    NoActivate = 4,
    Show = 5,
    Restore = 9
};

enum class ScrollBarKind : uint8_t { Horizontal = 0, Vertical = 1, Control = 2, Both = 3 };

struct ScrollInfo {
    int32_t min = 0;
    int32_t max = 100;
    int32_t page = 0;  // how much of the range the window shows; 0 when it does not say
    int32_t position = 0;

    // The largest position that there is.
    constexpr int32_t Last() const { return std::max(min, page > 0 ? max - page + 1 : max); }
};

class Window {
public:
    constexpr Window() = default;
    constexpr explicit Window(uintptr_t number) : number(number) {}
    // As it travels in message parameters.
    constexpr uintptr_t Number() const { return number; }
    constexpr explicit operator bool() const { return number != 0; }
    constexpr bool operator==(const Window&) const = default;

    bool Exists() const;
    // With everything in it and every window that it owns.
    bool Destroy() const;

    // A sent message is handled before the call returns; on the window's own thread the procedure is simply called.
    // While a thread waits for another's answer it handles what is sent to it.
    intptr_t Send(uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0) const;
    // False when the answer does not come in time, or the window is gone.
    [[nodiscard]] bool SendWithin(uint32_t milliseconds, uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0,
                                  intptr_t* result = nullptr) const;
    // False when the window does not exist.
    bool Post(uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0) const;

    std::string ClassName() const;
    uint32_t ClassExtraBytes() const;
    uint32_t Style() const;
    uint32_t ExStyle() const;
    // The plain words: no message is sent and nothing is drawn anew. Answer the earlier one.
    uint32_t SetStyle(uint32_t style) const;
    uint32_t SetExStyle(uint32_t exStyle) const;
    int32_t Id() const;
    void SetId(int32_t id) const;
    WindowProc Proc() const;
    // Answers the replaced procedure, which the new one calls for what it does not handle.
    WindowProc SetProc(WindowProc proc) const;
    DialogProc GetDialogProc() const;
    void SetDialogProc(DialogProc proc) const;
    // What a dialog procedure that handles a message gives as the message's result.
    intptr_t DialogResult() const;
    void SetDialogResult(intptr_t result) const;

    uintptr_t Property(std::string_view name) const;
    void SetProperty(std::string_view name, uintptr_t value) const;
    uintptr_t RemoveProperty(std::string_view name) const;

    std::u16string Text() const;
    void SetText(std::u16string_view text) const;
    DrawHandle Font() const;  // by message; the system font when the window names none

    // Answers whether it was visible before.
    bool Show(ShowMode mode = ShowMode::Show) const;
    bool Hide() const { return Show(ShowMode::Hide); }
    // Answers whether it was disabled before.
    bool Enable(bool enable = true) const;
    bool IsVisible() const;  // it and everything around it
    bool IsEnabled() const;
    bool IsMinimized() const;

    Window Parent() const;  // of a top-level window: its owner
    Window TopLevel() const;
    Window FirstChild() const;  // the topmost
    Window NextSibling() const;
    Window PreviousSibling() const;
    std::vector<Window> Children() const;  // from the topmost
    Window Item(int32_t id) const;         // the child of that id
    bool Holds(Window other) const;        // somewhere below

    PixelRect ScreenRect() const;
    PixelRect PlaceRect() const;   // as Place takes it
    PixelRect ClientRect() const;  // begins at 0, 0
    Point ToScreen(Point client) const;
    Point FromScreen(Point screen) const;
    // A rectangle of this window's client area as `other` sees it; no window is the screen.
    PixelRect MapTo(Window other, const PixelRect& rect) const;
    // In the parent's client area, or on the screen.
    bool Place(const PixelRect& rect, uint32_t flags, Window above) const;
    bool Place(const PixelRect& rect) const;  // keeps the order

    // The earlier window with the focus. Sets it only where every window around is enabled.
    Window Focus() const;
    Window Capture() const;
    bool Activate() const;  // brings a top-level window to the front with the focus
    // One message::MouseLeave when the mouse leaves.
    void TrackLeave() const;

    void Invalidate(bool erase = true) const;
    void Invalidate(const PixelRect& rect, bool erase = true) const;
    void Validate() const;
    void Validate(const PixelRect& rect) const;
    PixelRect UpdateRect() const;  // around what is to be painted; empty when nothing is
    // Paints now what is to be painted and shows it.
    void Update() const;

    // A timer that is due while its last message still waits adds no second one.
    void SetTimer(uintptr_t id, uint32_t milliseconds) const;
    bool KillTimer(uintptr_t id) const;

    void ShowScrollBar(ScrollBarKind bar, bool show) const;
    ScrollInfo GetScrollInfo(ScrollBarKind bar) const;
    void SetScrollInfo(ScrollBarKind bar, const ScrollInfo& info) const;

private:
    uintptr_t number = 0;
};

// Flags of Window::Place. `above` says above which sibling the window comes to lie, but see the three orders.
namespace place {
constexpr uint32_t NoSize = 0x1;
constexpr uint32_t NoMove = 0x2;
constexpr uint32_t NoOrder = 0x4;
constexpr uint32_t NoActivate = 0x10;
constexpr uint32_t FrameChanged = 0x20;
constexpr uint32_t Show = 0x40;
constexpr uint32_t Hide = 0x80;
}  // namespace place

constexpr Window OrderTop{0};
constexpr Window OrderBottom{1};
constexpr Window OrderTopMost{UINTPTR_MAX};  // above all windows that are not
constexpr Window OrderNotTopMost{UINTPTR_MAX - 1};

// What message::WindowPosChanging and WindowPosChanged tell.
struct WindowPos {
    Window window;
    Window above;
    PixelRect rect;
    uint32_t flags;
};

struct WindowSpec {
    std::string className{};
    std::u16string title{};
    uint32_t style = 0;
    uint32_t exStyle = 0;
    int32_t x = UseDefault;
    int32_t y = UseDefault;
    int32_t width = UseDefault;
    int32_t height = UseDefault;
    Window parent{};  // of a top-level window: the owner
    int32_t id = 0;
    void* parameter = nullptr;
    // A top-level window in which OpenGL draws and nothing else does; see Display.h. Without a caption it takes the
    // whole screen, and shows a picture of its own size there, enlarged. Where the desktop cannot make such a window,
    // CreateWindow answers none, and the reason stands on the error output.
    bool openGl = false;
};

// Messages in this order: GetMinMaxInfo (with a sizable frame or caption), NcCreate, NcCalcSize, Create, Size, Move,
// then ParentNotify to the parent unless the style forbids it, then those of showing, activating and the focus when the
// window is made visible. The text is there from the first message on. No window when NcCreate answers 0 or Create
// answers -1.
Window CreateWindow(const WindowSpec& spec);

intptr_t DefaultProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);

// Of this thread.
Window FocusWindow();
Window CaptureWindow();
Window ActiveWindow();
void ReleaseCapture();
std::vector<Window> TopLevelWindows();

Window ForegroundWindow();  // the active window, none while the user works with another program
Window WindowAt(Point screen);

// The outer size for a client size. Frames of top-level windows are the desktop's business and take no room of ours.
Size OuterSize(Size client, uint32_t style, uint32_t exStyle);

Point CursorPosition();
void SetCursorPosition(Point screen);
DrawHandle SetCursor(DrawHandle cursor);  // answers the earlier one; none hides it
int ShowCursor(bool show);                // counts; visible from 0 on

}  // namespace platform
