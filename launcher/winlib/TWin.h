#pragma once

// One object for one window. While there is no window it keeps what the window will be made with; then it creates or
// adopts one, and each message of the window becomes the call of one virtual handler.
//
// The object is bound to its window by a property of the window. `hwnd` is set exactly while the two are bound.

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "launcher/winlib/TDC.h"
#include "launcher/winlib/TGdiObject.h"
#include "platform/win/Controls.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/Window.h"

namespace launcher {

class TWin;
class TWinApp;

// A message on its way through an object's handlers.
struct TWinMessage {
    intptr_t result = 0;
    TWin* object = nullptr;
    platform::Window hwnd;
    uint32_t message = 0;
    uintptr_t wParam = 0;
    intptr_t lParam = 0;
    bool fromDialog = false;
    bool resultSet = false;

    void SetResult(intptr_t value) {
        result = value;
        resultSet = true;
        if (fromDialog) hwnd.SetDialogResult(value);
    }
};

// Sees a window's messages before the window's object does.
class TWinHook {
public:
    static constexpr int Eaten = 3;

    virtual ~TWinHook() = default;
    virtual bool Accept(TWin& /*window*/) { return true; }
    virtual void Detached(TWin& /*window*/) {}
    virtual int Filter(TWinMessage& /*message*/) { return 0; }
    virtual void OnSetup(bool /*before*/, TWin& /*window*/) {}
    virtual void OnDestroy(bool /*before*/, TWin& /*window*/) {}
    virtual void OnDetach(bool /*before*/, TWin& /*window*/) {}
};

// What a window is made with. `set` names the fields that were given; assigning takes over just these.
struct TWinCreateParams {
    enum Field : uint32_t {
        X = 0x1,
        Y = 0x2,
        Width = 0x4,
        Height = 0x8,
        Place = 0xF,
        Id = 0x10,
        Module = 0x20,
        Style = 0x40,
        ExStyle = 0x80,
        Title = 0x100,
        Parameter = 0x200,
        Cursor = 0x800,
        Icon = 0x1000,
        Font = 0x2000,
        AddStyle = 0x4000,
        AddExStyle = 0x8000,
        Options = 0x10000,
    };
    enum Option : uint32_t {
        SendIcon = 0x1,
        SetsCursor = 0x2,
        SetsCursorOfChildren = 0x4,
        SetsCursorOfBorder = 0x8,
        HasBackground = 0x10,
    };

    uint32_t set = 0;
    int32_t x = platform::UseDefault;
    int32_t y = platform::UseDefault;
    int32_t width = platform::UseDefault;
    int32_t height = platform::UseDefault;
    int32_t id = 0;
    uint32_t style = 0;
    uint32_t exStyle = 0;
    const platform::Resources* module = nullptr;  // null: the program's
    std::u16string title;
    void* parameter = nullptr;
    TGdiObject background;
    TIcon icon;
    TCursor cursor;
    TGdiObject font;
    uint32_t options = 0;

    TWinCreateParams() = default;
    TWinCreateParams(const TWinCreateParams& other) { *this = other; }
    TWinCreateParams& operator=(const TWinCreateParams& other);
    void SetPlace(const platform::PixelRect& rect);
};

// What a control's parent is asked for before the control is painted.
struct TColorRecord {
    enum Flag : uint32_t { Brush = 1, TextColor = 2, BackColor = 4, BackMode = 8, BackColorOfBrush = 0x10 };

    uint32_t flags = 0;
    platform::DrawHandle brush = platform::Stock(platform::StockObject::NullBrush);
    platform::Color textColor = platform::NoColor;
    platform::Color backColor = platform::NoColor;
    bool isTransparent = false;
};

class TWin {
public:
    enum State : uint32_t {
        TellsMouseEntered = 0x8,
        NeverMain = 0x10,
        AutoDelete = 0x40,
        OwnsWindow = 0x80,
        TakesDialogKeys = 0x800,
        Attached = 0x1000,
        IsSetUp = 0x2000,
        CreatedByParent = 0x4000,
        InSizeMove = 0x8000,
        IsDialogItem = 0x10000,
        PaintsWithoutFont = 0x20000,
    };
    // Reaches OnMouse once when the mouse comes over the window; see TellsMouseEntered.
    static constexpr uint32_t MouseEntered = 676;
    // Tells a parent that one of its modeless dialogs is gone.
    static constexpr uint32_t ChildDialogClosed = 6028;

    explicit TWin(TWin* parent = nullptr, TWinApp* app = nullptr);
    TWin(const TWin&) = delete;
    TWin& operator=(const TWin&) = delete;
    virtual ~TWin();

    platform::Window Hwnd() const { return hwnd; }
    bool HasWindow() const { return Is(Attached) || Is(IsDialogItem); }
    bool Is(uint32_t bits) const { return (state & bits) != 0; }
    void SetState(uint32_t bits, bool on = true) { state = on ? state | bits : state & ~bits; }
    TWin* Parent() const { return parent; }
    TWinApp& App() const { return *app; }
    TWinCreateParams& Params() { return params; }
    const TAcceleratorTable& Accelerators() const { return accelerators; }
    void SetAccelerators(const TAcceleratorTable& table) { accelerators = table; }

    uint32_t GetStyle() const { return HasWindow() ? hwnd.Style() : params.style; }
    uint32_t GetExStyle() const { return HasWindow() ? hwnd.ExStyle() : params.exStyle; }
    void SetStyle(uint32_t style, bool notify = false, bool fixScrollBars = false);
    void SetExStyle(uint32_t exStyle, bool notify = false);
    // Without a window: the stored title's length and one more.
    int32_t GetTextLength() const;
    // In the program's code page, which lacks what other languages write, or whole.
    std::string GetText() const;
    std::u16string GetWideText() const;
    void SetText(std::string_view text);
    void SetText(std::u16string_view text);
    void Invalidate(bool erase = true);
    void SetBounds(const platform::PixelRect& rect, platform::Window above = {},
                   uint32_t flags = platform::place::NoOrder);
    TWin* FirstChild() const { return children.empty() ? nullptr : children.front(); }
    TWin* NextChild(const TWin* after) const;
    TWin* FindAcceleratorOwner();
    // Adopts the control of this object's id that the parent's dialog has already.
    bool BindToDialogItem();
    // With a window: whether it was visible, or disabled, before. Without one: true.
    bool ShowWin() { return SwitchWin(platform::style::Visible, true); }
    bool HideWin() { return SwitchWin(platform::style::Visible, false); }
    bool DisableWin() { return SwitchWin(platform::style::Disabled, true); }
    bool EnableWin() { return SwitchWin(platform::style::Disabled, false); }
    // Tries until the message is posted or the window is gone.
    bool PostWithRetry(uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0);

    // Making
    virtual platform::Window GetParentHandle() const { return parent ? parent->hwnd : platform::Window{}; }
    virtual const char* GetClassName() const { return "TWin"; }
    virtual uint32_t GetClassStyle() const;
    virtual void FillWindowClass(platform::WindowClass& out) const;
    virtual bool Register();
    virtual intptr_t Create();
    virtual void Destroy();
    virtual void Attach();
    virtual void Detach();
    virtual void Subclass();
    virtual void Unsubclass();
    virtual void Close();
    virtual void SaveGeometry();
    virtual void SyncFont();
    virtual int32_t GetId() const { return hwnd ? hwnd.Id() : params.id; }
    virtual void SetFont(const TGdiObject& font, bool redraw = true);
    virtual platform::Size ComputeWindowSize(int32_t clientWidth, int32_t clientHeight) const;
    virtual bool AddHook(TWinHook& hook);
    virtual bool RemoveHook(TWinHook& hook);

    // Messages
    virtual bool HandleMessage(TWinMessage& message);
    virtual bool PreFilterMessage(TWinMessage& message);
    virtual intptr_t DefaultProc(TWinMessage& message);

    // Life. `OnSetup` runs once, when the window, its children and its font are there.
    virtual bool OnChildCreateFailed(TWin& /*child*/) { return true; }
    virtual bool OnNcCreate(platform::WindowSpec& create);
    virtual bool OnCreate(platform::WindowSpec& create);
    virtual bool OnInitDialog(platform::Window /*focus*/, intptr_t /*parameter*/) { return false; }
    virtual void OnSetup() {}
    virtual bool OnClose();
    virtual bool CanClose() { return true; }
    virtual bool OnQueryEndSession(intptr_t /*flags*/) { return CanClose(); }
    virtual bool OnEndSession(intptr_t flags);
    virtual void OnDestroy();
    virtual void OnBeforeDestroy() {}
    virtual void OnDestroyed() { SetState(IsSetUp, false); }
    virtual void OnBeforeDetach() {}
    virtual void OnDetach() {}
    virtual bool OnChildDialogClosed(TWin* /*dialog*/) { return false; }
    virtual bool OnIdle(int32_t /*count*/) { return false; }

    // Commands and notices
    virtual bool OnCommandMessage(TWinMessage& message);
    virtual bool OnMenuCommand(int32_t id, bool /*byAccelerator*/) { return OnCommand(id); }
    virtual bool OnControlCommand(int32_t id, platform::Window control, uint32_t code);
    virtual bool OnCommand(int32_t id) { return OnCommandFallback(id); }
    virtual bool OnCommandFallback(int32_t /*id*/) { return false; }
    virtual bool GetCommandText(int32_t id, int kind, char* buffer, size_t size);
    virtual bool OnNotify(uintptr_t id, platform::NotifyHeader& header, intptr_t& result);
    virtual bool OnNotifyDefault(uintptr_t /*id*/, platform::NotifyHeader& /*header*/, intptr_t& /*result*/) {
        return false;
    }
    virtual bool OnOwnerDraw(uint32_t message, int32_t id, intptr_t data);
    virtual bool OnCtlColor(uint32_t message, platform::Window control, TColorRecord& colors);
    virtual bool OnSysCommand(uint32_t /*command*/, platform::Point /*mouse*/) { return false; }
    virtual bool OnInitMenu(uintptr_t /*menu*/) { return false; }
    virtual bool OnMenuSelect(intptr_t /*menu*/, uint32_t /*item*/, uint32_t /*flags*/) { return false; }
    virtual bool OnEnterMenuLoop(bool /*popup*/) { return false; }
    virtual bool OnExitMenuLoop(bool /*popup*/) { return false; }
    virtual bool OnClipboardCommand(uint32_t /*message*/) { return false; }
    virtual bool OnUserMessage(TWinMessage& /*message*/) { return false; }
    virtual bool OnAppMessage(TWinMessage& /*message*/) { return false; }
    virtual bool OnRegisteredMessage(TWinMessage& /*message*/) { return false; }
    virtual bool OnTimer(uintptr_t /*id*/) { return false; }
    virtual bool OnHelp(const platform::HelpInfo& /*info*/) { return false; }

    // What a parent hands back to the object of the control that asked
    virtual bool OnReflectedCommand(uint32_t /*code*/) { return false; }
    virtual bool OnReflectedNotify(platform::NotifyHeader& /*header*/, intptr_t& /*result*/) { return false; }
    virtual bool OnReflectedOwnerDraw(uint32_t /*message*/, intptr_t /*data*/) { return false; }
    virtual bool OnReflectedCtlColor(uint32_t message, TColorRecord& colors);

    // Activation and focus
    virtual bool OnActivateMessage(platform::ActivateKind kind, bool minimized, platform::Window other);
    virtual bool OnActivate(bool /*byClick*/, bool /*minimized*/, platform::Window /*other*/) { return false; }
    virtual bool OnDeactivate(bool /*minimized*/, platform::Window /*other*/) { return false; }
    virtual bool OnFocusMessage(uint32_t message, platform::Window other);
    virtual bool OnSetFocus(platform::Window /*other*/) { return false; }
    virtual bool OnKillFocus(platform::Window /*other*/) { return false; }
    virtual bool OnEnableMessage(bool enabled) { return enabled ? OnEnable() : OnDisable(); }
    virtual bool OnEnable() { return false; }
    virtual bool OnDisable() { return false; }
    virtual bool OnNextDlgCtl(uintptr_t wParam, bool isHandle);
    virtual uint32_t OnGetDlgCode() { return 0; }  // 0: the window's own answer

    // Mouse and keys
    virtual bool OnMouse(uint32_t /*message*/, uint32_t /*keys*/, int32_t /*extra*/, int32_t /*x*/, int32_t /*y*/) {
        return false;
    }
    virtual bool OnNcMouse(uint32_t /*message*/, platform::HitTest /*hit*/, int32_t /*x*/, int32_t /*y*/) {
        return false;
    }
    virtual int32_t OnNcHitTest(platform::Point /*screen*/) { return NotHandled; }
    virtual int32_t OnMouseActivate(platform::HitTest /*hit*/, uint32_t /*message*/) { return 0; }
    virtual bool OnSetCursor(platform::Window window, platform::HitTest hit, uint32_t message);
    virtual bool OnCaptureChanged(platform::Window /*window*/) { return false; }
    virtual bool OnCancelMode();
    virtual bool OnKey(uint32_t message, uintptr_t key, intptr_t data);
    virtual bool OnScroll(bool /*vertical*/, platform::ScrollCode /*code*/, int32_t /*position*/,
                          platform::Window /*bar*/) {
        return false;
    }

    // Place and show
    virtual bool OnMoveSizeMessage(uint32_t message, int32_t a, int32_t b, uintptr_t kind);
    virtual bool OnMove(int32_t /*x*/, int32_t /*y*/) { return false; }
    virtual bool OnSize(int32_t /*width*/, int32_t /*height*/, platform::SizeKind /*kind*/) { return false; }
    virtual bool OnMoving(uintptr_t /*edge*/, platform::PixelRect& /*rect*/) { return false; }
    virtual bool OnSizing(uintptr_t /*edge*/, platform::PixelRect& /*rect*/) { return false; }
    virtual bool OnEnterSizeMove() { return false; }
    virtual bool OnExitSizeMove() { return false; }
    virtual bool OnGetMinMaxInfo(platform::MinMaxInfo& info);
    virtual bool OnWindowPosChanging(platform::WindowPos& /*pos*/) { return false; }
    virtual bool OnWindowPosChanged(const platform::WindowPos& /*pos*/) { return false; }
    virtual bool OnShowMessage(bool show, intptr_t status) { return show ? OnShow(status) : OnHide(status); }
    virtual bool OnShow(intptr_t /*status*/) { return false; }
    virtual bool OnHide(intptr_t /*status*/) { return false; }
    virtual bool OnQueryOpen() { return true; }
    virtual bool OnStyleChanging(uint32_t& /*now*/, uint32_t /*old*/) { return false; }
    virtual bool OnStyleChanged(uint32_t /*now*/, uint32_t /*old*/) { return false; }
    virtual bool OnExStyleChanging(uint32_t& /*now*/, uint32_t /*old*/) { return false; }
    virtual bool OnExStyleChanged(uint32_t /*now*/, uint32_t /*old*/) { return false; }

    // Painting and text
    virtual bool OnPaint(uintptr_t given);
    virtual void Paint(TDC& dc) { Draw(dc); }
    virtual void Draw(TDC& /*dc*/) {}
    virtual bool OnEraseBackground(TDC& dc);
    virtual bool OnSetRedraw(bool /*redraw*/) { return false; }
    virtual bool OnGetText(char* /*buffer*/, size_t /*size*/, size_t& /*length*/) { return false; }
    virtual bool OnSetText(const char* /*text*/) { return false; }
    virtual bool OnGetFont(platform::DrawHandle& out);
    virtual bool OnSetFontMessage(platform::DrawHandle font, bool redraw);

    // Changes of the system
    virtual bool OnSystemChange() { return true; }
    virtual bool OnDeviceChange(uintptr_t /*event*/, intptr_t /*data*/) { return OnSystemChange(); }
    virtual bool OnDisplayChange(uintptr_t /*bits*/, int32_t /*width*/, int32_t /*height*/) {
        return OnSystemChange(), false;
    }
    virtual bool OnFontChange() { return OnSystemChange(); }
    virtual bool OnSettingChange(uintptr_t /*flag*/) { return OnSystemChange(); }
    virtual bool OnSysColorChange() { return OnSystemChange(); }
    virtual bool OnTimeChange() { return OnSystemChange(); }
    virtual bool OnUserChanged() { return false; }

protected:
    static constexpr int32_t NotHandled = -3;

    // The children, the font, then OnSetup; once.
    void Setup();
    void AddChild(TWin& child) { children.push_back(&child); }

    platform::Window hwnd;
    TWin* parent;
    TWinCreateParams params;

private:
    friend class TWinApp;

    bool SwitchWin(uint32_t bit, bool on);
    bool CreateChildren();
    bool ChildrenAgreeToClose() const;
    bool HandleLife(TWinMessage& message, bool& handled);
    bool HandlePaint(TWinMessage& message, bool& handled);
    bool HandlePlace(TWinMessage& message, bool& handled);
    bool HandleInput(TWinMessage& message, bool& handled);
    bool HandleSystem(TWinMessage& message, bool& handled);
    bool HandleMouse(const TWinMessage& message);
    bool HandleActivate(const TWinMessage& message);
    bool HandleColors(TWinMessage& message);
    bool HandleWheelMessage(const TWinMessage& message) const;

    std::vector<TWin*> children;  // in the order of their coming
    uint32_t state = 0;
    std::vector<TWinHook*> hooks;  // the newest first
    TWinApp* app;
    platform::WindowProc oldProc = nullptr;  // of an adopted window
    TAcceleratorTable accelerators;
};

// The procedures that this library gives to windows. Adopting leaves such windows as they are.
intptr_t WinProc(platform::Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);
intptr_t DialogProc(platform::Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);
bool IsLibraryProc(platform::WindowProc proc);

}  // namespace launcher
