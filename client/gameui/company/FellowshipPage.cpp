/*
 * Shows the page of the player's fellowship in one of two states: without one he can name and
 * found it, with one he sees its rules and members. OnFellowshipChanged and OnFellowshipEnded
 * switch between them; the buttons for founding and leaving just send calls, and the page changes
 * when the events come. It also asks him by popup whether he joins another's fellowship, one
 * question at a time, and keeps the popup's number until it is answered or withdrawn.
 */
#include "client/gameui/company/FellowshipPage.h"

#include "client/events/GameEventRegistry.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIMenu.h"
#include "client/ui/elements/UIText.h"

namespace {

constexpr UIName CreateButton("FellowshipCreateButton"), LeaveButton("FellowshipLeaveButton"),
    RecruitButton("FellowshipRecruitButton"), DisbandButton("FellowshipDisbandButton"),
    DismissButton("FellowshipDismissButton"), NumberButton("FellowshipNumberButton"), NameText("FellowshipNameText"),
    LootMenu("LootingMethodMenu");
constexpr uint32_t FellowshipWithFellows = UIName("fellowship"), Alone = UIName("nofellowship");
constexpr uint32_t DeclinedOffer = 5005;  // as the game's rules call it

// How things that are found are shared. Names in layouts and texts end in the method's number.
constexpr uint32_t LootMethods = 5, UsualLootMethod = 1;

// NameOfMethod("method", 3) gives method3, which OnFellowshipChanged takes as the name of a state.
// With another beginning it gives the keys of texts.
PString NameOfMethod(const char* name, uint32_t method) {
    PString whole;
    whole.Format("%s%u", name, method);
    return whole;
}

}  // namespace

FellowshipPage::FellowshipPage(UIController& parent)
    : UIPanelController(parent), page(UIManager::Get()->FindElement(UIName("FellowshipPage"))) {
    if (!page) return;
    for (const uint32_t button : {CreateButton, LeaveButton, RecruitButton, DisbandButton, DismissButton, NumberButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    ListenToPlayer(game_event::FellowshipChanged, game_event::FellowshipEnded, game_event::FellowshipOffered,
                   game_event::FellowshipOfferWithdrawn, game_event::FellowshipLed);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
    // Until an event tells of a fellowship the page stands as without one, and the loot menu is
    // filled here for the first time.
    ShowNone();
}

FellowshipPage::~FellowshipPage() {
    // An open popup would otherwise still have this page as the one to be told.
    DropQuestion();
}

UIMenu* FellowshipPage::GetLootMenu() const {
    return dynamic_cast<UIMenu*>(Part(LootMenu));
}

// --- without a fellowship --------------------------------------------------------------------------------------------

void FellowshipPage::ShowNone() {
    if (!page) return;
    page->SetState(Alone);
    if (UIElement* const name = Part(NameText)) name->SetText(LiteralText());
    UIMenu* const menu = GetLootMenu();
    if (!menu) return;
    // ShowNone runs again after each fellowship, so without Clear the five methods would stand in
    // the menu twice the next time.
    menu->Clear();
    // The methods are added from 0 upward, so that a row's index is the method's number. Found
    // relies on this when it sends the selected index, and UsualLootMethod, 1, picks the second
    // row.
    for (uint32_t method = 0; method < LootMethods; method++) {
        UIText* const item = menu->AddTextItem(InterfaceText(NameOfMethod("ID_Fellowship_LootMethod", method).Text()),
                                               static_cast<int32_t>(method));
        if (!item) continue;
        item->SetTooltipText(InterfaceText(NameOfMethod("ID_Fellowship_TT_LootMethod", method).Text()));
        item->SetBoolProperty(ui_property::TooltipsOn, true);
    }
    menu->SelectIndex(UsualLootMethod);
}

void FellowshipPage::Found() const {
    UIElement* const entry = Part(UIName("NoFellowshipNameEntryText"));
    const UIElement* const toggle = Part(UIName("NoFellowshipXPToggleButton"));
    const UIMenu* const menu = GetLootMenu();
    if (!entry || !entry->AsText() || !toggle || !menu) return;
    weenie_call::FoundFellowship(PlayerWeenie(), entry->AsText()->GetText(),
                                 !toggle->GetProperty(ui_property::Highlighted),
                                 static_cast<uint32_t>(menu->GetSelectedIndex()));
}

// --- with one --------------------------------------------------------------------------------------------------------

void FellowshipPage::OnFellowshipChanged(WeenieObject& player, const FellowshipAdaptor& fellowship) {
    if (!page) return;
    // The old list flushes the box when it goes, so it must go before a new one fills the same
    // box.
    fellows.reset();
    if (page->GetStateId() != FellowshipWithFellows) page->SetState(FellowshipWithFellows);
    if (UIElement* const name = Part(NameText)) name->SetText(LiteralText(fellowship.name));
    if (UIElement* const shared = Part(UIName("FellowshipXPButton"))) {
        const bool isShared = fellowship.sharesExperience != 0;
        shared->SetBoolProperty(ui_property::Highlighted, isShared);
        // Whether experience is shared is just shown here; this page makes no call to change it
        // while the fellowship lasts.
        shared->SetBoolProperty(ui_property::Ghosted, true);
        shared->SetTooltipText(
            InterfaceText(isShared ? "ID_Fellowship_TT_XPButtonOff" : "ID_Fellowship_TT_XPButtonOn"));
        UIElement* const words = shared->FindDescendantById(UIName("FellowshipXPText"));
        if (words) words->SetText(InterfaceText(isShared ? "ID_Fellowship_Sharing" : "ID_Fellowship_NotSharing"));
    }
    if (UIElement* const looting = Part(UIName("FellowshipLootField"))) {
        looting->SetState(UIName(NameOfMethod("method", fellowship.looting).Text()));
        looting->SetTooltipText(
            InterfaceText(NameOfMethod("ID_Fellowship_TT_LootButtonMethod", fellowship.looting).Text()));
    }
    EnableLeader(fellowship.leader == player.GetID());
    UIElement* const list = Part(UIName("FellowshipListBox"));
    // The list hears of single members by itself; the page builds it anew when the whole
    // fellowship is told again.
    if (list && list->AsListBox())
        fellows = std::make_unique<FellowshipList>(*this, *list->AsListBox(), fellowship, false);
}

void FellowshipPage::OnFellowshipEnded(WeenieObject&) {
    fellows.reset();
    ShowNone();
}

void FellowshipPage::OnFellowshipLed(WeenieObject& player, InstanceID leader) {
    EnableLeader(leader == player.GetID());
}

void FellowshipPage::EnableLeader(bool isLeader) const {
    for (const UIName name : {DisbandButton, RecruitButton, DismissButton}) {
        if (UIElement* const button = Part(name)) button->SetBoolProperty(ui_property::Ghosted, !isLeader);
    }
}

void FellowshipPage::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    const WeenieObject* const player = PlayerWeenie();
    // Recruiting and dismissing act on what the player has selected in the game, not on a row of
    // the box. Dismissing from the list works because a click on a row selects that member. With
    // nothing selected, neither call is made.
    const InstanceID selected = weenie_call::Selected(player);
    if (elementId == CreateButton) Found();
    if (elementId == LeaveButton) weenie_call::LeaveFellowship(player);
    if (elementId == DisbandButton) weenie_call::DisbandFellowship(player);
    if (elementId == RecruitButton && selected != InstanceID::Null) weenie_call::Recruit(player, selected);
    if (elementId == DismissButton && selected != InstanceID::Null) weenie_call::Dismiss(player, selected);
    if (elementId == NumberButton && fellows) fellows->ToggleMeterTexts();
}

// --- he is asked to join one -----------------------------------------------------------------------------------------

void FellowshipPage::OnFellowshipOffered(WeenieObject&, InstanceID leader, uint32_t, const wpstring& name) {
    UIScreenManager* const screens = GetScreenManager();
    // An offer that comes while another is open is dropped; once question is back at 0, the next
    // one can be asked.
    if (question || !screens) return;
    const WeenieObject* const asks = ObjectMaintainer::Get()->GetWeenieObject(leader);
    StringInfo text = InterfaceText("ID_Fellowship_RecruitText");
    // For a leader whom ObjectMaintainer does not know there is no object to name, so a general
    // text takes the place of his name.
    text.SetVariableStringInfo(StringHash("leader"),
                               asks ? weenie_call::NameOfAmount(asks, 1) : InterfaceText("ID_Fellowship_SomebodyFar"));
    text.SetVariableLiteral(StringHash("name"), name);
    question = screens->Popups().ShowPopup(*this, text, PopupKind::Confirmation);
}

void FellowshipPage::OnFellowshipOfferWithdrawn(WeenieObject&, InstanceID) {
    DropQuestion();
}

void FellowshipPage::DropQuestion() {
    // Without a question there is no popup to dismiss. The number is cleared even if there are no
    // screens, so that it cannot hold up a later offer.
    UIScreenManager* const screens = question ? GetScreenManager() : nullptr;
    if (screens) screens->Popups().DismissPopup(question);
    question = 0;
}

void FellowshipPage::OnPopupAnswered(uint32_t popup, bool isYes) {
    // 0 stands for no question, so a popup of 0 must not match it. Answers to other popups are
    // passed over, too.
    if (!popup || popup != question) return;
    // Cleared before the call, so that a withdrawal told meanwhile does not dismiss a popup that
    // has been answered.
    question = 0;
    if (isYes) {
        weenie_call::AcceptFellowship(PlayerWeenie());
    } else {
        weenie_call::DeclineFellowship(PlayerWeenie(), DeclinedOffer);
    }
}
