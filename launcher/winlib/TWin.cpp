#include "launcher/winlib/TWin.h"

#include <utility>

#include "launcher/winlib/TWinApp.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/Text.h"
#include "platform/win/Dialog.h"

namespace launcher {

using platform::PixelRect;
using platform::Window;
namespace message = platform::message;
namespace style = platform::style;

namespace {

constexpr size_t ExtraBytes = 30;  // room for what a dialog keeps
constexpr uint32_t ClassStyle = 0x100B;
constexpr uint32_t PostPause = 150;  // milliseconds between two tries to post

}  // namespace

TWinCreateParams& TWinCreateParams::operator=(const TWinCreateParams& other) {
    const auto take = [&](Field field, auto& mine, const auto& theirs) {
        if (other.set & field) mine = theirs;
    };
    take(X, x, other.x);
    take(Y, y, other.y);
    take(Width, width, other.width);
    take(Height, height, other.height);
    take(Id, id, other.id);
    take(Module, module, other.module);
    take(Style, style, other.style);
    take(AddStyle, style, style | other.style);
    take(ExStyle, exStyle, other.exStyle);
    take(AddExStyle, exStyle, exStyle | other.exStyle);
    take(Title, title, other.title);
    take(Parameter, parameter, other.parameter);
    take(Icon, icon, other.icon);
    take(Cursor, cursor, other.cursor);
    take(Font, font, other.font);
    take(Options, options, other.options);
    if (other.options & HasBackground) background = other.background;
    set |= other.set & ~(AddStyle | AddExStyle | Options);
    return *this;
}

void TWinCreateParams::SetPlace(const PixelRect& rect) {
    x = rect.left;
    y = rect.top;
    width = rect.Width();
    height = rect.Height();
    set |= Place;
}

TWin::TWin(TWin* parent, TWinApp* application) : parent(parent), app(application ? application : TWinApp::Get()) {
    using P = TWinCreateParams;
    params.set = P::Place | P::Id | P::Style | P::ExStyle | P::Module | P::Title | P::Parameter | P::Font;
    params.style = style::Overlapped | style::Visible;
    params.font = TGdiObject(platform::Stock(platform::StockObject::SystemFont));
    params.options = P::SetsCursorOfChildren;
    if (parent) parent->AddChild(*this);
    SetState(CreatedByParent | OwnsWindow);
}

TWin::~TWin() {
    if (parent) std::erase(parent->children, this);
    for (TWin* const child : children)
        child->parent = nullptr;
    if (Is(Attached)) {
        if (Is(OwnsWindow)) {
            SetState(AutoDelete, false);
            hwnd.Destroy();
        } else {
            TWin::Detach();
        }
    }
    app->Forget(*this);
    for (TWinHook* const hook : hooks)
        hook->Detached(*this);
}

// Style, text and place

void TWin::SetStyle(uint32_t newStyle, bool notify, bool fixScrollBars) {
    using platform::ScrollBarKind;
    if (hwnd) {
        const uint32_t changed = newStyle ^ GetStyle();
        constexpr uint32_t Both = style::HScroll | style::VScroll;
        const bool areEqual = (newStyle & Both) == 0 || (newStyle & Both) == Both;
        if (fixScrollBars && (changed & Both) != 0) {
            if (areEqual) {
                hwnd.ShowScrollBar(ScrollBarKind::Both, (newStyle & Both) != 0);
            } else {
                hwnd.ShowScrollBar(ScrollBarKind::Horizontal, (newStyle & style::HScroll) != 0);
                hwnd.ShowScrollBar(ScrollBarKind::Vertical, (newStyle & style::VScroll) != 0);
            }
        }
        constexpr auto Word = static_cast<uintptr_t>(platform::StyleWord::Style);
        platform::StyleChange change{hwnd.Style(), newStyle};
        if (notify) hwnd.Send(message::StyleChanging, Word, reinterpret_cast<intptr_t>(&change));
        newStyle = change.now;
        hwnd.SetStyle(newStyle);
        hwnd.Place(hwnd.PlaceRect(), platform::place::FrameChanged | platform::place::NoOrder, {});
        if (notify) hwnd.Send(message::StyleChanged, Word, reinterpret_cast<intptr_t>(&change));
    }
    params.style = newStyle;
    params.set |= TWinCreateParams::Style;
}

void TWin::SetExStyle(uint32_t exStyle, bool notify) {
    if (hwnd) {
        constexpr auto Word = static_cast<uintptr_t>(platform::StyleWord::Extended);
        platform::StyleChange change{hwnd.ExStyle(), exStyle};
        if (notify) hwnd.Send(message::StyleChanging, Word, reinterpret_cast<intptr_t>(&change));
        exStyle = change.now;
        hwnd.SetExStyle(exStyle);
        hwnd.Place(hwnd.PlaceRect(), platform::place::FrameChanged | platform::place::NoOrder, {});
        if (notify) hwnd.Send(message::StyleChanged, Word, reinterpret_cast<intptr_t>(&change));
    }
    params.exStyle = exStyle;
    params.set |= TWinCreateParams::ExStyle;
}

int32_t TWin::GetTextLength() const {
    if (hwnd) return static_cast<int32_t>(hwnd.Send(message::GetTextLength));
    return static_cast<int32_t>(params.title.size()) + 1;
}

std::string TWin::GetText() const {
    return platform::Narrow(GetWideText());
}

std::u16string TWin::GetWideText() const {
    return hwnd ? hwnd.Text() : params.title;
}

void TWin::SetText(std::string_view text) {
    SetText(platform::Widen(text));
}

void TWin::SetText(std::u16string_view text) {
    if (hwnd) {
        hwnd.SetText(text);
    } else {
        params.title = text;
        params.set |= TWinCreateParams::Title;
    }
}

void TWin::Invalidate(bool erase) {
    if (hwnd) hwnd.Invalidate(erase);
}

void TWin::SetBounds(const PixelRect& rect, Window above, uint32_t flags) {
    if (hwnd) {
        hwnd.Place(rect, flags, above);
    } else {
        params.SetPlace(rect);
    }
}

bool TWin::SwitchWin(uint32_t bit, bool on) {
    if (hwnd) {
        if (bit == style::Disabled) return hwnd.Enable(!on);
        return on ? hwnd.Show() : hwnd.Hide();
    }
    SetStyle(on ? params.style | bit : params.style & ~bit, true, true);
    return true;
}

bool TWin::PostWithRetry(uint32_t number, uintptr_t wParam, intptr_t lParam) {
    while (!hwnd.Post(number, wParam, lParam)) {
        if (!hwnd.Exists()) return false;
        platform::Sleep(PostPause);
    }
    return true;
}

TWin* TWin::NextChild(const TWin* after) const {
    const auto found = std::find(children.begin(), children.end(), after);
    return found == children.end() || found + 1 == children.end() ? nullptr : *(found + 1);
}

TWin* TWin::FindAcceleratorOwner() {
    TWin* window = this;
    while (window && !window->accelerators)
        window = window->parent;
    return window;
}

platform::Size TWin::ComputeWindowSize(int32_t clientWidth, int32_t clientHeight) const {
    return platform::OuterSize({clientWidth, clientHeight}, GetStyle(), GetExStyle());
}

// Making

uint32_t TWin::GetClassStyle() const {
    return ClassStyle;
}

void TWin::FillWindowClass(platform::WindowClass& out) const {
    const platform::Resources& module = app->Module();
    out.name = GetClassName();
    out.style = GetClassStyle();
    out.proc = WinProc;
    out.extraBytes = ExtraBytes;
    out.icon = (params.set & TWinCreateParams::Icon) && hwnd ? params.icon.Handle()
                                                             : module.LoadIcon(std::string_view(out.name));
    if (!out.icon) out.icon = platform::GetSystemIcon(platform::SystemIcon::Application);
    out.cursor = params.set & TWinCreateParams::Cursor ? params.cursor.Handle()
                                                       : platform::GetSystemCursor(platform::SystemCursor::Arrow);
    out.background =
        params.background ? params.background.Handle() : platform::SystemBrush(platform::SystemColor::Window);
}

bool TWin::Register() {
    if (platform::FindClass(GetClassName())) return false;
    platform::WindowClass description;
    FillWindowClass(description);
    return platform::RegisterClass(description);
}

intptr_t TWin::Create() {
    if (HasWindow()) return 0;
    Register();
    app->beingCreated = this;
    const bool showsLater = (app->MainWindow() == this || app->MayBecomeMain(*this)) && (params.style & style::Visible);
    if (showsLater) params.style &= ~style::Visible;
    const Window made = platform::CreateWindow({.className = GetClassName(),
                                                .title = params.title,
                                                .style = params.style,
                                                .exStyle = params.exStyle,
                                                .x = params.x,
                                                .y = params.y,
                                                .width = params.width,
                                                .height = params.height,
                                                .parent = GetParentHandle(),
                                                .id = params.id,
                                                .parameter = params.parameter});
    if (made) {
        hwnd = made;
        Attach();
        Setup();
    }
    if (showsLater) {
        using platform::ShowMode;
        const uint32_t wanted = params.style;
        hwnd.Show(wanted & style::Maximized   ? ShowMode::Maximized
                  : wanted & style::Minimized ? ShowMode::Minimized
                                              : ShowMode::Show);
        params.style |= style::Visible;
    }
    app->beingCreated = nullptr;
    return HasWindow();
}

void TWin::Destroy() {
    if (hwnd) hwnd.Destroy();
}

void TWin::Attach() {
    if (Is(Attached)) return;
    app->beingCreated = nullptr;
    app->RegisterWindow(*this);
    Subclass();
    SetState(Attached);
    if (params.options & TWinCreateParams::SendIcon) {
        for (const uintptr_t size : {1, 0})
            hwnd.Send(message::SetIcon, size, static_cast<intptr_t>(params.icon.Handle().number));
    }
}

void TWin::Detach() {
    if (!Is(Attached)) return;
    const std::vector<TWinHook*> told = hooks;
    for (TWinHook* const hook : told)
        hook->OnDetach(true, *this);
    OnBeforeDetach();
    OnDetach();
    for (TWinHook* const hook : told)
        hook->OnDetach(false, *this);
    SetState(Attached, false);
    if (Is(TakesDialogKeys) && app->activeDialog == this) app->activeDialog = nullptr;
    app->UnregisterWindow(*this);
    Unsubclass();
    hwnd = {};
}

void TWin::Subclass() {
    if (!hwnd || oldProc || IsLibraryProc(hwnd.Proc())) return;
    oldProc = hwnd.SetProc(WinProc);
}

void TWin::Unsubclass() {
    if (oldProc) hwnd.SetProc(std::exchange(oldProc, nullptr));
}

void TWin::Close() {
    if (hwnd) hwnd.Send(message::Close);
}

void TWin::SaveGeometry() {
    params.SetPlace(hwnd.PlaceRect());
    params.style = hwnd.Style();
    params.exStyle = hwnd.ExStyle();
    params.set |= TWinCreateParams::Style | TWinCreateParams::ExStyle;
}

bool TWin::BindToDialogItem() {
    if (GetId() < 1 || !parent || !parent->hwnd || hwnd) return false;
    const Window item = parent->hwnd.Item(GetId());
    // With nothing being created, a window without an object stays so.
    if (!item || app->beingCreated || app->FindObject(item)) return false;
    params.font = parent->params.font;
    hwnd = item;
    Attach();
    SetState(IsDialogItem);
    return true;
}

bool TWin::CreateChildren() {
    for (TWin* const child : std::vector(children)) {
        if (!child->Is(CreatedByParent) || child->HasWindow()) continue;
        if (!child->Create() && !OnChildCreateFailed(*child)) return false;
    }
    return true;
}

void TWin::Setup() {
    if (Is(IsSetUp)) return;
    SetState(IsSetUp);  // first, so that what follows does not begin it again
    const std::vector<TWinHook*> told = hooks;
    for (TWinHook* const hook : told)
        hook->OnSetup(true, *this);
    if (!CreateChildren()) return;
    SyncFont();
    OnSetup();
    for (TWinHook* const hook : told)
        hook->OnSetup(false, *this);
}

void TWin::SyncFont() {
    const platform::DrawHandle font = params.font.Handle();
    if (font && font != platform::Stock(platform::StockObject::SystemFont)) {
        hwnd.Send(message::SetFont, font.number, 1);
    } else if (!font) {
        params.font = TGdiObject(hwnd.Font());
    }
}

void TWin::SetFont(const TGdiObject& font, bool redraw) {
    params.font = font;
    params.set |= TWinCreateParams::Font;
    if (hwnd) hwnd.Send(message::SetFont, font.Handle().number, redraw);
}

bool TWin::AddHook(TWinHook& hook) {
    if (!hook.Accept(*this)) return false;
    hooks.insert(hooks.begin(), &hook);
    return true;
}

bool TWin::RemoveHook(TWinHook& hook) {
    const auto found = std::find(hooks.begin(), hooks.end(), &hook);
    if (found == hooks.end()) return false;
    hook.Detached(*this);
    std::erase(hooks, &hook);
    return true;
}

// Life

bool TWin::OnNcCreate(platform::WindowSpec&) {
    Attach();
    return true;
}

bool TWin::OnCreate(platform::WindowSpec&) {
    Setup();
    return true;
}

bool TWin::ChildrenAgreeToClose() const {
    return std::all_of(children.begin(), children.end(),
                       [](TWin* child) { return child->ChildrenAgreeToClose() && child->CanClose(); });
}

bool TWin::OnClose() {
    if (ChildrenAgreeToClose() && CanClose()) Destroy();
    return true;
}

bool TWin::OnEndSession(intptr_t) {
    Destroy();
    return true;
}

void TWin::OnDestroy() {
    Detach();
    for (TWin* const child : std::vector(children)) {
        if (std::find(children.begin(), children.end(), child) == children.end() || child->parent != this) continue;
        if (Is(AutoDelete) || child->Is(AutoDelete)) std::erase(children, child);
        if (Is(AutoDelete)) child->parent = nullptr;
        child->Destroy();
    }
    if (!Is(AutoDelete)) {
        const std::vector<TWinHook*> told = hooks;
        for (TWinHook* const hook : told)
            hook->OnDestroy(true, *this);
        OnBeforeDestroy();
        OnDestroyed();
        for (TWinHook* const hook : told)
            hook->OnDestroy(false, *this);
    }
    SetState(IsDialogItem, false);
}

// Handlers with something to do

bool TWin::OnCommandMessage(TWinMessage& record) {
    const auto id = static_cast<int32_t>(platform::LowWord(record.wParam));
    const uint32_t code = platform::HighWord(record.wParam);
    if (record.lParam == 0) return OnMenuCommand(id, code == 1);
    const Window control(static_cast<uintptr_t>(record.lParam));
    TWin* const object = app->FindObject(control);
    if (object && object->OnReflectedCommand(code)) return true;
    return OnControlCommand(id, control, code);
}

bool TWin::OnControlCommand(int32_t id, Window, uint32_t code) {
    return code == 0 && OnCommand(id);
}

bool TWin::GetCommandText(int32_t id, int kind, char* buffer, size_t size) {
    if (size == 0) return false;
    std::string text;
    if (kind == 3) {
        text = platform::Format("Cmd%d", id);
    } else {
        constexpr int32_t ShortTexts = 10000;
        const platform::Resources& module = app->Module();
        const std::u16string* found = kind == 2 ? module.Text(static_cast<uint16_t>(id + ShortTexts)) : nullptr;
        if (!found) found = module.Text(static_cast<uint16_t>(id));
        if (!found) return false;
        text = platform::Narrow(*found);
        const size_t lineEnd = text.find('\n');
        if (kind == 2 || kind == 4) text.resize(std::min(lineEnd, text.size()));
        if ((kind == 0 || kind == 1) && lineEnd != text.npos) text.erase(0, lineEnd + 1);
    }
    buffer[text.copy(buffer, size - 1)] = '\0';
    return true;
}

bool TWin::OnNotify(uintptr_t id, platform::NotifyHeader& header, intptr_t& result) {
    TWin* const object = app->FindObject(header.from);
    if (object && object->OnReflectedNotify(header, result)) return true;
    return OnNotifyDefault(id, header, result);
}

bool TWin::OnOwnerDraw(uint32_t number, int32_t id, intptr_t data) {
    TWin* const object = hwnd ? app->FindObject(hwnd.Item(id)) : nullptr;
    return object && object->OnReflectedOwnerDraw(number, data);
}

bool TWin::OnCtlColor(uint32_t number, Window control, TColorRecord& colors) {
    TWin* const object = app->FindObject(control);
    return object && object->OnReflectedCtlColor(number, colors);
}

bool TWin::OnReflectedCtlColor(uint32_t, TColorRecord& colors) {
    if (params.options & TWinCreateParams::HasBackground) {
        colors.flags |= TColorRecord::Brush;
        colors.brush = params.background.Handle();
    }
    return true;
}

bool TWin::OnActivateMessage(platform::ActivateKind kind, bool minimized, Window other) {
    if (kind == platform::ActivateKind::Inactive) return OnDeactivate(minimized, other);
    return OnActivate(kind == platform::ActivateKind::ByClick, minimized, other);
}

bool TWin::OnFocusMessage(uint32_t number, Window other) {
    return number == message::SetFocus ? OnSetFocus(other) : OnKillFocus(other);
}

bool TWin::OnNextDlgCtl(uintptr_t wParam, bool isHandle) {
    if (hwnd.ClassExtraBytes() < platform::DialogExtraBytes) return false;
    platform::DefaultDialogProc(hwnd, message::NextDialogControl, wParam, isHandle);
    return true;
}

bool TWin::OnSetCursor(Window window, platform::HitTest hit, uint32_t) {
    using P = TWinCreateParams;
    const bool isOurs = window == hwnd || (params.options & P::SetsCursorOfChildren);
    const bool isInside = hit == platform::HitTest::Client || (params.options & P::SetsCursorOfBorder);
    if (!(params.options & P::SetsCursor) || !isOurs || !isInside) return false;
    platform::SetCursor(params.cursor.Handle());
    return true;
}

bool TWin::OnCancelMode() {
    for (TWin* const child : std::vector(children)) {
        const bool isPlainChild = (child->GetStyle() & style::Child) && child->children.empty();
        if (child->hwnd && !isPlainChild) child->hwnd.Send(message::CancelMode);
    }
    return true;
}

bool TWin::OnKey(uint32_t number, uintptr_t key, intptr_t) {
    if (number == message::Char && key == 't') {
        Invalidate();
        hwnd.Update();
    }
    return false;
}

bool TWin::OnMoveSizeMessage(uint32_t number, int32_t a, int32_t b, uintptr_t kind) {
    return number == message::Move ? OnMove(a, b) : OnSize(a, b, static_cast<platform::SizeKind>(kind));
}

bool TWin::OnGetMinMaxInfo(platform::MinMaxInfo& info) {
    const platform::Size outer = hwnd.ScreenRect().Extent();
    const platform::Size client = hwnd.ClientRect().Extent();
    info.minTrack = {outer.width - client.width, outer.height - client.height};
    return true;
}

bool TWin::OnPaint(uintptr_t given) {
    TPaintDC dc(hwnd, given);
    dc.SetBkMode(platform::Transparent);
    if (!Is(PaintsWithoutFont)) dc.SelectObject(params.font);
    Paint(dc);
    return true;
}

bool TWin::OnEraseBackground(TDC& dc) {
    if (!(params.options & TWinCreateParams::HasBackground)) return false;
    dc->Fill(hwnd.ClientRect(), params.background.Handle());
    return true;
}

bool TWin::OnGetFont(platform::DrawHandle& out) {
    out = params.font.Handle();
    return true;
}

bool TWin::OnSetFontMessage(platform::DrawHandle font, bool redraw) {
    if (font != params.font.Handle()) SetFont(TGdiObject(font), redraw);
    return false;
}

}  // namespace launcher
