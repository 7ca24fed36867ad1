/*
 * Joins the journal's window to SidePanel and keeps the state of its toolbar button. Mark sets the
 * button to its news state, and opening the panel sets it back. OpenTab gives a tab an accept
 * action.
 */
#include "client/gameui/journal/QuestPanel.h"

namespace {

constexpr uint32_t QuestButton = UIName("QuestButton"), ReadState = UIName("unchanged"), NewsState = UIName("changed");
constexpr SidePanel::Names JournalWindow{UIName("QuestField"), QuestButton, UIName("QuestCloseButton"),
                                         ui_message::MouseRelease};

void SetButtonState(uint32_t state) {
    if (UIElement* const button = UIManager::Get()->FindElement(QuestButton)) button->SetState(state);
}

}  // namespace

QuestPanel::QuestPanel(UIController& parent) : SidePanel(parent, JournalWindow) {}

void QuestPanel::SetActive(bool on) {
    SidePanel::SetActive(on);
    // Asked after the base class has acted, so that closing the window leaves the mark for news
    // alone.
    if (IsShown()) SetButtonState(ReadState);
}

void quest_journal::Mark() {
    SetButtonState(NewsState);
}

void quest_journal::OpenTab(uint32_t tab) {
    UIElement* const element = UIManager::Get()->FindElement(tab);
    if (element) element->OnActionPress(action::ACCEPT);
}
