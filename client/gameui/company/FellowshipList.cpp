/*
 * Keeps one FellowEntry for each row of a list box and brings both up to date with what the
 * player's events tell. The entries and the rows stand in the same order, so adding, removing and
 * moving must change both and then renumber. Clicks and keys merely ask for a selection; the
 * highlight follows when the selection event comes back. Marks on the map are fired as events of
 * the player, if the options allow them.
 */
#include "client/gameui/company/FellowshipList.h"

#include <algorithm>

#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/qualities/records/GameplayOptionsProfile.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName WholeTemplate("FellowTemplate"), BriefTemplate("FellowMiniPanelTemplate");
constexpr uint32_t FellowToken = UIName("FellowIIDToken");
constexpr uint32_t FellowMarks = 4;                               // a kind of marks on the map
constexpr uintptr_t FirstFellowKey = 0x41000053, FellowKeys = 9;  // SELECT_FELLOW_1 and so on

// Each row carries its member's id as a property, set in Add, so that a click or a key finds the
// member through the row. No row gives Null.
InstanceID FellowOf(const UIElement* item) {
    return item ? static_cast<InstanceID>(item->GetInt64Property(FellowToken)) : InstanceID::Null;
}

}  // namespace

FellowshipList::FellowshipList(UIController& parent, UIListBox& shownIn, const FellowshipAdaptor& fellowship,
                               bool isInBrief)
    : UIPanelController(parent), list(&shownIn), isBrief(isInBrief) {
    ListenToPlayer(game_event::FellowChanged, game_event::FellowLeft, game_event::FellowLevelChanged,
                   game_event::FellowHealthChanged, game_event::FellowHealthLimited, game_event::FellowVigorChanged,
                   game_event::FellowVigorLimited, game_event::FellowCellChanged, game_event::FellowshipLed,
                   game_event::SelectionChanged, game_event::OptionsChanged);
    ListenToElement(shownIn.GetId(), ui_message::MousePress);
    ListenToMessage(ui_notice::ActionPressed);
    for (const auto& each : fellowship.fellows)
        Add(each.key, each.value);
    // The leader is moved and the shares are shown after the members are in, since both look the
    // entries up by id. The selection is asked for here because its event tells of later changes
    // alone.
    PutLeaderFirst(fellowship.leader);
    ShowShares();
    if (WeenieObject* const player = PlayerWeenie()) OnSelectionChanged(*player, weenie_call::Selected(player));
}

FellowshipList::~FellowshipList() {
    // The box is not this list's own and may be filled again by the next one, so its rows are
    // taken out here.
    if (list) list->Flush();
    if (ShowsOnMap()) ClearMarks();
}

void FellowshipList::ToggleMeterTexts() {
    for (const auto& each : fellows)
        each->ToggleMeterTexts();
}

// --- who belongs to it -----------------------------------------------------------------------------------------------

FellowEntry* FellowshipList::Find(InstanceID fellow) const {
    const auto found = std::ranges::find(fellows, fellow, [](const auto& each) { return each->id; });
    return found == fellows.end() ? nullptr : found->get();
}

void FellowshipList::Add(InstanceID fellow, const FellowAdaptor& record) {
    UIElement* const element =
        CreateElementFromLayout(isBrief ? layout::Popups : layout::Toolbar, isBrief ? BriefTemplate : WholeTemplate);
    if (!element || !list) return;
    element->SetInt64Property(FellowToken, static_cast<uint64_t>(fellow));
    list->AddItem(element);
    fellows.push_back(std::make_unique<FellowEntry>(*element, fellow, record, isBrief));
    Renumber();
    ShowOnMap(fellow);
}

void FellowshipList::OnFellowChanged(WeenieObject& player, InstanceID fellow, const FellowAdaptor& record) {
    if (FellowEntry* const known = Find(fellow)) {
        known->Update(record);
    } else {
        Add(fellow, record);
        OnSelectionChanged(player, weenie_call::Selected(&player));  // whoever takes him in has selected him
    }
    ShowShares();
}

void FellowshipList::OnFellowLeft(WeenieObject& player, InstanceID fellow) {
    const FellowEntry* const gone = Find(fellow);
    if (!gone) return;
    // The row goes first, as its element is had from the entry. After erase_if the pointer gone is
    // dead, so what follows uses the id alone.
    if (list) list->DeleteItem(gone->GetElement());
    std::erase_if(fellows, [gone](const auto& each) { return each.get() == gone; });
    if (selected == fellow) selected = InstanceID::Null;
    Renumber();
    if (ShowsOnMap()) player.Events().Fire(game_event::MarkerRemoved, player, FellowMarks, fellow);
    ShowShares();
}

void FellowshipList::PutLeaderFirst(InstanceID leader) {
    const auto found = std::ranges::find(fellows, leader, [](const auto& each) { return each->id; });
    if (found == fellows.end() || !list) return;
    UIElement* const element = list->RemoveItem((*found)->GetElement());
    if (element) list->InsertItemAt(element, 0);
    list->EndBatch();
    // The entries make the same move as the rows: with the third of A B C D as leader, rotate
    // gives C A B D, and the others keep their order.
    std::rotate(fellows.begin(), found, found + 1);
    Renumber();
}

void FellowshipList::OnFellowshipLed(WeenieObject&, InstanceID newLeader) {
    PutLeaderFirst(newLeader);
}

void FellowshipList::Renumber() {
    // Must follow each change of membership or order, since a number is the place in fellows. In a
    // brief list the height of the box depends on the members, too.
    for (uint32_t i = 0; i < fellows.size(); i++)
        fellows[i]->SetNumber(i);
    if (list && isBrief) EndBehindLast();
}

// What lies below belongs to the land, and so do clicks there.
void FellowshipList::EndBehindLast() {
    // The rows' heights are summed, so three rows of 30 make a box 90 high, and without fellows it
    // shrinks to 0.
    int32_t height = 0;
    for (const auto& each : fellows)
        height += each->GetElement()->GetHeight();
    if (list->GetHeight() != height) list->SetSize(list->GetWidth(), height);
}

// --- how they fare ---------------------------------------------------------------------------------------------------

void FellowshipList::OnFellowLevelChanged(WeenieObject&, InstanceID fellow, uint32_t level) {
    if (FellowEntry* const known = Find(fellow)) known->SetLevel(level);
    ShowShares();
}

void FellowshipList::OnFellowHealthChanged(WeenieObject&, InstanceID fellow, uint32_t health, uint32_t loss) {
    if (FellowEntry* const known = Find(fellow)) known->SetHealth(health, loss);
}

void FellowshipList::OnFellowHealthLimited(WeenieObject&, InstanceID fellow, uint32_t most) {
    if (FellowEntry* const known = Find(fellow)) known->SetMostHealth(most);
}

void FellowshipList::OnFellowVigorChanged(WeenieObject&, InstanceID fellow, uint32_t vigor, uint32_t loss) {
    if (FellowEntry* const known = Find(fellow)) known->SetVigor(vigor, loss);
}

void FellowshipList::OnFellowVigorLimited(WeenieObject&, InstanceID fellow, uint32_t most) {
    if (FellowEntry* const known = Find(fellow)) known->SetMostVigor(most);
}

void FellowshipList::ShowShares() {
    FlatTable<InstanceID, float> shares;
    // A brief entry has no share to show. If GetShares fails, the shares shown before stay.
    if (isBrief || !weenie_call::GetShares(PlayerWeenie(), shares)) return;
    for (const auto& [fellow, share] : shares) {
        if (FellowEntry* const known = Find(fellow)) known->SetPercentage(share);
    }
}

// --- whom he selects -------------------------------------------------------------------------------------------------

void FellowshipList::OnSelectionChanged(WeenieObject&, InstanceID object) {
    // The old highlight goes before the new one is set, so selecting the same member twice leaves
    // him highlighted. An object that is no member clears the highlight, and selected becomes
    // Null.
    if (FellowEntry* const before = Find(selected)) before->SetSelected(false);
    FellowEntry* const now = Find(object);
    if (now) now->SetSelected(true);
    selected = now ? object : InstanceID::Null;
}

void FellowshipList::Select(const UIElement* item) const {
    const InstanceID fellow = FellowOf(item);
    if (fellow != InstanceID::Null) weenie_call::Select(PlayerWeenie(), fellow);
}

void FellowshipList::OnMessage(uint32_t, uintptr_t action) {
    // The subtraction is unsigned: 0x41000055 gives 2 and so the third row, while an action below
    // the first key wraps to a huge number and fails the same test as one above the ninth.
    const uintptr_t place = action - FirstFellowKey;
    if (list && place < FellowKeys) Select(list->GetItem(static_cast<int32_t>(place)));
}

// A double click begins to speak to him.
void FellowshipList::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t action) {
    if (!list || sender != list || ui_action::IsWheel(action)) return;
    const UIElement* const item = list->GetItemUnderCursor();
    const FellowEntry* const fellow = Find(FellowOf(item));
    if (!fellow) return;
    // The name is taken before Select, so that the entry is no longer needed once the selection
    // has been passed on.
    const wpstring name = fellow->GetName().ToString();
    Select(item);
    if (action == action::DOUBLE_CLICK_LEFT) weenie_call::BeginTell(PlayerWeenie(), name);
}

// --- marks on the map ------------------------------------------------------------------------------------------------

bool FellowshipList::ShowsOnMap() {
    // The options are read anew at each call, so a change counts at once. The flag speaks of not
    // showing, hence the negation. If no options are to be had, nothing is marked.
    GameplayOptionsProfile options;
    return weenie_call::GetOptions(PlayerWeenie(), options) &&
           !options.HasFlag(GameplayOptionsProfile::NoFellowshipNotices);
}

// He knows where he is himself.
void FellowshipList::Mark(const FellowEntry& fellow) {
    WeenieObject* const player = PlayerWeenie();
    if (!player || player->GetID() == fellow.id) return;
    player->Events().Fire(game_event::MarkerAdded, *player, FellowMarks, fellow.id, fellow.cell, DataID{0},
                          fellow.GetName());
}

// The script that is asked may have told meanwhile that he has gone.
void FellowshipList::ShowOnMap(InstanceID fellow) const {
    // So ShowsOnMap is asked before Find, and no pointer to an entry is held across the question.
    const FellowEntry* const known = ShowsOnMap() ? Find(fellow) : nullptr;
    if (known) Mark(*known);
}

void FellowshipList::ClearMarks() {
    if (WeenieObject* const player = PlayerWeenie())
        player->Events().Fire(game_event::MarkersCleared, *player, FellowMarks);
}

void FellowshipList::OnFellowCellChanged(WeenieObject&, InstanceID fellow, uint32_t cell) {
    FellowEntry* const known = Find(fellow);
    if (!known) return;
    // The cell is kept even while no marks are wanted, so that OnOptionsChanged can mark him where
    // he is now if the player wants them later.
    known->cell = cell;
    ShowOnMap(fellow);
}

void FellowshipList::OnOptionsChanged(WeenieObject&) {
    if (!ShowsOnMap()) return ClearMarks();
    for (const auto& each : fellows)
        Mark(*each);
}
