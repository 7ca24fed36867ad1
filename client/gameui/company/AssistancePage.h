#pragma once

// The player calls for help: he says what it is about, perhaps whom, and what has happened. The presence service brings
// it to the people who help.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"

class UIMenu;
class UIText;

class AssistancePage final : public UIPanelController, private GameEventListener {
public:
    explicit AssistancePage(UIController& parent);
    ~AssistancePage() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnOkPressed(uint32_t popup) override;

    void Reset();
    void Send();
    void ShowError(const char* token);
    void DropError();

    UILink<> page, sendButton;
    UILink<UIMenu> kinds;
    UILink<UIText> name, description;
    uint32_t error = 0;  // popup
};
