#pragma once

// Decides which screen the player sees. Screens are registered by name. One that is asked for comes with the next
// frame's notice of the interface, so that a screen may ask for its successor while it is being told something; there
// is never more than one.
//
// The interface lives as long as its screen manager.

#include <functional>
#include <memory>

#include "client/ui/PopupQueue.h"
#include "client/ui/ScreenContext.h"
#include "client/ui/UIScreen.h"

class WorldView;

class UIScreenManager : protected UIMessageListener {
public:
    // Null when it cannot be made.
    using ScreenMaker = std::function<std::unique_ptr<UIScreen>()>;

    // The world is hidden until a screen shows it.
    UIScreenManager(WorldView& worldView, const UIStage& stage);
    ~UIScreenManager() override;

    WorldView& GetSceneView() const { return sceneView; }
    ScreenContext& GetScreenContext() { return context; }
    PopupQueue& Popups() { return popups; }

    // The first one of a name counts.
    void RegisterScreen(UIName name, ScreenMaker maker) { makers.try_emplace(name, std::move(maker)); }
    bool HasScreen(UIName name) const { return makers.contains(name); }
    // In place of what was asked for before. One that nobody registered may come yet.
    void RequestScreen(UIName name, const wpstring& argument = {});
    // Null where none could be made, and between two screens.
    UIScreen* GetCurrentScreen() const { return current.get(); }
    // 0 for none.
    uint32_t GetCurrentScreenId() const { return currentId; }
    uint32_t GetPendingScreenId() const { return pendingId; }
    void NotifyContextChanged();

protected:
    void OnMessage(uint32_t message, uintptr_t data) override;

private:
    void SwitchScreen();

    WorldView& sceneView;
    UIManager ui;
    PopupQueue popups;
    ScreenContext context{*this};
    std::map<uint32_t, ScreenMaker> makers;
    uint32_t currentId = 0;
    UIName pendingId{uint32_t{0}};
    wpstring pendingArgument;
    std::unique_ptr<UIScreen> current;
};
