#pragma once

// Sales in a window: a row for each, of which one may be selected. A row shows what is sold, so that it can be dragged
// away, and what it costs; what else there is to say of it, its window adds.

#include "client/qualities/ObjectRecords.h"
#include "client/ui/elements/UIListBox.h"

class SaleList {
public:
    static constexpr UIName Row{"Sale"};

    // Those of a window that has just been made. The button is of use while something is selected.
    void Attach(UIElement* itsList, UIElement* itsButton);
    UIListBox* List() const { return list; }

    // All are told anew. What was selected is selected again, when it is still there.
    void Begin();
    // The row is an element of that name; the source is that of whatever is dragged out of it (DraggedItem.h).
    void Add(UIElement& row, const UIShopSale& sale, uint32_t source);
    void End();

    // Null selects nothing.
    void Select(UIElement* row);
    UIElement* Selected() const { return selected; }
    // The null id when nothing is.
    InstanceID SelectedItem() const { return ItemOf(selected); }

    bool Has(const UIElement* row) const;
    UIElement* FindItem(InstanceID item) const;
    UIElement* FindSource(uint32_t source) const;
    static InstanceID ItemOf(const UIElement* row);

private:
    struct Entry {
        UIElement* row;
        uint32_t source;
    };

    UILink<UIListBox> list;
    UILink<> button, selected;
    std::vector<Entry> entries;  // as long as there is a list
    InstanceID before = InstanceID::Null;
};

void ShowInRow(const UIElement& row, uint32_t part, const StringInfo& text);
// "3", or "2.50".
StringInfo QuantityText(float quantity);
