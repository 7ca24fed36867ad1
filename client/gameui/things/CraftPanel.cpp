/*
 * Runs the window in which a recipe's slots are filled with the player's things and the work is
 * ordered. OnRecipeOpened loads the recipe; from then on quantity, skill and the things in the
 * slots decide what is shown. A thing goes by Drop or FillAll to Place, which only asks the
 * script; OnIngredientPlaced brings the answer, and Fill alone enters it into items. A new
 * quantity goes through SetQuantity to AskForQuantity, which renews cost, difficulty and rows and
 * throws out what no longer fits. Make sets isBusy, which holds back drops, filling and further
 * orders until OnCraftDone or a time limit ends it.
 */
#include "client/gameui/things/CraftPanel.h"

#include <algorithm>

#include "client/gameui/common/DraggedItem.h"
#include "client/gameui/common/ItemPicture.h"
#include "client/gameui/common/TypedNumber.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/CraftCalls.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName CraftField("RealIngredientField"), CraftName("RecipeLabel"), Charges("RecipeMiscText"),
    CraftCost("CostField"), SlotList("IngredientListBox"), Spinner("SpinnerField"), More("SpinnerUpButton"),
    Fewer("SpinnerDownButton"), CraftNumber("SpinnerValueField"), FillButton("AutoPopulateButton"),
    MakeButton("CraftButton"), MakeWord("CraftButtonText"), CraftCloseButton("IngredientCloseButton"),
    RowTemplate("IngredientTemplate");
constexpr uint32_t IconPlace = UIName("IngredientItem"), CraftIcon = UIName("ItemIcon"),
                   CraftLabel = UIName("IngredientLabel"), Id = UIName("id");

// Null when there is no maintainer, so a caller has to test what it gets.
WeenieObject* FindObject(InstanceID item) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetWeenieObject(item) : nullptr;
}

UIElement* IconIn(const UIElement* row) {
    return row ? row->FindDescendantById(CraftIcon) : nullptr;
}

// Those in packs and chests; what comes from nowhere could not be used up.
bool IsThing(UIElement& dragged) {
    return DraggedItem::Of(dragged).container != InstanceID::Null;
}

}  // namespace

CraftPanel::CraftPanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, CraftField)) {
    UIElement* const found = field ? Part(SlotList) : nullptr;
    list = found ? found->AsListBox() : nullptr;
    // Without its list the panel ends here, before it listens to anything. The handlers for slots
    // and orders rely on that and use list without asking.
    if (!list) return;
    list->SetDragInFilter(IsThing);
    if (UIElement* const number = Part(CraftNumber)) number->AsText()->SetCharacterFilter(UIText::DigitFilter);
    ListenToMessage(ui_notice::Frame);
    for (const uint32_t button : {uint32_t{CraftCloseButton}, uint32_t{FillButton}, uint32_t{MakeButton}})
        ListenToElement(button, ui_message::MouseReleaseOn);
    ListenToElement(More, ui_message::HotClick);
    ListenToElement(Fewer, ui_message::HotClick);
    // A drag is heard at both ends: the list learns what was dropped onto it, an icon what became
    // of the thing dragged out of its slot.
    ListenToElement(SlotList, ui_message::StopDragItem);
    ListenToElement(IconPlace, ui_message::StopDragItem);
    for (const uint32_t message : {KeyInput, CharacterInput, Deactivated})
        ListenToElement(CraftNumber, message);
    ListenToPlayer(game_event::RecipeOpened, game_event::IngredientPlaced, game_event::CraftSkillChanged,
                   game_event::CraftDone, game_event::EquipmentChanged, game_event::InventoryChanged,
                   game_event::MountChanged);
    CraftPanel::SetActive(false);
}

CraftPanel::~CraftPanel() {
    DestroyElement(field);
}

void CraftPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // The field follows IsShown, asked after the base has taken the change, and not the bare wish.
    if (field) field->SetVisible(IsShown());
}

// --- the recipe -----------------------------------------------------------------------------------------------------

// An order that is under way is not forgotten for another recipe.
void CraftPanel::OnRecipeOpened(WeenieObject& player, uint32_t id) {
    if (!list || (IsShown() && isBusy)) return;
    // Reset still works on the old rows and things, so it comes before the new recipe. It also
    // hides the window: when GetRecipe fails, nothing stays open.
    Reset();
    recipe = {};
    if (!weenie_call::GetRecipe(&player, id, recipe)) return;
    CraftSkillAdaptor skill;
    weenie_call::GetCraft(&player, recipe.craft, skill);
    // GetBand and ShowCraftButton compare against this, so it has to be set before anything is
    // shown.
    skillLevel = static_cast<int32_t>(skill.rating);
    quantity = recipe.usual;
    if (UIElement* const spinner = Part(Spinner)) spinner->SetVisible(recipe.least != 0 || recipe.most != 0);
    if (UIElement* const fill = Part(FillButton)) fill->SetVisible(recipe.fillsItself != 0);
    ShowQuantity();
    ShowCost();
    ShowCharges();
    // Makes the rows for this quantity. Resize measures the first of them and so has to come
    // later.
    UpdateSlots();
    ShowCraftButton();
    ShowName();
    Resize();
    SetActive(true);
}

void CraftPanel::Reset() {
    SetActive(false);
    SetBusy(false);
    // Clear finds an icon by its row, so this must run before Flush takes the rows away. Flushing
    // alone would leave the things in items, and the panel registered with them.
    ClearAll();
    list->Flush();
    typedUntil = 0;
}

bool CraftPanel::IsTooHard() const {
    // With a margin of 20 and a difficulty of 120, a skill of 100 will just do and 99 is too
    // little. Without a margin no recipe is too hard. The 64 bits keep the difference from
    // overflowing.
    return recipe.hasMargin != 0 && int64_t{recipe.difficulty} - skillLevel > recipe.margin;
}

// From 0, the easiest, to 5, with 6 kept for what he cannot make at all. A band that the recipe
// brings along goes before the one reckoned here.
uint32_t CraftPanel::GetBand() const {
    constexpr uint32_t Hardest = 5, TooHard = 6;
    if (IsTooHard()) return TooHard;
    if (recipe.hasBand != 0) return std::min(recipe.band, TooHard);
    if (recipe.difficulty == 0) return 0;
    // As hard for him as the work of one who has learned it should be.
    constexpr int64_t Usual = 42, Range = 50;
    // For difficulty 100 and skill 100 this is 42, and 92 / 100 * 5 + 0.5 is cut to band 5. With
    // skill 142 it is 0, which gives band 3; from skill 192 on it stays at -50, which gives band
    // 0.
    const int64_t lacks = std::clamp(int64_t{recipe.difficulty} - skillLevel + Usual, -Range, Range);
    return static_cast<uint32_t>(static_cast<float>(lacks + Range) / (2 * Range) * Hardest + 0.5f);
}

void CraftPanel::ShowName() const {
    UIElement* const name = Part(CraftName);
    if (name && name->AsText()) name->AsText()->SetStyledText(recipe.name, 0, GetBand());
}

void CraftPanel::ShowCost() const {
    UIElement* const cost = Part(CraftCost);
    if (!cost) return;
    StringInfo text = InterfaceText("ID_Craft_Cost");
    text.SetVariableInt(StringHash("value"), static_cast<int32_t>(recipe.cost));
    cost->SetText(text);
    cost->SetVisible(recipe.cost > 0);
}

void CraftPanel::ShowCharges() const {
    UIElement* const charges = Part(Charges);
    if (!charges) return;
    // Taken as a signed number, as in OnCraftDone: 0 and anything below it hide the line.
    const auto left = static_cast<int32_t>(recipe.charges);
    StringInfo text = InterfaceText("ID_Craft_Charges");
    text.SetVariableInt(StringHash("value"), left);
    charges->SetText(text);
    charges->SetVisible(left > 0);
}

void CraftPanel::ShowCraftButton() const {
    UIElement* const button = Part(MakeButton);
    UIElement* const word = Part(MakeWord);
    if (!button || !word) return;
    const char* reason = nullptr;
    // Only the first reason that holds is told: riding, then a number out of bounds, then the
    // difficulty.
    if (isMounted) {
        reason = "ID_Craft_TT_Mounted";
    } else if (quantity < recipe.least || quantity > recipe.most) {
        reason = "ID_Craft_TT_InvalidSpinner";
    } else if (IsTooHard()) {
        reason = "ID_Craft_TT_TooHard";
    }
    button->SetBoolProperty(ui_property::Ghosted, isBusy || reason);
    // While an order runs the button is only greyed; its word and tooltip stay as they were until
    // SetBusy(false) comes through here again.
    if (isBusy) return;
    word->SetText(InterfaceText(reason ? "ID_Craft_CraftButton_Disabled" : "ID_Craft_CraftButton"));
    button->SetTooltipText(reason ? InterfaceText(reason) : StringInfo());
}

// It grows with its slots, from three on.
void CraftPanel::Resize() const {
    constexpr int32_t Few = 3;
    int32_t height = field->GetIntProperty(ui_property::MinHeight);
    const int32_t slots = recipe.slotCount;
    const UIElement* const row = list->GetItem(0);
    // Five slots with rows 40 high add 80 to the least height, up to the field's MaxHeight. With
    // three or fewer, or without a row to measure, the least height stays.
    if (slots > Few && row) {
        const int64_t wanted = height + int64_t{slots - Few} * row->GetHeight();
        height = static_cast<int32_t>(std::min<int64_t>(wanted, field->GetIntProperty(ui_property::MaxHeight)));
    }
    field->SetSize(field->GetIntProperty(ui_property::MinWidth), height);
    list->LayOutItems();
}

void CraftPanel::OnCraftSkillChanged(WeenieObject& player, const CraftSkillAdaptor& skill) {
    const auto level = static_cast<int32_t>(skill.rating);
    if (!IsShown() || skill.id != recipe.craft || level == skillLevel) return;
    skillLevel = level;
    // Difficulty and band are asked anew before button and name are drawn, since both are judged
    // by them.
    weenie_call::GetDifficulty(&player, recipe.id, static_cast<uint32_t>(quantity), recipe.difficulty, recipe.band);
    ShowCraftButton();
    ShowName();
}

void CraftPanel::OnMountChanged(WeenieObject&, bool isNowMounted) {
    // Kept even while the window is hidden, so that a recipe opened later finds the right state.
    isMounted = isNowMounted;
    if (IsShown()) ShowCraftButton();
}

// --- what he does ---------------------------------------------------------------------------------------------------

void CraftPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    // Elements are listened to by id, so one that stands in another window is turned away by its
    // top ancestor.
    if (!IsShown() || !sender || sender->GetTopAncestor() != field) return;
    switch (elementId) {
        case uint32_t{CraftCloseButton}:
            if (!isBusy) Reset();
            return;
        case uint32_t{FillButton}: return FillAll();
        case uint32_t{MakeButton}: return Make();
        case uint32_t{More}:
        case uint32_t{Fewer}: {
            const int32_t least = recipe.least, most = std::max(recipe.most, least);
            // The quantity may lie outside the bounds, as the recipe's usual number is taken
            // unchecked. With bounds 5 to 10 and a quantity of 0, one step up starts from 5 and
            // gives 6, one step down gives 5.
            const int32_t now = std::clamp(quantity, least, most);
            return SetQuantity(elementId == More ? std::min(now + 1, most) : std::max(now - 1, least));
        }
        case uint32_t{CraftNumber}: {
            constexpr double Patience = 2;  // seconds
            if (message == Deactivated) return ReadQuantity();
            // Each key starts the wait anew, so a number is read when he pauses and not after its
            // first digit. Leaving the field reads it at once.
            typedUntil = GameClock::GameTime() + Patience;
            return;
        }
        case uint32_t{SlotList}:
            if (const UIElement* const dropped = AcceptedDrop(data)) Drop(DraggedItem::Of(*dropped).item);
            return;
        default: break;
    }
    // Out of its slot, and into nothing.
    const auto* const drop = reinterpret_cast<const UIDropRecord*>(data);
    // Only a drop that nobody accepted empties the slot. The icon's id property names the thing,
    // and SlotOf finds the slot it lies in.
    if (elementId == IconPlace && drop && !drop->isAccepted && drop->element)
        Clear(SlotOf(InstanceID{drop->element->GetInt64Property(Id)}));
}

void CraftPanel::OnMessage(uint32_t, uintptr_t) {
    // Both time limits are watched here, frame by frame: the pause after typing, and the longest
    // wait for an answer to an order.
    const double now = GameClock::GameTime();
    if (typedUntil != 0 && now > typedUntil) ReadQuantity();
    if (isBusy && now > busyUntil) SetBusy(false);
}

void CraftPanel::Make() {
    constexpr double Patience = 30;  // seconds
    if (isBusy) return;
    busyUntil = GameClock::GameTime() + Patience;
    // Set before the call, so that an answer given within it is not overwritten afterwards. If the
    // order is not taken, the window is free again at once.
    SetBusy(true);
    if (!weenie_call::Craft(PlayerWeenie(), recipe.id, static_cast<uint32_t>(quantity), items)) SetBusy(false);
}

void CraftPanel::SetBusy(bool on) {
    isBusy = on;
    for (int32_t i = 0; i < list->Count(); i++) {
        UIElement& row = *list->GetItem(i);
        row.SetState(on ? PendingState : ui_state::Stateless);
        // Only a filled slot can be dragged from, and only while no order runs. Fill and Clear
        // keep the same rule for a single icon.
        const bool isFull = items.Contains(static_cast<uint32_t>(row.GetIntProperty(Id)));
        if (UIElement* const icon = IconIn(&row)) icon->SetBoolProperty(ui_property::Dragable, !on && isFull);
    }
    ShowCraftButton();
}

void CraftPanel::OnCraftDone(WeenieObject& player, uint32_t, bool staysOpen) {
    if (!IsShown()) return;
    RecipeAdaptor now;
    // Read into a record of its own, so that the old recipe stays whole when the call fails.
    if (weenie_call::GetRecipe(&player, recipe.id, now)) recipe = now;
    SetBusy(false);
    if (!staysOpen && static_cast<int32_t>(recipe.charges) < 1) return Reset();
    ShowCharges();
    // The fresh record has replaced cost and difficulty, so what depends on the quantity is asked
    // again. This also checks the slots, and things used up leave them.
    AskForQuantity();
}

// --- how many -------------------------------------------------------------------------------------------------------

void CraftPanel::ReadQuantity() {
    typedUntil = 0;
    UIElement* const number = Part(CraftNumber);
    uint32_t typed = 0;
    // clamp needs its bounds in order, so most is raised to least if it lies below.
    const int32_t least = recipe.least, most = std::max(recipe.most, least);
    const bool isNumber = number && ReadTypedNumber(number->AsText()->GetText().ToNarrow().AsView(), typed);
    // With bounds 1 to 10 a typed 250 becomes 10. The clamp works in 64 bits, so that 4000000000
    // also becomes 10 and does not turn negative first. Text that is no number brings back the old
    // quantity.
    SetQuantity(isNumber ? static_cast<int32_t>(std::clamp<int64_t>(typed, least, most)) : quantity);
}

void CraftPanel::SetQuantity(int32_t newQuantity) {
    const bool isNews = newQuantity != quantity;
    quantity = newQuantity;
    // Shown even when nothing has changed, because the field may still hold text that was refused
    // or cut to the bounds. The script is asked only about a new number.
    ShowQuantity();
    if (isNews) AskForQuantity();
}

void CraftPanel::ShowQuantity() const {
    UIElement* const number = Part(CraftNumber);
    UIElement* const more = Part(More);
    UIElement* const fewer = Part(Fewer);
    if (!number || !more || !fewer) return;
    const bool isLocked = recipe.isLocked != 0;
    uint32_t shown = 0;
    // The text is written only when it does not already read as this quantity.
    if (!ReadTypedNumber(number->AsText()->GetText().ToNarrow().AsView(), shown) || int64_t{shown} != quantity) {
        PString text;
        text.Format("%d", quantity);
        number->SetText(LiteralText(text.ToWide()));
    }
    number->SetBoolProperty(Editable, !isLocked);
    more->SetBoolProperty(ui_property::Ghosted, isLocked || quantity >= recipe.most);
    fewer->SetBoolProperty(ui_property::Ghosted, isLocked || quantity <= recipe.least);
}

// What so many take, cost and ask of him.
void CraftPanel::AskForQuantity() {
    const WeenieObject* const player = PlayerWeenie();
    const auto wanted = static_cast<uint32_t>(quantity);
    // Cost and difficulty are asked only where the recipe says they grow with the number;
    // otherwise the values from the record stand.
    if (recipe.costGrows != 0) weenie_call::GetCraftCost(player, recipe.id, wanted, recipe.cost);
    if (recipe.difficultyGrows != 0)
        weenie_call::GetDifficulty(player, recipe.id, wanted, recipe.difficulty, recipe.band);
    ShowCost();
    ShowName();
    ShowCraftButton();
    UpdateSlots();
}

// --- slots ----------------------------------------------------------------------------------------------------------

void CraftPanel::UpdateSlots() {
    uint32_t mask = 0;
    std::vector<IngredientAdaptor> ingredients;
    weenie_call::GetIngredients(PlayerWeenie(), recipe.id, static_cast<uint32_t>(quantity), mask, ingredients);
    for (uint32_t slot = 1; slot <= MostSlots; slot++) {
        // Bit slot - 1 of the mask says that the slot is in use. With mask 5, slots 1 and 3 stay,
        // and a row for slot 2 goes.
        UIElement* const row = mask >> (slot - 1) & 1 ? nullptr : RowOf(slot);
        if (!row) continue;
        // The thing must leave items together with the row, or Make would still hand it over.
        Clear(slot);
        list->DeleteItem(row);
    }
    for (const IngredientAdaptor& each : ingredients) {
        // Slots outside 1 to 32 get no row. The shifts by slot - 1 here and in FillAll depend on
        // that.
        if (each.slot < 1 || each.slot > MostSlots) continue;
        UIElement* const known = RowOf(each.slot);
        const UIElement* const row = known ? known : MakeRow(each.slot);
        UIElement* const label = row ? row->FindDescendantById(CraftLabel) : nullptr;
        if (label) label->SetText(each.name);
    }
    list->EndBatch();
    // Another quantity may ask for more of a thing, so those in the slots that stay are tested
    // again.
    CheckAll();
}

UIElement* CraftPanel::RowOf(uint32_t slot) const {
    for (int32_t i = 0; i < list->Count(); i++) {
        UIElement* const row = list->GetItem(i);
        if (slot != 0 && static_cast<uint32_t>(row->GetIntProperty(Id)) == slot) return row;
    }
    return nullptr;
}

UIElement* CraftPanel::MakeRow(uint32_t slot) {
    UIElement* const row = CreateElementFromLayout(layout::Popups, RowTemplate);
    UIElement* const icon = IconIn(row);
    if (!icon) return nullptr;
    const auto number = static_cast<int32_t>(slot);
    row->SetIntProperty(Id, number);
    icon->SetIntProperty(Id, number);
    int32_t index = 0;
    // Keeps the rows in the order of their slots: with rows 1 and 3 there, slot 2 goes in at index
    // 1.
    while (index < list->Count() && list->GetItem(index)->GetIntProperty(Id) < number)
        index++;
    (void)list->InsertItemNoLayout(row, index);
    return row;
}

// The 0 for a thing without a slot can go straight to Clear: RowOf finds no row for 0, so Fill
// never enters anything under it.
uint32_t CraftPanel::SlotOf(InstanceID item) const {
    const auto found = std::ranges::find(items, item, &FlatTable<uint32_t, InstanceID>::Entry::value);
    return found == items.end() ? 0 : found->key;
}

void CraftPanel::Drop(InstanceID item) {
    UIElement* const row = list->GetItemUnderCursor();
    const auto slot = row ? static_cast<uint32_t>(row->GetIntProperty(Id)) : 0;
    if (isBusy || slot == 0 || item == InstanceID::Null || SlotOf(item) == slot) return;
    // A thing lies in one slot at most, so it leaves its old one first, and whatever lay in the
    // new one makes room.
    Clear(SlotOf(item));
    Clear(slot);
    Place(*row, slot, item);
}

// The script says what comes of it (OnIngredientPlaced), perhaps at once.
void CraftPanel::Place(UIElement& row, uint32_t slot, InstanceID item) const {
    row.SetState(PendingState);
    if (UIElement* const icon = IconIn(&row)) icon->SetInt64Property(Id, static_cast<uint64_t>(item));
    // Nothing may touch the row after this call. An answer given within it can bring another
    // quantity, and UpdateSlots may then delete the row.
    weenie_call::PlaceIngredient(PlayerWeenie(), recipe.id, slot, item, static_cast<uint32_t>(quantity));
}

void CraftPanel::OnIngredientPlaced(WeenieObject&, uint32_t, uint32_t slot, InstanceID item, uint32_t ofQuantity,
                                    bool isRefused) {
    if (!IsShown()) return;
    // The answer holds for the quantity it names, so that is taken over first. This can add or
    // delete rows, which is why the row is looked up only afterwards.
    if (static_cast<int32_t>(ofQuantity) != quantity) SetQuantity(static_cast<int32_t>(ofQuantity));
    UIElement* const row = RowOf(slot);
    if (!row) return;
    row->SetState(ui_state::Stateless);
    if (!isRefused) Fill(slot, item);
}

void CraftPanel::Fill(uint32_t slot, InstanceID item) {
    WeenieObject* const object = FindObject(item);
    UIElement* const icon = IconIn(RowOf(slot));
    if (!object || !icon) return;
    // Both slots are emptied again, since FillAll and a late answer get here without Drop. It has
    // to come before registering and drawing, because Clear undoes both.
    Clear(SlotOf(item));
    Clear(slot);
    items.Set(slot, item);
    object->Events().Register(game_event::ItemChanged, *this);
    object->Events().Register(game_event::ObjectLeft, *this);
    icon->SetInt64Property(Id, static_cast<uint64_t>(item));
    icon->SetBoolProperty(ui_property::Dragable, !isBusy);
    icon->SetTooltipText(weenie_call::NameOfAmount(object, 1));
    ShowItemPicture(*icon, *object);
}

void CraftPanel::Clear(uint32_t slot) {
    InstanceID item = InstanceID::Null;
    if (!items.Lookup(slot, item)) return;
    items.Erase(slot);
    // The entry is gone by now, whether or not the object can still be found; only the events need
    // the object.
    if (WeenieObject* const object = FindObject(item)) object->Events().UnregisterAll(*this);
    UIElement* const row = RowOf(slot);
    UIElement* const icon = IconIn(row);
    if (!icon) return;
    row->SetState(ui_state::Stateless);
    icon->ReleaseImage();
    icon->ClearTooltipText();
    icon->SetBoolProperty(ui_property::Dragable, false);
    icon->SetInt64Property(Id, 0);
}

void CraftPanel::ClearAll() {
    // Clear erases the entry it is given, so the loop ends. The first one is fetched anew each
    // time because the table has changed.
    while (!items.IsEmpty())
        Clear(items.begin()->key);
}

// What no longer fits leaves its slot.
bool CraftPanel::Fits(uint32_t slot, InstanceID item) {
    const WeenieObject* const player = PlayerWeenie();
    uint32_t fits = 0;
    const bool isWelcome =
        weenie_call::HasItem(player, item) &&
        weenie_call::CheckIngredient(player, recipe.id, slot, item, static_cast<uint32_t>(quantity), fits) != 0;
    // Clears the slot the thing lies in, not the one it was tested for. A mere candidate from
    // FillAll lies in none, and nothing happens.
    if (!isWelcome) Clear(SlotOf(item));
    return isWelcome;
}

void CraftPanel::CheckItem(InstanceID item) {
    if (const uint32_t slot = SlotOf(item)) (void)Fits(slot, item);
}

void CraftPanel::CheckAll() {
    // Goes by slot numbers and not through items, because Fits may erase entries on the way.
    for (uint32_t slot = 1; slot <= MostSlots; slot++) {
        InstanceID item = InstanceID::Null;
        if (items.Lookup(slot, item)) (void)Fits(slot, item);
    }
}

// The first thing that fits goes into the first slot that wants one.
void CraftPanel::FillAll() {
    const WeenieObject* const player = PlayerWeenie();
    if (!player || isBusy) return;
    std::vector<InstanceID> all;
    weenie_call::GetCraftItems(player, all);
    uint32_t asked = 0;  // slots, a bit for each
    for (const InstanceID item : all) {
        if (SlotOf(item) != 0) continue;
        for (int32_t i = 0; i < list->Count(); i++) {
            UIElement* const row = list->GetItem(i);
            const auto slot = static_cast<uint32_t>(row->GetIntProperty(Id));
            // An answer may come later, so items does not yet show what this loop has placed. The
            // asked bits keep a second thing from being sent to the same slot.
            if (asked >> (slot - 1) & 1 || items.Contains(slot) ||
                !weenie_call::WantsIngredient(player, recipe.id, slot) || !Fits(slot, item))
                continue;
            asked |= 1u << (slot - 1);
            Place(*row, slot, item);
            break;
        }
    }
}

// --- what becomes of things -----------------------------------------------------------------------------------------

void CraftPanel::OnEquipmentChanged(WeenieObject&, uint32_t, InstanceID item, uint32_t) {
    // Without a named thing anything may have changed, so every filled slot is checked.
    item == InstanceID::Null ? CheckAll() : CheckItem(item);
}

void CraftPanel::OnInventoryChanged(WeenieObject&, InstanceID, uint32_t, InstanceID item, uint32_t) {
    item == InstanceID::Null ? CheckAll() : CheckItem(item);
}

void CraftPanel::OnItemChanged(WeenieObject& item) {
    CheckItem(item.GetID());
}

void CraftPanel::OnObjectLeft(WeenieObject& source, bool) {
    Clear(SlotOf(source.GetID()));
    // Clear unregisters only when the thing lies in a slot and can be looked up by its id. With
    // the source at hand this ends the registration in either case.
    source.Events().UnregisterAll(*this);
}
