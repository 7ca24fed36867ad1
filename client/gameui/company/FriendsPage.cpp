/*
 * Shows the player's friends in one list, those online first, each group under its heading, and a
 * menu for how others see him. The vectors online and offline hold what is known; events change
 * them, and Rebuild makes the rows anew from them. Adding and removing go out through OwnPresence,
 * and the rows change when the events come back. The list also follows the game: a player selected
 * there is looked up here. The status menu is set both by the player and by events, which
 * isFilling tells apart.
 */
#include "client/gameui/company/FriendsPage.h"

#include <algorithm>

#include "client/gameui/company/OwnPresence.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIMenu.h"
#include "core/ids/Layouts.h"
#include "core/ids/PlayTexts.h"
#include "core/ids/TextProperties.h"

namespace {

constexpr UIName AddButton("FriendsAddButton"), RemoveButton("FriendsRemoveButton"), PeopleList("FriendsListBox"),
    StatusMenu("StatusDropDownMenu"), FriendTemplate("FriendTemplate"), OnlineMarker("OnlineFriendsMarker"),
    OfflineMarker("OfflineFriendsMarker"), FriendName("FriendName");
constexpr uint32_t NameId = UIName("name_id"), SelectedName = UIName("selected");

// How he can be seen: what the service calls it, and what those nearby see him do.
struct OwnStatus {
    uint32_t code;
    const char* text;
    const char* gesture;
};
constexpr uint32_t Away = BraskenUserStatus::AwayFromKeyboard;
// The order is that of the menu's rows. Row 0 is where the menu begins and where walking returns
// it, so LoggedIn must stay first.
constexpr OwnStatus OwnStatuses[] = {
    {BraskenUserStatus::LoggedIn, "ID_FriendStatus_Available", "ID_EmoteYawnCmd"},
    {BraskenUserStatus::DoNotDisturb, "ID_FriendStatus_DoNotDisturb", "ID_EmoteYawnCmd"},
    {Away, "ID_FriendStatus_AwayFromKeyboard", "ID_EmoteAFKCmd"},
};

// Scripts know by the number that a window asks. Without it they would write the list into the talk, too.
void AskForFriends() {
    constexpr uint32_t ForWindow = 1;
    if (Presence* const presence = OwnPresence()) (void)presence->ListFriends(ForWindow);
}

// Of a player's character that is in sight and not his own; empty for all others.
wpstring NameOfOther(InstanceID object) {
    const WeenieObject* const player = PlayerWeenie();
    const WeenieObject* const other = ObjectMaintainer::Get()->GetWeenieObject(object);
    StringInfo name;
    if (!player || !other || other == player || !IsPlayerCharacter(object)) return {};
    return other->InqStringInfo(text_property::Name, name) ? name.ToString() : wpstring();
}

// Empty for headings, and for no row.
wpstring FriendIn(const UIElement* row) {
    const UIElement* const name = row ? row->FindDescendantById(FriendName) : nullptr;
    return name ? name->GetWideTextProperty(NameId) : wpstring();
}

auto FindIn(std::vector<BraskenUserStatus>& people, const wpstring& name) {
    return std::ranges::find(people, name, &BraskenUserStatus::name);
}

}  // namespace

FriendsPage::FriendsPage(UIController& parent)
    : UIPanelController(parent), page(UIManager::Get()->FindElement(UIName("FriendsPage"))) {
    if (!page) return;
    addButton = page->NeedDescendant(AddButton);
    removeButton = page->NeedDescendant(RemoveButton);
    UIElement* const found = page->NeedDescendant(PeopleList);
    list = found ? found->AsListBox() : nullptr;
    statusMenu = dynamic_cast<UIMenu*>(page->NeedDescendant(StatusMenu));
    // Without the list or the menu nothing is listened to, which is why the status handlers use
    // statusMenu without asking whether it is there.
    if (!list || !statusMenu) return;
    for (int32_t i = 0; i < static_cast<int32_t>(std::size(OwnStatuses)); i++)
        (void)statusMenu->AddTextItem(InterfaceText(OwnStatuses[i].text), i);
    // Chosen before the menu is listened to, so that making the page neither sends a status nor
    // performs a gesture.
    statusMenu->SelectIndex(0);

    ListenToPlayer(game_event::FriendsListed, game_event::FriendAdded, game_event::FriendRemoved,
                   game_event::FriendChanged, game_event::SelectionChanged, game_event::OwnStatusChanged);
    ListenToElement(AddButton, ui_message::MouseReleaseOn);
    ListenToElement(RemoveButton, ui_message::MouseReleaseOn);
    ListenToElement(PeopleList, ui_list::NewSelection);
    ListenToElement(StatusMenu, ui_list::NewSelection);
    ListenToMessage(ui_notice::Frame);
    UpdateButtons();
}

// --- the list --------------------------------------------------------------------------------------------------------

void FriendsPage::OnFriendsListed(WeenieObject&, const Friends& friends) {
    online.clear();
    offline.clear();
    for (const BraskenUserStatus& each : friends) {
        // Any flag in presence counts as online, and 0 as offline. Nameless ones are left out,
        // since an empty name means no friend elsewhere here.
        if (!each.name.IsEmpty()) (each.presence ? online : offline).push_back(each);
    }
    Rebuild();
}

void FriendsPage::OnFriendAdded(WeenieObject&, const wpstring&) {
    // The event brings just a name and no presence, so the whole list is asked for; it arrives
    // through OnFriendsListed.
    AskForFriends();
}

void FriendsPage::OnFriendRemoved(WeenieObject&, const wpstring& name) {
    for (Friends* const people : {&online, &offline}) {
        const auto found = FindIn(*people, name);
        if (found == people->end()) continue;
        people->erase(found);
        return Rebuild();
    }
    AskForFriends();  // he may have been called as in the game
}

// Who is no friend, does not become one by his coming.
void FriendsPage::OnFriendChanged(WeenieObject&, const BraskenUserStatus& status) {
    Friends& now = status.presence ? online : offline;
    Friends& before = status.presence ? offline : online;
    // Someone already in the right group keeps his place and just gets the new presence, as when
    // he goes from online to away. Someone in the other group moves to the end of this one, with
    // all that the status brings.
    if (const auto there = FindIn(now, status.name); there != now.end()) {
        there->presence = status.presence;
    } else if (const auto moved = FindIn(before, status.name); moved != before.end()) {
        before.erase(moved);
        now.push_back(status);  // as whom he plays is told later, and may be news
    }
    Rebuild();
}

void FriendsPage::Rebuild() {
    if (!list) return;
    // The name and the view must be read before Flush, which takes the rows away. The selection is
    // kept by name, because a row's index shifts when somebody comes or goes.
    const wpstring selected = SelectedFriend();
    const int32_t view = list->GetIntProperty(ui_list::View[1]);
    list->Flush();
    const auto add = [this](const Friends& people, UIName marker) {
        if (people.empty()) return;
        list->AddItemNoLayout(CreateElementFromLayout(layout::Toolbar, marker));
        for (const BraskenUserStatus& each : people)
            AddRow(each);
    };
    add(online, OnlineMarker);
    add(offline, OfflineMarker);
    list->EndBatch();
    list->SetIntProperty(ui_list::View[1], view);  // he may be reading on
    // Another one may play under his name.
    for (int32_t i = 0; !selected.IsEmpty() && i < list->Count(); i++) {
        if (FriendIn(list->GetItem(i)) == selected) list->SelectItem(list->GetItem(i), false);
    }
    UpdateButtons();
}

wpstring FriendsPage::SelectedFriend() const {
    return FriendIn(list->GetSelectedItem());
}

void FriendsPage::AddRow(const BraskenUserStatus& person) {
    UIElement* const row = CreateElementFromLayout(layout::Toolbar, FriendTemplate);
    if (!row) return;
    // The later line wins: someone with both DoNotDisturb and Away is shown as awayfromkeyboard.
    const char* state = person.presence ? "online" : "offline";
    if (person.presence & BraskenUserStatus::DoNotDisturb) state = "donotdisturb";
    if (person.presence & Away) state = "awayfromkeyboard";
    row->SetState(UIName(state));
    // That he is busy stands below his name.
    constexpr int32_t LineHeight = 20;
    // With one flag or both the row grows once, for instance from 40 to 60.
    if (person.presence & (Away | BraskenUserStatus::DoNotDisturb))
        row->SetSize(row->GetWidth(), row->GetHeight() + LineHeight);
    if (UIElement* const name = row->FindDescendantById(FriendName)) {
        name->SetWideTextProperty(NameId, person.name);
        // Behind it stands how he is called in the game, while he is there.
        const bool hasOther = !person.characterName.IsEmpty() && person.characterName != person.name;
        // Both names are shown if the one in the game is known and differs; if they are the same,
        // the name stands there once.
        StringInfo text = InterfaceText(hasOther ? "ID_Friends_InGame" : "ID_Friends_Name");
        text.SetVariableLiteral(StringHash("name"), person.name);
        text.SetVariableLiteral(StringHash("called"), person.characterName);
        name->SetText(text);
    }
    list->AddItemNoLayout(row);
}

// Which heading stands above him depends on who is there at all.
int32_t FriendsPage::RowOf(const wpstring& name) const {
    // Counts rows as Rebuild adds them, headings included. With two online and three offline, the
    // headings are rows 0 and 3, and the second offline friend is 4 + 1 = 5. With nobody online,
    // the first offline friend is row 1. Whoever changes the order in Rebuild must change it here,
    // too.
    int32_t row = 0;
    for (const Friends* const people : {&online, &offline}) {
        if (people->empty()) continue;
        const auto is = [&name](const BraskenUserStatus& each) {
            return each.name == name || each.characterName == name;
        };
        const auto found = std::ranges::find_if(*people, is);
        row++;
        if (found != people->end()) return row + static_cast<int32_t>(found - people->begin());
        row += static_cast<int32_t>(people->size());
    }
    return -1;
}

void FriendsPage::OnSelectionChanged(WeenieObject&, InstanceID object) {
    if (!list || !OwnPresence()) return;
    const wpstring name = NameOfOther(object);
    // The index is -1 both for what is no other player's character and for a player who is no
    // friend, so no friend's row stays selected for them.
    list->SelectIndex(name.IsEmpty() ? -1 : RowOf(name), false);
    UpdateButtons();
}

// --- what he does ----------------------------------------------------------------------------------------------------

void FriendsPage::UpdateButtons() {
    if (!list || !addButton || !removeButton) return;
    const UIElement* const row = list->GetSelectedItem();
    const wpstring other = NameOfOther(weenie_call::Selected(PlayerWeenie()));
    for (int32_t i = 0; i < list->Count(); i++) {
        UIElement* const name = list->GetItem(i)->FindDescendantById(FriendName);
        if (name) name->SetState(list->GetItem(i) == row ? SelectedName : ui_state::Normal);
    }
    // Adding is offered while another player's character is selected in the game who is not in the
    // list yet, and while no row is selected.
    addButton->SetBoolProperty(ui_property::Ghosted, row || !OwnPresence() || other.IsEmpty() || RowOf(other) >= 0);
    // A heading has no FriendName, so a selected heading leaves nothing to remove.
    removeButton->SetBoolProperty(ui_property::Ghosted, !row || !row->FindDescendantById(FriendName));
}

void FriendsPage::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    if (elementId == PeopleList) UpdateButtons();
    if (elementId == RemoveButton) Remove();
    if (elementId == StatusMenu && !isFilling) SetOwnStatus();
    if (elementId != AddButton) return;
    const wpstring name = NameOfOther(weenie_call::Selected(PlayerWeenie()));
    Presence* const presence = OwnPresence();
    if (presence && !name.IsEmpty()) (void)presence->AddFriend(name);
}

void FriendsPage::Remove() const {
    const wpstring name = SelectedFriend();
    Presence* const presence = OwnPresence();
    if (presence && !name.IsEmpty()) (void)presence->RemoveFriend(name);
}

void FriendsPage::SetOwnStatus() const {
    // No selection, -1, becomes 4294967295 as unsigned and so fails the same test as a row past
    // the table's three.
    const auto row = static_cast<uint32_t>(statusMenu->GetSelectedIndex());
    if (row >= std::size(OwnStatuses)) return;
    if (Presence* const presence = OwnPresence()) (void)presence->SetLocation(OwnStatuses[row].code, {});
    StringInfo gesture;
    gesture.Set(StringHash(OwnStatuses[row].gesture), string_table::Gestures);
    weenie_call::Perform(PlayerWeenie(), gesture);
}

void FriendsPage::OnOwnStatusChanged(WeenieObject&, uint32_t status) {
    const auto* const found = std::ranges::find(OwnStatuses, status, &OwnStatus::code);
    // A status that the table does not have leaves the menu as it is.
    if (found == std::end(OwnStatuses)) return;
    // A selection made here reaches OnElementMessage like a choice of the player's. While
    // isFilling is set, SetOwnStatus is not called, so a status just told is not sent back and no
    // gesture is performed.
    isFilling = true;
    statusMenu->SelectIndex(static_cast<int32_t>(found - OwnStatuses));
    isFilling = false;
}

// Whoever walks is back.
void FriendsPage::OnMessage(uint32_t, uintptr_t) {
    const auto row = static_cast<uint32_t>(statusMenu->GetSelectedIndex());
    if (row >= std::size(OwnStatuses) || OwnStatuses[row].code != Away) return;
    const WeenieObject* const player = PlayerWeenie();
    const WorldObject* const body = player ? player->GetWorldObject() : nullptr;
    // Here isFilling is not set, so the return to row 0 counts as his own choice: LoggedIn is sent
    // and its gesture performed. After that the row is no longer Away, and the test above ends the
    // method early in later frames.
    if (body && body->IsMoving()) statusMenu->SelectIndex(0);
}
