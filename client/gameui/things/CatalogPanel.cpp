/*
 * Lists stores, one row for each, and lets the player pick one to enter. Opening rebuilds the list
 * from what the event brings, but carries over the scroll position and the picked store.
 * `selected` links the pressed field of the chosen row, and a property of that field holds the
 * store's id, which Enter reads back. Closing goes by way of an event: the close button fires it
 * on the player, and OnCatalogClosed puts the window away.
 */
#include "client/gameui/things/CatalogPanel.h"

#include "client/gameui/things/PanelNames.h"
#include "client/gameui/things/SaleList.h"
#include "client/glue/calls/TradeCalls.h"
#include "client/qualities/records/Adaptors.h"
#include "client/ui/UITexts.h"
#include "core/ids/Actions.h"

namespace {

constexpr UIName Catalog("Catalog"), Store("StoreElement");
constexpr uint32_t CatalogHeader = UIName("StoreHeader"), StoreList = UIName("StoreList"), Icon = UIName("StoreIcon"),
                   CatalogName = UIName("StoreName"), Size = UIName("StoreSize"),
                   CatalogField = UIName("SelectionField"), StoreId = UIName("StoreID"),
                   EnterButton = UIName("EnterStoreButton"), ConsignmentButton = UIName("ConsignmentButton"),
                   CatalogCloseButton = UIName("CatalogCloseButton");

uint32_t StoreOf(const UIElement* field) {
    // 0 stands for no store, so that Add then has nothing to select again.
    return field ? static_cast<uint32_t>(field->GetIntProperty(StoreId)) : 0;
}

}  // namespace

CatalogPanel::CatalogPanel(UIController& parent) : ShopWindow(parent, Catalog) {
    ListenToPlayer(game_event::CatalogOpened, game_event::CatalogClosed);
    for (const uint32_t button : {EnterButton, ConsignmentButton, CatalogCloseButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    ListenToElement(CatalogField, ui_message::MousePress);
}

CatalogPanel::~CatalogPanel() {
    weenie_call::LeaveCatalog(PlayerWeenie());
}

UIListBox* CatalogPanel::List() const {
    UIElement* const list = Find(StoreList);
    return list ? list->AsListBox() : nullptr;
}

void CatalogPanel::OnCatalogOpened(WeenieObject&, const StringInfo& header, const std::vector<UIShop>& shops) {
    SetActive(true);
    UIListBox* const list = List();
    if (!list) return;
    ShowText(CatalogHeader, header);
    // The id and the top row have to be read before Flush takes the old rows away.
    const uint32_t before = StoreOf(selected);
    const int32_t top = list->GetTopRow();
    // Takes the mark off the old field while its row is still there. The enter button stays grey
    // until Add meets the same store among the new rows; if that store is gone, nothing is
    // selected.
    Select(nullptr);
    list->Flush();
    for (const UIShop& shop : shops)
        Add(*list, shop, before);
    list->EndBatch();
    // The view is set by height, not by rows: top row 3 with rows 40 high gives 120. An empty list
    // has no row to measure and gives 0.
    const int32_t rowHeight = list->Count() > 0 ? list->GetItem(0)->GetHeight() : 0;
    (void)list->SetIntProperty(ui_list::View[1], top * rowHeight);
}

void CatalogPanel::Add(UIListBox& list, const UIShop& shop, uint32_t selectedBefore) {
    UIElement* const row = MakeElement(Store);
    if (!row || !list.AddItemNoLayout(row)) return;
    UIElement* const icon = row->FindDescendantById(Icon);
    if (icon && shop.picture) {
        icon->SetImage(shop.picture, image_mode::Blend);
        icon->SetTooltipText(shop.description);
    }
    ShowInRow(*row, CatalogName, shop.name);
    if (shop.saleCount > 0) {
        PString size;
        size.Format("%u", shop.saleCount);
        ShowInRow(*row, Size, LiteralText(size.ToWide()));
    }
    UIElement* const field = row->FindDescendantById(CatalogField);
    if (!field) return;
    field->SetIntProperty(StoreId, static_cast<int32_t>(shop.id));
    if (selectedBefore && shop.id == selectedBefore) Select(field);
}

void CatalogPanel::Select(UIElement* field) {
    if (selected) selected->SetState(ui_state::Stateless);
    selected = field;
    if (selected) selected->SetState(SelectedState);
    SetGhosted(EnterButton, !selected);
}

void CatalogPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t data) {
    if (!IsShown()) return;
    WeenieObject* const player = PlayerWeenie();
    switch (elementId) {
        case CatalogField: return Press(*sender, static_cast<uint32_t>(data));
        case EnterButton: return Enter();
        case ConsignmentButton: return void(weenie_call::EnterConsignments(player));
        default:
            weenie_call::LeaveCatalog(player);
            // This window hears the event itself and closes in OnCatalogClosed. The consignment
            // window listens for it too and closes along with it.
            if (player) player->Events().Fire(game_event::CatalogClosed, *player);
    }
}

void CatalogPanel::Press(UIElement& field, uint32_t action) {
    const bool isDouble = action == action::DOUBLE_CLICK_LEFT || action == action::DOUBLE_CLICK_RIGHT;
    if (!isDouble && action != action::CLICK_LEFT && action != action::CLICK_RIGHT) return;
    // Selecting comes before entering, since Enter takes the store from `selected` and does
    // nothing without one.
    Select(&field);
    if (isDouble) Enter();
}

void CatalogPanel::Enter() const {
    if (selected) weenie_call::EnterShop(PlayerWeenie(), StoreOf(selected));
}

void CatalogPanel::OnCatalogClosed(WeenieObject&) {
    if (IsShown()) Select(nullptr);
    SetActive(false);
    if (UIListBox* const list = List()) list->Flush();
}
