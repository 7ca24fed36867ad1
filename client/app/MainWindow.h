#pragma once

// The client's one top-level window, with the render device that draws in it and the player's devices.
//
// While messages are handled, activation changes and Alt+Enter are only noted; the pump applies them afterwards, once a
// frame. Closing the window asks for the end of the program, and the window stays until the program has been taken down
// around it.

#include <memory>

#include "client/app/DisplayOptions.h"
#include "client/input/DirectInputManager.h"
#include "client/render/RenderHost.h"
#include "client/services/StepAsideHooks.h"
#include "core/PString.h"
#include "platform/win/Window.h"

class MainWindow final : private RenderHost, private StepAsideHook, private InputHost {
public:
    // Null when there can be none. What has gone wrong is told as far as it is known.
    static std::unique_ptr<MainWindow> CreateMainWindow(const PString& title);
    ~MainWindow() override;

    // Handles what waits in the queue and paces the frames: a millisecond of sleep while the client is active, ten
    // frames a second otherwise. Whoever calls it asks IsQuitRequested afterwards.
    void MessagePump();
    // What waits for the window and from its devices, without a pause.
    void TakeInput();

    platform::Window Handle() const { return window; }
    bool IsActive() const { return isActive; }
    // In pixels of the picture; none while it is hidden.
    std::optional<platform::Point> CursorPlace() const;
    bool IsMinimized() const { return (window.Style() & platform::style::Minimized) != 0; }
    // The screens before the play screen have a size of their own, whatever the options say.
    static constexpr platform::Size SizeBeforePlay{1024, 768};
    void SetResolutionOverride(std::optional<platform::Size> size);
    // What the options ask for becomes so. Ends the program when no device can be had any more.
    void ApplyDisplayMode() override;

private:
    enum class Activation : uint8_t { Unchanged, Activate, Deactivate };

    explicit MainWindow(const PString& title) : name(title) {}

    bool Open();
    bool CreateRenderDevice();
    platform::PixelRect PlaceFor(const WindowSettings& mode) const;
    WindowSettings WantedMode() const;

    static intptr_t MainWindowProc(platform::Window window, uint32_t message, uintptr_t first, intptr_t second);
    std::optional<intptr_t> OnMessage(uint32_t message, uintptr_t first, intptr_t second);
    std::optional<intptr_t> OnSystemKey(uint16_t key, bool isRepeat);
    std::optional<intptr_t> OnSystemCommand(uint32_t command);
    void Want(bool active);
    void ApplyPending();
    void ToggleFullScreen();
    void DeactivateApplication();
    void HandleMessages();
    void Pace();

    bool StepAside() override;
    void Restore(bool steppedAside) override;
    void OnDeviceMade() override;
    void OnDeviceGoing() override;
    platform::Size GetBackBufferSize() const override;
    void ShowCursor(bool show) override;
    bool IsHelpActive() const override;
    bool ForwardToHelp(platform::Point cursor) override;

    const PString name;
    platform::Window window;
    std::unique_ptr<DisplayOptions> options;
    std::unique_ptr<DirectInputManager> input;
    Activation pending = Activation::Unchanged;
    bool wantsFullScreenToggle = false;
    bool isActive = false;
    bool isMinimized = false;
    bool isCursorShown = true;
    uint32_t previousPass = 0;  // in ticks
};

// The program ends after the frame. From then on there is no way back.
void RequestQuit();
bool IsQuitRequested();
