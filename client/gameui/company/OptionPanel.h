#pragma once

// The window of options: a tab for the computer, for the character and for talk, one to call for help, and one with the
// ways out of the game.
// Whoever shuts it with changes that were not applied is asked about them.

#include "client/events/GameEventListener.h"
#include "client/gameui/common/SidePanel.h"
#include "client/gameui/company/AssistancePage.h"
#include "client/gameui/company/CharacterOptionsPage.h"
#include "client/gameui/company/ChatOptionsPage.h"
#include "client/gameui/company/ClientOptionsPage.h"

class OptionPanel final : public SidePanel, private GameEventListener {
public:
    explicit OptionPanel(UIController& parent);
    ~OptionPanel() override;

    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    uint32_t Ask(const char* token);
    void DismissQuestions();
    void UpdateButtons();

    ClientOptionsPage client;
    CharacterOptionsPage character;
    ChatOptionsPage chat;
    AssistancePage assistance;
    OptionsPage* const pages[3] = {&client, &character, &chat};
    uint32_t confirm = 0, quit = 0, logOut = 0;  // popups
};
