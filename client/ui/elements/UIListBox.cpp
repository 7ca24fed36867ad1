/*
 * Arranges items in a grid of cells, scrolls a view over them and keeps one of them selected.
 * LayOutItems is the centre: it has MeasureCells rebuild the edges of columns and rows, corrects
 * the view, places the items and updates the scroll controls. Hit tests, scrolling and
 * EnsureVisible read those edges, so they need a layout first. The view jumps through
 * SetIntProperty or glides through GoTo, whose movement StepMove advances on Frame messages.
 * Removed children make a layout due for the next frame, and a batch holds layouts back until
 * EndBatch.
 */
#include "client/ui/elements/UIListBox.h"

#include <algorithm>

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType listBox("listbox", NewElement<UIListBox>);
const UIElementType listBoxMSize("listboxmsize", NewElement<UIListBoxMSize>);

constexpr uint32_t MaxColumns = UIName("max_columns");
constexpr uint32_t ClickSelect = UIName("click_select"), DragSelect = UIName("drag_select");
constexpr uint32_t AllowControlUpdating = UIName("allow_control_updating");  // bars and buttons are told
// The view may rest in the middle of an item: anywhere, or at the end.
constexpr uint32_t AllowLargeItemScroll = UIName("allow_largeitem_scroll");
constexpr uint32_t AllowUnevenAtEnd = UIName("allow_uneven_at_end");
// Sent by ApplyView; a view that LayOutItems corrects is not announced.
constexpr uint32_t NewView = UIName("new_view");

constexpr int32_t PartsOfView = 4;  // of a list whose items may be higher than itself; a step shows one more

// The values of the axes serve as indexes too, so Horizontal has to be 0 and Vertical 1.
constexpr UIAxis BothAxes[] = {UIAxis::Horizontal, UIAxis::Vertical};

// For values from 0 up and steps above 0: 130 in steps of 50 gives 179 / 50 * 50 = 150.
int32_t RoundUp(int32_t value, int32_t step) {
    return (value + step - 1) / step * step;
}

}  // namespace

// --- items ----------------------------------------------------------------------------------------------------------

bool UIListBox::InsertItemAt(UIElement* item, int32_t index) {
    if (!item || item->GetParent() == this) return false;
    // An index out of range is clamped: 99 in a list of three appends, a negative one puts the
    // item first. The vector must keep the same items as the children, because SetState takes a
    // difference in number as a reason to rebuild the order from places.
    items.insert(items.begin() + std::clamp(index, 0, Count()), item);
    item->SetParent(this);
    if (!isBatch) LayOutItems();
    return true;
}

bool UIListBox::InsertItemNoLayout(UIElement* item, int32_t index) {
    // This stays on after the call. Until EndBatch, inserting and removing lay nothing out, and
    // neither does the frame.
    isBatch = true;
    return InsertItemAt(item, index);
}

bool UIListBox::InsertItemBefore(UIElement* item, const UIElement* before) {
    // No item to go before means the end; one that is not in this list gives -1 and nothing is
    // inserted.
    const int32_t index = before ? IndexOf(before) : Count();
    return index >= 0 && InsertItemAt(item, index);
}

void UIListBox::EndBatch() {
    isBatch = false;
    LayOutItems();
}

UIElement* UIListBox::GetItem(int32_t index) const {
    return index >= 0 && index < Count() ? items[static_cast<size_t>(index)] : nullptr;
}

int32_t UIListBox::IndexOf(const UIElement* item) const {
    const auto found = std::ranges::find(items, item);
    return item && found != items.end() ? static_cast<int32_t>(found - items.begin()) : -1;
}

UIElement* UIListBox::RemoveItemAt(int32_t index) {
    UIElement* const item = GetItem(index);
    if (!item) return nullptr;
    // The item leaves the vector in OnChildRemoved, which also forgets it as the selection. The
    // caller gets it detached and still alive, and has to place or destroy it.
    item->SetParent(nullptr);
    if (!isBatch) LayOutItems();
    return item;
}

UIElement* UIListBox::RemoveItemAtNoLayout(int32_t index) {
    isBatch = true;
    return RemoveItemAt(index);
}

bool UIListBox::DeleteItem(UIElement* item) {
    if (!RemoveItemAt(IndexOf(item))) return false;
    UIManager::Get()->DestroyElement(item);
    return true;
}

bool UIListBox::ReplaceItemAt(UIElement* item, int32_t index) {
    UIElement* const old = GetItem(index);
    if (!old || !item || item->GetParent() == this) return false;
    // A layout between the two steps would see shorter content and could pull the view back. The
    // flag is put back afterwards, so a surrounding batch goes on, though this method lays out at
    // once.
    const bool wasBatch = std::exchange(isBatch, true);
    DeleteItem(old);
    InsertItemAt(item, index);
    isBatch = wasBatch;
    LayOutItems();
    return true;
}

void UIListBox::Flush() {
    // Goes over a copy, since OnChildRemoved erases from items while the loop runs.
    for (UIElement* const item : std::vector(items)) {
        item->SetParent(nullptr);
        UIManager::Get()->DestroyElement(item);
    }
    ResetView();
    LayOutItems();
}

// Whoever takes an item away, or destroys it.
void UIListBox::OnChildRemoved(UIElement& child) {
    UIElement::OnChildRemoved(child);
    if (std::erase(items, &child) == 0) return;
    // Both pointers would dangle once the child is destroyed. No NewSelection goes out for a
    // selection lost this way.
    if (selected == &child) selected = nullptr;
    if (dragOver == &child) dragOver = nullptr;
    // Only marked here, so that many removals in one frame cost a single layout.
    isLayoutDue = true;
}

// --- the selection --------------------------------------------------------------------------------------------------

void UIListBox::SelectItem(UIElement* item, bool notifies) {
    // Null or an item of another list clears the selection.
    if (IndexOf(item) < 0) item = nullptr;
    if (item == selected) return;
    UIElement* const old = std::exchange(selected, item);
    if (GetProperty(ui_list::SelectedItemStateChange)) {
        if (old) old->SetState(GetIdProperty(ui_list::ItemNormalState));
        if (selected) selected->SetState(GetIdProperty(ui_list::ItemSelectedState));
    }
    if (notifies) SendMessage(ui_list::NewSelection, static_cast<uintptr_t>(GetSelectedIndex()));
    // The new states may have changed the sizes of items, and the cells are measured from those.
    LayOutItems();
}

void UIListBox::SelectIndex(int32_t index, bool notifies) {
    // An index out of range clears the selection, and EnsureVisible then does nothing.
    SelectItem(GetItem(index), notifies);
    EnsureVisible(index, true);
}

void UIListBox::SelectById(uint32_t elementId, bool notifies) {
    const auto found =
        std::ranges::find_if(items, [elementId](const UIElement* item) { return item->GetId() == elementId; });
    SelectIndex(found != items.end() ? static_cast<int32_t>(found - items.begin()) : -1, notifies);
}

// From one end it goes on at the other.
void UIListBox::MoveSelection(int32_t step) {
    int32_t index = GetSelectedIndex() + step;
    // Among five items, 4 + 1 leads to 0 and 0 - 1 to 4. A step over a whole row that overshoots
    // also lands on the first or last item, not in the same column.
    if (index < 0) index = Count() - 1;
    if (index >= Count()) index = 0;
    SelectIndex(index, true);
}

// Where there is one column, the keys across it are of no use and lead on to other elements.
bool UIListBox::OnActionPress(uint32_t action) {
    const bool isSideways = action == action::LEFT || action == action::RIGHT;
    if (isSideways && CellCount(UIAxis::Horizontal) == 1) return UIElement::OnActionPress(action);
    // With Horizontal, items follow each other along a row, so the next row is a whole row of
    // items away: in three columns, down adds 3 and right adds 1. Without it they run down the
    // columns and the two swap roles.
    const bool isByRow = GetProperty(ui_list::Horizontal);
    const int32_t toNextRow = isByRow ? CellCount(UIAxis::Horizontal) : 1,
                  toNextColumn = isByRow ? 1 : CellCount(UIAxis::Vertical);
    switch (action) {
        case action::UP: MoveSelection(-toNextRow); return true;
        case action::DOWN: MoveSelection(toNextRow); return true;
        case action::LEFT: MoveSelection(-toNextColumn); return true;
        case action::RIGHT: MoveSelection(toNextColumn); return true;
        default: return UIElement::OnActionPress(action);
    }
}

bool UIListBox::OnActionRelease(uint32_t action) {
    // The arrows' releases are taken here too. The test relies on the four arrow actions lying in
    // one run from LEFT to DOWN.
    return (action >= action::LEFT && action <= action::DOWN) || UIElement::OnActionRelease(action);
}

// --- cells ----------------------------------------------------------------------------------------------------------

void UIListBox::MeasureCells(Starts& columnStarts, Starts& rowStarts) const {
    // Entry i is where cell i begins and the last entry is the size of the whole. The first item
    // stands for all of them: three columns of width 40 give 0, 40, 80, 120. An empty list keeps
    // the zeros from LayOutItems.
    if (items.empty()) return;
    for (size_t i = 1; i < columnStarts.size(); i++)
        columnStarts[i] = columnStarts[i - 1] + items[0]->GetWidth();
    for (size_t i = 1; i < rowStarts.size(); i++)
        rowStarts[i] = rowStarts[i - 1] + items[0]->GetHeight();
}

void UIListBoxMSize::MeasureCells(Starts& columnStarts, Starts& rowStarts) const {
    // First the slot behind each cell gets its widest or highest item, then the second loop turns
    // sizes into edges: columns 40 and 60 wide go from 0, 40, 60 to 0, 40, 100. The arrays have to
    // come in filled with zeros.
    for (int32_t i = 0; i < Count(); i++) {
        int32_t& width = columnStarts[static_cast<size_t>(ColumnOf(i)) + 1];
        int32_t& height = rowStarts[static_cast<size_t>(RowOf(i)) + 1];
        width = std::max(width, Items()[static_cast<size_t>(i)]->GetWidth());
        height = std::max(height, Items()[static_cast<size_t>(i)]->GetHeight());
    }
    for (Starts* const each : {&columnStarts, &rowStarts}) {
        for (size_t i = 1; i < each->size(); i++)
            (*each)[i] += (*each)[i - 1];
    }
}

int32_t UIListBox::ColumnOf(int32_t index) const {
    // In a grid of three by three, index 5 is in column 2, row 1 when items run along rows, and in
    // column 1, row 2 when they run down columns. RowOf is the counterpart, and ItemIndexAt does
    // the reverse.
    if (!HasCell(index) || items.empty()) return -1;
    return GetProperty(ui_list::Horizontal) ? index % CellCount(UIAxis::Horizontal)
                                            : index / CellCount(UIAxis::Vertical);
}

int32_t UIListBox::RowOf(int32_t index) const {
    if (!HasCell(index) || items.empty()) return -1;
    return GetProperty(ui_list::Horizontal) ? index / CellCount(UIAxis::Horizontal)
                                            : index % CellCount(UIAxis::Vertical);
}

// The cell that holds the place; the number of cells when that lies behind all.
int32_t UIListBox::CellAt(UIAxis axis, int32_t place) const {
    // An edge belongs to the cell that begins there: with edges 0, 40, 100, place 39 is in cell 0,
    // place 40 in cell 1, and place 100 gives 2, the number of cells.
    const Starts& all = StartsOf(axis);
    return static_cast<int32_t>(std::upper_bound(all.begin() + 1, all.end(), place) - all.begin()) - 1;
}

void UIListBox::PlaceItems() {
    const int32_t x = View(UIAxis::Horizontal), y = View(UIAxis::Vertical);
    // Items added since the last layout may have no cell yet; they stay where they are until the
    // next one.
    for (int32_t i = 0; i < Count() && HasCell(i); i++) {
        items[static_cast<size_t>(i)]->MoveTo(StartsOf(UIAxis::Horizontal)[static_cast<size_t>(ColumnOf(i))] - x,
                                              StartsOf(UIAxis::Vertical)[static_cast<size_t>(RowOf(i))] - y);
    }
}

void UIListBox::LayOutItems() {
    // Cleared even when updating is not allowed, so the frame doesn't try again and again.
    isLayoutDue = false;
    if (!GetProperty(ui_property::AllowUpdating, true)) return;
    // At least 1, so that the clamp below has a valid range and an empty list still gets one cell,
    // whose end other methods read.
    const int32_t count = std::max(Count(), 1);
    const int32_t columns = std::clamp(GetIntProperty(MaxColumns, 1), 1, count);
    // Taken before the edges are overwritten, to tell below whether the content shrank.
    const int32_t oldSizes[] = {ContentSize(UIAxis::Horizontal), ContentSize(UIAxis::Vertical)};
    starts[0].assign(static_cast<size_t>(columns) + 1, 0);
    // The division rounds up: seven items in three columns need 9 / 3 = 3 rows, hence four edges.
    starts[1].assign(static_cast<size_t>((count + columns - 1) / columns) + 1, 0);
    MeasureCells(starts[0], starts[1]);
    // Items that went may have left the view behind the end.
    for (const UIAxis axis : BothAxes) {
        const int index = static_cast<int>(axis);
        // A view beyond LastView is allowed with equal cells, so it is pulled back that far only
        // when the content shrank.
        const int32_t last = ContentSize(axis) < oldSizes[index] ? LastView(axis) : ContentSize(axis);
        // The base version is called on purpose: the list's own would stop a running movement and
        // send NewView.
        UIElement::SetIntProperty(ui_list::View[index], std::min(View(axis), last));
    }
    PlaceItems();
    ShowControls();
    Invalidate();
}

int32_t UIListBox::ItemIndexAt(platform::Point onScreen) const {
    const platform::Point place = onScreen - GetScreenPlace();
    const int32_t x = place.x + View(UIAxis::Horizontal), y = place.y + View(UIAxis::Vertical);
    // Items scrolled out of sight still have cells, so the place must lie within the list itself
    // and not just within the content.
    const bool isInList = place.x >= 0 && place.y >= 0 && place.x < GetWidth() && place.y < GetHeight();
    if (!isInList || x >= ContentSize(UIAxis::Horizontal) || y >= ContentSize(UIAxis::Vertical)) return -1;
    const int32_t column = CellAt(UIAxis::Horizontal, x), row = CellAt(UIAxis::Vertical, y);
    const int32_t index = GetProperty(ui_list::Horizontal) ? column + CellCount(UIAxis::Horizontal) * row
                                                           : row + CellCount(UIAxis::Vertical) * column;
    // The grid may have free cells at its end: with seven items in three columns by rows, column 2
    // of row 2 gives 8, which is no item.
    return index < Count() ? index : -1;
}

UIElement* UIListBox::GetItemUnderCursor() const {
    return IsMouseOver() ? GetItem(ItemIndexAt(UIManager::Get()->GetCursorPlace())) : nullptr;
}

void UIListBox::SetSize(int32_t width, int32_t height) {
    UIElement::SetSize(width, height);
    LayOutItems();
}

// Children that a state brought come in the order in which they lie.
bool UIListBox::SetState(uint32_t newState) {
    const bool isDone = UIElement::SetState(newState);
    // A different number shows that the state brought or took children, so the order is made anew
    // from their places. Otherwise the order of insertion stays.
    if (items.size() != GetChildren().size()) {
        items = GetChildren();
        const bool isByRow = GetProperty(ui_list::Horizontal);
        std::ranges::stable_sort(items, {}, [isByRow](const UIElement* item) {
            return isByRow ? std::pair(item->GetY(), item->GetX()) : std::pair(item->GetX(), item->GetY());
        });
    }
    LayOutItems();
    return isDone;
}

// --- the view -------------------------------------------------------------------------------------------------------

bool UIListBox::HasWholeSteps() const {
    // Smooth movement has to pass through places between cells, so the view is not held to whole
    // ones then.
    return HasEqualCells() && !GetProperty(ui_property::SmoothMovement);
}

// With which the last item is seen whole.
int32_t UIListBox::LastView(UIAxis axis) const {
    const int32_t last = std::max(ContentSize(axis) - VisibleSize(axis), 0);
    // Five cells of 50 in a list of 120 leave 250 - 120 = 130, rounded up to 150: the last two
    // items are seen whole with some room below. The 1 guards against dividing by a cell without
    // size.
    return HasWholeSteps() && last > 0 ? RoundUp(last, std::max(StartsOf(axis)[1], 1)) : last;
}

int32_t UIListBox::ClampView(UIAxis axis, int32_t wanted) const {
    const int32_t cell = StartsOf(axis)[1];
    // Equal cells may go past LastView, which Snap needs: with smooth movement LastView stays at
    // 130 in the example there, while the view comes to rest at 150.
    const int32_t view = std::clamp(wanted, 0, HasEqualCells() ? ContentSize(axis) : LastView(axis));
    // Goes to the nearest cell: with cells of 50, 74 becomes 50 and 75 becomes 100.
    return HasWholeSteps() && cell > 0 ? (view + cell / 2) / cell * cell : view;
}

bool UIListBox::SetIdProperty(uint32_t name, uint32_t value) {
    const bool isChanged = UIElement::SetIdProperty(name, value);
    if (isChanged) controls.OnIdProperty(name, value);
    return isChanged;
}

bool UIListBox::SetIntProperty(uint32_t name, int32_t value) {
    for (const UIAxis axis : BothAxes) {
        // Setting a goal asks for a movement, so it goes through GoTo. The result speaks of the
        // stored goal, not of the view.
        if (name == ui_list::GoalView[static_cast<int>(axis)]) {
            const int32_t old = GetIntProperty(name, NoGoal);
            GoTo(axis, value);
            return GetIntProperty(name, NoGoal) != old;
        }
        if (name != ui_list::View[static_cast<int>(axis)]) continue;
        const bool isChanged = UIElement::SetIntProperty(name, ClampView(axis, value));
        if (isChanged) {
            // A view that is set directly ends a running movement, which would otherwise overwrite
            // it on the next frame.
            StopMove();
            ApplyView();
        }
        return isChanged;
    }
    const bool isChanged = UIElement::SetIntProperty(name, value);
    if (isChanged && name == MaxColumns) LayOutItems();
    return isChanged;
}

void UIListBox::ApplyView() {
    PlaceItems();
    ShowControls();
    Invalidate();
    SendMessage(NewView);
}

void UIListBox::ShowControls() {
    if (!GetProperty(AllowControlUpdating, true)) return;
    for (const UIAxis axis : BothAxes)
        controls.Show(axis, {ContentSize(axis), VisibleSize(axis), View(axis)}, isSetByBar);
}

void UIListBox::GoTo(UIAxis axis, int32_t wanted) {
    const int index = static_cast<int>(axis);
    const int32_t goal = ClampView(axis, wanted);
    if (GetProperty(ui_property::SmoothMovement) &&
        GetFloatProperty(ui_property::SmoothMovementDuration, UISmoothMove::UsualDuration) > 0) {
        // While moving, the running goal is what counts, not the view on its way; asking for the
        // same goal again must not restart the movement.
        if (goal == (move.IsRunning() ? GetIntProperty(ui_list::GoalView[index], NoGoal) : View(axis))) return;
        // The list's own version would lead straight back into GoTo.
        UIElement::SetIntProperty(ui_list::GoalView[index], goal);
        StartMove();
    } else {
        SetIntProperty(ui_list::View[index], goal);
    }
}

void UIListBox::StartMove() {
    const auto goal = [this](UIAxis axis) {
        // An axis without a goal gets its present view as the target and so stays still while the
        // other one moves.
        const int32_t told = GetIntProperty(ui_list::GoalView[static_cast<int>(axis)], NoGoal);
        return static_cast<double>(told == NoGoal ? View(axis) : told);
    };
    const UISmoothMove::Place now{static_cast<double>(View(UIAxis::Horizontal)),
                                  static_cast<double>(View(UIAxis::Vertical))};
    move.Start(now, {goal(UIAxis::Horizontal), goal(UIAxis::Vertical)},
               GetFloatProperty(ui_property::SmoothMovementDuration, UISmoothMove::UsualDuration));
}

void UIListBox::StepMove() {
    UISmoothMove::Place place;
    // The goals are cleared at the end, but place already holds the last position, which is still
    // written below.
    if (move.Step(place) >= 1) StopMove();
    // Written through the base, because the list's own version would stop the movement at its
    // first step. Fractions are cut off, and a frame that changes no whole unit sends no NewView.
    const bool isXChanged = UIElement::SetIntProperty(ui_list::View[0], static_cast<int32_t>(place.x));
    const bool isYChanged = UIElement::SetIntProperty(ui_list::View[1], static_cast<int32_t>(place.y));
    if (isXChanged || isYChanged) ApplyView();
}

void UIListBox::StopMove() {
    move.Stop();
    for (const uint32_t goal : ui_list::GoalView)
        UIElement::SetIntProperty(goal, NoGoal);
}

void UIListBox::ScrollTo(UIAxis axis, int32_t cell, bool isImmediate) {
    const int32_t place = StartsOf(axis)[static_cast<size_t>(cell)];
    SetIntProperty((isImmediate ? ui_list::View : ui_list::GoalView)[static_cast<int>(axis)], place);
}

void UIListBox::EnsureVisible(int32_t index, bool isImmediate) {
    if (!GetItem(index) || !HasCell(index)) return;
    for (const UIAxis axis : BothAxes) {
        const Starts& all = StartsOf(axis);
        const int32_t cell = axis == UIAxis::Horizontal ? ColumnOf(index) : RowOf(index);
        const int32_t end = all[static_cast<size_t>(cell) + 1], visible = VisibleSize(axis);
        // An item that begins before the view is brought to its start, even if it is larger than
        // the list.
        if (all[static_cast<size_t>(cell)] < View(axis)) {
            ScrollTo(axis, cell, isImmediate);
        } else if (end > View(axis) + visible) {
            // The first cell from which on all fit, up to the wanted one.
            const auto first = std::lower_bound(all.begin(), all.begin() + cell, end - visible);
            // With cells of 50 and a visible 120, item 4 ends at 250, so the view must begin at
            // 130 or later: cell 3, at 150. An item larger than the list is shown from its own
            // start.
            ScrollTo(axis, static_cast<int32_t>(first - all.begin()), isImmediate);
        }
    }
}

bool UIListBox::ShowBeside(UIElement& item, int32_t columns, int32_t rows) {
    const int32_t from = IndexOf(&item), column = ColumnOf(from) + columns, row = RowOf(from) + rows;
    for (int32_t i = 0; i < Count(); i++) {
        // Comparing cells works for both orders of items and doesn't wrap round: beyond the edge
        // of the grid nothing matches and the answer is false.
        if (ColumnOf(i) != column || RowOf(i) != row) continue;
        EnsureVisible(i, true);
        return true;
    }
    return false;
}

void UIListBox::ResetView() {
    for (const uint32_t view : ui_list::View)
        SetIntProperty(view, 0);
}

void UIListBox::ScrollToEnd() {
    for (const UIAxis axis : BothAxes)
        SetIntProperty(ui_list::View[static_cast<int>(axis)], LastView(axis));
}

void UIListBox::Scroll(const UIScrollControls::Command& command) {
    using Kind = UIScrollControls::Command::Kind;
    const UIAxis axis = command.axis;
    const int index = static_cast<int>(axis);
    if (command.kind == Kind::Position) {
        // Holds just while the bar sets the view, so that ShowControls can tell the controls where
        // the change came from.
        isSetByBar = true;
        const auto last = static_cast<float>(LastView(axis));
        SetIntProperty(ui_list::View[index], static_cast<int32_t>(last * command.position));
        isSetByBar = false;
        return;
    }
    if (command.kind == Kind::Release) return Snap(axis);
    const int32_t goal = GetIntProperty(ui_list::GoalView[index], NoGoal);
    // Steps count from the goal, so quick clicks add up: with cells of 50 and a goal of 50, the
    // next line leads to 100 even if the view is still at 20.
    const int32_t from = goal == NoGoal ? View(axis) : goal;
    // CellAt may answer one past the last cell when the view is at the very end, and the edge
    // behind the cell is read below.
    const int32_t cell = std::min(CellAt(axis, from), CellCount(axis) - 1);
    // No step passes what was not seen yet: of an item as high as the list, it shows the next part.
    const int32_t size = StartsOf(axis)[static_cast<size_t>(cell) + 1] - StartsOf(axis)[static_cast<size_t>(cell)],
                  line = HasEqualCells() ? size : std::min(size, std::max(VisibleSize(axis) / PartsOfView, 1));
    // A page leaves one line of the old view in sight. For an item of 600 in a list of 400 with
    // unequal cells, a line is 100 and a page 300. The maximum keeps a page from being shorter
    // than a line.
    const int32_t step = command.kind == Kind::Line ? line : std::max(VisibleSize(axis) - line, line);
    GoTo(axis, command.isForward ? std::min(from + step, LastView(axis)) : std::max(from - step, 0));
}

// The thumb was let go: the view comes to rest at a whole item.
void UIListBox::Snap(UIAxis axis) {
    const int32_t cell = StartsOf(axis)[1], view = View(axis);
    if (cell <= 0 || !HasEqualCells() || GetProperty(AllowLargeItemScroll)) return;
    const bool isAtEnd = view + VisibleSize(axis) >= ContentSize(axis);
    // At the end it rounds up, so that the last item stays whole: 130 goes to 150 with cells of
    // 50. Elsewhere the nearest cell wins, so 74 goes back to 50.
    const int32_t whole = isAtEnd ? RoundUp(view, cell) : (view + cell / 2) / cell * cell;
    if (whole != view && !(isAtEnd && GetProperty(AllowUnevenAtEnd))) GoTo(axis, whole);
}

// --- the player -----------------------------------------------------------------------------------------------------

void UIListBox::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing()) return;
    if (ui_action::IsWheel(action)) {
        if (!controls.ForwardWheel(action, isHandled)) return;  // it may stand in a list that has one
    } else if (action != action::CLICK_LEFT && action != action::DOUBLE_CLICK_LEFT) {
        return;
    } else if (GetProperty(ClickSelect)) {
        if (IsActivatable() && !IsActive()) Activate();  // the arrow keys go on from here
        // A click on a free place gives null and clears the selection, unlike dragging across one.
        SelectItem(GetItemUnderCursor(), true);
        if (GetProperty(DragSelect) && !isDragSelecting) {
            isDragSelecting = true;
            ListenToMessage(ui_notice::CursorMoved);
        }
    }
    if (!GetProperty(ui_property::MouseEventPassthrough)) isHandled = true;
}

void UIListBox::SelectUnderCursor() {
    // The list waits for no release: the first cursor move after the button is up ends the
    // dragging.
    if (!UIManager::Get()->IsButtonHeld(action::CLICK_LEFT)) {
        isDragSelecting = false;
        StopListeningToMessage(ui_notice::CursorMoved);
    } else if (UIElement* const item = GetItemUnderCursor()) {
        SelectItem(item, true);
    }
}

void UIListBox::SetMouseOver(bool on, bool& isHandled) {
    UIElement::SetMouseOver(on, isHandled);
    const bool watches = on && UIManager::Get()->GetDragged() && GetProperty(ui_property::DragRollover) &&
                         GetProperty(ui_property::Container);
    // Leaving the list doesn't stop the watching; that lasts until the drag is over, so coming
    // back needs no second registration.
    if (!watches || isWatchingDrag) return;
    isWatchingDrag = true;
    ListenToMessage(ui_notice::CursorMoved);
    ShowDragOver();
}

void UIListBox::ShowDragOver() {
    UIElement* const dragged = UIManager::Get()->GetDragged();
    UIElement* const item = dragged ? GetItemUnderCursor() : nullptr;
    if (item != dragOver) {
        // Gives the previous item its own state back. This also runs when the cursor left the
        // items or the drag ended, as item is null then.
        if (dragOver) dragOver->SetState(stateBeforeDrag);
        dragOver = nullptr;
        const bool isWelcome = item && !GetProperty(ui_property::DisallowDragIn) && WouldAccept(*dragged);
        const uint32_t look = isWelcome ? ui_state::DragAccept : ui_state::DragReject;
        // An item that has this look already is not remembered, so its state is not touched
        // afterwards.
        if (item && item->GetStateId() != look) {
            dragOver = item;
            stateBeforeDrag = item->GetStateId();
            item->SetState(look);
        }
        PlaceItems();  // a new state may bring a place of its own
    }
    if (dragged) return;
    isWatchingDrag = false;
    StopListeningToMessage(ui_notice::CursorMoved);
}

void UIListBox::OnMessage(uint32_t message, uintptr_t data) {
    UIElement::OnMessage(message, data);
    if (message == ui_notice::CursorMoved) {
        if (isDragSelecting) SelectUnderCursor();
        if (isWatchingDrag) ShowDragOver();
    } else if (message == ui_notice::Frame) {
        // A drag may end without a cursor move; the frame notices it and has the look put back.
        if (isWatchingDrag && !UIManager::Get()->GetDragged()) ShowDragOver();
        if (isLayoutDue && !isBatch) LayOutItems();
        if (move.IsRunning()) StepMove();
    }
}

void UIListBox::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    UIElement::OnElementMessage(elementId, sender, message, data);
    // Turns messages from the scroll controls into commands; messages from other elements come out
    // as None and change nothing here.
    const UIScrollControls::Command command = controls.Read(elementId, sender, message);
    if (command.kind != UIScrollControls::Command::Kind::None) Scroll(command);
}
