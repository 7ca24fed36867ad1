#pragma once

// What is somebody new to be called? Then the server is asked to make him. Until it answers nothing else can be pressed
// here; an answer that comes after the panel was closed changes nothing here, as the new list of characters tells the
// rest.

#include "client/events/GameEventListener.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "client/ui/UIController.h"

class UIText;

class NameConfirmationPanel final : public UIPanelController, private GameEventListener {
public:
    // The character gets the name.
    NameConfirmationPanel(UIController& parent, CharacterGen& rules, gmCharGenResult& character);
    ~NameConfirmationPanel() override;

    // The player has to wait.
    bool IsBusy() const { return isAsked; }

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnCharacterAdded(uint32_t result, const CharacterEntry& made, uint32_t detail) override;

    void Create(bool entersThen);
    // Null for one that can be made.
    const char* FindFault() const;
    void OnMade(const CharacterEntry& made);
    void Say(const StringInfo& text);
    void SetBusy(bool on);

    CharacterGen& rules;
    gmCharGenResult& character;
    UILink<> field;
    UILink<UIText> name;
    bool isAsked = false;
    bool isAnswerAwaited = false;  // perhaps after one that it takes a while
    bool entersThen = false;
};
