/*
 * Lets the player offer a thing for sale on consignment: he brings it, types a price and confirms.
 * The SaleBegun event and a drop on the target both end in OnSaleBegun, which replaces the sale
 * and shows it through ShowSale. The add button leads to Propose, which checks the entries and
 * asks, and a yes in OnPopupAnswered sends the sale off. The members item, count and price carry
 * it from step to step.
 */
#include "client/gameui/things/NewSalePanel.h"

#include <algorithm>

#include "client/gameui/common/DraggedItem.h"
#include "client/gameui/common/ItemPicture.h"
#include "client/gameui/things/ConsignmentFee.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"

namespace {

constexpr UIName NewSaleField("NewSaleField"), Target("NewSale"), Price("NewSalePrice");
constexpr uint32_t NewSaleIcon = UIName("NewSaleIcon"), NewSaleDescription = UIName("NewSaleDesc"),
                   AddButton = UIName("AddSaleButton"), NewSaleCloseButton = UIName("NewSaleCloseButton");

// Takes only things that lie in some container; one whose container is Null is refused.
bool IsOwnItem(const UIElement& dragged) {
    return DraggedItem::Of(dragged).container != InstanceID::Null;
}

const WeenieObject* FindThing(InstanceID thing) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetWeenieObject(thing) : nullptr;
}

}  // namespace

NewSalePanel::NewSalePanel(UIController& parent) : ShopWindow(parent, NewSaleField) {
    ListenToPlayer(game_event::CatalogClosed, game_event::ConsignmentsClosed);
    GameEventRegistry::Listen(*this, game_event::SaleBegun, game_event::PopupAnswered, game_event::AmountChosen);
    for (const uint32_t button : {AddButton, NewSaleCloseButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    ListenToElement(Target, ui_message::MouseOver);
    ListenToElement(Target, ui_message::StopDragItem);
}

bool NewSalePanel::Begin() {
    UIElement* const target = Window()->NeedDescendant(Target);
    UIElement* const entry = Window()->NeedDescendant(Price);
    // The window needs both elements, and the price must be a text element, because the digit
    // filter is set on it.
    if (!target || !entry || !entry->AsText()) return false;
    target->SetDragInFilter(IsOwnItem);
    entry->AsText()->SetCharacterFilter(UIText::DigitFilter);
    return true;
}

void NewSalePanel::OnSaleBegun(InstanceID begunItem, uint32_t begunCount) {
    Withdraw();
    item = begunItem;
    count = begunCount;
    ShowSale();
}

void NewSalePanel::ShowSale() {
    SetActive(true);
    // SetActive may leave the window closed, and then there is nothing to fill in.
    if (!IsShown()) return;
    const WeenieObject* const thing = FindThing(item);
    if (UIElement* const icon = Find(NewSaleIcon)) thing ? ShowItemPicture(*icon, *thing) : icon->ReleaseImage();
    ShowText(NewSaleDescription, thing ? NameOf(*thing, count) : LiteralText());
    // Emptied for each new sale, so a price typed for the thing before is not carried over.
    ShowText(Price, LiteralText());
}

void NewSalePanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (!IsShown()) return;
    if (elementId == Target && message == ui_message::MouseOver) {
        const UIElement* const dragged = UIManager::Get()->GetDragged();
        // The target lights up only while an item is dragged over it; data of 0 takes the light
        // away again.
        sender->SetState(data && dragged && DraggedItem::IsItem(*dragged) ? SelectedState : ui_state::Stateless);
    } else if (elementId == Target) {
        if (const UIElement* const accepted = AcceptedDrop(data)) Drop(*accepted);
    } else if (elementId == AddButton) {
        Propose();
    } else {
        // Of the elements listened to in the constructor only the close button is left here.
        SetActive(false);
        weenie_call::LeaveShop(PlayerWeenie());
    }
}

void NewSalePanel::Drop(const UIElement& accepted) {
    const InstanceID brought = DraggedItem::Of(accepted).item;
    const WeenieObject* const thing = FindThing(brought);
    if (!thing) return;
    // Kept apart from item, so the sale on show stays as it is while he is asked how many, and
    // also when he answers 0.
    dropped = brought;
    // A size of 0 counts as 1, and a single thing goes on sale without the question.
    const uint32_t size = std::max(weenie_call::StackSize(thing), 1u);
    if (size == 1) return OnSaleBegun(dropped, 1);
    amount.Ask(InterfaceText("ID_Store_ConsignmentSellStack"), size, InstanceID::Null);
}

void NewSalePanel::OnAmountChosen(uint32_t request, uint32_t chosen) {
    if (amount.IsAnswered(request) && IsShown() && chosen > 0) OnSaleBegun(dropped, chosen);
}

void NewSalePanel::Propose() {
    const WeenieObject* const thing = FindThing(item);
    // Read once and kept, because OnPopupAnswered consigns at this number and does not look at the
    // field again.
    price = TypedNumber(Price);
    if (!thing) return ShowMessage(InterfaceText("ID_Shop_NewSale_Err_NoItem"));
    if (count == 0) return ShowMessage(InterfaceText("ID_Shop_NewSale_Err_NoQuantity"));
    if (price == 0) return ShowMessage(InterfaceText("ID_Shop_NewSale_Err_NoPrice"));
    // A count of 1 takes the singular text, 2 or more the plural; 0 was turned away above. The fee
    // is worked out from the price of one and the count.
    StringInfo text =
        InterfaceText(count == 1 ? "ID_Store_ConsignmentConfirmSellSingular" : "ID_Store_ConsignmentConfirmSellPlural");
    text.SetVariableStringInfo(StringHash("product"), NameOf(*thing, count));
    text.SetVariableUInt(StringHash("cost"), ConsignmentFee(static_cast<float>(price), count));
    text.SetVariableUInt(StringHash("price"), price);
    AskWhether(text);
}

void NewSalePanel::OnPopupAnswered(uint32_t popup, bool isYes) {
    // A no leaves the window open with the sale unchanged, so he can alter the price and propose
    // again.
    if (!IsAnswered(popup) || !IsShown() || !isYes) return;
    if (item != InstanceID::Null && count && price) weenie_call::Consign(PlayerWeenie(), item, count, price);
    SetActive(false);
}
