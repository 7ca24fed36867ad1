#pragma once

// The application: knows its main window and which object belongs to which window, and runs the message loop.

#include <string>

#include "launcher/winlib/TWin.h"
#include "platform/win/Resources.h"

namespace launcher {

// Sees each message before it is dispatched.
class TMessageFilter {
public:
    virtual ~TMessageFilter() = default;
    virtual void Attached(TWinApp& /*app*/) {}
    virtual void Detached(TWinApp& /*app*/) {}
    virtual bool Filter(const platform::Message& message) = 0;  // false swallows it
};

class TWinApp {
public:
    explicit TWinApp(const platform::Resources& module = platform::ProgramResources(), std::string commandLine = {},
                     platform::ShowMode show = platform::ShowMode::Normal);
    TWinApp(const TWinApp&) = delete;
    TWinApp& operator=(const TWinApp&) = delete;
    virtual ~TWinApp();

    // The first one that was made and still is; null without any.
    static TWinApp* Get();
    static bool AreMouseButtonsSwapped();

    const platform::Resources& Module() const { return module; }
    const std::string& CommandLine() const { return commandLine; }
    platform::ShowMode Show() const { return show; }
    TWin* MainWindow() const { return mainWindow; }
    void SetMainWindow(TWin* window);
    TWin* ActiveDialog() const { return activeDialog; }
    void SetActiveDialog(TWin* dialog) { activeDialog = dialog; }
    void SetMessageFilter(TMessageFilter* newFilter);

    bool RegisterWindow(TWin& window);
    bool UnregisterWindow(TWin& window);
    // A window without an object gets the one that is being created, if any.
    TWin* FindObject(platform::Window window);

    virtual int Run();
    virtual int RunIdle();
    virtual bool Dispatch(TWinMessage& message);
    virtual void OnWindowDestroyed(TWin& window);
    virtual void OnSettingChange();
    virtual void CloseMainWindow();

    bool quitWhenMainCloses = true;

private:
    friend class TWin;
    friend class TDlg;
    friend class TModelessDlg;

    void Translate(const platform::Message& message);
    bool MayBecomeMain(const TWin& window) const { return !mainWindow && !mainIsFixed && !window.Is(TWin::NeverMain); }
    void Forget(const TWin& window);

    const platform::Resources& module;
    const std::string commandLine;
    const platform::ShowMode show;
    int32_t windowCount = 0;
    bool mainIsFixed = false;
    TWin* mainWindow = nullptr;
    TWin* beingCreated = nullptr;
    TWin* activeDialog = nullptr;
    TWin* acceleratorWindow = nullptr;
    TMessageFilter* filter = nullptr;
};

}  // namespace launcher
