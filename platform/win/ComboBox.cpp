// A drop-down list: a closed field and, while it is open, a window of its own that lists the items. The field keeps
// focus and mouse all the time, so whatever happens outside the list closes it.

#include <algorithm>
#include <iterator>

#include "platform/Text.h"
#include "platform/win/Control.h"
#include "platform/win/FontObject.h"
#include "platform/win/Keys.h"
#include "platform/win/Screen.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr int32_t UsualRows = 10;  // at most, unless the control was made taller
constexpr int32_t NoItem = -1;
// Marks that no mouse position has been seen since the list opened; MouseMove compares with it.
constexpr Point Nowhere{INT32_MIN, INT32_MIN};
// Has the same value as NoItem, so GetSelected and SetSelected can answer `selected` as it is.
constexpr int32_t ItemError = -1;

// Between the open list's edge and its rows.
int32_t ListMargin() {
    // The list window's own frame already takes a hairline in NcCalcSize. This is the rest, so
    // that frame and margin together make up the FieldFrame that Open adds on either side.
    return theme::FieldFrame() - theme::Hairline();
}

struct ComboItem {
    std::u16string text;
    uintptr_t data = 0;
};

// Keeps the items and all state for both windows. The list is open exactly while `list` holds a
// window; `hot` is then the marked row, and it becomes `selected` only through Close(true). Handle
// offers a message first to the items, then to the font, then to the mouse, and treats the rest
// itself. Notifications and owner messages run the parent's code in between, which may change the
// items or destroy the control, so state is asked again after some of them.
class ComboBoxControl : public Control {
public:
    using Control::Control;
    // The list window holds a plain pointer to this object, so it must not outlive it.
    ~ComboBoxControl() override { list.Destroy(); }

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;
    void PaintList(Canvas& canvas, Window listWindow);
    void OnListScroll(uintptr_t code) { ScrollList(ScrolledTo(code, top, 1, Rows())); }

private:
    // True when the message was one for the items; the answer is then in `result`, which is
    // overwritten either way.
    bool HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleMouse(uint32_t message, uintptr_t wParam, intptr_t lParam);

    int32_t Count() const { return static_cast<int32_t>(items.size()); }
    bool HasItem(intptr_t index) const { return index >= 0 && index < Count(); }
    bool IsOwnerDrawn() const { return Style() & (combo_box::OwnerDrawFixed | combo_box::OwnerDrawVariable); }
    // An owner-drawn box without HasStrings gives data in place of text, so the parameter must not
    // be read as a pointer to characters.
    bool KeepsStrings() const { return !IsOwnerDrawn() || (Style() & combo_box::HasStrings); }
    int32_t RowHeight() const;
    int32_t FieldHeight() const;
    int32_t Rows() const;
    // Back to the size that it has by its font and items.
    void Refit() {
        const PixelRect place = window.PlaceRect();
        // Asks for the height with the open list, which WindowPosChanging in Handle takes as
        // `openHeight` and cuts down to the closed field.
        window.Place(PixelRect::Of(place.Corner(), {place.Width(), std::max(openHeight, FieldHeight())}));
    }
    const char16_t* TextIn(intptr_t parameter) const;

    intptr_t Insert(int32_t place, intptr_t parameter);
    void TellDeleted(int32_t index);
    intptr_t Find(int32_t after, const char16_t* beginning, bool whole) const;
    void Select(int32_t index, bool notify);

    void Open();
    void Close(bool accept);
    void SetHot(int32_t index);
    int32_t RowAt(Point screen) const;
    void ScrollList(int32_t top);
    bool PressKey(uint32_t pressed);
    void Jump(char16_t letter);

    void DrawRow(Canvas& canvas, const PixelRect& row, int32_t index, uint32_t state);
    void Paint(uintptr_t given);

    std::vector<ComboItem> items;
    int32_t selected = NoItem;
    int32_t itemHeight = 0;  // 0: by the font
    int32_t fieldHeight = 0;
    int32_t openHeight = 0;  // as the control was made
    Window list;
    int32_t hot = NoItem;  // the row that is marked in the open list
    int32_t top = 0;
    // True once a press or a held button has reached a row. Without it, letting go after the click
    // that opened the list could already choose something.
    bool isDragging = false;
    Point lastMouse = Nowhere;  // since the list opened
};

int32_t ComboBoxControl::RowHeight() const {
    // Must not be 0, since Rows and RowAt divide by it; the places that set `itemHeight` keep it
    // at 1 or more.
    return itemHeight > 0 ? itemHeight : FindObject<FontObject>(UsedFont())->metrics.height + theme::Scaled(4);
}

int32_t ComboBoxControl::FieldHeight() const {
    return (fieldHeight > 0 ? fieldHeight : RowHeight()) + 2 * theme::FieldFrame() + theme::Scaled(2);
}

int32_t ComboBoxControl::Rows() const {
    // With an open height of 200, a field of 24 and rows of 16, 11 rows fit. Thirty items then
    // show 11, three show 3, and an empty list still gets one row.
    const int32_t byHeight = (openHeight - FieldHeight()) / RowHeight();
    return std::clamp(Count(), 1, std::max(UsualRows, byHeight));
}

const char16_t* ComboBoxControl::TextIn(intptr_t parameter) const {
    return KeepsStrings() && parameter ? reinterpret_cast<const char16_t*>(parameter) : u"";
}

intptr_t ComboBoxControl::Insert(int32_t place, intptr_t parameter) {
    // A place out of range means the end, so InsertString with -1 appends.
    if (place < 0 || place > Count()) place = Count();
    ComboItem item{TextIn(parameter), KeepsStrings() ? 0 : static_cast<uintptr_t>(parameter)};
    items.insert(items.begin() + place, std::move(item));
    // Keeps the same item selected: with 2 selected, an insertion at 1 makes it 3. NoItem is below
    // any place and stays.
    if (selected >= place) ++selected;
    window.Invalidate();
    return place;
}

// The owner may have to let go of what an item's data stand for.
void ComboBoxControl::TellDeleted(int32_t index) {
    const uintptr_t data = items[static_cast<size_t>(index)].data;
    // An owner-drawn box reports each item; others report only those that carry data.
    if (!IsOwnerDrawn() && data == 0) return;
    DeleteItemInfo info{control_type::ComboBox, window.Id(), index, window, data};
    window.Parent().Send(message::DeleteItem, static_cast<uintptr_t>(window.Id()), reinterpret_cast<intptr_t>(&info));
}

intptr_t ComboBoxControl::Find(int32_t after, const char16_t* beginning, bool whole) const {
    const size_t length = TextLength(beginning);
    for (int32_t step = 1; step <= Count(); ++step) {
        // Starts behind `after`, wraps round and tries `after` itself last: with 5 items and 3
        // given, the order is 4, 0, 1, 2, 3. With -1 it starts at 0, and an empty list gives
        // ItemError.
        const int32_t index = (std::max(after, NoItem) + step) % Count();
        const std::u16string& text = items[static_cast<size_t>(index)].text;
        // Cutting the item to the length of the beginning turns the comparison of whole strings
        // into one of beginnings.
        const std::u16string start = whole ? text : text.substr(0, length);
        if (CompareNoCase(start.c_str(), beginning) == 0) return index;
    }
    return ItemError;
}

void ComboBoxControl::Select(int32_t index, bool notify) {
    const int32_t before = std::exchange(selected, HasItem(index) ? index : NoItem);
    // Choosing the same item again tells the parent nothing. The notification comes last, so the
    // parent already finds the new selection when it asks.
    if (before == selected) return;
    window.Invalidate();
    if (notify) Notify(combo_box::SelectionChanged);
}

bool ComboBoxControl::HandleItems(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    // The cast turns an all-ones value into -1, which is NoItem.
    const auto index = static_cast<int32_t>(wParam);
    // A function and not a pointer, because the parent may change the items during a message and a
    // stored pointer would then lead nowhere.
    const auto item = [&]() -> ComboItem* { return HasItem(index) ? &items[static_cast<size_t>(index)] : nullptr; };
    // Cases that find no item can simply return; the error is already the answer.
    result = ItemError;
    switch (message) {
        case combo_box::AddString: {
            int32_t place = Count();
            if (Style() & combo_box::Sort) {
                const auto isBefore = [](const ComboItem& a, const char16_t* text) {
                    // With "or equal", a new item lands behind those that compare the same: "b"
                    // goes after "B" in "a", "B", "c". Without strings all texts are empty and the
                    // new item goes to the end. The search needs items that are already in order.
                    return CompareNoCase(a.text.c_str(), text) <= 0;
                };
                place = static_cast<int32_t>(std::lower_bound(items.begin(), items.end(), TextIn(lParam), isBefore) -
                                             items.begin());
            }
            result = Insert(place, lParam);
            return true;
        }
        case combo_box::InsertString: result = Insert(index, lParam); return true;
        case combo_box::DeleteString:
            if (!item()) return true;
            TellDeleted(index);
            // The parent has just run and may have removed items itself, so the index is checked
            // again before erasing.
            if (!item()) return true;
            items.erase(items.begin() + index);
            if (selected == index) selected = NoItem;
            // Later items move down by one, so the selection follows: 4 becomes 3 after 2 is
            // deleted. If the selected item itself went, NoItem is not greater and stays.
            if (selected > index) --selected;
            window.Invalidate();
            result = Count();
            return true;
        case combo_box::Reset:
        case message::Destroy:
            // Goes from the end so that the remaining indexes stay valid while the parent is told,
            // and stops if the parent has shortened the list meanwhile.
            for (int32_t last = Count() - 1; last >= 0 && HasItem(last); --last)
                TellDeleted(last);
            items.clear();
            Select(NoItem, false);
            result = 0;
            return true;
        case combo_box::GetCount: result = Count(); return true;
        case combo_box::GetSelected: result = selected; return true;
        case combo_box::SetSelected:
            // Selection by message does not notify; only the user's own choices do. An index out
            // of range clears the selection, and the answer is then -1.
            Select(index, false);
            result = selected;
            return true;
        case combo_box::GetItemTextLength:
            if (item()) result = static_cast<intptr_t>(item()->text.size());
            return true;
        case combo_box::GetItemText:
            if (!item()) return true;
            // Copies the closing zero as well, so the caller needs room for one character more
            // than GetItemTextLength tells.
            std::copy_n(item()->text.c_str(), item()->text.size() + 1, reinterpret_cast<char16_t*>(lParam));
            result = static_cast<intptr_t>(item()->text.size());
            return true;
        case combo_box::GetItemData:
            if (item()) result = static_cast<intptr_t>(item()->data);
            return true;
        case combo_box::SetItemData:
            if (!item()) return true;
            item()->data = static_cast<uintptr_t>(lParam);
            result = 0;
            return true;
        case combo_box::FindString: result = Find(index, TextIn(lParam), false); return true;
        case combo_box::FindStringExact: result = Find(index, TextIn(lParam), true); return true;
        case combo_box::SelectString:
            result = Find(index, TextIn(lParam), false);
            if (result != ItemError) Select(static_cast<int32_t>(result), false);
            return true;
        // Index -1 sets the height of the closed field, and any other index that of the rows in
        // the list.
        case combo_box::SetItemHeight:
            (index == NoItem ? fieldHeight : itemHeight) = std::max(1, static_cast<int32_t>(lParam));
            Refit();
            result = 0;
            return true;
        case combo_box::GetItemHeight:
            result = index == NoItem && fieldHeight > 0 ? fieldHeight : RowHeight();
            return true;
        case combo_box::ShowList:
            wParam ? Open() : Close(false);
            result = 1;
            return true;
        case combo_box::IsListShown: result = list.Exists(); return true;
        default: return false;
    }
}

void ComboBoxControl::Open() {
    if (list.Exists() || !IsEnabled()) return;
    // Comes before anything is measured, since the parent may fill the list in answer and Rows
    // would change.
    Notify(combo_box::ListOpened);
    const PixelRect field = window.ScreenRect();
    const int32_t height = Rows() * RowHeight() + 2 * theme::FieldFrame();
    PixelRect place{field.left, field.bottom, field.right, field.bottom + height};
    const PixelRect monitor = Screen::Get().MonitorAt(field);
    // Opens upwards only when there is no room below and enough above. A field at 1000 to 1024
    // with a list of 200 on a screen 1080 high moves up by 224, to 800 to 1000.
    if (place.bottom > monitor.bottom && field.top - monitor.top >= height)
        place = place - Point{0, height + field.Height()};
    WindowSpec spec{.className = MenuWindowClass,
                    .style = style::Popup | (Rows() < Count() ? style::VScroll : 0),
                    .exStyle = ex_style::NoActivate | ex_style::ToolWindow | ex_style::TopMost,
                    .x = place.left,
                    .y = place.top,
                    .width = place.Width(),
                    .height = place.Height(),
                    .parent = window,
                    .parameter = this};
    // Set before the window is made, because painting and scrolling the list read it.
    hot = selected;
    lastMouse = Nowhere;
    list = CreateWindow(spec);
    if (!list) return;
    // Brings the marked row near the middle: with 20 items, 10 rows and row 12 marked, the top is
    // 7. ScrollList keeps it within range.
    ScrollList(hot - Rows() / 2);
    list.Show(ShowMode::NoActivate);
    // With the mouse captured, clicks outside reach the field too, which is how they can close the
    // list.
    window.Capture();
    window.Invalidate();
}

void ComboBoxControl::Close(bool accept) {
    if (!list) return;
    // `list` is emptied before the window goes. Destroying it or releasing the mouse may lead back
    // here through a message, and that call then returns at once.
    std::exchange(list, Window{}).Destroy();
    isDragging = false;
    if (CaptureWindow() == window) ReleaseCapture();
    window.Invalidate();
    Notify(accept ? combo_box::SelectionDone : combo_box::SelectionCancelled);
    // The parent may have destroyed the control during the notification, so the window is asked
    // for again before each further step. The parent hears of the accepted choice first, then of a
    // change if there was one, then of the closing.
    if (accept && window.Exists()) Select(hot, true);
    if (window.Exists()) Notify(combo_box::ListClosed);
}

void ComboBoxControl::SetHot(int32_t index) {
    // An empty list would give clamp an upper bound of -1, below its lower one, which is not
    // allowed.
    if (Count() == 0) return;
    hot = std::clamp(index, 0, Count() - 1);
    if (hot < top) ScrollList(hot);
    // Scrolls just far enough: with 10 rows and top 0, marking row 10 makes the top 1.
    if (hot >= top + Rows()) ScrollList(hot - Rows() + 1);
    list.Invalidate();
}

void ComboBoxControl::ScrollList(int32_t wanted) {
    // The last page stays full: 20 items with 10 rows give a top of at most 10, and a list that
    // fits stays at 0.
    top = std::clamp(wanted, 0, std::max(0, Count() - Rows()));
    list.SetScrollInfo(ScrollBarKind::Vertical, {0, Count() - 1, Rows(), top});
    list.Invalidate();
}

int32_t ComboBoxControl::RowAt(Point screen) const {
    const Point inside = list.FromScreen(screen);
    if (!list.ClientRect().Contains(inside)) return NoItem;
    // With a margin of 4, rows of 20 and top 3, y = 50 gives 46 / 20 = 2 and so item 5. A point
    // within the upper margin divides to 0 and counts as the first row shown.
    const int32_t row = top + (inside.y - ListMargin()) / RowHeight();
    return HasItem(row) ? row : NoItem;
}

bool ComboBoxControl::HandleMouse(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    // The captured mouse reports places relative to the field, even over the list. Screen
    // coordinates are what the two windows have in common.
    const Point screen = window.ToScreen(PointIn(lParam));
    const bool inField = window.ClientRect().Contains(PointIn(lParam));
    switch (message) {
        case message::LeftDown:
        case message::LeftDouble:
            if (!list) {
                window.Focus();
                Open();
                // The release of this same click must not count as a choice, so the list stays
                // open after it.
                isDragging = false;
            } else if (list.ScreenRect().Contains(screen) && !list.ClientRect().Contains(list.FromScreen(screen))) {
                // The press is on the list's window but outside its client area, so on the scroll
                // bar. The field has the mouse, and so it must hand the press on.
                list.Send(message::NcMouseMove + 1, static_cast<uintptr_t>(HitTest::VScroll),
                          Words(screen.x, screen.y));
                // Handling the scroll bar may have taken the mouse away or closed the list, so it
                // is captured again only if the list is still there.
                if (list.Exists()) window.Capture();
            } else if (RowAt(screen) == NoItem) {
                // A press outside the rows, on the field as well, closes the list without
                // choosing.
                Close(false);
            } else {
                isDragging = true;
            }
            return true;
        case message::MouseMove:
            // A list that opens under the mouse is told of it, but the user has not moved it.
            if (std::exchange(lastMouse, screen) == Nowhere) return true;
            if (list && RowAt(screen) != NoItem) {
                // Covers pressing on the field, moving into the list with the button held and
                // letting go on a row.
                if (wParam & mouse_key::Left) isDragging = true;
                if (RowAt(screen) != hot) SetHot(RowAt(screen));
            }
            return true;
        case message::LeftUp:
            if (list && isDragging && RowAt(screen) != NoItem) {
                // Close takes the choice from `hot`, so the row under the mouse must be marked
                // first.
                SetHot(RowAt(screen));
                Close(true);
            } else if (isDragging && !inField) {
                Close(false);
            }
            return true;
        case message::MouseWheel: {
            // The high word is signed: -240 gives -2 notches, and less than 120 gives none.
            const int32_t notches = static_cast<int16_t>(HighWord(wParam)) / 120;
            if (list) {
                ScrollList(top - notches * GetDisplayMetrics().wheelLines);
                return true;
            }
            // Closed, the wheel changes the selection itself, but only with focus. Without focus
            // the message is not used up and goes on to DefaultProc.
            if (HasFocus() && Count() > 0) Select(std::clamp(selected - notches, 0, Count() - 1), true);
            return HasFocus();
        }
        default: return false;
    }
}

bool ComboBoxControl::PressKey(uint32_t pressed) {
    const bool alt = key::IsDown(key::Alt);
    const bool isUpOrDown = pressed == key::Up || pressed == key::Down;
    if (pressed == key::F4 || (alt && isUpOrDown)) {
        list ? Close(true) : Open();
        return true;
    }
    if (list && (pressed == key::Return || pressed == key::Escape || pressed == key::Tab)) {
        Close(pressed != key::Escape);
        // Tab accepts the choice but is not used up, so it can still go on to DefaultProc. Return
        // and Escape end here.
        return pressed != key::Tab;
    }
    // The same keys move the mark while the list is open, which tells the parent nothing yet, and
    // the selection while it is closed, which notifies at once.
    const int32_t now = list ? hot : selected;
    int32_t to = now;
    switch (pressed) {
        case key::Up:
        case key::Left: to = now - 1; break;
        case key::Down:
        case key::Right: to = now + 1; break;
        case key::PageUp: to = now - Rows(); break;
        case key::PageDown: to = now + Rows(); break;
        case key::Home: to = 0; break;
        case key::End: to = Count() - 1; break;
        default: return false;
    }
    if (Count() == 0) return true;
    // Also brings NoItem into range: with nothing selected, Up gives -2 and Down gives 0, and both
    // end at the first item.
    to = std::clamp(to, 0, Count() - 1);
    list ? SetHot(to) : Select(to, true);
    return true;
}

void ComboBoxControl::Jump(char16_t letter) {
    const char16_t beginning[] = {letter, u'\0'};
    // Searching starts behind the present item, so pressing a letter again goes on to the next
    // item that begins with it and wraps at the end.
    const intptr_t found = Find(list ? hot : selected, beginning, false);
    if (found == ItemError) return;
    list ? SetHot(static_cast<int32_t>(found)) : Select(static_cast<int32_t>(found), true);
}

intptr_t ComboBoxControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleItems(message, wParam, lParam, result)) return result;
    // HandleItems leaves its error value behind even for messages that are not its own.
    result = 0;
    if (HandleFont(message, wParam, lParam, result)) {
        // Row and field heights may depend on the font, so the field is sized anew.
        if (message == message::SetFont) Refit();
        return result;
    }
    if (HandleMouse(message, wParam, lParam)) return 0;
    switch (message) {
        case message::Create: {
            // Must be read before Refit, which shrinks the window to the closed field.
            openHeight = window.ScreenRect().Height();
            if (IsOwnerDrawn()) {
                MeasureItemInfo info{control_type::ComboBox, window.Id(), 0, 0, RowHeight(), 0};
                window.Parent().Send(message::MeasureItem, static_cast<uintptr_t>(window.Id()),
                                     reinterpret_cast<intptr_t>(&info));
                // The parent's answer is held at 1 or more because the height is a divisor later.
                itemHeight = std::max(1, info.itemHeight);
            }
            Refit();
            return 0;
        }
        case message::WindowPosChanging: {  // the height given is that with the open list
            auto& pos = *reinterpret_cast<WindowPos*>(lParam);
            // Only a height above that of the closed field counts as one with the list. With a
            // field of 24, a height of 200 is remembered and cut to 24; a later request for 24
            // leaves the 200.
            if (!(pos.flags & place::NoSize) && pos.rect.Height() > FieldHeight()) openHeight = pos.rect.Height();
            pos.rect.bottom = pos.rect.top + FieldHeight();
            return 0;
        }
        case message::GetDialogCode: {
            // While the list is open, Return and Escape must reach PressKey and not act on the
            // dialog around it.
            const uint32_t whenOpen = list ? dialog_code::WantAllKeys : 0;
            return dialog_code::WantArrows | dialog_code::WantChars | whenOpen;
        }
        case message::SetFocus:
        case message::KillFocus:
            if (message == message::KillFocus) Close(false);
            window.Invalidate();
            Notify(message == message::SetFocus ? combo_box::GotFocus : combo_box::LostFocus);
            return 0;
        case message::CaptureChanged:
            // The list may take the mouse itself while its scroll bar is used; losing it to any
            // other window closes the list.
            if (list && static_cast<uintptr_t>(lParam) != list.Number()) Close(false);
            return 0;
        case message::SysKeyDown:
        case message::KeyDown:
            if (PressKey(static_cast<uint32_t>(wParam))) return 0;
            break;
        case message::Char:
            if (wParam == u' ' && !list) Open();
            // Characters below the space, such as those of Return and Escape, are ignored here;
            // the space itself only opens a closed list.
            if (wParam > u' ') Jump(static_cast<char16_t>(wParam));
            return 0;
        case message::GetTextLength:
            return HasItem(selected) ? static_cast<intptr_t>(items[static_cast<size_t>(selected)].text.size()) : 0;
        case message::GetText: {
            // A buffer of no length has no room even for the closing zero.
            if (wParam == 0) return 0;
            const std::u16string text =
                HasItem(selected) ? items[static_cast<size_t>(selected)].text : std::u16string();
            auto* const out = reinterpret_cast<char16_t*>(lParam);
            // One place is kept for the closing zero: "Monday" in a buffer of 5 becomes "Mond",
            // and the answer is 4.
            const size_t length = text.copy(out, wParam - 1);
            out[length] = u'\0';
            return static_cast<intptr_t>(length);
        }
        case message::Enable: return window.Invalidate(), 0;
        // Says that the background is done, since Paint covers the whole area itself; erasing
        // first could flicker.
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        default: break;
    }
    return DefaultProc(window, message, wParam, lParam);
}

// Draws the closed field's item as well as the rows of the list; `state` tells an owner which one
// is meant.
void ComboBoxControl::DrawRow(Canvas& canvas, const PixelRect& row, int32_t index, uint32_t state) {
    if (IsOwnerDrawn()) {
        // The owner is also asked to draw when nothing is selected, with index -1 and data 0.
        const uintptr_t data = HasItem(index) ? items[static_cast<size_t>(index)].data : 0;
        DrawItemInfo info{control_type::ComboBox, window.Id(), index, 1, state, window, &canvas, row, data};
        window.Parent().Send(message::DrawItem, static_cast<uintptr_t>(window.Id()), reinterpret_cast<intptr_t>(&info));
        return;
    }
    if (!HasItem(index)) return;
    canvas.Save();
    if (state & item_state::Selected) {
        canvas.FillRound(row.Inset(1, 0), theme::Radius(), GetSystemColor(SystemColor::Highlight));
        canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::HighlightText));
    }
    // Comes after the highlight colour, so grey wins when a row is both selected and disabled.
    if (state & item_state::Disabled) canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::GrayText));
    PixelRect place = row.Inset(theme::Scaled(5), 0);
    canvas.DrawText(items[static_cast<size_t>(index)].text, place,
                    draw_text::SingleLine | draw_text::Middle | draw_text::EndEllipsis | draw_text::NoPrefix);
    canvas.Restore();
}

void ComboBoxControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    const PixelRect area = window.ClientRect();
    // Comes first, so that whatever the field's shape leaves uncovered shows the parent's
    // background.
    PaintParentBackground(window, canvas, area);
    const DrawHandle brush = AskColors(canvas, message::ColorEdit);
    // The parent is still asked for its colours when the control is disabled, but the brush it
    // gives is then not used for the fill.
    const Color fill = IsEnabled() ? BrushColor(brush) : GetSystemColor(SystemColor::ButtonFace);
    theme::DrawField(canvas, area, fill, HasFocus(), IsEnabled());
    const int32_t arrowWidth = theme::Scaled(20);
    const PixelRect inner = area.Inset(theme::FieldFrame());
    const PixelRect arrow{inner.right - arrowWidth, inner.top, inner.right, inner.bottom};
    theme::DrawArrow(canvas, arrow, list ? 0 : 2, IsEnabled() ? theme::EdgeStrong() : theme::EdgeWeak());
    // Keeps an item, an owner-drawn one too, from running into the arrow. A clip only narrows, so
    // the arrow had to be drawn before it.
    canvas.ClipTo({inner.left, inner.top, arrow.left, inner.bottom});
    const uint32_t state =
        item_state::ComboField | (IsEnabled() ? 0 : item_state::Disabled) | (HasFocus() ? item_state::Focus : 0);
    DrawRow(canvas, {inner.left, inner.top, arrow.left, inner.bottom}, selected, state);
}

// Called by the list window while it paints: the area comes from that window, while font, items,
// top and mark are the field's.
void ComboBoxControl::PaintList(Canvas& canvas, Window listWindow) {
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    const PixelRect area = listWindow.ClientRect();
    canvas.Fill(area, AskColors(canvas, message::ColorListBox));
    const PixelRect inner = area.Inset(ListMargin());
    // The second condition matters when fewer items remain below `top` than there are rows, as in
    // an empty list, which has one row but no item.
    for (int32_t row = 0; row < Rows() && top + row < Count(); ++row) {
        const int32_t y = inner.top + row * RowHeight();
        const uint32_t state = top + row == hot ? item_state::Selected | item_state::Focus : 0;
        DrawRow(canvas, {inner.left, y, inner.right, y + RowHeight()}, top + row, state);
    }
}

// The open list. What it shows and does belongs to the field that opened it.
class ComboListControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override {
        switch (message) {
            case message::Create:
                // Open passes the field as the parameter. Painting and scrolling use the pointer
                // without a test, so it has to be set here before either happens.
                owner = static_cast<ComboBoxControl*>(reinterpret_cast<const WindowSpec*>(lParam)->parameter);
                return 0;
            case message::NcCalcSize: {  // the scroll bar stands within the frame
                auto& rect = *reinterpret_cast<PixelRect*>(lParam);
                // Takes the frame off first, so that DefaultProc places the scroll bar inside it.
                rect = rect.Inset(theme::Hairline());
                return DefaultProc(window, message, wParam, lParam);
            }
            case message::NcPaint:
                reinterpret_cast<Canvas*>(wParam)->FillRound(PixelRect::Of({}, window.ScreenRect().Extent()), 0,
                                                             NoColor, theme::Edge(), theme::Hairline());
                return DefaultProc(window, message, wParam, lParam);
            case message::EraseBackground: return 1;
            case message::Paint: {
                PaintCanvas canvas(window, wParam);
                owner->PaintList(canvas, window);
                return 0;
            }
            // The list keeps no scroll position of its own; the field works it out and sets the
            // scroll bar.
            case message::VScroll: return owner->OnListScroll(wParam), 0;
            default: return DefaultProc(window, message, wParam, lParam);
        }
    }

private:
    ComboBoxControl* owner = nullptr;
};

}  // namespace

// With DoubleClicks, a quick second press arrives as LeftDouble, which HandleMouse treats like
// LeftDown.
WindowClass ComboBoxClass() {
    return {.name = combo_box::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth | class_style::DoubleClicks,
            .proc = ControlProc<ComboBoxControl>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

// Registered under the class name that Open asks for; the two must stay the same.
WindowClass ComboListClass() {
    return {
        .name = MenuWindowClass, .proc = ControlProc<ComboListControl>, .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
