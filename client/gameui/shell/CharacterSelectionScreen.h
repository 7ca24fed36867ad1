#pragma once

// The account's characters: in a list, and standing before the land. From here one enters the game, and goes to all
// that is done before.
//
// Each row of the list carries its character's id. Whatever happens later, such as the answer to a question, goes by
// that id, for the server may tell another list meanwhile.

#include <optional>

#include "client/events/GameEventListener.h"
#include "client/gameui/shell/CharacterRing.h"
#include "client/ui/UIScreen.h"

class IProgram;
class UIListBox;
class UIViewport;

class CharacterSelectionScreen final : public UIScreen, private GameEventListener {
public:
    CharacterSelectionScreen(UIScreenManager& screens, IProgram& ofProgram);
    ~CharacterSelectionScreen() override;

    // Something went wrong.
    void SetArgument(const wpstring& text) override { Say(brought = text); }
    void OnContextChanged() override;

private:
    struct Button {
        uint32_t name;
        void (CharacterSelectionScreen::*press)();
    };
    static const Button Buttons[];

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnCharacterAdded(uint32_t result, const CharacterEntry& character, uint32_t detail) override;
    void OnCharacterDeleted(uint32_t result, uint32_t detail) override;

    void Enter();
    void Create();
    void Delete();
    void Restore();
    void OpenOptions();
    void OpenCredits();
    void Quit();
    void Leave(UIName screen);

    UIElement* Find(uint32_t name) const;
    void Ghost(uint32_t button, bool on);
    void SetBusy(bool on);
    void Say(const wpstring& text);
    void Say(const char* token) { Say(InterfaceWords(token)); }
    static wpstring InterfaceWords(const char* token);
    void SayResult(uint32_t result);
    void AddRow(const CharacterEntry& character);
    void OnSelection();
    InstanceID GetSelectedId() const;
    // Null for none.
    const CharacterEntry* GetSelected() const;
    void ShowFigures();
    UIScene* FindScene() const;
    void LookUnderMouse() const;
    void PickCharacter();

    IProgram& program;
    UILink<UIListBox> list;
    UILink<UIViewport> viewport;
    std::optional<CharacterRing> ring;
    wpstring brought;  // what he reads until he does something
    bool isBusy = false;
    uint32_t pressedButton = 0;  // of the mouse, over the characters, until it is known whom it meets
    InstanceID toDelete = InstanceID::Null;
    uint32_t question = 0;  // the popup that asks for that
};
