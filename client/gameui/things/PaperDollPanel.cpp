/*
 * Shows the worn items as icons in slots around a figure of the player and keeps both in step with
 * game events. A location value leads through one table to a slot and a durability element, and
 * the same value is the key of the icon shown there. Equipment events add, remove or mark icons,
 * while item events redraw only the wear. A click on the figure takes several steps: the press
 * asks which part is under the cursor, a later frame gets the answer and stores its location, and
 * a drag then uses that location.
 */
#include "client/gameui/things/PaperDollPanel.h"

#include <algorithm>
#include <utility>

#include "client/gameui/common/Player.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"
#include "core/ids/PartTypes.h"

namespace {

constexpr UIName Viewport("PaperDollViewport");
constexpr uint32_t Meter = UIName("DurabilityMeter"), MeterPosition = UIName("position");

// What has changed about what he wears.
enum DollChange : uint32_t { All = 0x40000001, Worn, TakenOff, Free, Pending };

// Where the parts of a figure are.
constexpr std::pair<uint32_t, uint32_t> Parts[] = {
    {part_type::Boots, 0x10}, {part_type::Hands, 0x20}, {part_type::Head, 0x1},     {part_type::Crest, 0x1},
    {part_type::Beard, 0x1},  {part_type::Shirt, 0x2},  {part_type::Trousers, 0x8},
};

// An item's id can be known here before its object is, so a null result is normal;
// OnObjectAppeared catches up later.
WeenieObject* Find(InstanceID item) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetWeenieObject(item) : nullptr;
}

}  // namespace

// Events search this table by location, drops search it by slot.
struct PaperDollPanel::Place {
    uint32_t location;
    uint32_t slot, durability;
};
// Lookups compare for equality, so a location with two bits set, such as 0x3, matches no row and
// is ignored. The first row also anchors the figure, see PlaceFigure.
const PaperDollPanel::Place PaperDollPanel::Places[] = {
    {0x1, UIName("Head_Slot"), UIName("Head_Durability")},
    {0x2, UIName("Torso_Slot"), UIName("Torso_Durability")},
    {0x4, UIName("Back_Slot"), UIName("Back_Durability")},
    {0x8, UIName("Legs_Slot"), UIName("Legs_Durability")},
    {0x10, UIName("Feet_Slot"), UIName("Feet_Durability")},
    {0x20, UIName("Hands_Slot"), UIName("Hands_Durability")},
    {0x40, UIName("PrimaryHand_Slot"), UIName("PrimaryHand_Durability")},
    {0x80, UIName("SecondaryHand_Slot"), UIName("SecondaryHand_Durability")},
    {0x100, UIName("PrimaryRing_Slot"), UIName("PrimaryRing_Durability")},
    {0x200, UIName("SecondaryRing_Slot"), UIName("SecondaryRing_Durability")},
    {0x400, UIName("Necklace_Slot"), UIName("Necklace_Durability")},
};

PaperDollPanel::PaperDollPanel(UIController& parent)
    : UIPanelController(parent), viewport(dynamic_cast<UIViewport*>(FindElement(layout::Toolbar, Viewport))) {
    // The press starts a pick, the drop puts something on, and NotDragable turns a drag on the
    // figure into a drag of the picked icon.
    for (const uint32_t message : {ui_message::MousePressTop, ui_message::StopDragItem, ui_message::NotDragable})
        ListenToElement(Viewport, message);
    // Each frame places the figure and looks for the answer to a pick.
    ListenToMessage(ui_notice::Frame);
    const auto isItem = [](UIElement& dragged) { return DraggedItem::IsItem(dragged); };
    if (viewport) viewport->SetDragInFilter(isItem);
    for (const Place& each : Places) {
        if (UIElement* const slot = UIManager::Get()->FindElement(each.slot)) slot->SetDragInFilter(isItem);
        ListenToElement(each.slot, ui_message::StopDragItem);
        // Hidden until ShowWear finds an item there that wears off.
        if (UIElement* const wear = UIManager::Get()->FindElement(each.durability)) wear->SetVisible(false);
    }
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    WeenieObject* const weenie = PlayerWeenie();
    // Without a player the slots still take part in dragging, but his events are not registered
    // and neither figure nor icons are built here.
    if (!weenie) return;
    player = weenie->GetID();
    weenie->Events().Register(game_event::EquipmentChanged, *this);
    weenie->Events().Register(game_event::LookChanged, *this);
    weenie->Events().Register(game_event::MountChanged, *this);
    figure.ShowIn(viewport, {.middle = 0.5f, .shown = 1.18f});
    FillItems();
}

PaperDollPanel::~PaperDollPanel() {
    // Icons and figure go before the viewport element is destroyed.
    icons.clear();
    figure.Hide();
    UIElement* own = viewport;
    if (own) DestroyElement(own);
}

void PaperDollPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Asked after the base class has taken the new state, because the viewport does not follow the
    // window by itself.
    if (viewport) viewport->SetVisible(IsShown());
}

// As the window around it is shown or hidden.
void PaperDollPanel::Refresh() {
    // This does not force the viewport open: SetActive takes its visibility from IsShown.
    SetActive(true);
}

// --- the figure -----------------------------------------------------------------------------------------------------

// Beside the first place. The viewport is no part of the window, which is moved where the screen is too low for it.
void PaperDollPanel::PlaceFigure() {
    constexpr int32_t Gap = 2;
    const UIElement* const first = UIManager::Get()->FindElement(Places[0].slot);
    if (!viewport || !first) return;
    const platform::Point corner = first->GetScreenPlace();
    // A first slot at x 100 that is 32 wide puts the left edge at 134, level with the top of the
    // slot.
    viewport->MoveTo(corner.x + first->GetWidth() + Gap, corner.y);
}

void PaperDollPanel::OnLookChanged(WeenieObject& source, const VisualDesc& look) {
    // A look that arrives during a ride is dropped, so the figure keeps the one it had. This
    // relies on the mount event coming before the look that belongs to it.
    if (source.GetID() == player && !keepsLook) figure.SetLook(look);
}

void PaperDollPanel::OnMountChanged(WeenieObject&, bool isMounted) {
    // Only the flag changes; the figure waits for the next look that is let through.
    keepsLook = isMounted;
}

// --- what he wears --------------------------------------------------------------------------------------------------

void PaperDollPanel::FillItems() {
    // Everything is built anew from the full list, so a location missing from it ends up empty.
    icons.clear();
    FlatTable<uint32_t, InstanceID> worn(32);
    weenie_call::GetEquipment(PlayerWeenie(), worn);
    for (const auto& [location, item] : worn)
        AddItem(item, location);
    for (const Place& each : Places)
        ShowWear(each.location);  // also where nothing is any more
}

void PaperDollPanel::AddItem(InstanceID item, uint32_t location) {
    const auto* const place = std::ranges::find(Places, location, &Place::location);
    UIElement* const slot = place == std::end(Places) ? nullptr : UIManager::Get()->FindElement(place->slot);
    if (!slot) return;
    // emplace leaves an existing key alone, so without this the replaced item would stay on show.
    icons.erase(location);
    icons.emplace(location,
                  std::make_unique<ItemIcon>(*slot, DraggedItem{.item = item, .container = player, .isWorn = true}));
    if (WeenieObject* const object = Find(item)) object->Events().Register(game_event::ItemChanged, *this);
    ShowWear(location);
}

void PaperDollPanel::RemoveItem(InstanceID item, uint32_t location) {
    if (WeenieObject* const object = Find(item)) object->Events().Unregister(game_event::ItemChanged, *this);
    const auto found = icons.find(location);
    // When one item replaces another, the new one may be reported before the old one is taken off.
    // Comparing the ids keeps that late message from erasing the new icon.
    if (found == icons.end() || found->second->GetItem() != item) return;
    icons.erase(found);
    ShowWear(location);
}

void PaperDollPanel::ShowWear(uint32_t location) {
    const auto* const place = std::ranges::find(Places, location, &Place::location);
    UIElement* const wear = place == std::end(Places) ? nullptr : UIManager::Get()->FindElement(place->durability);
    if (!wear) return;
    const auto icon = icons.find(location);
    const WeenieObject* const item = icon == icons.end() ? nullptr : Find(icon->second->GetItem());
    const bool wearsOff = weenie_call::WearsOff(item);
    const uint32_t current = wearsOff ? weenie_call::Durability(item) : 0;
    const uint32_t most = wearsOff ? weenie_call::MostDurability(item) : 0;
    StringInfo text = InterfaceText("ID_Inventory_TT_Durability");
    text.SetVariableUInt(StringHash("current"), current);
    text.SetVariableUInt(StringHash("max"), most);
    wear->SetTooltipText(text);
    // The share that is gone: 30 of 40 gives 0.25. The min keeps a value above the maximum at 0
    // instead of below it, and a maximum of 0 skips the division.
    const float lost = most ? 1 - static_cast<float>(std::min(current, most)) / static_cast<float>(most) : 0;
    if (UIElement* const meter = wear->FindDescendantById(Meter)) meter->SetFloatProperty(MeterPosition, lost);
    wear->SetVisible(wearsOff);
}

void PaperDollPanel::OnEquipmentChanged(WeenieObject&, uint32_t kind, InstanceID item, uint32_t location) {
    if (kind == All) return FillItems();
    if (kind == Worn) return AddItem(item, location);
    if (kind == TakenOff) return RemoveItem(item, location);
    // Pending sets the mark, and Free or any unknown kind clears it, but only while the location
    // still holds that very item.
    const auto icon = icons.find(location);
    if (icon != icons.end() && icon->second->GetItem() == item) icon->second->SetPending(kind == Pending);
}

void PaperDollPanel::OnObjectAppeared(InstanceID object) {
    for (const Place& each : Places) {
        const auto icon = icons.find(each.location);
        // The search does not stop at the first hit, so an item shown at two locations is redrawn
        // at both.
        if (icon == icons.end() || icon->second->GetItem() != object) continue;
        if (WeenieObject* const item = Find(object)) item->Events().Register(game_event::ItemChanged, *this);
        ShowWear(each.location);
    }
}

void PaperDollPanel::OnItemChanged(WeenieObject& source) {
    // A change needs the same as an appearance: every place that holds this id shows its wear
    // again.
    OnObjectAppeared(source.GetID());
}

// --- the mouse ------------------------------------------------------------------------------------------------------

void PaperDollPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (message == ui_message::StopDragItem) {
        if (const UIElement* const dropped = AcceptedDrop(data)) Drop(DraggedItem::Of(*dropped), elementId);
    } else if (message == ui_message::NotDragable) {
        // While picked is 0 no icon is found, since icons are stored only under locations of the
        // table, and no drag begins.
        const auto icon = icons.find(picked);
        UIElement* const dragged = icon == icons.end() ? nullptr : icon->second->Icon();
        if (dragged) (void)UIManager::Get()->BeginDrag(dragged, {-dragged->GetWidth() / 2, -dragged->GetHeight() / 2});
    } else if (!isPicking && figure && sender) {
        figure.Point(UIManager::Get()->GetCursorPlace());
        // Further presses are ignored until the answer is there. Clearing picked keeps a drag from
        // taking the item of the previous click.
        isPicking = true;
        picked = 0;
    }
}

void PaperDollPanel::OnMessage(uint32_t, uintptr_t) {
    // Repeated each frame, as the slot beside it can move with the window.
    if (IsShown()) PlaceFigure();
    uint32_t part = 0;
    // Without an answer isPicking stays set, so the next frame asks again.
    if (!isPicking || !figure.FindPointed(part)) return;
    isPicking = false;
    // Several parts can share a location: head, crest and beard all give 0x1.
    const auto* const met = std::ranges::find(Parts, part, &std::pair<uint32_t, uint32_t>::first);
    // If the button was let go before the answer came, nothing is selected and picked stays 0.
    if (met == std::end(Parts) || !UIManager::Get()->IsButtonHeld(action::CLICK_LEFT)) return;
    picked = met->second;
    const auto icon = icons.find(picked);
    if (icon != icons.end()) weenie_call::Select(PlayerWeenie(), icon->second->GetItem());
}

// What comes from elsewhere is taken first, and what he has is put on.
void PaperDollPanel::Drop(const DraggedItem& dropped, uint32_t slot) {
    const WeenieObject* const weenie = PlayerWeenie();
    const WeenieObject* const item = Find(dropped.item);
    if (!item || !weenie || dropped.container == InstanceID::Null) return;
    const auto* const place = std::ranges::find(Places, slot, &Place::slot);
    // A drop on the figure names no slot, so the item's own location decides.
    const uint32_t location = place == std::end(Places) ? weenie_call::WearLocation(item) : place->location;
    if (location == 0) return;
    // Only one of the two calls is made for a drop, so an item from elsewhere is not equipped
    // here.
    if (dropped.container != player) {
        weenie_call::MoveItem(weenie, dropped.item, dropped.container, dropped.place, player, 0, 1);
    } else {
        weenie_call::Equip(weenie, dropped.item, location);
    }
}
