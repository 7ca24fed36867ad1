#pragma once

// What the pages of the option panel have in common: sections of controls in a list, and the three buttons below, which
// belong to the page whose tab is open. Nothing is stored before the player applies it.

#include "client/events/GameEventListener.h"
#include "client/gameui/company/OptionControls.h"
#include "client/ui/PopupQueue.h"

class OptionsPage : public OptionsHost, protected GameEventListener {
public:
    bool HasChanges() const;
    virtual void Apply() = 0;
    virtual void Recall();
    // All that the page has asked before it would apply or recall anything.
    void EndQuestions();

protected:
    struct Names {
        UIName page, list;
        uint32_t tab;
    };

    OptionsPage(UIController& parent, const Names& ofParts, bool asksBeforeApplying = false);
    ~OptionsPage() override;

    OptionTree& AddSection(const char* title);
    const std::vector<std::unique_ptr<OptionTree>>& Sections() const { return sections; }
    void UpdateButtons();
    uint32_t Ask(const char* token, PopupKind kind = PopupKind::Confirmation);

    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnSectionToggled() override;

private:
    void OnControlChanged() override { UpdateButtons(); }
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    const uint32_t tab;
    const bool asksFirst;
    UILink<> page;
    UILink<UIListBox> list;
    std::vector<std::unique_ptr<OptionTree>> sections;
    bool isOpen = false;                           // its tab
    uint32_t apply = 0, recall = 0, defaults = 0;  // popups
};
