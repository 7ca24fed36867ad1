/*
 * Lets the buttons for applying, recalling and defaults act on this page while its tab is open.
 * Recalling and defaults ask first, applying only where asksFirst is set, and the answer reaches
 * OnPopupAnswered, which ends the page's questions before it acts. Changes in the controls come
 * back through OnControlChanged to UpdateButtons. Derived pages fill the list with AddSection and
 * say in Apply how their values are stored.
 */
#include "client/gameui/company/OptionsPage.h"

#include <algorithm>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"

namespace {

constexpr uint32_t ApplyButton = UIName("ApplyButton"), RecallButton = UIName("RecallButton"),
                   DefaultButton = UIName("DefaultButton");

}  // namespace

OptionsPage::OptionsPage(UIController& parent, const Names& ofParts, bool asksBeforeApplying)
    : OptionsHost(parent),
      tab(ofParts.tab),
      asksFirst(asksBeforeApplying),
      page(UIManager::Get()->FindElement(ofParts.page)) {
    UIElement* const found = page ? page->NeedDescendant(ofParts.list) : nullptr;
    list = found ? found->AsListBox() : nullptr;
    const UIElement* const tabElement = UIManager::Get()->FindElement(tab);
    // The tab may be open before the page exists, and then no message would tell of it.
    isOpen = tabElement && tabElement->GetStateId() == ui_state::Open;
    ListenToElement(tab, ui_message::Opened);
    ListenToElement(tab, ui_message::Closed);
    for (const uint32_t button : {ApplyButton, RecallButton, DefaultButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
}

// What stands in the list goes with its control.
OptionsPage::~OptionsPage() {
    for (const auto& each : sections) {
        if (list) list->RemoveItem(each->GetElement());
    }
}

// The page owns the section. The reference stays good when more are added, since only the pointers
// move.
OptionTree& OptionsPage::AddSection(const char* title) {
    OptionTree& section = *sections.emplace_back(std::make_unique<OptionTree>(*this, title));
    if (list && section.GetElement()) list->AddItem(section.GetElement());
    return section;
}

// The section has changed its height, so those below it have to move.
void OptionsPage::OnSectionToggled() {
    if (list) list->LayOutItems();
}

bool OptionsPage::HasChanges() const {
    return std::ranges::any_of(sections, [](const auto& each) { return each->IsModified(); });
}

void OptionsPage::Recall() {
    for (const auto& each : sections)
        each->ShowValue();
    // Sliders may have called this during the loop, when some sections were not yet back; this
    // last call sees them all.
    UpdateButtons();
}

void OptionsPage::UpdateButtons() {
    // The pages share these buttons, and a closed page would overwrite what the open one has set.
    if (!isOpen) return;
    for (const uint32_t button : {ApplyButton, RecallButton}) {
        if (UIElement* const element = UIManager::Get()->FindElement(button))
            element->SetBoolProperty(ui_property::Ghosted, !HasChanges());
    }
}

uint32_t OptionsPage::Ask(const char* token, PopupKind kind) {
    UIScreenManager* const screens = GetScreenManager();
    return screens ? screens->Popups().ShowPopup(*this, InterfaceText(token), kind,
                                                 kind == PopupKind::TimedConfirmation)  // its time runs at once
                   : 0;
}

void OptionsPage::OnElementMessage(uint32_t elementId, UIElement*, uint32_t message, uintptr_t) {
    if (elementId == tab) {
        isOpen = message == ui_message::Opened;
        UpdateButtons();
    } else if (isOpen && IsShown()) {
        if (elementId == ApplyButton && !asksFirst) Apply();
        // While the question is open its id is not 0, and further presses ask nothing.
        if (elementId == ApplyButton && asksFirst && !apply) apply = Ask("ID_Option_ApplyText");
        if (elementId == RecallButton && !recall) recall = Ask("ID_Option_RecallText");
        if (elementId == DefaultButton && !defaults) defaults = Ask("ID_Option_DefaultText");
    }
}

// Clears the ids as well, so a late answer to one of these popups finds no match.
void OptionsPage::EndQuestions() {
    UIScreenManager* const screens = GetScreenManager();
    for (uint32_t* const question : {&apply, &recall, &defaults}) {
        const uint32_t open = std::exchange(*question, 0);
        if (screens) screens->Popups().DismissPopup(open);
    }
}

void OptionsPage::OnPopupAnswered(uint32_t popup, bool isYes) {
    if (popup == 0) return;
    // Must be settled before EndQuestions, which sets all three ids to 0.
    const bool isApply = popup == apply, isRecall = popup == recall, isDefault = popup == defaults;
    if (!isApply && !isRecall && !isDefault) return;
    EndQuestions();  // one answer ends them all
    if (!isYes) return;
    if (isRecall) return Recall();
    // Defaults are first shown and then go on into Apply, like changes the player made by hand.
    // The one yes covers both, even on a page that asks before applying.
    if (isDefault) {
        for (const auto& each : sections)
            each->ShowDefault();
    }
    Apply();
}
