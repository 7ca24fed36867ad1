/*
 * Fills a list box with rows of goods on sale and keeps one of them selected. A refill runs
 * through Begin, an Add for each row, and End. Begin notes the id of the selected item and empties
 * the list, and Add selects the row with that id when it comes back. The entries are plain
 * pointers to rows, so Begin drops them together with the rows.
 */
#include "client/gameui/things/SaleList.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "client/gameui/common/DraggedItem.h"
#include "client/gameui/things/PanelNames.h"
#include "client/ui/UIManager.h"
#include "client/ui/UITexts.h"

namespace {

constexpr uint32_t Item = UIName("ItemID"), SaleListIcon = UIName("ItemIcon"), Product = UIName("ProductDesc"),
                   CostIcon = UIName("CostIcon"), SaleListCost = UIName("CostQuantity"), SoldIcon = UIName("sold_icon"),
                   ProductIcon = UIName("ProductIcon");

// Its layers, or else the one picture that is told. What has been sold is no longer to be seen.
void ShowPicture(UIElement& icon, const UIElement& row, const UIShopSale& sale) {
    const UIElement* const place = row.FindDescendantById(ProductIcon);
    const DataID sold = place ? place->GetDataIdProperty(SoldIcon) : 0;
    // A row without a picture for sold goods goes on showing the ordinary one.
    if (sold && sale.state == SaleState::Sold) {
        icon.SetImage(sold, image_mode::Blend);
    } else if (!sale.icon.IsEmpty() && sale.icon.HasOnlyValidKeys()) {
        icon.SetCompositeImage(sale.icon);
    } else {
        icon.SetImage(sale.image, image_mode::Blend);
    }
}

}  // namespace

void ShowInRow(const UIElement& row, uint32_t part, const StringInfo& text) {
    if (UIElement* const found = row.FindDescendantById(part)) found->SetText(text);
}

StringInfo QuantityText(float quantity) {
    StringInfo text = InterfaceText("ID_Store_Quantity");
    const double number = quantity;
    if (number == std::floor(number)) {
        // 3 is shown as a whole number, while 2.5 takes the other branch. The clamp keeps the
        // conversion defined, as a float can exceed what 64 bits hold; infinity also counts as
        // whole here.
        text.SetVariableInt64(StringHash("quantity"), static_cast<int64_t>(std::clamp(number, -1e15, 1e15)));
    } else {
        text.SetVariableFloat(StringHash("quantity"), number, 2);
    }
    return text;
}

void SaleList::Attach(UIElement* itsList, UIElement* itsButton) {
    list = itsList ? itsList->AsListBox() : nullptr;
    // Set before Select, which ghosts the new button because nothing is selected yet.
    button = itsButton;
    entries.clear();
    Select(nullptr);
}

void SaleList::Begin() {
    // The id is stored in the row, so it has to be read before the rows are gone.
    before = SelectedItem();
    Select(nullptr);
    entries.clear();
    if (list) list->Flush();
}

void SaleList::Add(UIElement& row, const UIShopSale& sale, uint32_t source) {
    // A row that the list refuses is not recorded, so Has and the searches do not know it.
    if (!list || !list->AddItemNoLayout(&row)) return;
    entries.push_back({&row, source});
    row.SetInt64Property(Item, static_cast<uint64_t>(sale.object));
    if (UIElement* const icon = row.FindDescendantById(SaleListIcon)) {
        ShowPicture(*icon, row, sale);
        icon->SetTooltipText(sale.name);
        // These properties tell whoever receives the dragged icon which item it stands for and
        // from which source it comes.
        icon->SetIntProperty(shortcut_property::Kind, static_cast<int32_t>(shortcut_kind::Item));
        icon->SetInt64Property(shortcut_property::Data, static_cast<uint64_t>(sale.object));
        icon->SetIntProperty(shortcut_property::Source, static_cast<int32_t>(source));
        icon->SetBoolProperty(ui_property::Dragable, true);
    }
    ShowInRow(row, Product, sale.name);
    UIElement* const coin = row.FindDescendantById(CostIcon);
    if (coin && sale.costIcon) {
        coin->SetImage(sale.costIcon, image_mode::Blend);
        coin->SetTooltipText(sale.description);
    }
    ShowInRow(row, SaleListCost, QuantityText(sale.cost));
    // Without the check for Null, a sale that has no object would be selected whenever nothing was
    // selected before.
    if (before != InstanceID::Null && sale.object == before) Select(&row);
}

void SaleList::End() {
    // Needed after the last Add, which puts rows in without layout.
    if (list) list->EndBatch();
}

void SaleList::Select(UIElement* row) {
    if (selected) selected->SetState(ui_state::Stateless);
    selected = row;
    if (selected) selected->SetState(SelectedState);
    // The button is usable only while a row is selected; passing null clears both.
    if (button) button->SetBoolProperty(ui_property::Ghosted, !selected);
}

bool SaleList::Has(const UIElement* row) const {
    // Compares addresses without reading the row.
    return row && std::ranges::find(entries, row, &Entry::row) != entries.end();
}

UIElement* SaleList::FindItem(InstanceID item) const {
    // Goes by the id stored in each row; if two rows offer the same item, the first one is found.
    const auto found = std::ranges::find(entries, item, [](const Entry& each) { return ItemOf(each.row); });
    return found == entries.end() ? nullptr : found->row;
}

UIElement* SaleList::FindSource(uint32_t source) const {
    const auto found = std::ranges::find(entries, source, &Entry::source);
    return found == entries.end() ? nullptr : found->row;
}

InstanceID SaleList::ItemOf(const UIElement* row) {
    return row ? InstanceID{row->GetInt64Property(Item)} : InstanceID::Null;
}
