#pragma once

// Help pages over the game, shown by a component and two plug-ins that others make. Whatever of them is missing, is
// missing in silence: what needs it does nothing and answers false.
//
// The libraries stay loaded; the component itself lives as long as the render device that it draws on.

#include "client/outside/IHelpComponent.h"
#include "core/PString.h"
#include "platform/Process.h"
#include "platform/win/MessageLoop.h"

class HelpComponent {
public:
    // Loads the libraries from a folder, or from beside the program. There is one help at a time.
    explicit HelpComponent(const PString& folder = {});
    HelpComponent(const HelpComponent&) = delete;
    HelpComponent& operator=(const HelpComponent&) = delete;
    ~HelpComponent();

    // Null when there is none.
    static HelpComponent* Get() { return current; }

    // With every new render device, and before it goes.
    bool Create(platform::Window window, void* renderDevice);
    void Release();

    // At the end of each frame's drawing.
    void Update();
    // The component may clear `second`, where it is given.
    bool OnMessage(platform::Window window, uint32_t message, uintptr_t first, intptr_t second,
                   intptr_t* changeable = nullptr);
    bool TranslateAccelerator(const platform::Message& message);
    // A click in the client area. True when the help takes it.
    bool ForwardInput(platform::Point cursor);

    bool IsWindowActive();
    bool CloseWindow();
    // A text of the string tables; the index without a token.
    bool ShowTopic(uint32_t token, uint32_t table);
    bool RunPluginManager() { return Run(pluginManager, nullptr); }
    bool TerminateHelpPlugin() { return Terminate(helpPlugin); }
    bool TerminatePluginManager() { return Terminate(pluginManager); }
    // Whether ShowTopic can show one.
    bool HasPages() const { return component && helpPlugin.execute; }
    bool HasHelpPlugin() { return component && component->FindPlugin(u"zr2help"); }
    bool HasPluginManager() { return component && component->FindPlugin(u"zr2pluginmanager"); }
    // The help reads its pages with it, and players are told what they lack.
    bool IsXmlLibraryMissing() const { return !hasXmlLibrary; }

private:
    struct Plugin {
        platform::Library library;
        ExecutePluginFunction* execute = nullptr;
        TerminatePluginFunction* terminate = nullptr;

        void Load(const std::string& path);
    };

    bool Run(const Plugin& plugin, const char16_t* topic);
    bool Terminate(const Plugin& plugin);

    static inline HelpComponent* current = nullptr;

    bool hasXmlLibrary = false;
    platform::Library library;
    Plugin helpPlugin;
    Plugin pluginManager;
    MirewellCreateFunction* create = nullptr;
    IHelpComponent* component = nullptr;
};
