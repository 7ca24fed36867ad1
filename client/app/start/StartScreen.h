#pragma once

// The client's first screen, as long as the game has none of its own: which game this is, who plays it where, and what
// other parts of the program have to say. What it looks like is told by the layout "start.uil".
//
// Where the data files lack the layout, a line says so in letters that the program carries itself.

#include <functional>
#include <map>
#include <optional>
#include <utility>

#include "client/ui/UIScreen.h"

class StartScreen final : private UIScreen {
public:
    // Both names are looked at in every frame. `onLeave` is called when the player uses the door.
    StartScreen(const PString& accountName, const wpstring& hostName, std::function<void()> onLeave)
        : account(accountName), host(hostName), leave(std::move(onLeave)) {}

    // What the element with that name says.
    void SetLine(const PString& name, const wpstring& text);
    // Once a frame, from when on it may be seen.
    void Update(bool isWanted);
    // Over the picture: that something is missing, where it is.
    void DrawMissing(RenderDevice& device);

private:
    void Open();
    void Write(const char* element, const StringInfo& text);
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    const PString& account;
    const wpstring& host;
    const std::function<void()> leave;
    std::optional<PString> shownAccount;
    std::optional<wpstring> shownHost;
    std::map<PString, wpstring> lines;
    std::vector<UIElement*> roots, texts;
    bool isOpen = false, isShown = true;
    RefHandle<Surface> missing;
};
