#pragma once

// Which keys do what: a list of all actions with two keys for each. The player chooses one of the two and presses
// another key.
//
// What he changes holds in the game only once it is saved, but for the choice of a whole set of keys: that one holds at
// once, and until he leaves without saving it.

#include "client/events/GameEventListener.h"
#include "client/input/InputListener.h"
#include "client/input/KeyMapLayers.h"
#include "client/ui/UIScreen.h"

class UIListBox;

class KeyboardScreen final : public UIScreen, private GameEventListener, private InputListener {
public:
    explicit KeyboardScreen(UIScreenManager& screens);
    ~KeyboardScreen() override;

private:
    static constexpr uint32_t KeysOfAction = 2;
    struct Row {
        uint32_t action;
        wpstring name;
        KeyBinding keys[KeysOfAction];  // code 0: none
    };
    using Handler = void (KeyboardScreen::*)();

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMessage(uint32_t message, uintptr_t action) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnKeyCapture(uint32_t inputCode, uint32_t modifierCode, const wpstring& keyName) override;

    // The yes leads to the handler; a no to nothing.
    void Ask(const StringInfo& text, Handler onYes);
    void Ask(const char* token, Handler onYes);
    void Press(uint32_t button);

    void FillList();
    void ShowKey(size_t row, uint32_t key) const;
    void ShowButtons() const;
    void Say(const char* token) const;
    void Select(int32_t item);
    KeyBinding* SelectedKey();
    bool IsReserved(const KeyBinding& key) const;
    void ApplyKey();
    void ClearKey();
    void ClearAll();
    void UsePreset();
    void Undo();
    void Save();
    void Exit();

    UILink<> field;
    UILink<UIListBox> list;
    std::vector<Row> rows;
    int32_t selected = -1;  // item of the list: each row has one for its action and one for each key
    KeyBinding pressed;
    uint32_t held = 0;               // the key by which he chose, or answered: its release is no new one
    KeyBinding* replaced = nullptr;  // that has the pressed key still
    bool isModified = false;
    uint32_t preset = 0;  // the button that was pressed for it
    uint32_t question = 0;
    Handler onYes = nullptr;
};
