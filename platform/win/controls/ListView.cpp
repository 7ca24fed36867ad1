// A list of rows with cells, under a header of its own. Rows are objects that stay while sorting moves them, so that
// selection, focus and data go with them.

#include <algorithm>

#include "platform/Text.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/Theme.h"
#include "platform/win/controls/ListClasses.h"
#include "platform/win/controls/ListControls.h"

namespace platform {

namespace {

using namespace list_view;

constexpr uint32_t ListViewType = 102;             // in DrawItemInfo
constexpr uint32_t TypingPause = 1000;             // milliseconds after which a new word is looked for
constexpr const char* LabelProperty = "label of";  // on the edit field: the procedure that it had

// A row is held by pointer from several fields, so its address is its identity. The cells may be
// fewer than the columns; TextOf gives an empty text for those that are not there. The state holds
// the selection and focus bits and, from bit 12 up, the number of a state image.
struct Row {
    std::vector<std::u16string> cells;
    bool isOnDemand = false;  // the parent has the texts
    int32_t image = header::Item::NoImage;
    uint32_t state = 0;
    uintptr_t data = 0;
};

// Declared ahead because EditLabel installs it, while its body needs the finished ListView.
intptr_t LabelProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);

// Handle offers each message in turn to the font, item, column and input handlers, and then to its
// own switch. State bits change only in SetState, which keeps the count and the focus right and
// tells the parent; positions change only in ScrollTo, which keeps them in range and sets the
// bars. The parent runs inside each notice and may change the rows meanwhile, so code that goes on
// after one has to look its row up again.
class ListView : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    bool HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleColumns(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam);

    // True if one or more of the bits are set, so a mask of two styles asks for either of them.
    bool Is(uint32_t bits) const { return Style() & bits; }
    bool HasColumns() const { return Is(Report); }
    int32_t Count() const { return static_cast<int32_t>(rows.size()); }
    bool HasRow(intptr_t row) const { return row >= 0 && row < Count(); }
    Row& At(int32_t row) { return *rows[static_cast<size_t>(row)]; }
    int32_t PlaceOf(const Row* wanted) const;
    // Without columns the list counts as one column over the full width, so painting and SetItem
    // need no case of their own. With columns it can be 0, until the first one is inserted.
    int32_t ColumnCount() const { return HasColumns() ? static_cast<int32_t>(titles.Send(header::GetCount)) : 1; }
    PixelRect ColumnRect(int32_t column) const;

    int32_t FirstTop() const { return titles.PlaceRect().Height(); }
    // Counts whole rows only, and at least 1. With a client height of 210, titles of 24 and rows
    // of 22 it is 186 / 22 = 8; Paint adds one for the row that is cut off. It needs a rowHeight
    // above 0, which Arrange sees to.
    int32_t RowsPerPage() const { return std::max(1, (window.ClientRect().Height() - FirstTop()) / rowHeight); }
    PixelRect RowRect(int32_t row) const;
    int32_t RowAt(Point point) const;
    void Arrange();
    void ScrollTo(int32_t row, int32_t x);
    void Show(int32_t row);
    void Redraw(int32_t row) const { window.Invalidate(RowRect(row)); }

    std::u16string_view TextOf(int32_t row, int32_t column);
    intptr_t Insert(const Item& item);
    intptr_t SetItem(const Item& item);
    intptr_t GetItem(Item& item);
    bool Remove(int32_t row);
    void RemoveAll();

    intptr_t Tell(NotifyHeader& notice, int32_t code) const;
    void SetState(int32_t row, uint32_t state, uint32_t mask);
    void SelectOnly(int32_t row);
    void SelectByUser(int32_t row);
    void Activate();
    bool PressKey(uint32_t pressed);
    bool PressKeyOnTitles(uint32_t pressed);
    void MarkTitle(int32_t column);
    void FindTyped(char16_t unit);
    void ClickTitle(int32_t column);

    Window EditLabel(int32_t row);

    void Paint(uintptr_t given);
    void PaintRow(Canvas& canvas, int32_t row);

    // Each row has an allocation of its own, so inserting, erasing others and sorting move only
    // the pointers. focus, anchor and labelRow point at these objects and have to be cleared
    // before their row is erased.
    std::vector<std::unique_ptr<Row>> rows;
    Window titles;
    DrawHandle images, stateImages;
    uint32_t extendedStyle = 0;
    Color backColor = NoColor;  // the system's
    Color textColor = NoColor;
    int32_t rowHeight = 1;
    int32_t topRow = 0;
    int32_t scrollX = 0;
    // Changed only in SetState, by the difference that each change of a row makes. SelectOnly
    // relies on it to stop its search early.
    int32_t selectedCount = 0;
    // The one row with the Focused bit, or null. SetState sets and clears it together with that
    // bit.
    const Row* focus = nullptr;
    const Row* anchor = nullptr;  // from which Shift selects
    // A place and not a pointer, so it doesn't follow its row; Remove resets it.
    int32_t hot = NoRow;
    // The title that the keyboard is on, or -1 while the keys work on the rows.
    int32_t markedTitle = -1;
    std::u16string typed;
    uint32_t typedAt = 0;

public:
    // Public, with the two members below, because LabelProc is a free function that compares the
    // field and ends the edit.
    Window label;  // while one is edited
    const Row* labelRow = nullptr;
    void EndLabel(bool accept);
};

// Compares addresses and does not look into the wanted row, so it can be asked about a row that
// may have been removed during a notice. Null gives NoRow. The search runs through all rows.
int32_t ListView::PlaceOf(const Row* wanted) const {
    const auto found = std::find_if(rows.begin(), rows.end(), [&](const auto& row) { return row.get() == wanted; });
    return wanted && found != rows.end() ? static_cast<int32_t>(found - rows.begin()) : NoRow;
}

// Places

PixelRect ListView::ColumnRect(int32_t column) const {
    // This is the answer when there are no columns; otherwise the header writes the place of its
    // title over it.
    PixelRect rect = window.ClientRect();
    if (HasColumns())
        titles.Send(header::GetItemRect, static_cast<uintptr_t>(column), reinterpret_cast<intptr_t>(&rect));
    return rect;
}

// Takes places outside the list too: Paint asks for the one after the last row. The product is
// made in 64 bits, because row 200,000,000 at a height of 22 lies at 4,400,000,000, beyond
// int32_t. The result is then held to one row above or below the window, where it is out of sight
// but still fits.
PixelRect ListView::RowRect(int32_t row) const {
    const PixelRect area = window.ClientRect();
    const int64_t top = FirstTop() + (int64_t{row} - topRow) * rowHeight;
    const auto shown = static_cast<int32_t>(std::clamp<int64_t>(top, -rowHeight, int64_t{area.bottom} + rowHeight));
    return {area.left, shown, area.right, shown + rowHeight};
}

// With titles of 24, rows of 22 and topRow 5, a point at y = 70 gives 5 + 46 / 22 = 7. Points on
// the titles are turned away first, since a small negative distance would divide to 0 and hit the
// top row.
int32_t ListView::RowAt(Point point) const {
    if (!window.ClientRect().Contains(point) || point.y < FirstTop()) return NoRow;
    const int32_t row = topRow + (point.y - FirstTop()) / rowHeight;
    return HasRow(row) ? row : NoRow;
}

// The order matters: the row height comes first and the titles second, because ScrollTo works out
// the page from both. It has to run again whenever the font or the size of the window changes.
void ListView::Arrange() {
    Canvas measure;
    measure.Select(UsedFont());
    rowHeight = measure.Metrics().height + theme::Scaled(8);
    // The parent is offered the height that follows from the font and may put in its own. The
    // lower limit of 1 keeps RowsPerPage and RowAt from dividing by 0.
    if (Is(OwnerDrawFixed)) {
        MeasureItemInfo info{ListViewType, window.Id(), 0, 0, rowHeight, 0};
        window.Parent().Send(message::MeasureItem, static_cast<uintptr_t>(window.Id()),
                             reinterpret_cast<intptr_t>(&info));
        rowHeight = std::max(1, info.itemHeight);
    }
    if (HasColumns()) {
        PixelRect place = window.ClientRect();
        titles.Send(header::GetLayout, 0, reinterpret_cast<intptr_t>(&place));
        // The titles stay as a window without height, because they still hold the columns and
        // their widths. FirstTop then becomes 0.
        if (Is(NoHeader)) place.bottom = place.top;
        titles.Place(place);
    }
    ScrollTo(topRow, scrollX);
    window.Invalidate();
}

// Also called with the present position after rows, columns or sizes have changed, to bring the
// position back into range and the bars up to date.
void ListView::ScrollTo(int32_t row, int32_t x) {
    const int32_t columns = ColumnCount();
    // The titles are shifted left by scrollX, so it is added back: a last column that ends at 350
    // while scrolled by 50 makes a width of 400. Without columns the width is 0, which hides the
    // horizontal bar and holds scrollX at 0.
    const int32_t width = HasColumns() && columns > 0 ? ColumnRect(columns - 1).right + scrollX : 0;
    // A bar takes room, which may make the other one needed.
    for (int round = 0; round < 2 && !Is(NoScroll); ++round) {
        window.ShowScrollBar(ScrollBarKind::Horizontal, width > window.ClientRect().Width());
        window.ShowScrollBar(ScrollBarKind::Vertical, Count() > RowsPerPage());
    }
    // Measured after the bars are shown or hidden, as they change the client area.
    const int32_t room = window.ClientRect().Width();
    // The last page stays full: 100 rows with 8 to a page scroll to row 92 at most. If all rows
    // fit, the upper limit is 0.
    const int32_t newTop = std::clamp(row, 0, std::max(0, Count() - RowsPerPage()));
    const int32_t newX = std::clamp(x, 0, std::max(0, width - room));
    if (newX != scrollX) titles.Send(header::SetScroll, static_cast<uintptr_t>(newX));
    // The edit field stands at a fixed place over its row, so a move ends the edit and keeps what
    // was typed.
    if (newTop != topRow || newX != scrollX) {
        window.Invalidate();
        EndLabel(true);
    }
    topRow = newTop;
    scrollX = newX;
    // The range ends at the last row and the page is given apart, so the thumb of 100 rows with a
    // page of 8 stops at 92, the same limit as above.
    window.SetScrollInfo(ScrollBarKind::Vertical, {0, std::max(0, Count() - 1), RowsPerPage(), topRow});
    window.SetScrollInfo(ScrollBarKind::Horizontal, {0, std::max(0, width - 1), std::max(1, room), scrollX});
}

// Scrolls no further than needed. A row above becomes the top one; a row below becomes the last
// whole one, so row 20 with a page of 8 gives a top row of 13. A row in view moves nothing.
void ListView::Show(int32_t row) {
    if (row < topRow) ScrollTo(row, scrollX);
    if (row >= topRow + RowsPerPage()) ScrollTo(row - RowsPerPage() + 1, scrollX);
}

// Rows

intptr_t ListView::Tell(NotifyHeader& notice, int32_t code) const {
    notice.from = window;
    notice.id = static_cast<uintptr_t>(window.Id());
    notice.code = code;
    return window.Parent().Send(message::Notify, notice.id, reinterpret_cast<intptr_t>(&notice));
}

// Valid until the next call.
std::u16string_view ListView::TextOf(int32_t row, int32_t column) {
    Row& wanted = At(row);
    if (!wanted.isOnDemand) {
        const auto place = static_cast<size_t>(column);
        return place < wanted.cells.size() ? std::u16string_view(wanted.cells[place]) : std::u16string_view();
    }
    // The parent is asked anew each time and nothing is stored, so the text belongs to the parent.
    // If it sets none, or hands back the TextOnDemand marker, which is compared as a pointer, the
    // cell is empty.
    TextNotice notice{{}, {.fields = Item::Text, .row = row, .column = column, .data = wanted.data}};
    Tell(notice, TextWanted);
    return notice.item.text && notice.item.text != TextOnDemand ? notice.item.text : u"";
}

// A place beyond the end appends and a negative one puts the row first. The empty row goes in
// before it is filled, so that SetItem and SetState treat it like any other and an initial
// selection is counted and told. The column is forced to 0, since a new row begins with its first
// cell.
intptr_t ListView::Insert(const Item& item) {
    const int32_t place = std::clamp(item.row, 0, Count());
    rows.insert(rows.begin() + place, std::make_unique<Row>());
    Item whole = item;
    whole.row = place;
    whole.column = 0;
    if (!(whole.fields & Item::StateBits)) whole.state = 0;
    SetItem(whole);
    ScrollTo(topRow, scrollX);
    window.Invalidate();
    return place;
}

intptr_t ListView::SetItem(const Item& item) {
    // The limit is at least 1, so the first cell can be set before there is a column.
    if (!HasRow(item.row) || item.column < 0 || item.column >= std::max(1, ColumnCount())) return 0;
    Row& row = At(item.row);
    if ((item.fields & Item::Text) && item.text == TextOnDemand) {
        // The mark is for the whole row: once one column is given this way, TextOf asks the parent
        // for all of them.
        row.isOnDemand = true;
    } else if (item.fields & Item::Text) {
        const auto column = static_cast<size_t>(item.column);
        // Grows to reach the column and does not shrink, so cells further right are kept. Setting
        // column 3 of a row with one cell leaves columns 1 and 2 empty.
        row.cells.resize(std::max(row.cells.size(), column + 1));
        row.cells[column] = item.text ? item.text : u"";
    }
    if (item.fields & Item::Image) row.image = item.image;
    if (item.fields & Item::Data) row.data = item.data;
    Redraw(item.row);
    // Comes last, because SetState tells the parent, who may remove the row that the reference
    // above belongs to. A mask of 0 means all state bits here.
    if (item.fields & Item::StateBits) SetState(item.row, item.state, item.stateMask ? item.stateMask : StateMask);
    return 1;
}

// Image, data and state are filled in whatever fields asks for. Only the text waits to be asked
// for, since it may cost a call to the parent. The text is not copied: the pointer leads into the
// row's cell or to the parent's own text.
intptr_t ListView::GetItem(Item& item) {
    if (!HasRow(item.row)) return 0;
    const Row& row = At(item.row);
    item.image = row.image;
    item.data = row.data;
    item.state = row.state & (item.stateMask ? item.stateMask : StateMask);
    if (item.fields & Item::Text) item.text = TextOf(item.row, item.column).data();
    return 1;
}

bool ListView::Remove(int32_t row) {
    if (!HasRow(row)) return false;
    // Clearing the state first lets SetState correct selectedCount and focus and tell of the
    // change while the row is still there.
    SetState(row, 0, StateMask);
    Notice notice{{}, row, 0, 0, 0, 0, At(row).data};
    Tell(notice, ItemDeleted);
    // The parent has just been told and may have removed rows itself. Its notice carried the data,
    // so that it can let go of what belongs to the row.
    if (!HasRow(row)) return false;
    if (labelRow == &At(row)) EndLabel(false);
    if (anchor == &At(row)) anchor = nullptr;
    rows.erase(rows.begin() + row);
    hot = NoRow;
    return true;
}

void ListView::RemoveAll() {
    EndLabel(false);
    // Goes from the end, so no row that is left has to move. The limit allows for a parent that
    // removes rows when told: if only 4 are left after row 9, the next is min(9, 4) - 1 = 3.
    for (int32_t row = Count() - 1; row >= 0; row = std::min(row, Count()) - 1)
        Remove(row);
    window.Invalidate();
}

// Recurses through the focus and SelectOnly to take bits from other rows; those calls only clear
// bits, so they go no deeper.
void ListView::SetState(int32_t row, uint32_t state, uint32_t mask) {
    Row& changed = At(row);
    const uint32_t before = changed.state;
    // Bits outside the mask stay: 0011 with the state 0100 and the mask 0110 becomes 0101. If
    // nothing changes there is no notice, so callers may set a state that is already there.
    const uint32_t now = (before & ~mask) | (state & mask);
    if (now == before) return;
    if ((now & Focused) && focus && focus != &changed) SetState(PlaceOf(focus), 0, Focused);
    if ((now & Selected) && Is(SingleSelection)) SelectOnly(row);
    if (!HasRow(row) || &At(row) != &changed) return;  // whoever was told has changed the rows
    if (now & Focused) focus = &changed;
    if (!(now & Focused) && focus == &changed) focus = nullptr;
    selectedCount += static_cast<int32_t>((now & Selected) != 0) - static_cast<int32_t>((before & Selected) != 0);
    // Stored before the parent is told, so a question it asks from within the notice gets the new
    // state. Nothing here touches the row after that notice.
    changed.state = now;
    Redraw(row);
    Notice notice{{}, row, 0, now, before, Item::StateBits, changed.data};
    Tell(notice, ItemChanged);
}

// Takes the selection from all others, and the focus where the row gets it, so that each hears of one change.
void ListView::SelectOnly(int32_t row) {
    // NoRow stands for a click beside the rows, which clears the selection but leaves the focus.
    // Otherwise both bits go in one SetState, and so in one notice. The loop ends as soon as no
    // row is selected and none has the focus.
    const uint32_t mask = row == NoRow ? Selected : Selected | Focused;
    for (int32_t other = 0; other < Count() && (selectedCount > 0 || focus); ++other) {
        if (other != row && (At(other).state & mask)) SetState(other, 0, mask);
    }
}

// The row may lie outside the list, as PressKey passes the place plus or minus a step and relies
// on the limit here. From then on the row is known by its address, because each SetState may lead
// the parent to insert or remove rows.
void ListView::SelectByUser(int32_t row) {
    if (Count() == 0) return;
    row = std::clamp(row, 0, Count() - 1);
    const Row* const wanted = &At(row);
    const bool isMultiple = !Is(SingleSelection);
    // Without an anchor Shift has nothing to start from and falls through to the cases below,
    // which set one.
    if (isMultiple && key::IsDown(key::Shift) && PlaceOf(anchor) != NoRow) {
        const auto [first, last] = std::minmax(PlaceOf(anchor), row);
        for (int32_t each = 0; each < Count(); ++each)
            SetState(each, each >= first && each <= last ? Selected : 0u, Selected);
    } else if (isMultiple && key::IsDown(key::Control)) {
        // The mask lets only the Selected bit through, so the inverted state toggles that bit and
        // leaves the others.
        SetState(row, ~At(row).state, Selected);
        anchor = wanted;
    } else {
        SelectOnly(row);
        if (HasRow(row) && &At(row) == wanted) SetState(row, Selected | Focused, Selected | Focused);
        anchor = wanted;
    }
    const int32_t place = PlaceOf(wanted);
    if (place == NoRow) {
        // The anchor was set after the notices, so when the row went during them Remove could not
        // yet clear it.
        anchor = nullptr;
        return;
    }
    // Gives the focus to a row reached with Shift or Control. After a plain selection the bit is
    // already set and nothing happens.
    SetState(place, Focused, Focused);
    Show(PlaceOf(wanted));
}

// Goes by the focus and not by the selection, so it tells of one row even when several are
// selected. The state before and after is the same, as nothing changes.
void ListView::Activate() {
    const int32_t row = PlaceOf(focus);
    if (row == NoRow) return;
    Notice notice{{}, row, 0, At(row).state, At(row).state, 0, At(row).data};
    Tell(notice, ItemActivated);
}

void ListView::ClickTitle(int32_t column) {
    Notice notice{{}, NoRow, column, 0, 0, 0, 0};
    Tell(notice, ColumnClicked);
}

// Messages

bool ListView::HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    const auto row = static_cast<int32_t>(wParam);
    result = 0;
    switch (message) {
        case GetCount: result = Count(); return true;
        // The namespace is needed here and at the names below that are also methods, since inside
        // the class the plain name means the method.
        case list_view::GetItem: result = GetItem(*reinterpret_cast<Item*>(lParam)); return true;
        case list_view::SetItem: result = SetItem(*reinterpret_cast<const Item*>(lParam)); return true;
        case InsertItem: result = Insert(*reinterpret_cast<const Item*>(lParam)); return true;
        case DeleteItem:
            result = Remove(row);
            ScrollTo(topRow, scrollX);
            window.Invalidate();
            return true;
        case DeleteAll:
            RemoveAll();
            ScrollTo(0, scrollX);
            result = 1;
            return true;
        // The search begins after the given row, so passing each result back in walks through all
        // that fit. GetNext wants every asked bit set; with no bits asked, the very next row fits.
        case GetNext:
        case FindData:
            result = NoRow;
            for (int32_t next = std::max(row, NoRow) + 1; next < Count() && result == NoRow; ++next) {
                const bool fits = message == FindData ? At(next).data == static_cast<uintptr_t>(lParam)
                                                      : (At(next).state & static_cast<uint32_t>(lParam)) ==
                                                            static_cast<uint32_t>(lParam);
                if (fits) result = next;
            }
            return true;
        case GetItemRect:
            if (!HasRow(row)) return true;
            *reinterpret_cast<PixelRect*>(lParam) = RowRect(row);
            result = 1;
            return true;
        case list_view::HitTest: result = RowAt(*reinterpret_cast<const Point*>(lParam)); return true;
        case EnsureVisible:
            if (HasRow(row)) Show(row);
            result = HasRow(row);
            return true;
        case RedrawItems:
            for (int32_t each = std::max(row, 0); each <= std::min<intptr_t>(lParam, Count() - 1); ++each)
                Redraw(each);
            result = 1;
            return true;
        case GetTopRow: result = topRow; return true;
        case GetRowsPerPage: result = RowsPerPage(); return true;
        case GetSelectedCount: result = selectedCount; return true;
        case SetItemState: {
            const auto& item = *reinterpret_cast<const Item*>(lParam);
            // A negative row means all rows; any other makes the loop run once at most. The mask
            // is used as it comes, so 0 changes nothing, unlike in SetItem.
            for (int32_t each = row < 0 ? 0 : row; each < Count() && (row < 0 || each == row); ++each)
                SetState(each, item.state, item.stateMask);
            result = row < 0 || HasRow(row);
            return true;
        }
        case GetItemState:
            if (HasRow(row)) result = At(row).state & static_cast<uint32_t>(lParam);
            return true;
        case Sort: {
            // The field would otherwise stay where it is while its row moves away from under it.
            EndLabel(true);
            const auto compare = reinterpret_cast<Comparison>(lParam);
            // The callback gets the data of two rows and wParam, not their texts. Rows that
            // compare equal keep their order, so sorting by one column and then by another leaves
            // the first order within equal groups.
            std::stable_sort(rows.begin(), rows.end(),
                             [&](const auto& a, const auto& b) { return compare(a->data, b->data, wParam) < 0; });
            window.Invalidate();
            result = 1;
            return true;
        }
        case list_view::EditLabel: result = static_cast<intptr_t>(EditLabel(row).Number()); return true;
        case GetEditControl: result = static_cast<intptr_t>(label.Number()); return true;
        default: return false;
    }
}

// Cases that change something leave the switch by break, which brings the scroll range up to date
// and repaints. Questions return at once.
bool ListView::HandleColumns(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    result = 0;
    switch (message) {
        case GetHeader: result = static_cast<intptr_t>(titles.Number()); return true;
        case InsertColumn:
            result = titles.Send(header::Insert, wParam, lParam);
            for (const auto& row : rows) {
                // Cells have to shift with the columns: A, B, C with a column put in at 1 become
                // A, empty, B, C. A row with fewer cells gets the empty one at its end.
                const auto place = std::min(static_cast<size_t>(result), row->cells.size());
                row->cells.emplace(row->cells.begin() + static_cast<ptrdiff_t>(place));
            }
            break;
        case DeleteColumn:
            result = titles.Send(header::Delete, wParam);
            for (const auto& row : rows) {
                // Cells go only when the header has deleted its column, or the texts would slip
                // against the titles.
                if (result && wParam < row->cells.size())
                    row->cells.erase(row->cells.begin() + static_cast<ptrdiff_t>(wParam));
            }
            break;
        case GetColumnWidth: {
            header::Item title;
            titles.Send(header::GetItem, wParam, reinterpret_cast<intptr_t>(&title));
            result = title.width;
            return true;
        }
        case SetColumnWidth: {
            header::Item title;
            if (!titles.Send(header::GetItem, wParam, reinterpret_cast<intptr_t>(&title))) return true;
            // The title was read first and is written back whole, with only the width changed;
            // negative widths become 0.
            title.width = std::max(0, static_cast<int32_t>(lParam));
            result = titles.Send(header::SetItem, wParam, reinterpret_cast<intptr_t>(&title));
            break;
        }
        case GetSubItemRect: {
            auto& item = *reinterpret_cast<SubItem*>(lParam);
            if (!HasRow(item.row) || item.column < 0 || item.column >= ColumnCount()) return true;
            const PixelRect column = ColumnRect(item.column);
            const PixelRect row = RowRect(item.row);
            // The cell is where the column and the row cross: left and right from one, top and
            // bottom from the other.
            item.rect = {column.left, row.top, column.right, row.bottom};
            result = 1;
            return true;
        }
        case SetExtendedStyle: {
            result = static_cast<intptr_t>(extendedStyle);
            // A mask of 0 means all bits. Otherwise bits outside it stay: 0101 with the mask 0100
            // and the value 0 becomes 0001. The answer is the style before the change.
            const uint32_t mask = wParam == 0 ? UINT32_MAX : static_cast<uint32_t>(wParam);
            extendedStyle = (extendedStyle & ~mask) | (static_cast<uint32_t>(lParam) & mask);
            break;
        }
        case GetExtendedStyle: result = static_cast<intptr_t>(extendedStyle); return true;
        case SetImages: {
            // A wParam of 2 picks the state images, all else the row images. The former list goes
            // back to the caller and is not destroyed here.
            DrawHandle& list = wParam == 2 ? stateImages : images;
            result = static_cast<intptr_t>(std::exchange(list, DrawHandle{static_cast<uintptr_t>(lParam)}).number);
            break;
        }
        case GetBackColor:
            // The system's color is looked up at each question and not stored, so a change of the
            // system colors shows at the next painting.
            result = static_cast<intptr_t>(backColor == NoColor ? GetSystemColor(SystemColor::Window) : backColor);
            return true;
        case GetTextColor:
            result = static_cast<intptr_t>(textColor == NoColor ? GetSystemColor(SystemColor::WindowText) : textColor);
            return true;
        case SetBackColor: backColor = static_cast<Color>(lParam); break;
        case SetTextColor: textColor = static_cast<Color>(lParam); break;
        default: return false;
    }
    ScrollTo(topRow, scrollX);
    window.Invalidate();
    return true;
}

// The keyboard reaches the titles by the arrow that leads up from the first row.
void ListView::MarkTitle(int32_t column) {
    // Held to the last column, so Right stays on it. Without columns the limit itself is -1 and
    // nothing is marked. The rows are repainted because PaintRow hides the focus while a title is
    // marked.
    markedTitle = column < 0 ? -1 : std::min(column, ColumnCount() - 1);
    titles.Send(header::SetMarked, static_cast<uintptr_t>(static_cast<intptr_t>(markedTitle)));
    window.Invalidate();
}

bool ListView::PressKeyOnTitles(uint32_t pressed) {
    switch (pressed) {
        case key::Left: MarkTitle(std::max(0, markedTitle - 1)); return true;
        case key::Right: MarkTitle(markedTitle + 1); return true;
        case key::Space:
        case key::Return: ClickTitle(markedTitle); return true;
        case key::Up: return true;
        // Other keys lead back to the rows. Down and Escape are used up by that; the rest, such as
        // Home, return false and PressKey carries them out on the rows.
        default: MarkTitle(-1); return pressed == key::Down || pressed == key::Escape;
    }
}

bool ListView::PressKey(uint32_t pressed) {
    if (markedTitle >= 0 && PressKeyOnTitles(pressed)) return true;
    const int32_t row = PlaceOf(focus);
    // One less than the page, so a row stays in view from one page to the next: 8 rows move by 7.
    // The callers make it at least 1, or a low window would not move at all.
    const int32_t page = RowsPerPage() - 1;
    switch (pressed) {
        case key::Up:
            if (row <= 0 && HasColumns() && !Is(NoHeader | NoSortHeader) && ColumnCount() > 0) {
                MarkTitle(0);
            } else {
                SelectByUser(row - 1);
            }
            return true;
        case key::Down: SelectByUser(row + 1); return true;
        case key::PageUp: SelectByUser(row - std::max(1, page)); return true;
        case key::PageDown: SelectByUser(row + std::max(1, page)); return true;
        case key::Home: SelectByUser(0); return true;
        case key::End: SelectByUser(Count() - 1); return true;
        case key::Left: ScrollTo(topRow, scrollX - theme::Scaled(32)); return true;
        case key::Right: ScrollTo(topRow, scrollX + theme::Scaled(32)); return true;
        case key::Space:
            // While a word is being typed the space belongs to it and reaches FindTyped as a
            // character.
            if (typed.empty() && row != NoRow) SelectByUser(row);
            return true;
        case key::Return: Activate(); return true;
        default: return false;
    }
}

// Typed letters lead to the next row that begins with them.
void ListView::FindTyped(char16_t unit) {
    // Return, Escape and Backspace also arrive as characters, below the space, and must not enter
    // the word.
    if (unit < u' ' || Count() == 0) return;
    const uint32_t now = MessageTime();
    // The unsigned difference holds when the clock wraps: from 4294967290 to 5 it is 11.
    if (now - typedAt > TypingPause) typed.clear();
    typedAt = now;
    if (typed.empty() && unit == u' ') return;
    typed += unit;
    // The first letter starts after the focused row, so the same letter after a pause leads to the
    // next match. Further letters start at the focused row itself, which may still fit: with the
    // focus on 3, "b" starts at 4, and if that row fits, "e" tests 4 again.
    const int32_t start = std::max(0, PlaceOf(focus)) + (typed.size() == 1 && focus ? 1 : 0);
    for (int32_t step = 0; step < Count(); ++step) {
        const int32_t row = (start + step) % Count();
        // Copied because the comparison needs a terminated string, which a part of a view is not.
        // A text shorter than the word stays short and so does not match.
        const std::u16string beginning(TextOf(row, 0).substr(0, typed.size()));
        if (CompareNoCase(beginning.c_str(), typed.c_str()) == 0) return SelectByUser(row);
    }
}

bool ListView::HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case message::LeftDown:
        case message::LeftDouble: {
            const int32_t row = RowAt(PointIn(lParam));
            window.Focus();
            MarkTitle(-1);
            if (row != NoRow) {
                SelectByUser(row);
            } else {
                SelectOnly(NoRow);
            }
            // SelectByUser tells the parent, who may have destroyed the list by now.
            if (message == message::LeftDouble && row != NoRow && window.Exists()) Activate();
            return true;
        }
        case message::MouseMove:
        case message::MouseLeave: {
            const int32_t row = message == message::MouseMove ? RowAt(PointIn(lParam)) : NoRow;
            // Asks for the MouseLeave that ends the highlight once the pointer is outside.
            if (message == message::MouseMove) window.TrackLeave();
            const int32_t before = std::exchange(hot, row);
            if (before == row) return true;
            // The former row may have gone since the last move. Only the two rows concerned are
            // repainted.
            if (HasRow(before)) Redraw(before);
            if (HasRow(row)) Redraw(row);
            return true;
        }
        case message::MouseWheel: {
            // The high word is signed and a notch is 120; turning away from the user is positive
            // and scrolls up. With 240 and 3 lines to a notch, topRow goes from 10 to 4.
            const int32_t notches = static_cast<int16_t>(HighWord(wParam)) / 120;
            ScrollTo(topRow - notches * GetDisplayMetrics().wheelLines, scrollX);
            return true;
        }
        // Vertical positions count rows, horizontal ones pixels, so the step and the page differ
        // in unit.
        case message::VScroll: return ScrollTo(ScrolledTo(wParam, topRow, 1, RowsPerPage()), scrollX), true;
        case message::HScroll: {
            const int32_t room = window.ClientRect().Width();
            return ScrollTo(topRow, ScrolledTo(wParam, scrollX, theme::Scaled(16), room)), true;
        }
        case message::KeyDown: return PressKey(static_cast<uint32_t>(wParam));
        case message::Char: return FindTyped(static_cast<char16_t>(wParam)), true;
        default: return false;
    }
}

intptr_t ListView::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) {
        if (message == message::SetFont) {
            // The titles use the same font, and have to have it before Arrange asks them for their
            // height.
            titles.Send(message, wParam, lParam);
            Arrange();
        }
        return result;
    }
    if (HandleItems(message, wParam, lParam, result) || HandleColumns(message, wParam, lParam, result)) return result;
    if (HandleInput(message, wParam, lParam)) return 0;
    switch (message) {
        case message::Create:
            if (HasColumns()) {
                const uint32_t buttons = Is(NoSortHeader) ? 0 : header::Buttons;
                titles = CreateWindow({.className = header::Class,
                                       .style = style::Child | style::Visible | buttons,
                                       .exStyle = ex_style::NoParentNotify,
                                       .x = 0,
                                       .y = 0,
                                       .width = 0,
                                       .height = 0,
                                       .parent = window});
            }
            // Keeps the painting of the rows off the titles and the edit field, which are child
            // windows.
            window.SetStyle(Style() | style::ClipChildren);
            Arrange();
            return 0;
        case message::Size: return Arrange(), 0;
        // Tells the parent of each row, so that it can release the data it hung on them.
        case message::Destroy: RemoveAll(); return 0;
        case message::Notify: {
            const auto& notice = *reinterpret_cast<const header::Notice*>(lParam);
            // Only the titles send this kind of notice, so the sender is checked before the other
            // fields are read.
            if (notice.from != titles) return 0;
            if (notice.code == header::Clicked) ClickTitle(notice.item);
            if (notice.code == header::Resized) {
                ScrollTo(topRow, scrollX);
                window.Invalidate();
            }
            return 0;
        }
        case message::GetDialogCode: {
            const auto* const asked = reinterpret_cast<const Message*>(lParam);
            // Enter is claimed only when it has a row to activate or a title to click; otherwise
            // it is left to the dialog. The message may be missing, when the dialog asks in
            // general.
            const bool takesEnter = asked && asked->message == message::KeyDown && asked->wParam == key::Return &&
                                    (focus || markedTitle >= 0);
            return dialog_code::WantArrows | dialog_code::WantChars | (takesEnter ? dialog_code::WantAllKeys : 0);
        }
        case message::Enable: return window.Invalidate(), 0;
        case message::SetFocus:
        case message::KillFocus:
            if (message == message::KillFocus) MarkTitle(-1);
            DamageFrame(*FindWindow(window));
            // The colors of selected rows and the focus mark depend on whether the list has the
            // focus.
            window.Invalidate();
            return 0;
        // Claims the erasing as done, because Paint fills every part itself; erasing first would
        // flicker.
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        default: return DefaultProc(window, message, wParam, lParam);
    }
}

// Labels

Window ListView::EditLabel(int32_t row) {
    EndLabel(true);
    if (!HasRow(row) || !Is(EditLabels)) return {};
    Show(row);
    // Copied, since the view from TextOf lasts only until the next call and the parent is told
    // below.
    const std::u16string text(TextOf(row, 0));
    TextNotice notice{{}, {.fields = Item::Text, .row = row, .text = text.c_str(), .data = At(row).data}};
    // An answer other than 0 forbids the edit. The parent may also have removed the row meanwhile.
    if (Tell(notice, LabelEditBegins) != 0 || !HasRow(row)) return {};
    PixelRect place = RowRect(row);
    if (HasColumns()) place.right = std::min(place.right, ColumnRect(0).right);
    labelRow = &At(row);
    label = CreateWindow({.className = edit::Class,
                          .title = text,
                          .style = style::Child | style::Visible | style::Border | edit::AutoHScroll,
                          .exStyle = ex_style::NoParentNotify,
                          .x = place.left,
                          .y = place.top,
                          .width = place.Width(),
                          .height = place.Height(),
                          .parent = window});
    label.Send(message::SetFont, UsedFont().number);
    // SetProc puts LabelProc in place and returns the procedure before it, which is kept on the
    // field for LabelProc to pass messages on to.
    label.SetProperty(LabelProperty, reinterpret_cast<uintptr_t>(label.SetProc(LabelProc)));
    label.Send(edit::SetSelection, 0, -1);
    label.Focus();
    return label;
}

void ListView::EndLabel(bool accept) {
    const Window field = std::exchange(label, Window{});  // first: it tells of its lost focus
    if (!field) return;
    // Looked up by address, since the row may have moved or gone since the edit began. If it is
    // gone, the field closes without a notice.
    const int32_t row = PlaceOf(std::exchange(labelRow, nullptr));
    const std::u16string text = field.Text();
    // Done before the field is destroyed, and only if the field had the focus, so that an edit
    // ended by a click elsewhere doesn't pull the focus back.
    if (field.Holds(FocusWindow()) || FocusWindow() == field) window.Focus();
    field.Destroy();
    if (row == NoRow) return;
    // A null text tells the parent that the edit was given up.
    TextNotice notice{
        {}, {.fields = Item::Text, .row = row, .text = accept ? text.c_str() : nullptr, .data = At(row).data}};
    const bool isTaken = Tell(notice, LabelEdited) != 0;
    // The text is stored only when the parent takes it. A row without cells is left alone, as its
    // texts may be with the parent.
    if (isTaken && accept && HasRow(row) && !At(row).cells.empty()) At(row).cells[0] = text;
    window.Invalidate();
}

intptr_t LabelProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    const auto inner = reinterpret_cast<WindowProc>(window.Property(LabelProperty));
    const WindowRef parent = FindWindow(window.Parent());
    const auto list = parent ? std::static_pointer_cast<ListView>(parent->control) : nullptr;
    const bool isEnd = message == message::KeyDown && (wParam == key::Return || wParam == key::Escape);
    // EndLabel empties label before it moves the focus or destroys the field, so the KillFocus
    // that follows fails this test and doesn't end the edit twice.
    if (list && list->label == window && (isEnd || message == message::KillFocus)) {
        // The field handles its lost focus first, because EndLabel destroys it.
        if (message == message::KillFocus) inner(window, message, wParam, lParam);
        // Return and a lost focus accept the text; Escape gives it up.
        list->EndLabel(!isEnd || wParam == key::Return);
        return 0;
    }
    // Without this a dialog would take Return and Escape for its own buttons before the field sees
    // them.
    if (message == message::GetDialogCode) return dialog_code::WantAllKeys | dialog_code::WantChars;
    // The property is still missing for messages that come between SetProc and SetProperty in
    // EditLabel.
    return inner ? inner(window, message, wParam, lParam) : 0;
}

// Painting

void ListView::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    const PixelRect area = window.ClientRect();
    const PixelRect damage = canvas.Damage();
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    const auto back = static_cast<Color>(window.Send(GetBackColor));
    // One more than the page, for the row cut off at the lower edge.
    const int32_t last = std::min(Count(), topRow + RowsPerPage() + 1);
    // Fills only what lies below the last row, since each row fills its own background. When the
    // rows reach past the window the area is empty.
    canvas.Fill({area.left, std::max(FirstTop(), RowRect(last).top), area.right, area.bottom}, back);
    for (int32_t row = topRow; row < last; ++row) {
        if (!Intersect(RowRect(row), damage).IsEmpty()) PaintRow(canvas, row);
    }
}

void ListView::PaintRow(Canvas& canvas, int32_t row) {
    const PixelRect rect = RowRect(row);
    const Row& shown = At(row);
    // Without the focus a selection shows only in lists with ShowSelectionAlways, and then in a
    // weaker mix instead of the system's highlight.
    const bool isSelected = (shown.state & Selected) && (HasFocus() || Is(ShowSelectionAlways));
    const bool isFocused = (shown.state & Focused) && HasFocus() && markedTitle < 0;
    Color back = static_cast<Color>(window.Send(GetBackColor));
    Color text = static_cast<Color>(window.Send(GetTextColor));
    if (row == hot) back = theme::Mix(back, theme::Accent(), 16);
    if (!IsEnabled()) text = GetSystemColor(SystemColor::GrayText);
    if (isSelected) {
        back = HasFocus() ? GetSystemColor(SystemColor::Highlight) : theme::Mix(back, theme::Accent(), 60);
        if (HasFocus()) text = GetSystemColor(SystemColor::HighlightText);
    }
    canvas.Save();
    canvas.ClipTo(rect);
    canvas.Fill(rect, back);
    canvas.SetValue(CanvasValue::TextColor, text);
    // The parent draws over the background filled above, within the clip of the row. This way out
    // has to restore the canvas too.
    if (Is(OwnerDrawFixed)) {
        const uint32_t state = (isSelected ? item_state::Selected : 0) | (isFocused ? item_state::Focus : 0) |
                               (IsEnabled() ? 0 : item_state::Disabled);
        DrawItemInfo info{ListViewType, window.Id(), row, 1, state, window, &canvas, rect, shown.data};
        window.Parent().Send(message::DrawItem, static_cast<uintptr_t>(window.Id()), reinterpret_cast<intptr_t>(&info));
        return canvas.Restore();
    }
    for (int32_t column = 0; column < ColumnCount(); ++column) {
        const PixelRect span = ColumnRect(column);
        PixelRect room = PixelRect{span.left, rect.top, span.right, rect.bottom}.Inset(theme::Scaled(8), 0);
        // Each icon moves the left edge on, so the next icon and the text begin after it. An icon
        // without a size takes no room.
        const auto drawIcon = [&](DrawHandle icon) {
            const Size size = IconSize(icon);
            if (size == Size{}) return;
            canvas.DrawIcon({room.left, (room.top + room.bottom - size.height) / 2}, icon);
            room.left += size.width + theme::Scaled(6);
        };
        if (column == 0) {
            // The number counts from 1, so that 0 can mean none: a state of 8192 is 2 after the
            // shift and picks the image at 1.
            drawIcon(IconOfList(stateImages, static_cast<int32_t>(shown.state >> 12) - 1));
            drawIcon(IconOfList(images, shown.image));
        }
        header::Item title;
        titles.Send(header::GetItem, static_cast<uintptr_t>(column), reinterpret_cast<intptr_t>(&title));
        uint32_t how = draw_text::SingleLine | draw_text::Middle | draw_text::EndEllipsis | draw_text::NoPrefix;
        if ((title.format & header::AlignMask) == header::Right) how |= draw_text::Right;
        if ((title.format & header::AlignMask) == header::Center) how |= draw_text::Center;
        if (room.Width() > 0) canvas.DrawText(TextOf(row, column), room, how);
        if (extendedStyle & extended::GridLines)
            canvas.Fill({span.right - theme::Hairline(), rect.top, span.right, rect.bottom}, theme::EdgeWeak());
    }
    if (extendedStyle & extended::GridLines)
        canvas.Fill({rect.left, rect.bottom - theme::Hairline(), rect.right, rect.bottom}, theme::EdgeWeak());
    // A selected row is marked by its color already, so the outline is for a focused row that is
    // not selected, as after toggling with Control.
    if (isFocused && !isSelected) theme::DrawFocus(canvas, rect);
    canvas.Restore();
}

}  // namespace

// Windows sends double clicks only to classes with the DoubleClicks style; without it HandleInput
// would get two plain clicks and activate nothing.
WindowClass ListViewClass() {
    return {.name = list_view::Class,
            .style = class_style::DoubleClicks,
            .proc = ControlProc<ListView>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
