/*
 * Runs the form with which a player calls for help: a menu of kinds, two text entries and a send
 * button. The constructor looks up the elements and, if one is missing, returns before it listens
 * to anything. After that the work is driven by element messages: choosing a kind frees the
 * button, and pressing it runs Send, which checks the entries against the flags of the kind,
 * passes them to the presence and empties the form. The popup of the last error is remembered by
 * number in error, so that it can be dismissed before a new attempt, when the tab closes and on
 * destruction.
 */
#include "client/gameui/company/AssistancePage.h"

#include "client/events/GameEventRegistry.h"
#include "client/gameui/company/OwnPresence.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIMenu.h"
#include "client/ui/elements/UIText.h"

namespace {

constexpr UIName SendButton("AssistanceSendButton"), KindMenu("CallTypeMenu"), NameEntry("AbuserNameEntryText"),
    DescriptionEntry("AssistanceDescriptionEntryText"), ShownKind("CallTypeSelection");
constexpr uint32_t Tab = UIName("AssistanceTab");

// What can be wrong, and the number by which those who help know it. Its highest bits tell what else they must be told.
constexpr uint32_t NeedsName = 0x4000, NeedsDescription = 0x8000;
// The place in this table is the row in the menu, and Send uses the selected index to look up the
// number here. 0xE007 contains both 0x8000 and 0x4000 and so needs both texts, 0x8008 needs only
// the description, 0x6002 only the name, and 0x0004 neither.
constexpr std::pair<const char*, uint32_t> Kinds[] = {
    {"ID_Assistance_CallType_Other", 0x8008},      {"ID_Assistance_CallType_OtherCOC", 0xE007},
    {"ID_Assistance_CallType_Stuck", 0x8003},      {"ID_Assistance_CallType_Spam", 0x6002},
    {"ID_Assistance_CallType_Macro", 0x4006},      {"ID_Assistance_CallType_Lag", 0x0004},
    {"ID_Assistance_CallType_Harassment", 0xE001}, {"ID_Assistance_CallType_Bug", 0x8005},
    {"ID_Assistance_CallType_Abuse", 0xE000},
};

}  // namespace

AssistancePage::AssistancePage(UIController& parent)
    : UIPanelController(parent), page(UIManager::Get()->FindElement(UIName("AssistancePage"))) {
    if (!page) return;
    const auto textIn = [this](UIName entry) {
        UIElement* const found = page->NeedDescendant(entry);
        return found ? found->AsText() : nullptr;
    };
    name = textIn(NameEntry);
    description = textIn(DescriptionEntry);
    sendButton = page->NeedDescendant(SendButton);
    kinds = dynamic_cast<UIMenu*>(page->NeedDescendant(KindMenu));
    if (!name || !description || !sendButton || !kinds) return;
    for (int32_t i = 0; i < static_cast<int32_t>(std::size(Kinds)); i++)
        (void)kinds->AddTextItem(InterfaceText(Kinds[i].first), i);

    ListenToElement(SendButton, ui_message::MouseReleaseOn);
    ListenToElement(Tab, ui_message::Closed);
    ListenToElement(KindMenu, ui_list::NewSelection);
    GameEventRegistry::Listen(*this, game_event::OkPressed);
    Reset();
}

AssistancePage::~AssistancePage() {
    DropError();
}

void AssistancePage::Reset() {
    // Index -1 leaves no row selected, so the caption inside the menu gets its default text
    // separately.
    kinds->SelectIndex(-1);
    if (UIElement* const shown = kinds->FindDescendantById(ShownKind))
        shown->SetText(InterfaceText("ID_Assistance_CallType_Default"));
    name->Clear();
    description->Clear();
    sendButton->SetBoolProperty(ui_property::Ghosted, true);
}

void AssistancePage::Send() {
    // Without a selection the index is -1, which becomes 4294967295 here, so the one test below
    // stops it as well as a row past the end.
    const auto row = static_cast<uint32_t>(kinds->GetSelectedIndex());
    if (row >= std::size(Kinds)) return;
    DropError();
    const uint32_t kind = Kinds[row].second;
    const wpstring whom = name->GetText(), what = description->GetText();
    // A failed check leaves the entries as they were typed, since only an accepted call gets as
    // far as Reset.
    if ((kind & NeedsName) && whom.IsEmpty()) return ShowError("ID_Assistance_Err_NoAbuserName");
    if ((kind & NeedsDescription) && what.IsEmpty()) return ShowError("ID_Assistance_Err_NoAbuseDesc");
    Presence* const presence = OwnPresence();
    if (!presence || !presence->CallForHelp(kind, whom, what)) return ShowError("ID_Assistance_Err_CantConnect");
    Reset();
}

void AssistancePage::ShowError(const char* token) {
    UIScreenManager* const screens = GetScreenManager();
    // Send has dropped the former popup by now, so no number that is still needed gets
    // overwritten.
    if (screens) error = screens->Popups().ShowPopup(*this, InterfaceText(token), PopupKind::Message);
}

void AssistancePage::DropError() {
    // Zero means no popup. The number is cleared before the dismissal, so whatever that sets off
    // finds nothing left to dismiss.
    const uint32_t open = std::exchange(error, 0);
    UIScreenManager* const screens = GetScreenManager();
    if (open && screens) screens->Popups().DismissPopup(open);
}

void AssistancePage::OnOkPressed(uint32_t popup) {
    // The event carries the number of the popup that was answered, which may belong to somebody
    // else; only our own is forgotten.
    if (popup == error) error = 0;
}

void AssistancePage::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    if (!kinds || !sendButton) return;
    if (elementId == Tab) DropError();
    if (elementId == SendButton) Send();
    if (elementId == KindMenu) sendButton->SetBoolProperty(ui_property::Ghosted, kinds->GetSelectedIndex() < 0);
}
