/*
 * Makes the window, the render device and the input devices, and turns window messages into state
 * that the frame loop acts on. HandleMessages takes messages from the queue, and MainWindowProc
 * offers each dispatched one to the input method, the help and the input code before OnMessage
 * sees it. OnMessage mostly just notes what is wanted, in pending and wantsFullScreenToggle, and
 * MessagePump applies it through ApplyPending once the queue has been handled. The size and mode
 * come from the options by way of WantedMode, both at the start and whenever ApplyDisplayMode
 * rebuilds the device.
 */
#include "client/app/MainWindow.h"

#include <utility>

#include "client/app/ProgramIcon.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputMessages.h"
#include "client/outside/HelpComponent.h"
#include "client/render/D3DRenderDriver.h"
#include "client/render/RenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/services/CrashReporter.h"
#include "client/services/EmergencyCleanup.h"
#include "client/services/ResourceStrings.h"
#include "platform/Clock.h"
#include "platform/Crash.h"
#include "platform/win/Display.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/Messages.h"

namespace {

namespace window_message = platform::message;
namespace place = platform::place;
namespace style = platform::style;

constexpr uint32_t FullScreenStyle = style::Popup | style::ClipChildren;
// There is no sizing border and no maximize box, so the player cannot drag the window to another
// size. PlaceFor measures the frame with this same style, and the two must agree or the client
// area gets the wrong size.
constexpr uint32_t WindowedStyle = style::ClipChildren | style::Caption | style::SystemMenu | style::MinimizeBox;

bool quitRequested = false;
// For MainWindowProc, which is static. It is null before the window is made and after it is gone.
MainWindow* mainWindow = nullptr;

uint32_t StyleFor(const WindowSettings& mode) {
    return style::Visible | (mode.isFullScreen ? FullScreenStyle : WindowedStyle);
}

// A picture that nobody could make out is worse than none.
bool IsDesktopGoodEnough() {
    // 32 bits pass silently, 16 pass with a warning, and anything else, such as 8 or 24, is
    // refused with an error.
    const uint16_t bits = platform::GetDisplayMetrics().bitsPerPixel;
    if (bits == 16) ShowErrorMessage(123, {}, {}, {}, BoxKind::Warning);
    if (bits != 16 && bits != 32) ShowErrorMessage(125);
    return bits == 16 || bits == 32;
}

bool IsForHelp(uint32_t message) {
    return (message >= window_message::KeyDown && message <= window_message::KeyLast) ||
           (message >= window_message::MouseMove && message <= window_message::MouseWheel);
}

bool IsOfInputMethod(uint32_t message) {
    return message == window_message::InputLanguageChange ||
           (message >= window_message::ImeStartComposition && message <= window_message::ImeComposition);
}

bool HasRoomFor(const WindowSettings& mode) {
    const platform::Size screen = platform::GetDisplayMetrics().screen;
    return mode.width <= static_cast<uint32_t>(screen.width) && mode.height <= static_cast<uint32_t>(screen.height);
}

bool IsFullScreen() {
    return RenderDevice::Get() && RenderDevice::Get()->Window().isFullScreen;
}

}  // namespace

void RequestQuit() {
    quitRequested = true;
}

bool IsQuitRequested() {
    return quitRequested;
}

std::unique_ptr<MainWindow> MainWindow::CreateMainWindow(const PString& title) {
    std::unique_ptr<MainWindow> made(new MainWindow(title));
    // Set before Open, because Windows sends the first messages while the window is still being
    // created.
    mainWindow = made.get();
    // The destructor cleans up whatever Open got done, and it clears mainWindow too.
    if (!made->Open()) made.reset();
    return made;
}

MainWindow::~MainWindow() {
    // The order matters: deactivating still needs the input, and the frame resources go before
    // their window does. Destroy sends a last message through MainWindowProc, so mainWindow is
    // cleared only after it.
    DeactivateApplication();
    if (input) input->Shutdown();
    input.reset();
    RenderDevice::ReleaseFrameResources();
    if (window) window.Destroy();
    mainWindow = nullptr;
}

bool MainWindow::Open() {
    // The driver comes first, since the options are built from its display modes. The device needs
    // the window, and so does the input.
    if (!RenderDriver::Create({})) return false;
    RenderDriver::Get()->SetHost(this);
    platform::SetCrashNote("Graphics", D3DRenderDriver::WriteDxDiagReport().AsView());
    options = std::make_unique<DisplayOptions>(RenderDriver::Get()->DisplayModes());
    options->SetSizeOverride(SizeBeforePlay);

    const WindowSettings mode = WantedMode();
    const platform::PixelRect rect = PlaceFor(mode);
    platform::RegisterClass({.name = name.Text(),
                             .style = platform::class_style::DoubleClicks,
                             .proc = MainWindowProc,
                             .icon = MakeProgramIcon(),
                             .menuName = name.Text()});
    window = platform::CreateWindow({.className = name.Text(),
                                     .title = name.ToWide().Text(),
                                     .style = StyleFor(mode),
                                     .x = rect.left,
                                     .y = rect.top,
                                     .width = rect.Width(),
                                     .height = rect.Height(),
                                     .openGl = true});
    if (!window) {
        ShowErrorMessage(127);
        return false;
    }
    window.Activate();
    if (!CreateRenderDevice()) return false;
    // The base is private, so the conversion is allowed in here but not inside make_unique.
    InputHost& host = *this;
    input = std::make_unique<DirectInputManager>(host);
    if (input->Initialize(window)) return true;
    ShowErrorMessage(201);  // its keys are in the data files
    return false;
}

bool MainWindow::CreateRenderDevice() {
    const WindowSettings mode = WantedMode();
    // The depth of the desktop matters only to a window, which has to share it.
    if (!mode.isFullScreen && !IsDesktopGoodEnough()) return false;
    platform::SetFastestScreen(window, mode.hasHighestRefresh);
    return RenderDevice::Create(mode, {.focusWindow = window});
}

WindowSettings MainWindow::WantedMode() const {
    WindowSettings mode;
    options->FillDisplayModeRecord(mode);
    // Still empty when Open asks for the first time; CreateRenderDevice asks again once there is a
    // window.
    mode.window = window;
    // The screen may have become smaller since the options were saved, and the client must start all the same.
    mode.isFullScreen |= !HasRoomFor(mode);
    return mode;
}

// The whole screen, or the middle of it.
platform::PixelRect MainWindow::PlaceFor(const WindowSettings& mode) const {
    const platform::Size client{static_cast<int32_t>(mode.width), static_cast<int32_t>(mode.height)};
    if (mode.isFullScreen) return {0, 0, client.width, client.height};
    // The frame is added around the client area, and the whole is centered. If 1024 by 768 becomes
    // 1030 by 797 with its frame, a screen of 1920 by 1080 puts it at 445, 142.
    const platform::Size outer = platform::OuterSize(client, WindowedStyle, 0);
    const platform::Size screen = platform::GetDisplayMetrics().screen;
    const int32_t x = screen.width / 2 - outer.width / 2;
    const int32_t y = screen.height / 2 - outer.height / 2;
    return {x, y, x + outer.width, y + outer.height};
}

void MainWindow::SetResolutionOverride(std::optional<platform::Size> size) {
    // Without a size, the one from the options counts again. Before there is a device this is
    // merely remembered, and an unchanged size does not cost a new device.
    options->SetSizeOverride(size);
    const WindowSettings wanted = WantedMode();
    const RenderDevice* const device = RenderDevice::Get();
    if (device && (device->Window().width != wanted.width || device->Window().height != wanted.height))
        ApplyDisplayMode();
}

void MainWindow::ApplyDisplayMode() {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    // Read before Recreate, after which the device may already describe the new mode.
    const bool wasFullScreen = device->Window().isFullScreen;
    WindowSettings mode = WantedMode();
    DeviceSettings settings = device->Settings();
    const bool isMade = RenderDevice::Recreate(mode, settings);

    // A window that stays one keeps its place, as far as there is room for it.
    platform::PixelRect rect = PlaceFor(mode);
    if (!wasFullScreen && !mode.isFullScreen)
        rect = platform::MoveIntoSight(platform::PixelRect::Of(window.ScreenRect().Corner(), rect.Extent()));
    platform::SetFastestScreen(window, mode.hasHighestRefresh);
    window.SetStyle(StyleFor(mode));
    // Windows caches the frame, so a changed style takes effect only with FrameChanged.
    window.Place(rect, place::FrameChanged, mode.isFullScreen ? platform::OrderTopMost : platform::OrderNotTopMost);
    window.Show(platform::ShowMode::Normal);
    window.Activate();
    if (!isMade) {
        ShowErrorMessage(128);
        QuickExit(1);
    }
}

// --- messages ---

intptr_t MainWindow::MainWindowProc(platform::Window window, uint32_t message, uintptr_t first, intptr_t second) {
    HelpComponent* const help = HelpComponent::Get();
    // The input method goes first, unless the help's window is active and takes the typing itself.
    if (!(help && help->IsWindowActive()) && ImeMessageHandler(window, message, first, second)) return 0;
    if (help && IsForHelp(message)) help->OnMessage(window, message, first, second);
    // The help may change second through the pointer. If it accepts the message and leaves zero
    // there, that ends the matter; otherwise the handlers below get second as it now stands.
    if (help && IsOfInputMethod(message) && help->OnMessage(window, message, first, second, &second) && !second)
        return 0;
    if (const auto answer = HandleInputMessage(window, message, first, second)) return *answer;
    if (mainWindow) {
        if (const auto answer = mainWindow->OnMessage(message, first, second)) return *answer;
    }
    return platform::DefaultProc(window, message, first, second);
}

// Nothing: the message has its usual effect.
std::optional<intptr_t> MainWindow::OnMessage(uint32_t message, uintptr_t first, intptr_t second) {
    switch (message) {
        // Answered here, because the default procedure would destroy the window at once.
        case window_message::Close: RequestQuit(); return 0;
        case window_message::Destroy:
            RequestQuit();
            platform::PostQuitMessage(0);
            return 0;
        case window_message::Size:
            if (static_cast<platform::SizeKind>(first) == platform::SizeKind::Minimized) {
                isMinimized = true;
                Want(false);
            }
            return {};
        case window_message::Activate:
            // The high word says whether the window is minimized, the low word how it is
            // activated. With 0x00010001 it is activated but minimized, and Want then ignores the
            // activation.
            isMinimized = (first >> 16 & 0xFFFF) != 0;
            Want(static_cast<platform::ActivateKind>(first & 0xFFFF) != platform::ActivateKind::Inactive);
            return {};
        case window_message::ActivateApp: Want(first != 0); return {};
        case window_message::SetFocus: Want(true); return {};
        case window_message::KillFocus: Want(false); return {};
        case window_message::EraseBackground:
            // 1 claims that the background has been erased, which keeps Windows from painting over
            // the picture.
            if (RenderDevice::Get() && isActive) return 1;
            return {};
        // Bit 30 is set when the key was already down, so 0x40000001 is a repeat.
        case window_message::SysKeyDown: return OnSystemKey(static_cast<uint16_t>(first), (second >> 30 & 1) != 0);
        case window_message::SysKeyUp: return 0;
        case window_message::SysChar:
            if (first == ' ') return 0;  // the window has no menu
            return {};
        case window_message::SysCommand: return OnSystemCommand(static_cast<uint32_t>(first));
        // While the player drags the window, Windows runs a message loop of its own and the pump
        // stands still. Hence the input is let go at once instead of through ApplyPending.
        case window_message::EnterSizeMove:
            if (!IsFullScreen()) {
                Want(false);
                DeactivateApplication();
            }
            return {};
        case window_message::ExitSizeMove:
            // Desktops move windows without giving them the focus, too.
            if (!IsFullScreen() && platform::ForegroundWindow() == window) Want(true);
            return {};
        default: return {};
    }
}

std::optional<intptr_t> MainWindow::OnSystemKey(uint16_t key, bool isRepeat) {
    // Holding the keys down must not switch back and forth, so repeats do not count.
    if (key == platform::key::Return && !isRepeat) wantsFullScreenToggle = true;
    // F4 goes on to the default procedure, which turns it into a Close command for
    // OnSystemCommand. Other system keys end here, so that Alt alone does not start the menu mode
    // and hold up the game.
    if (key == platform::key::F4 || key == platform::key::Return) return {};
    return 0;
}

std::optional<intptr_t> MainWindow::OnSystemCommand(uint32_t command) {
    switch (command) {
        case platform::system_command::Close: RequestQuit(); return 0;
        case platform::system_command::ScreenSaver:
        // Zero without the default procedure keeps the screen saver and the monitor's sleep away
        // during play.
        case platform::system_command::MonitorPower: return 0;
        default: return {};
    }
}

void MainWindow::Want(bool active) {
    if (!active) {
        // The last wish before the pump applies it wins. One to activate a minimized window is
        // dropped and leaves an earlier wish standing.
        pending = Activation::Deactivate;
    } else if (!isMinimized) {
        pending = Activation::Activate;
    }
}

void MainWindow::TakeInput() {
    // ApplyPending is not called here, so changes noted now wait for the next MessagePump.
    HandleMessages();
    if (input) input->Poll();
}

void MainWindow::MessagePump() {
    HandleMessages();
    Pace();
    ApplyPending();
}

void MainWindow::HandleMessages() {
    platform::Message each;
    while (platform::PeekMessage(each)) {
        // Whatever is still in the queue stays there, as the program is about to end.
        if (each.message == window_message::Quit) return RequestQuit();  // of a dialog, or a script's debugger
        if (ImePreFilter(each) || (HelpComponent::Get() && HelpComponent::Get()->TranslateAccelerator(each))) continue;
        // Messages used up here or above are never translated, so they produce no characters.
        if (input && input->IsDoneWith(each)) continue;
        platform::TranslateMessage(each);
        platform::DispatchMessage(each);
    }
}

void MainWindow::Pace() {
    constexpr uint32_t InactivePass = 99;
    // Unsigned, so the difference stays right when the ticks wrap around: from 0xFFFFFFF0 to 0x10
    // is 32.
    const uint32_t passed = platform::Ticks() - previousPass;
    // In the background, a pass that took 30 milliseconds sleeps another 69. One that took 99 or
    // more sleeps 1, since the subtraction would otherwise wrap to a huge pause.
    platform::Sleep(isActive || passed >= InactivePass ? 1 : InactivePass - passed);
    previousPass = platform::Ticks();
}

void MainWindow::ApplyPending() {
    const Activation wanted = std::exchange(pending, Activation::Unchanged);
    if (wanted == Activation::Activate && !isActive) {
        if (input) input->Activate(window);
        ShowCursor(true);
        isActive = true;
        CrashReporter::DebugPrint("Active");
    }
    if (wanted == Activation::Deactivate) DeactivateApplication();
    // After the activation, so that a toggle noted in the same pass finds the new state. In the
    // background it is discarded, not kept for later.
    if (std::exchange(wantsFullScreenToggle, false) && isActive) ToggleFullScreen();
}

void MainWindow::ToggleFullScreen() {
    constexpr uint16_t WindowTooLargeMessage = 108;
    const WindowSettings mode = WantedMode();
    // WantedMode forces full screen when the size does not fit the screen. Switching the option
    // would then change nothing, so the player is told the size instead.
    if (!mode.isFullScreen || HasRoomFor(mode)) return options->ToggleFullScreenOption();
    wpstring width, height;
    width.AppendUInt(mode.width);
    height.AppendUInt(mode.height);
    ShowErrorMessage(WindowTooLargeMessage, width, height);
}

void MainWindow::DeactivateApplication() {
    // Calling this twice does no harm: the exchange lets only the first call after an activation
    // through.
    if (!std::exchange(isActive, false)) return;
    CrashReporter::DebugPrint("In the background");
    if (input) input->Activate({});
    if (!IsFullScreen()) platform::SetCursor(platform::GetSystemCursor(platform::SystemCursor::Arrow));
}

// --- what others ask of the window ---

// A dialog about an error must be seen. It may stand on another thread while this one hangs, so nobody waits for long.
constexpr uint32_t StepAsideMilliseconds = 1000;

bool MainWindow::StepAside() {
    // False for a windowed client, which hides no dialog. The result belongs in Restore, which
    // then knows whether there is anything to undo.
    return IsFullScreen() &&
           window.SendWithin(StepAsideMilliseconds, window_message::SysCommand, platform::system_command::Minimize);
}

void MainWindow::Restore(bool steppedAside) {
    if (!steppedAside) return;
    (void)window.SendWithin(StepAsideMilliseconds, window_message::SysCommand, platform::system_command::Restore);
}

void MainWindow::OnDeviceMade() {
    if (HelpComponent* help = HelpComponent::Get()) help->Create(window, RenderDevice::Get());
}

void MainWindow::OnDeviceGoing() {
    if (HelpComponent* help = HelpComponent::Get()) help->Release();
}

bool MainWindow::IsHelpActive() const {
    return HelpComponent::Get() && HelpComponent::Get()->IsWindowActive();
}

bool MainWindow::ForwardToHelp(platform::Point cursor) {
    return HelpComponent::Get() && HelpComponent::Get()->ForwardInput(cursor);
}

platform::Size MainWindow::GetBackBufferSize() const {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return {};
    return {static_cast<int32_t>(device->GetBackBufferWidth()), static_cast<int32_t>(device->GetBackBufferHeight())};
}

std::optional<platform::Point> MainWindow::CursorPlace() const {
    if (!isCursorShown) return {};
    return window.FromScreen(platform::CursorPosition());
}

void MainWindow::ShowCursor(bool show) {
    // Remembered even without a device, because CursorPlace goes by it.
    isCursorShown = show;
    if (RenderDevice* device = RenderDevice::Get()) device->ShowCursor(show);
}
