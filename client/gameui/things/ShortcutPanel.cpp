/*
 * Keeps a bar of shortcuts to abilities, items, recipes and alias texts in step with the player,
 * and turns keys, clicks and drags into uses or changes of them. Reload copies the shortcuts from
 * the player's script and has an element built for each field; after that SetShortcut changes one
 * field in the copy, the script and the list together. Game events find their fields through
 * ForEach, and CheckShortcut clears what the player no longer has. The frame notice moves the
 * waiting meters and snaps a stretched bar to whole rows. Keys, page display and picked skills all
 * count from firstField.
 */
#include "client/gameui/things/ShortcutPanel.h"

#include <algorithm>
#include <cmath>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/ItemPicture.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SkillCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMeter.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"
#include "platform/win/Keys.h"

namespace {

constexpr UIName ShortcutField("ShortcutField"), ShortcutListName("ShortcutListBox"), Template("ShortcutTemplate");
constexpr uint32_t StartButton = UIName("StartAttackButton"), StopButton = UIName("StopAttackButton"),
                   ShortcutButton = UIName("ShortcutButton"), SkillNode = UIName("SkillNodeIcon"),
                   ShortcutPageNumber = UIName("SetNumberDisplay"), NewView = UIName("new_view");
// Of an element.
constexpr uint32_t ShortcutIcon = UIName("ShortcutIcon"), ShortcutNumber = UIName("NumberDisplay"),
                   Alias = UIName("AliasText"), ShortcutMeter = UIName("TimeLeftMeter"),
                   Index = UIName("ShortcutIndex"), AliasIcon = UIName("icon"), Toggled = UIName("toggled"),
                   ShortcutActive = UIName("active"), TellsGhosted = UIName("broadcast_when_ghosted");
constexpr uint32_t MostRows = UIName("max_rows"), Border = UIName("border_size"), RowHeight = UIName("row_height");

// SHORTCUT_11 to SHORTCUT_20, and SHORTCUTS_PAGE_1 to SHORTCUTS_PAGE_10.
constexpr uint32_t SecondRow = 0x4100005F, FirstPage = 0x41000035;

// With AllItems the item that comes along is not looked at and every item shortcut is rechecked.
// With ItemPending the shortcuts of that one item are shown as pending after the check; other
// kinds only recheck them.
enum ItemChange : uint32_t { AllItems = 0x40000001, ItemPending = 0x40000005 };

bool IsShiftHeld() {
    return platform::key::IsDown(platform::key::Shift);
}

}  // namespace

ShortcutPanel::ShortcutPanel(UIController& parent, UIElement* host)
    : UIPanelController(parent), bar(FindElement(layout::Toolbar, ShortcutField)) {
    UIElement* const found = bar ? bar->NeedDescendant(ShortcutListName) : nullptr;
    list = found ? found->AsListBox() : nullptr;
    startAttack = host ? host->FindDescendantById(StartButton) : nullptr;
    stopAttack = host ? host->FindDescendantById(StopButton) : nullptr;
    (void)shortcuts.SetCount(Fields);
    // The shortcuts have their full count by now, so they can be indexed by field even if Reload
    // never gets to fill them.
    if (!list) return;
    // Neither do spare fields give anything, nor do they take it.
    list->SetDragOutFilter([](UIElement& element) {
        const WeenieObject* const player = PlayerWeenie();
        // As an unsigned number a negative Index is too high as well. Spare fields are refused
        // before the lock is looked at, so holding Shift does not free them.
        if (static_cast<uint32_t>(element.GetIntProperty(Index)) >= Fields) return false;
        return !player || !weenie_call::AreShortcutsLocked(player) || IsShiftHeld();
    });
    list->SetDragInFilter([this](UIElement& dragged) {
        // Whatever carries a shortcut kind may come in, from the bar or from elsewhere. The target
        // is the element under the cursor, so a drop where there is none is refused.
        const UIElement* const target = list->GetItemUnderCursor();
        return dragged.GetIntProperty(shortcut_property::Kind) != 0 && target &&
               static_cast<uint32_t>(target->GetIntProperty(Index)) < Fields;
    });
    for (const uint32_t button : {StartButton, StopButton, ShortcutButton})
        ListenToElement(button, Released);
    ListenToElement(ShortcutListName, ui_message::StopDragItem);
    ListenToElement(ShortcutListName, NewView);
    ListenToElement(SkillNode, ui_message::MousePressTop);
    ListenToElement(ShortcutField, ui_message::LocationChanged);
    for (const uint32_t message :
         {ui_notice::ActionPressed, ui_notice::Frame, ui_notice::BeforeRelayout, ui_notice::AfterRelayout})
        ListenToMessage(message);
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    if (WeenieObject* const player = PlayerWeenie()) {
        EventRegistry& his = player->Events();
        his.Register(game_event::ShortcutsLoaded, *this);
        his.Register(game_event::OptionsLoaded, *this);
        his.Register(game_event::OptionsChanged, *this);
        his.Register(game_event::RecipeRemoved, *this);
        his.Register(game_event::EquipmentChanged, *this);
        his.Register(game_event::InventoryChanged, *this);
        his.Register(game_event::AttackToggled, *this);
        his.Register(game_event::AbilityAsked, *this);
        his.Register(game_event::AbilityBegun, *this);
        his.Register(game_event::AbilityEnded, *this);
        his.Register(game_event::AbilityToggled, *this);
        his.Register(game_event::SkillChanged, *this);
        his.Register(game_event::AbilityTimesChanged, *this);
        // The event tells only of later changes, so the present state is asked for once.
        isAttacking = weenie_call::IsAttacking(player);
    }
    // The number of rows comes first, because Reload counts its elements by it.
    FitRows();
    Reload();
    ShowAttack();
}

ShortcutPanel::~ShortcutPanel() {
    DestroyElement(bar);
}

void ShortcutPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Follows IsShown and not the argument, since an active panel may still be hidden.
    if (bar) bar->SetVisible(IsShown());
}

// --- the shortcuts --------------------------------------------------------------------------------------------------

void ShortcutPanel::OnOptions() {
    const bool isAtOnce = weenie_call::ScrollsShortcutsAtOnce(PlayerWeenie());
    if (list) list->SetBoolProperty(ui_property::SmoothMovement, !isAtOnce);  // which its own buttons follow, too
    // The options also decide whether MakeElement writes numbers on the fields, so the elements
    // are built anew.
    Reload();
    FitRows();
}

// The order matters: old waits and elements go first, FitElements then builds from the shortcuts
// just read, and CheckShortcut needs those elements to mark them. Without a player or a list the
// bar keeps what it has.
void ShortcutPanel::Reload() {
    const WeenieObject* const player = PlayerWeenie();
    if (!player || !list) return;
    // Pages count from 1 here, and a stored 0 or too high a page is brought into range. With 10
    // fields to a row, page 3 makes firstField 20 and moves the view down by two row heights.
    const uint32_t page = std::clamp(weenie_call::ShortcutPage(player), 1u, Fields / PerRow);
    waits.clear();
    list->Flush();
    shortcuts.Clear();
    (void)weenie_call::GetShortcuts(player, shortcuts);
    // The script may give back more or fewer than the bar has, while everything here indexes up to
    // Fields.
    if (shortcuts.Count() != Fields) (void)shortcuts.SetCount(Fields);
    FitElements();
    for (uint32_t field = 0; field < Fields; field++)
        CheckShortcut(field);
    firstField = (page - 1) * PerRow;
    list->SetIntProperty(ui_list::View[1], static_cast<int32_t>(page - 1) * bar->GetIntProperty(RowHeight));
    ShowPageNumber();
}

// Changes one field everywhere at once. The script is told before MakeElement runs, because that
// asks it to describe the field by its number and would otherwise get the old shortcut's hint. A
// field out of range, such as a spare one, is ignored.
void ShortcutPanel::SetShortcut(uint32_t field, const ShortcutInfo& shortcut) {
    const WeenieObject* const player = PlayerWeenie();
    if (!player || field >= Fields) return;
    std::erase_if(waits, [field](const Wait& each) { return each.field == field; });
    shortcuts[field] = shortcut;
    weenie_call::SetShortcut(player, field, shortcut);
    if (UIElement* const element = MakeElement(field)) (void)list->ReplaceItemAt(element, static_cast<int32_t>(field));
    if (shortcut.kind != shortcut_kind::None) CheckShortcut(field);
}

// Clears a field whose ability is not trained, whose item the player does not have, or whose
// recipe id is 0; otherwise it brings the wait or the pending look up to date. Empty and alias
// fields pass unchanged. The field may be empty afterwards, so a caller that goes on with it must
// look at it again.
void ShortcutPanel::CheckShortcut(uint32_t field) {
    const ShortcutInfo shortcut = shortcuts[field];
    const WeenieObject* const player = PlayerWeenie();
    switch (shortcut.kind) {
        case shortcut_kind::Ability:
            if (!weenie_call::IsTrained(player, shortcut.id)) return ClearShortcut(field);
            return UpdateWait(field);
        case shortcut_kind::Item:
            if (!weenie_call::HasItem(player, shortcut.object)) return ClearShortcut(field);
            return MarkItem(field, false);
        case shortcut_kind::Old: return ClearShortcut(field);
        case shortcut_kind::Recipe:
            if (shortcut.secondId == 0) ClearShortcut(field);
            return;
        default: return;
    }
}

// The counterpart of MakeElement: takes a shortcut back out of the properties an element carries,
// which lets bar fields and skill nodes be handled alike. False means there is nothing to put
// down: an empty field, an id of 0 or an alias without text. The shortcut may be partly filled
// then.
bool ShortcutPanel::ReadShortcut(const UIElement& element, ShortcutInfo& shortcut) {
    shortcut.kind = static_cast<uint32_t>(element.GetIntProperty(shortcut_property::Kind));
    const auto id = static_cast<uint32_t>(element.GetIntProperty(shortcut_property::Data));
    switch (shortcut.kind) {
        case shortcut_kind::None: return false;
        case shortcut_kind::Ability: shortcut.id = id; return id != 0;
        case shortcut_kind::Recipe: shortcut.secondId = id; return id != 0;
        case shortcut_kind::Item:
            // An item's id is stored as a 64-bit property, so the 32-bit value read above is not
            // used for it.
            shortcut.object = InstanceID{element.GetInt64Property(shortcut_property::Data)};
            return shortcut.object != InstanceID::Null;
        case shortcut_kind::Alias: {
            UIElement* const words = element.FindDescendantById(Alias);
            if (words && words->AsText()) shortcut.text = words->AsText()->GetText();
            return !shortcut.text.IsEmpty();
        }
        default: return true;
    }
}

void ShortcutPanel::Examine(const ShortcutInfo& shortcut) const {
    const WeenieObject* const player = PlayerWeenie();
    ExaminationRequest request;
    switch (shortcut.kind) {
        case shortcut_kind::Ability:
            request.kind = 0x40000003;
            request.subjectId = shortcut.id;
            break;
        case shortcut_kind::Item:
            request.kind = 0x40000002;
            request.object = shortcut.object;
            break;
        case shortcut_kind::Recipe:
            request.kind = 0x40000007;
            request.secondaryId = shortcut.secondId;
            break;
        // Leaves before Select, so a click on an empty or alias field does not disturb the
        // selection.
        default: return;
    }
    weenie_call::Select(player, request.object);
    weenie_call::Examine(player, request);
    GameEventRegistry::Tell(game_event::ExaminationWanted);
}

// --- their elements -------------------------------------------------------------------------------------------------

UIElement* ShortcutPanel::MakeElement(uint32_t field) {
    // The caller has to put the result into the list. It is null when the template cannot be made,
    // and callers then leave the old element in place.
    UIElement* const element = CreateElementFromLayout(layout::Toolbar, Template);
    if (!element) return nullptr;
    element->SetIntProperty(Index, static_cast<int32_t>(field));
    UIElement* const icon = element->FindDescendantById(ShortcutIcon);
    // Spare fields, past the last shortcut, get a ghosted button and neither kind nor number. A
    // template without an icon is treated the same way.
    if (field >= Fields || !icon) {
        UIElement* const button = element->FindDescendantById(ShortcutButton);
        if (button) button->SetBoolProperty(TellsGhosted, false);
        if (button) button->SetBoolProperty(ui_property::Ghosted, true);
        return element;
    }
    const ShortcutInfo shortcut = shortcuts[field];  // a script that is asked may have them all read again
    element->SetIntProperty(shortcut_property::Kind, static_cast<int32_t>(shortcut.kind));
    element->SetBoolProperty(ui_property::Dragable, shortcut.kind != shortcut_kind::None);
    // An empty field is done here; it shows no number, hint or picture.
    if (shortcut.kind == shortcut_kind::None) return element;
    ShowNumber(*element, field);

    StringInfo hint;
    DataID picture = 0;
    (void)weenie_call::DescribeShortcut(PlayerWeenie(), field, hint, picture);
    switch (shortcut.kind) {
        case shortcut_kind::Item: {
            element->SetInt64Property(shortcut_property::Data, static_cast<uint64_t>(shortcut.object));
            const ObjectMaintainer* const objects = ObjectMaintainer::Get();
            WeenieObject* const item = objects ? objects->GetWeenieObject(shortcut.object) : nullptr;
            // A known item is watched, so that OnObjectLeft can recheck the field when it goes.
            // For an unknown one OnObjectAppeared has the element built again, and the item is
            // found then.
            if (item) item->Events().Register(game_event::ObjectLeft, *this);
            if (item) ShowItemPicture(*icon, *item);
            hint = item ? weenie_call::NameOfAmount(item, 1) : InterfaceText("ID_Item_TT_WaitingForServer");
            if (!item) element->SetState(PendingState);
            // ShowItemPicture has already filled the icon; the picture from DescribeShortcut would
            // be laid over it further down.
            picture = 0;
            break;
        }
        case shortcut_kind::Alias:
            if (UIElement* const words = element->FindDescendantById(Alias)) {
                words->SetText(LiteralText(shortcut.text));
                picture = words->GetDataIdProperty(AliasIcon);
            }
            break;
        case shortcut_kind::Recipe:
            element->SetIntProperty(shortcut_property::Data, static_cast<int32_t>(shortcut.secondId));
            break;
        default: element->SetIntProperty(shortcut_property::Data, static_cast<int32_t>(shortcut.id)); break;
    }
    if (picture) icon->SetImage(picture, image_mode::Blend);
    element->SetTooltipText(hint);
    return element;
}

void ShortcutPanel::ShowNumber(UIElement& element, uint32_t field) const {
    UIElement* const label = element.FindDescendantById(ShortcutNumber);
    if (!label || !weenie_call::ShowsShortcutNumbers(PlayerWeenie())) return;
    PString number;
    // With 10 fields to a row, field 0 shows 1, field 8 shows 9 and field 9 shows 0, then field 10
    // starts at 1 again.
    number.Format("%u", (field + 1) % PerRow);
    label->SetText(LiteralText(number.ToWide()));
}

UIElement* ShortcutPanel::ElementOf(uint32_t field) const {
    return list ? list->GetItem(static_cast<int32_t>(field)) : nullptr;
}

// Rebuilds the element alone. Unlike SetShortcut it writes nothing to the player's script and
// leaves the waits as they are.
void ShortcutPanel::ShowItem(uint32_t field) {
    if (UIElement* const element = MakeElement(field)) (void)list->ReplaceItemAt(element, static_cast<int32_t>(field));
}

// Pending stands for two things: a change to the item is under way, or its object is not known
// here. A later check with isAsked false takes the first mark away again and leaves the second for
// as long as it is true.
void ShortcutPanel::MarkItem(uint32_t field, bool isAsked) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const bool isKnown = objects && objects->GetWeenieObject(shortcuts[field].object);
    if (UIElement* const element = ElementOf(field))
        element->SetState(isAsked || !isKnown ? PendingState : ui_state::Stateless);
}

// Each field is tested just before it is used, and the count is read anew each time round, so the
// action may clear or replace the field it is given.
template <class Test, class Use>
void ShortcutPanel::ForEach(Test isMeant, Use use) {
    for (uint32_t field = 0; field < shortcuts.Count(); field++) {
        if (isMeant(shortcuts[field])) use(field);
    }
}

static auto IsOfAbility(uint32_t ability) {
    return [ability](const ShortcutInfo& each) { return each.kind == shortcut_kind::Ability && each.id == ability; };
}

static auto IsOfItem(InstanceID item) {
    return [item](const ShortcutInfo& each) { return each.kind == shortcut_kind::Item && each.object == item; };
}

// The same ability may lie in several fields, and all of them change. An element with its Toggled
// property set goes to the Toggled state where Stateless was asked for, so an ability that is
// switched on keeps its look when a request ends.
void ShortcutPanel::SetAbilityState(uint32_t ability, uint32_t state, bool isDragable) {
    ForEach(IsOfAbility(ability), [&](uint32_t field) {
        UIElement* const element = ElementOf(field);
        if (!element) return;
        element->SetState(state == ui_state::Stateless && element->GetProperty(Toggled) ? Toggled : state);
        element->SetBoolProperty(ui_property::Dragable, isDragable);
    });
}

// --- times ----------------------------------------------------------------------------------------------------------

void ShortcutPanel::UpdateWait(uint32_t field) {
    // An ability that cannot be used gets a wait so long that its meter hardly moves: after 1000
    // of the 1000000 it stands at 0.001. Shortest keeps ShowMeters from dividing by 0.
    constexpr float Endless = 1000000, Shortest = 0.0001f;
    const WeenieObject* const player = PlayerWeenie();
    const uint32_t ability = shortcuts[field].id;
    float total = 0, remaining = 0;
    bool waitsNow = weenie_call::GetWaitingTime(player, ability, total, remaining);
    if (!weenie_call::IsUsable(player, ability)) {
        total = remaining = Endless;
        waitsNow = true;
    }
    const double now = GameClock::GameTime();
    const auto known = std::ranges::find(waits, field, &Wait::field);
    if (!waitsNow) {
        // Ended and not erased, so that ShowMeters fills the meter once more before it drops the
        // entry. Erased here, the wait would leave its meter standing part of the way.
        if (known != waits.end()) known->end = now;
        return;
    }
    // There is one wait for each field. A known one is overwritten, so its end may move either
    // way.
    const Wait wait{field, ability, std::max(total, Shortest), now + remaining};
    known == waits.end() ? void(waits.push_back(wait)) : void(*known = wait);
    ShowMeters();
}

void ShortcutPanel::UpdateWaits() {
    // Goes through CheckShortcut and not straight to UpdateWait, so abilities that are no longer
    // trained leave the bar as well.
    ForEach([](const ShortcutInfo& each) { return each.kind == shortcut_kind::Ability; },
            [this](uint32_t field) { CheckShortcut(field); });
}

void ShortcutPanel::ShowMeters() {
    const double now = GameClock::GameTime();
    std::erase_if(waits, [&](const Wait& each) {
        // The field may hold something else by now, and its meter must not follow the old ability.
        if (each.field >= shortcuts.Count() || !IsOfAbility(each.ability)(shortcuts[each.field])) return true;
        // The share of the wait that has passed: with 4 left of 10 it is 1 - 0.4 = 0.6. Clamping
        // keeps it between 0 and 1 when the end is past or more remains than the total.
        const double done = 1 - std::clamp((each.end - now) / each.total, 0.0, 1.0);
        const UIElement* const element = ElementOf(each.field);
        UIElement* const meter = element ? element->FindDescendantById(ShortcutMeter) : nullptr;
        if (meter) meter->SetFloatProperty(ui_meter::Position, static_cast<float>(done));
        return done >= 1;
    });
}

// --- the view -------------------------------------------------------------------------------------------------------

void ShortcutPanel::ShowPage(uint32_t page) {
    // Pages count from 0 here, and the remainder makes them go round: of ten pages, 10 is 0 again.
    // Only the goal of the view is set; firstField follows once the list reports a new view.
    const auto row = static_cast<int32_t>(page % (Fields / PerRow));
    list->SetIntProperty(ui_list::GoalView[1], row * bar->GetIntProperty(RowHeight));
}

void ShortcutPanel::ShowPageNumber() const {
    const WeenieObject* const player = PlayerWeenie();
    // Back to a page that counts from 1: with 10 fields to a row, firstField 20 is page 3. The
    // page is stored even when its number is not displayed, as Reload starts from it.
    const uint32_t page = firstField / PerRow + 1;
    if (UIElement* const label = UIManager::Get()->FindElement(ShortcutPageNumber)) {
        PString number;
        if (weenie_call::ShowsShortcutNumbers(player)) number.Format("%u", page);
        label->SetText(LiteralText(number.ToWide()));
    }
    weenie_call::SetShortcutPage(player, page);
}

void ShortcutPanel::FitRows() {
    constexpr uint32_t Most = 5;
    if (!list) return;
    const uint32_t rows = std::clamp(weenie_call::ShortcutRows(PlayerWeenie()), 1u, Most);
    if (static_cast<uint32_t>(list->GetIntProperty(MostRows)) == rows) return;
    SetRows(rows, bar->GetIntProperty(Border) + static_cast<int32_t>(rows) * bar->GetIntProperty(RowHeight));
    // SetRows may have moved the bar, and the message about that sets wantsFit too. This was not
    // the player's stretching, so there is nothing to snap.
    wantsFit = false;
}

// The lower edge stays where it is.
void ShortcutPanel::SetRows(uint32_t rows, int32_t height) {
    if (height != bar->GetHeight()) {
        const platform::Point before = bar->GetScreenPlace();
        // A bar at 500 with a height of 46 ends at 546; made 86 high, it has to start at 500 + 46
        // - 86 = 460.
        const int32_t top = before.y + bar->GetHeight() - height;
        bar->SetSize(bar->GetWidth(), height);
        bar->MoveTo(before.x, top);
    }
    list->SetIntProperty(MostRows, static_cast<int32_t>(rows));
    list->SetSize(list->GetWidth(), height - bar->GetIntProperty(Border));
    FitElements();
}

// After the player has moved or stretched the bar.
void ShortcutPanel::SnapToRows() {
    const int32_t border = bar->GetIntProperty(Border), row = bar->GetIntProperty(RowHeight);
    const int32_t least = bar->GetIntProperty(ui_property::MinHeight),
                  most = bar->GetIntProperty(ui_property::MaxHeight);
    // Without sensible measures in the layout there is nothing to snap to, and the division below
    // needs a row height above 0.
    if (row <= 0 || least <= 0 || most < least) return;
    // Half a row is added to round to the nearest one. With a border of 6 and rows of 40, a height
    // of 110 gives 124 / 40, so 3 rows and a height of 126, while 90 gives 2 rows and 86.
    const int32_t rows = std::max((bar->GetHeight() - border + row / 2) / row, 1);
    const int32_t height = std::clamp(border + rows * row, least, most);
    if (height == bar->GetHeight() && rows == list->GetIntProperty(MostRows)) return;
    SetRows(static_cast<uint32_t>(rows), height);
    // Told only from here, where the player chose the rows by hand; FitRows takes them from his
    // options and tells nobody.
    GameEventRegistry::Tell(game_event::ShortcutRowsChanged, static_cast<uint32_t>(rows));
}

void ShortcutPanel::FitElements() {
    // Enough elements for the last row of shortcuts to be scrolled to the top of the view. With
    // 100 fields, 10 to a row and 3 rows in view, that is 30 + 90 = 120, the last 20 of them
    // spare.
    const int32_t wanted =
        list->GetIntProperty(MostRows) * static_cast<int32_t>(PerRow) + static_cast<int32_t>(Fields - PerRow);
    while (list->Count() < wanted) {
        if (!list->AddItemNoLayout(MakeElement(static_cast<uint32_t>(list->Count())))) break;
    }
    // While there is at least one row, the wanted count is not below Fields, so only spare
    // elements go.
    while (list->Count() > wanted)
        UIManager::Get()->DestroyElement(list->RemoveItemAtNoLayout(list->Count() - 1));
    list->EndBatch();
}

void ShortcutPanel::ShowAttack() {
    if (startAttack) startAttack->SetBoolProperty(ui_property::Ghosted, isAttacking);
    if (stopAttack) stopAttack->SetBoolProperty(ui_property::Ghosted, !isAttacking);
}

void ShortcutPanel::Attack(bool on) {
    const WeenieObject* const player = PlayerWeenie();
    if (on && weenie_call::IsAttacking(player))
        GameEventRegistry::Tell(game_event::SelectionWanted, action::SELECT_NEAREST_ENEMY);
    weenie_call::SetAttacking(player, on);
    ShowAttack();
}

// --- what the player does -------------------------------------------------------------------------------------------

void ShortcutPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (!PlayerWeenie() || !bar || !list) return;
    switch (message) {
        case ui_notice::ActionPressed: return OnAction(static_cast<uint32_t>(data));
        case ui_notice::BeforeRelayout: isRelayout = true; return;
        case ui_notice::AfterRelayout:
            isRelayout = false;
            // FitRows returns early when the list already has the right number of rows. It never
            // asks for 0, so this makes it set the sizes again after the relayout.
            list->SetIntProperty(MostRows, 0);
            return FitRows();
        default:
            ShowMeters();
            if (wantsFit && !isRelayout) SnapToRows();
            // The wish is used up by this frame, together with any that SnapToRows caused by
            // resizing the bar. During a relayout it is kept, since sizes change then without the
            // player's doing.
            wantsFit = wantsFit && isRelayout;
    }
}

void ShortcutPanel::OnAction(uint32_t pressed) {
    const uint32_t page = firstField / PerRow;
    const WeenieObject* const player = PlayerWeenie();
    // The subtractions below are unsigned, so an action that comes before a range wraps to a huge
    // number and fails the test. 0x41000061 less SecondRow is 2, which means the third field of
    // the second row.
    if (pressed == action::ATTACK_MODE) {
        Attack(!isAttacking);
    } else if (pressed - action::SHORTCUT_1 < PerRow) {
        weenie_call::UseShortcut(player, firstField + pressed - action::SHORTCUT_1);
    } else if (pressed - SecondRow < PerRow) {
        const uint32_t field = firstField + PerRow + pressed - SecondRow;
        // These keys do nothing while only one row is in view, nor when the row on top is the last
        // one and only spare fields follow it.
        if (field < Fields && list->GetIntProperty(MostRows) > 1) weenie_call::UseShortcut(player, field);
    } else if (pressed - FirstPage < PerRow) {
        ShowPage(pressed - FirstPage);
    } else if (pressed == action::SHORTCUTS_NEXT) {
        ShowPage(page + 1);
    } else if (pressed == action::SHORTCUTS_PREVIOUS) {
        // Adding all pages but one steps back without going below 0: from page 0 of ten it gives
        // 9, and from page 4 it gives 13, which ShowPage turns into 3.
        ShowPage(page + Fields / PerRow - 1);
    }
}

void ShortcutPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (!sender || !list || !PlayerWeenie()) return;
    if (elementId == ShortcutField) {
        wantsFit = true;
    } else if (elementId == SkillNode) {
        if (data == action::DOUBLE_CLICK_LEFT && sender->GetProperty(ui_property::Dragable)) OnSkillPicked(*sender);
    } else if (elementId == StartButton || elementId == StopButton) {
        Attack(elementId == StartButton);
    } else if (elementId == ShortcutButton) {
        // The button's parent is the element in the list, and its place there is its field, since
        // FitElements adds the elements in order. Spare fields and buttons from elsewhere are
        // turned away.
        const int32_t field = list->IndexOf(sender->GetParent());
        if (field < 0 || static_cast<uint32_t>(field) >= Fields) return;
        if (data == action::CLICK_LEFT) weenie_call::UseShortcut(PlayerWeenie(), static_cast<uint32_t>(field));
        if (data == action::CLICK_RIGHT) Examine(shortcuts[static_cast<uint32_t>(field)]);
    } else if (message == NewView) {
        const uint32_t first = static_cast<uint32_t>(std::max(list->GetTopRow(), 0)) * PerRow;
        // While the same row stays on top, the page need not be shown and stored again.
        if (first == firstField || first >= Fields) return;
        firstField = first;
        ShowPageNumber();
    } else if (const auto* const drop = reinterpret_cast<const UIDropRecord*>(data)) {
        OnDropped(*drop);
    }
}

// What was dragged from one field to another leaves the first one; dropped elsewhere, it is gone.
void ShortcutPanel::OnDropped(const UIDropRecord& drop) {
    if (!drop.element) return;
    const int32_t target = drop.isAccepted ? list->IndexOf(list->GetItemUnderCursor()) : -1;
    ShortcutInfo shortcut;
    // Read before the source field is cleared and set down after that, so a shortcut dropped on
    // its own field is cleared and then put back. A drop that was not accepted has the target -1
    // and ends with the clearing.
    const bool isOne = ReadShortcut(*drop.element, shortcut);
    // Without an Index the element does not stand for a field of the bar, so nothing is cleared
    // and the drop only copies.
    if (drop.element->HasProperty(UIPropertyTable::Kind::Int, Index))
        ClearShortcut(static_cast<uint32_t>(drop.element->GetIntProperty(Index)));
    if (isOne && target >= 0) SetShortcut(static_cast<uint32_t>(target), shortcut);
}

// Into the first empty field that is seen.
void ShortcutPanel::OnSkillPicked(const UIElement& node) {
    ShortcutInfo shortcut;
    if (!ReadShortcut(node, shortcut)) return;
    // Looks through the row on top alone, even when more rows are in view: with firstField 20 and
    // 10 to a row, fields 20 to 29. If none of them is empty, nothing happens.
    for (uint32_t field = firstField; field < std::min(firstField + PerRow, Fields); field++) {
        if (shortcuts[field].kind == shortcut_kind::None) return SetShortcut(field, shortcut);
    }
}

// --- what becomes of skills and things ------------------------------------------------------------------------------

void ShortcutPanel::OnAttackToggled(WeenieObject&, bool isOn) {
    isAttacking = isOn;
    ShowAttack();
}

void ShortcutPanel::OnSkillChanged(WeenieObject&, uint32_t skill) {
    ForEach(IsOfAbility(skill), [this](uint32_t field) { CheckShortcut(field); });
}

void ShortcutPanel::OnAbilityAsked(WeenieObject&, uint32_t ability, uint32_t request) {
    // The later events name only the request, so its ability is remembered until the end.
    // Meanwhile its shortcuts cannot be dragged away.
    requests.emplace(request, ability);
    SetAbilityState(ability, PendingState, false);
}

void ShortcutPanel::OnAbilityBegun(WeenieObject&, uint32_t request) {
    const auto found = requests.find(request);
    if (found != requests.end()) SetAbilityState(found->second, ShortcutActive, false);
}

void ShortcutPanel::OnAbilityEnded(WeenieObject&, uint32_t request) {
    const auto found = requests.find(request);
    if (found == requests.end()) return;
    // Comes before the erasing, because found is not valid after it.
    SetAbilityState(found->second, ui_state::Stateless, true);
    requests.erase(found);
}

void ShortcutPanel::OnAbilityToggled(WeenieObject&, uint32_t ability, bool isOn) {
    // The property has to be set on every element first: SetAbilityState reads it to choose
    // between the Toggled state and none.
    ForEach(IsOfAbility(ability), [&](uint32_t field) {
        if (UIElement* const element = ElementOf(field)) element->SetBoolProperty(Toggled, isOn);
    });
    SetAbilityState(ability, ui_state::Stateless, true);
}

void ShortcutPanel::OnEquipmentChanged(WeenieObject&, uint32_t kind, InstanceID item, uint32_t) {
    OnKindChanged(kind, item);
    // Whether an ability can be used may depend on what is worn, so the waits are asked for again
    // as well.
    UpdateWaits();
}

void ShortcutPanel::OnInventoryChanged(WeenieObject&, InstanceID, uint32_t kind, InstanceID item, uint32_t) {
    OnKindChanged(kind, item);
}

void ShortcutPanel::OnKindChanged(uint32_t kind, InstanceID item) {
    const auto isItem = [](const ShortcutInfo& each) { return each.kind == shortcut_kind::Item; };
    if (kind == AllItems) return ForEach(isItem, [this](uint32_t field) { CheckShortcut(field); });
    ForEach(IsOfItem(item), [&](uint32_t field) {
        CheckShortcut(field);
        // CheckShortcut may have cleared the field, and for an item that stayed it has just set
        // the state anew. So the mark comes after it, and only where there is still an item.
        if (kind == ItemPending && isItem(shortcuts[field])) MarkItem(field, true);
    });
}

void ShortcutPanel::OnRecipeRemoved(WeenieObject&, uint32_t recipe) {
    ForEach(
        [recipe](const ShortcutInfo& each) { return each.kind == shortcut_kind::Recipe && each.secondId == recipe; },
        [this](uint32_t field) { ClearShortcut(field); });
}

void ShortcutPanel::OnObjectAppeared(InstanceID object) {
    // Such a field was shown as pending. Built again, its element gets the item's picture and
    // name, and the item is watched for leaving.
    ForEach(IsOfItem(object), [this](uint32_t field) { ShowItem(field); });
}

void ShortcutPanel::OnObjectLeft(WeenieObject& source, bool isKept) {
    const InstanceID item = source.GetID();
    source.Events().UnregisterAll(*this);
    if (isKept) return;
    // Clears the field if the player no longer has the item; if he does but its object cannot be
    // found, the field is shown as pending until it appears again.
    ForEach(IsOfItem(item), [this](uint32_t field) { CheckShortcut(field); });
}
