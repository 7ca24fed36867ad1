#pragma once

// A list with columns that sorts itself. Each row is an object that the control carries as the row's data, so a row is
// known by it wherever sorting has put it.

#include <unordered_map>

#include "launcher/winlib/TControl.h"
#include "launcher/winlib/TDynamicArray.h"
#include "platform/win/controls/ListControls.h"

namespace launcher {

struct TListCell {
    std::u16string text{};
    uintptr_t values[2]{};  // the program's own
};

struct TListRow {
    TDynamicArray<TListCell> cells{4, 4};
    uintptr_t data = 0;  // what the program calls the row by
};

class TListView : public TControl {
public:
    enum class Order : uint8_t { None = 0, Ascending = 1, Descending = 2 };
    static constexpr int32_t NoRow = platform::list_view::NoRow;

    TListView(TWin* parent, int32_t id, TWinApp* app = nullptr);
    ~TListView() override;

    const char* GetClassName() const override { return platform::list_view::Class; }
    void SyncFont() override;
    bool OnReflectedNotify(platform::NotifyHeader& header, intptr_t& result) override;
    bool HandleMessage(TWinMessage& message) override;

    // The lists are the program's. Without an image for an order the header shows an arrow.
    void SetImages(const TGdiObject& small, const TGdiObject& states);
    void SetHeaderImages(const TGdiObject& images, int32_t ascending, int32_t descending);
    void SetExtendedStyle(uint32_t style);
    platform::Window Header() const;

    // A width below 0 fits the title, with so many pixels more and room for an image.
    int32_t InsertColumn(int32_t index, std::u16string_view text, int32_t width = -1, uint32_t format = 0);
    void SetColumnWidth(int32_t column, int32_t width);
    int32_t ColumnCount() const { return columnCount; }

    // Answers where the row has come to lie.
    int32_t InsertItem(std::u16string_view text, int32_t image = platform::header::Item::NoImage, uint32_t state = 0,
                       uintptr_t data = 0);
    // Answers where the row lies now, which sorting may have changed; NoRow when there is no such cell.
    int32_t SetItemText(int32_t row, int32_t column, std::u16string_view text);
    void DeleteItem(int32_t row);
    void DeleteAllItems();
    int32_t Count() const { return static_cast<int32_t>(hwnd.Send(platform::list_view::GetCount)); }
    // Null when there is none.
    TListRow* Row(int32_t row) const;
    int32_t FindData(uintptr_t data) const;
    uintptr_t DataOf(int32_t row) const { return Row(row) ? Row(row)->data : 0; }

    // Below 0 clears the selection.
    bool SelectRow(int32_t row);
    int32_t SelectedRow() const;
    bool GetSubItemRect(int32_t row, int32_t column, platform::PixelRect& out) const;
    bool EditLabel(int32_t row);

    void SortBy(int32_t column, Order newOrder);
    int32_t SortColumn() const { return sortColumn; }
    Order SortOrder() const { return order; }

    // Below 0 when the first cell comes before the second.
    virtual int CompareCells(int32_t column, const TListCell& first, const TListCell& second) const;
    virtual void OnItemChanged(int32_t /*row*/, uint32_t /*newState*/, uint32_t /*oldState*/) {}
    virtual void OnItemActivated(int32_t /*row*/) {}

private:
    int Compare(const TListRow& first, const TListRow& second) const;
    int32_t PlaceFor(const TListRow& row) const;
    void Sort();
    void ShowOrder();

    std::unordered_map<const TListRow*, std::unique_ptr<TListRow>> rows;
    int32_t columnCount = 0;
    int32_t sortColumn = 0;
    Order order = Order::None;
    TGdiObject smallImages, stateImages, headerImages;
    int32_t orderImages[2] = {platform::header::Item::NoImage, platform::header::Item::NoImage};
    uint32_t extendedStyle = 0;
};

}  // namespace launcher
