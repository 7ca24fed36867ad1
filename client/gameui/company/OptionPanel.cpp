/*
 * Asks the player before he quits, logs out or leaves changes behind, and acts on his answer. Ask
 * opens a popup and its id is kept in quit, logOut or confirm, where 0 means that no such question
 * is open. OnPopupAnswered finds the question by that id, clears it, and then tells the game of
 * the wish to leave, or has all three pages apply or recall. UpdateButtons follows quit and
 * logOut, and ghosts the buttons while either is open.
 */
#include "client/gameui/company/OptionPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"

namespace {

constexpr UIName OptionLeaveButton("LeaveButton"), QuitButton("QuitButton"), AssistanceButton("AssistanceButton");
constexpr UIName CommandTab("CommandTab"), AssistanceTab("AssistanceTab");

}  // namespace

OptionPanel::OptionPanel(UIController& parent)
    : SidePanel(parent, {UIName("OptionField"), UIName("OptionButton"), UIName("OptionCloseButton")}),
      client(*this),
      character(*this),
      chat(*this),
      assistance(*this) {
    for (const uint32_t button : {uint32_t{OptionLeaveButton}, uint32_t{QuitButton}, uint32_t{AssistanceButton}})
        ListenToElement(button, ui_message::MouseReleaseOn);
    for (const uint32_t message : {ui_message::Opened, ui_message::Closed}) {
        ListenToElement(CommandTab, message);
        ListenToElement(AssistanceTab, message);
    }
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
}

OptionPanel::~OptionPanel() {
    DismissQuestions();
}

void OptionPanel::SetActive(bool on) {
    // Read before the base class changes it, because only going from shown to hidden may raise the
    // question below.
    const bool wasShown = Field() && Field()->IsVisible();
    SidePanel::SetActive(on);
    if (IsShown() || !wasShown) return;
    DismissQuestions();
    for (OptionsPage* const each : pages)
        each->EndQuestions();
    // The pages' own questions have ended by now, so this one stands alone. The controls keep what
    // they show while the panel is hidden, and a later yes can still apply it.
    if (!confirm && std::ranges::any_of(pages, &OptionsPage::HasChanges)) confirm = Ask("ID_Option_ConfirmText");
}

// Without a screen manager it gives 0, the same as no question, so the next press tries again.
uint32_t OptionPanel::Ask(const char* token) {
    UIScreenManager* const screens = GetScreenManager();
    return screens ? screens->Popups().ShowPopup(*this, InterfaceText(token), PopupKind::Confirmation) : 0;
}

// Leaves confirm alone, since that one is asked just when the panel shuts. Each id is cleared
// before its popup goes, so an answer that still came would match nothing.
void OptionPanel::DismissQuestions() {
    UIScreenManager* const screens = GetScreenManager();
    for (uint32_t* const popup : {&quit, &logOut}) {
        const uint32_t open = std::exchange(*popup, 0);
        if (open && screens) screens->Popups().DismissPopup(open);
    }
    UpdateButtons();
}

void OptionPanel::UpdateButtons() {
    for (const UIName name : {OptionLeaveButton, QuitButton, AssistanceButton}) {
        UIElement* const button = Field() ? Field()->FindDescendantById(name) : nullptr;
        if (button) button->SetBoolProperty(ui_property::Ghosted, quit || logOut);
    }
    // Two tabs have nothing that could be applied.
    const auto isOpen = [](UIName name) {
        const UIElement* const tab = UIManager::Get()->FindElement(name);
        return tab && tab->GetStateId() == ui_state::Open;
    };
    // A tab that cannot be found counts as not open, and the three buttons then stay visible.
    const bool hasOptions = !isOpen(CommandTab) && !isOpen(AssistanceTab);
    for (const UIName name : {UIName("ApplyButton"), UIName("RecallButton"), UIName("DefaultButton")}) {
        UIElement* const button = Field() ? Field()->FindDescendantById(name) : nullptr;
        if (button) button->SetVisible(hasOptions);
    }
}

void OptionPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    SidePanel::OnElementMessage(elementId, sender, message, data);
    if (elementId == OptionLeaveButton && !logOut) logOut = Ask("ID_Option_LogoutText");
    if (elementId == QuitButton && !quit) quit = Ask("ID_Option_QuitText");
    // Both opening and leaving this tab withdraw the questions about quitting and logging out.
    if (elementId == CommandTab) DismissQuestions();
    if (elementId == AssistanceButton) {
        if (UIElement* const tab = UIManager::Get()->FindElement(AssistanceTab)) tab->SetState(ui_state::Open);
    }
    UpdateButtons();
}

void OptionPanel::OnPopupAnswered(uint32_t popup, bool isYes) {
    // Ids at rest are 0, so an answer with 0 would otherwise pass for one of them.
    if (popup == 0) return;
    if (popup == confirm) {
        confirm = 0;
        // The answer goes to every page, also to those without changes.
        for (OptionsPage* const each : pages)
            isYes ? each->Apply() : each->Recall();
    } else if (popup == quit) {
        quit = 0;
        UpdateButtons();
        if (isYes) GameEventRegistry::Tell(game_event::QuitWanted);
    } else if (popup == logOut) {
        logOut = 0;
        UpdateButtons();
        if (isYes) GameEventRegistry::Tell(game_event::LogOutWanted);
    }
}
