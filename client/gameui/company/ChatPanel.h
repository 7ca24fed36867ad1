#pragma once

// What is said around the player, in four windows, and the short messages that appear in the middle of the screen and
// fade. It hears all who speak, and hands their words on; keys go to the window that is in use.

#include <array>
#include <memory>

#include "client/events/GameEventListener.h"
#include "client/gameui/company/ChatWindow.h"

class UIListBox;

class ChatPanel final : public UIPanelController, private GameEventListener {
public:
    explicit ChatPanel(UIController& parent);
    ~ChatPanel() override;

    void SetActive(bool on) override;
    // Whoever has fallen sees no other panel, and can call for help.
    bool IsShown() const override { return hasFallen || UIPanelController::IsShown(); }

    // --- what windows ask ---
    void SetCurrentWindow(ChatWindow& window) { current = &window; }
    void MarkCurrent(ChatWindow& window);
    // The one that is in use lies in front of the others.
    void Restack(ChatWindow& front);

private:
    struct Shown {
        UILink<> element;
        double end;  // in game time
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnObjectAppeared(InstanceID object) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnChatArrived(WeenieObject& source, uint32_t channels, const StringInfo& text) override;
    void OnTellBegun(WeenieObject& source, const wpstring& name) override;
    void OnChatSettingsChanged(WeenieObject& source) override;
    void OnOptionsLoaded(WeenieObject& source) override;
    void OnDeathChanged(WeenieObject& source, bool isDead) override;

    void TellFirstSteps();
    void Hear(WeenieObject& object);
    void OpenRoom(uint32_t channel);
    void RouteAction(uint32_t action);
    void ToggleEntryFocus();
    ChatWindow* TargetWindow(bool mayShow);
    void UpdateSpew();
    bool AddSpew(const StringInfo& text, double now);

    std::vector<std::unique_ptr<ChatWindow>> windows;
    ChatWindow* current = nullptr;
    bool hasFallen = false;
    UILink<UIListBox> spewBox;
    std::vector<StringInfo> pending;
    std::vector<Shown> shown;
};
