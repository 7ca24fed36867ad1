#include "launcher/winlib/TListView.h"

#include <utility>

#include "platform/Text.h"
#include "platform/win/Keys.h"

namespace launcher {

namespace list_view = platform::list_view;
namespace header = platform::header;

TListView::TListView(TWin* parent, int32_t id, TWinApp* app) : TControl(parent, id, app) {
    platform::UseListControls();
    params.style |= list_view::Report | platform::style::TabStop;
}

TListView::~TListView() = default;

// The control would sort once, as rows come; this object does it from then on.
void TListView::SyncFont() {
    TControl::SyncFont();
    const uint32_t style = GetStyle();
    if (style & list_view::SortAscending) order = Order::Ascending;
    if (style & list_view::SortDescending) order = Order::Descending;
    uint32_t taken = list_view::SortAscending | list_view::SortDescending;
    if (style & list_view::Report) taken |= list_view::NoScroll;
    if (style & taken) SetStyle(style & ~taken);
    SetImages(smallImages, stateImages);
    SetHeaderImages(headerImages, orderImages[0], orderImages[1]);
    SetExtendedStyle(extendedStyle);
}

void TListView::SetImages(const TGdiObject& small, const TGdiObject& states) {
    smallImages = small;
    stateImages = states;
    if (!hwnd) return;
    hwnd.Send(list_view::SetImages, 1, static_cast<intptr_t>(small.Handle().number));
    hwnd.Send(list_view::SetImages, 2, static_cast<intptr_t>(states.Handle().number));
}

void TListView::SetHeaderImages(const TGdiObject& images, int32_t ascending, int32_t descending) {
    headerImages = images;
    orderImages[0] = ascending;
    orderImages[1] = descending;
    Header().Send(header::SetImages, 0, static_cast<intptr_t>(images.Handle().number));
    ShowOrder();
}

void TListView::SetExtendedStyle(uint32_t style) {
    extendedStyle = style;
    hwnd.Send(list_view::SetExtendedStyle, 0, static_cast<intptr_t>(style));
}

platform::Window TListView::Header() const {
    return platform::Window(static_cast<uintptr_t>(hwnd.Send(list_view::GetHeader)));
}

// Columns

int32_t TListView::InsertColumn(int32_t index, std::u16string_view text, int32_t width, uint32_t format) {
    header::Item item{.text = std::u16string(text), .width = width, .format = index == 0 ? 0 : format};
    if (width < 0) {
        platform::Canvas measure;
        measure.Select(hwnd.Font());
        item.width = measure.TextExtent(text).width + measure.TextExtent(u"   ").width - width;
        item.width += platform::IconSize(platform::IconOfList(headerImages.Handle(), 0)).width;
    }
    const auto place = static_cast<int32_t>(
        hwnd.Send(list_view::InsertColumn, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(&item)));
    for (const auto& [key, row] : rows)
        row->cells.InsertAt(std::min(static_cast<size_t>(place), row->cells.Count()), {});
    if (columnCount++ > 0 && place <= sortColumn) ++sortColumn;
    // The first column begins at the left, also when it was another before.
    header::Item first;
    if (Header().Send(header::GetItem, 0, reinterpret_cast<intptr_t>(&first)) && (first.format & header::AlignMask)) {
        first.format &= ~header::AlignMask;
        Header().Send(header::SetItem, 0, reinterpret_cast<intptr_t>(&first));
    }
    ShowOrder();
    return place;
}

void TListView::SetColumnWidth(int32_t column, int32_t width) {
    hwnd.Send(list_view::SetColumnWidth, static_cast<uintptr_t>(column), width);
}

void TListView::ShowOrder() {
    for (int32_t column = 0; column < columnCount; ++column) {
        header::Item item;
        Header().Send(header::GetItem, static_cast<uintptr_t>(column), reinterpret_cast<intptr_t>(&item));
        const bool isSorted = column == sortColumn && order != Order::None;
        const int32_t image = orderImages[order == Order::Descending];
        item.format &= ~(header::SortedUp | header::SortedDown | header::ImageOnRight);
        item.image = header::Item::NoImage;
        if (isSorted && image != header::Item::NoImage) {
            item.image = image;
            item.format |= header::ImageOnRight;
        } else if (isSorted) {
            item.format |= order == Order::Ascending ? header::SortedUp : header::SortedDown;
        }
        Header().Send(header::SetItem, static_cast<uintptr_t>(column), reinterpret_cast<intptr_t>(&item));
    }
}

// Rows

TListRow* TListView::Row(int32_t row) const {
    list_view::Item item{.row = row};
    const bool isThere = hwnd.Send(list_view::GetItem, 0, reinterpret_cast<intptr_t>(&item)) != 0;
    return isThere ? reinterpret_cast<TListRow*>(item.data) : nullptr;
}

int32_t TListView::FindData(uintptr_t data) const {
    const int32_t count = Count();
    for (int32_t row = 0; row < count; ++row) {
        if (DataOf(row) == data) return row;
    }
    return NoRow;
}

// Where the row belongs among those that are sorted already; behind its equals.
int32_t TListView::PlaceFor(const TListRow& row) const {
    int32_t first = 0, last = Count();
    while (order != Order::None && first < last) {
        const int32_t middle = first + (last - first) / 2;
        if (Compare(row, *Row(middle)) < 0) {
            last = middle;
        } else {
            first = middle + 1;
        }
    }
    return last;
}

int32_t TListView::InsertItem(std::u16string_view text, int32_t image, uint32_t state, uintptr_t data) {
    auto row = std::make_unique<TListRow>();
    for (int32_t i = 0; i < std::max(1, columnCount); ++i)
        row->cells.Add({});
    row->cells[0].text = text;
    row->data = data;
    using Item = list_view::Item;
    const Item item{.fields = Item::Text | Item::Image | Item::Data | Item::StateBits,
                    .row = PlaceFor(*row),
                    .state = state,
                    .text = list_view::TextOnDemand,
                    .image = image,
                    .data = reinterpret_cast<uintptr_t>(row.get())};
    rows.emplace(row.get(), std::move(row));
    return static_cast<int32_t>(hwnd.Send(list_view::InsertItem, 0, reinterpret_cast<intptr_t>(&item)));
}

int32_t TListView::SetItemText(int32_t row, int32_t column, std::u16string_view text) {
    TListRow* const changed = Row(row);
    if (!changed || column < 0 || static_cast<size_t>(column) >= changed->cells.Count()) return NoRow;
    changed->cells[static_cast<size_t>(column)].text = text;
    hwnd.Send(list_view::RedrawItems, static_cast<uintptr_t>(row), row);
    if (column != sortColumn || order == Order::None) return row;
    Sort();
    return static_cast<int32_t>(
        hwnd.Send(list_view::FindData, static_cast<uintptr_t>(NoRow), reinterpret_cast<intptr_t>(changed)));
}

void TListView::DeleteItem(int32_t row) {
    hwnd.Send(list_view::DeleteItem, static_cast<uintptr_t>(row));
}

void TListView::DeleteAllItems() {
    hwnd.Send(list_view::DeleteAll);
    rows.clear();
}

bool TListView::SelectRow(int32_t row) {
    using namespace list_view;
    const list_view::Item item{.state = row < 0 ? 0u : Selected | Focused,
                               .stateMask = row < 0 ? uint32_t{Selected} : StateMask};
    const bool isDone = hwnd.Send(SetItemState, static_cast<uintptr_t>(row), reinterpret_cast<intptr_t>(&item)) != 0;
    if (isDone && row >= 0) hwnd.Send(EnsureVisible, static_cast<uintptr_t>(row));
    return isDone;
}

int32_t TListView::SelectedRow() const {
    return static_cast<int32_t>(hwnd.Send(list_view::GetNext, static_cast<uintptr_t>(-1), list_view::Selected));
}

bool TListView::GetSubItemRect(int32_t row, int32_t column, platform::PixelRect& out) const {
    list_view::SubItem item{row, column, {}};
    if (!hwnd.Send(list_view::GetSubItemRect, 0, reinterpret_cast<intptr_t>(&item))) return false;
    out = item.rect;
    return true;
}

bool TListView::EditLabel(int32_t row) {
    hwnd.Focus();
    return hwnd.Send(list_view::EditLabel, static_cast<uintptr_t>(row)) != 0;
}

// Sorting

int TListView::CompareCells(int32_t, const TListCell& first, const TListCell& second) const {
    return platform::CompareNoCase(first.text.c_str(), second.text.c_str());
}

int TListView::Compare(const TListRow& first, const TListRow& second) const {
    const auto column = static_cast<size_t>(sortColumn);
    if (column >= first.cells.Count() || column >= second.cells.Count()) return 0;
    const int result = CompareCells(sortColumn, first.cells[column], second.cells[column]);
    return order == Order::Descending ? -result : result;
}

void TListView::Sort() {
    if (order == Order::None) return;
    const list_view::Comparison compare = [](uintptr_t first, uintptr_t second, uintptr_t list) {
        return reinterpret_cast<const TListView*>(list)->Compare(*reinterpret_cast<const TListRow*>(first),
                                                                 *reinterpret_cast<const TListRow*>(second));
    };
    hwnd.Send(list_view::Sort, reinterpret_cast<uintptr_t>(this), reinterpret_cast<intptr_t>(compare));
}

void TListView::SortBy(int32_t column, Order newOrder) {
    sortColumn = column;
    order = newOrder;
    ShowOrder();
    Sort();
}

// Messages

bool TListView::OnReflectedNotify(platform::NotifyHeader& notice, intptr_t& result) {
    result = 0;
    const auto& told = static_cast<const list_view::Notice&>(notice);
    switch (notice.code) {
        case list_view::TextWanted: {
            list_view::Item& item = static_cast<list_view::TextNotice&>(notice).item;
            const auto* const row = reinterpret_cast<const TListRow*>(item.data);
            const auto column = static_cast<size_t>(item.column);
            item.text = row && column < row->cells.Count() ? row->cells[column].text.c_str() : u"";
            return true;
        }
        case list_view::LabelEdited: {
            const list_view::Item& item = static_cast<const list_view::TextNotice&>(notice).item;
            result = item.text && SetItemText(item.row, 0, item.text) != NoRow;
            return true;
        }
        case list_view::ItemDeleted: rows.erase(reinterpret_cast<const TListRow*>(told.data)); return true;
        case list_view::ItemChanged: OnItemChanged(told.row, told.newState, told.oldState); return true;
        case list_view::ItemActivated: OnItemActivated(told.row); return true;
        case list_view::ColumnClicked: {
            const bool flips = told.column == sortColumn && order == Order::Ascending;
            SortBy(told.column, flips ? Order::Descending : Order::Ascending);
            return true;
        }
        default: return false;
    }
}

bool TListView::HandleMessage(TWinMessage& record) {
    const bool isF2 = record.message == platform::message::KeyDown && record.wParam == platform::key::F2;
    if (isF2 && (GetStyle() & list_view::EditLabels) && SelectedRow() != NoRow) return EditLabel(SelectedRow());
    return TControl::HandleMessage(record);
}

}  // namespace launcher
