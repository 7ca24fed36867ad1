#pragma once

// Elements in rows and columns, of which one can be chosen, and which scroll. UIListBox has cells of one size, that of
// its first item, and scrolls by whole ones; in a UIListBoxMSize each column is as wide as its widest item and each row
// as high as its highest.
//
// Items are children of the list, and all its children are items; they are kept in the order in which they are shown.
// Where they lie follows from that order and from the view, which is how far the list is scrolled.
//
// The view and its goal are properties ("x_view", "goal_x_view"), so that layouts and panels can set them.

#include "client/ui/elements/UIScrollControls.h"
#include "client/ui/elements/UISmoothMove.h"

// Names that lists and trees share.
namespace ui_list {
constexpr uint32_t Horizontal = UIName("horizontal");
// By axis.
constexpr uint32_t View[] = {UIName("x_view"), UIName("y_view")};
constexpr uint32_t GoalView[] = {UIName("goal_x_view"), UIName("goal_y_view")};
constexpr uint32_t SelectedItemStateChange = UIName("selected_item_state_change");
constexpr uint32_t ItemNormalState = UIName("item_normal_state");
constexpr uint32_t ItemSelectedState = UIName("item_selected_state");
constexpr uint32_t NewSelection = UIName("new_selection");
}  // namespace ui_list

class UIListBox : public UIElement {
public:
    using UIElement::UIElement;

    UIListBox* AsListBox() override { return this; }
    bool IsForClicks() const override { return false; }  // its items are
    bool HasChoice() const override { return true; }
    bool ShowBeside(UIElement& item, int32_t columns, int32_t rows) override;

    // --- items ---
    // False for what is no element or already an item. Those without a layout wait for EndBatch, and all that comes
    // until then does.
    bool AddItem(UIElement* item) { return InsertItemAt(item, Count()); }
    bool AddItemNoLayout(UIElement* item) { return InsertItemNoLayout(item, Count()); }
    bool InsertItemAt(UIElement* item, int32_t index);
    bool InsertItemNoLayout(UIElement* item, int32_t index);
    // At the end when there is no `before`.
    bool InsertItemBefore(UIElement* item, const UIElement* before);
    void EndBatch();

    int32_t Count() const { return static_cast<int32_t>(items.size()); }
    UIElement* GetItem(int32_t index) const;
    int32_t IndexOf(const UIElement* item) const;
    // These give the item back; what is deleted or flushed is gone.
    UIElement* RemoveItemAt(int32_t index);
    UIElement* RemoveItemAtNoLayout(int32_t index);
    UIElement* RemoveItem(UIElement* item) { return RemoveItemAtNoLayout(IndexOf(item)); }
    bool DeleteItem(UIElement* item);
    bool ReplaceItemAt(UIElement* item, int32_t index);
    void Flush();

    // --- the selection ---
    void SelectItem(UIElement* item, bool notifies);
    void SelectIndex(int32_t index, bool notifies);
    void SelectById(uint32_t elementId, bool notifies);
    UIElement* GetSelectedItem() const { return selected; }
    int32_t GetSelectedIndex() const { return IndexOf(selected); }

    // --- places ---
    // Puts the items in their places, and the view where there is something to be seen.
    void LayOutItems();
    int32_t ItemIndexAt(platform::Point onScreen) const;
    UIElement* GetItemUnderCursor() const;
    // -1 for what has no place.
    int32_t RowOf(int32_t index) const;
    int32_t ColumnOf(int32_t index) const;
    int32_t GetTopRow() const { return FirstCell(UIAxis::Vertical); }
    int32_t GetFirstColumn() const { return FirstCell(UIAxis::Horizontal); }
    void EnsureVisible(int32_t index, bool isImmediate);
    void ResetView();
    void ScrollToEnd();

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnChildRemoved(UIElement& child) override;
    void SetSize(int32_t width, int32_t height) override;
    bool SetState(uint32_t newState) override;
    void SetMouseOver(bool on, bool& isHandled) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    bool OnActionPress(uint32_t action) override;
    bool OnActionRelease(uint32_t action) override;
    bool SetIdProperty(uint32_t name, uint32_t value) override;
    bool SetIntProperty(uint32_t name, int32_t value) override;

protected:
    // Of one axis: where each cell begins, and behind the last one, where all end. There is at least one cell.
    using Starts = std::vector<int32_t>;

    // From the cells' number alone, with which `starts` come; all are 0.
    virtual void MeasureCells(Starts& columnStarts, Starts& rowStarts) const;
    virtual bool HasEqualCells() const { return true; }

    const std::vector<UIElement*>& Items() const { return items; }

private:
    static constexpr int32_t NoGoal = -1000000;

    const Starts& StartsOf(UIAxis axis) const { return starts[static_cast<int>(axis)]; }
    int32_t CellCount(UIAxis axis) const { return static_cast<int32_t>(StartsOf(axis).size()) - 1; }
    // Newcomers have none before they are laid out.
    bool HasCell(int32_t index) const {
        return index >= 0 && index < CellCount(UIAxis::Horizontal) * CellCount(UIAxis::Vertical);
    }
    int32_t ContentSize(UIAxis axis) const { return StartsOf(axis).back(); }
    int32_t VisibleSize(UIAxis axis) const { return axis == UIAxis::Horizontal ? GetWidth() : GetHeight(); }
    int32_t View(UIAxis axis) const { return GetIntProperty(ui_list::View[static_cast<int>(axis)]); }
    int32_t CellAt(UIAxis axis, int32_t place) const;
    int32_t FirstCell(UIAxis axis) const { return ContentSize(axis) > 0 ? CellAt(axis, View(axis)) : 0; }
    bool HasWholeSteps() const;
    int32_t LastView(UIAxis axis) const;
    int32_t ClampView(UIAxis axis, int32_t wanted) const;

    void PlaceItems();
    void ApplyView();
    void ShowControls();
    void GoTo(UIAxis axis, int32_t wanted);
    void StartMove();
    void StepMove();
    void StopMove();
    void ScrollTo(UIAxis axis, int32_t cell, bool isImmediate);
    void Scroll(const UIScrollControls::Command& command);
    void Snap(UIAxis axis);
    void MoveSelection(int32_t step);
    void SelectUnderCursor();
    void ShowDragOver();

    std::vector<UIElement*> items;
    Starts starts[2] = {{0, 0}, {0, 0}};  // by axis
    UIElement* selected = nullptr;
    UIElement* dragOver = nullptr;  // shows whether the dragged element may come in
    uint32_t stateBeforeDrag = 0;
    UIScrollControls controls{*this};
    UISmoothMove move;
    bool isBatch = false;
    bool isLayoutDue = false;
    bool isSetByBar = false;
    bool isDragSelecting = false;
    bool isWatchingDrag = false;
};

class UIListBoxMSize final : public UIListBox {
public:
    using UIListBox::UIListBox;

protected:
    void MeasureCells(Starts& columnStarts, Starts& rowStarts) const override;
    bool HasEqualCells() const override { return false; }
};
