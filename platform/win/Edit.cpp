/*
 * Implements the text field control: it takes window messages, edits an EditText, and paints the
 * result with selection and caret. Handle passes each message on in turn, first to the font
 * handling, then to HandleText for messages about the content, then to HandleInput for keys,
 * mouse, focus and timer. Edits end in Changed, which lays the lines out again, scrolls to the
 * caret and notifies. Painting, hit testing and scrolling share the line layout, topLine and
 * scrollX, so a layout must be current before a place is computed from it.
 */
#include "platform/Text.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Control.h"
#include "platform/win/EditText.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

// Blink starts and stops the timer of this number, and the Timer message is compared with it.
constexpr uintptr_t CaretTimer = 0xFFF1;
// Counted in UTF-16 units, as the text is; it holds until a LimitText message sets another.
constexpr size_t UsualLimit = 30000;
// What LimitText with 0 means: not "no text" but the largest limit.
constexpr size_t LargestLimit = 0x7FFFFFFE;
constexpr char16_t Bullet = u'\u25CF';

// After the text, font or width changes, Relayout must run before PlaceOf, IndexAt or
// ShowCaretPlace, because these read the lines of the last layout.
class EditControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    bool HandleText(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);

    // True when at least one of the bits is set, so Is(edit::Center | edit::Right) asks for
    // either.
    bool Is(uint32_t bits) const { return (Style() & bits) != 0; }
    bool IsMultiLine() const { return Is(edit::MultiLine); }
    bool CanWrite() const { return !Is(edit::ReadOnly); }
    // A field that can scroll sideways, by style or by scroll bar, keeps long lines whole; a
    // multi-line field without either breaks them at Room().
    bool Wraps() const { return IsMultiLine() && !Is(edit::AutoHScroll) && !Is(style::HScroll); }
    std::shared_ptr<FontObject> GetFont() const { return FindObject<FontObject>(UsedFont()); }
    int32_t LineHeight() const { return GetFont()->metrics.height; }
    int32_t Margin() const { return theme::Scaled(3); }
    static int32_t CaretWidth() { return theme::Hairline(); }
    // The 2 leaves one pixel above and below, matching the top of 1 in PlaceOf: a height of 50
    // with lines of 16 shows 48 / 16 = 3. At least 1, so that a very low field still scrolls to
    // its caret.
    int32_t VisibleLines() const { return std::max(1, (window.ClientRect().Height() - 2) / LineHeight()); }
    std::u16string Shown(std::u16string_view part) const;
    int32_t WidthOf(std::u16string_view shown) const;

    Point PlaceOf(size_t index) const;  // in the client area
    size_t IndexAt(Point point) const;
    PixelRect CaretRect() const;

    void Relayout();
    void ScrollTo(int32_t line, int32_t x);
    void ShowCaretPlace();
    void Changed();
    void Insert(std::u16string_view with, bool isTyping);
    void Type(char16_t unit);
    void Delete(bool forth);
    void Move(size_t to);
    void MoveLines(int32_t lines);
    void Copy() const;
    void Paste();
    bool PressKey(uint32_t pressed);
    void Blink(bool restart);
    intptr_t DialogCode(const Message* message) const;
    void Paint(uintptr_t given);

    // Can be zero or negative in a very narrow field, hence the std::max(1, ...) where a width is
    // required.
    int32_t Room() const { return window.ClientRect().Width() - 2 * Margin(); }  // for a line

    EditText content;
    int32_t longestLine = 0;  // its width; known only to fields that tell it by a scroll bar
    // Holds a high surrogate between two Char messages; 0 when none is pending.
    char16_t firstHalf = 0;   // of a character that comes in two messages
    // Applied in Insert, thus to typing and pasting; SetText and ReplaceSelection go past it.
    size_t limit = UsualLimit;
    // Set by ScrollTo alone, which clamps it; IndexAt and Paint use it as an index into the lines
    // without checking.
    int32_t topLine = 0;
    int32_t scrollX = 0;
    bool caretShown = false;
    bool isModified = false;
    // Set by a left press and cleared by CaptureChanged, so a drag also ends when the capture is
    // lost in some other way.
    bool isDragging = false;
    char16_t passwordSign = Bullet;
};

// Gives one sign for each UTF-16 unit, so the shown text is as long as the stored one and an index
// into one fits the other. Paint relies on this when it measures the selection.
std::u16string EditControl::Shown(std::u16string_view part) const {
    return Is(edit::Password) ? std::u16string(part.size(), passwordSign) : std::u16string(part);
}

// Walks the pen from 0, one character at a time, with the same MovePen that IndexAt uses, so that
// clicks land where the measured text stands.
int32_t EditControl::WidthOf(std::u16string_view shown) const {
    const auto used = GetFont();
    int32_t x = 0;
    while (!shown.empty())
        x = MovePen(*used, x, TakeCharacter(shown));
    return x;
}

// The top left corner of the character at the index, with scrolling taken into account. The result
// may lie outside the client area, which callers use to find out how far to scroll.
Point EditControl::PlaceOf(size_t index) const {
    const size_t line = content.LineOf(index);
    const std::u16string before = Shown(content.LineText(line).substr(0, index - content.Lines()[line].start));
    const PixelRect area = window.ClientRect();
    const int32_t lineHeight = LineHeight();
    int32_t x = Margin() - scrollX + WidthOf(before);
    // Space left over shifts the line. In an area 100 wide with margins of 3, a line of 40 leaves
    // 54: centred text moves by 27, right-aligned text by 54. A line that is too long stays at the
    // left, so that scrolling can reach its start.
    if (Is(edit::Center | edit::Right)) {
        const int32_t free = area.Width() - 2 * Margin() - WidthOf(Shown(content.LineText(line)));
        if (free > 0) x += Is(edit::Center) ? free / 2 : free;
    }
    // Several lines begin one pixel below the edge; a single line is centred vertically.
    const int32_t top = IsMultiLine() ? 1 : (area.Height() - lineHeight) / 2;
    return {x, top + (static_cast<int32_t>(line) - topLine) * lineHeight};
}

// The inverse of PlaceOf: finds the line by height, then walks its characters until the point lies
// before the middle of one.
size_t EditControl::IndexAt(Point point) const {
    const int32_t firstTop = PlaceOf(content.Lines()[static_cast<size_t>(topLine)].start).y;
    const int32_t below = point.y - firstTop;
    const int32_t last = static_cast<int32_t>(content.Lines().size()) - 1;
    // A point above the first shown line has to be caught separately, because integer division
    // would turn -5 / 16 into 0. As -1 it means the line before topLine, which lets a drag beyond
    // the upper edge scroll the text.
    const int32_t wanted = topLine + (below < 0 ? -1 : below / LineHeight());
    const auto line = static_cast<size_t>(IsMultiLine() ? std::clamp(wanted, 0, last) : 0);
    const size_t start = content.Lines()[line].start;
    const size_t end = content.LastPlaceIn(line);
    const auto font = GetFont();
    const int32_t wantedX = point.x - PlaceOf(start).x;
    size_t index = start;
    for (int32_t x = 0; index < end;) {
        const size_t next = content.Next(index);
        const std::u16string shown = Shown(std::u16string_view(content.Text()).substr(index, next - index));
        std::u16string_view character = shown;
        const int32_t after = MovePen(*font, x, TakeCharacter(character));
        // The nearer side of a character wins. For one from 20 to 30 the middle is 25: a click at
        // 24 puts the caret before it, one at 25 goes on to the place after it.
        if (wantedX < (x + after) / 2) break;
        x = after;
        index = next;
    }
    return index;
}

PixelRect EditControl::CaretRect() const {
    const Point place = PlaceOf(content.Caret());
    return PixelRect::Of(place, {CaretWidth(), LineHeight()});
}

// Breaks the text into lines anew for the present font, width and style. A width of 0 is passed
// when lines are not to be wrapped.
void EditControl::Relayout() {
    content.Layout(*GetFont(), Wraps() ? std::max(1, Room()) : 0, !IsMultiLine());
    longestLine = 0;
    // The style stands in the loop's condition, so fields without a horizontal scroll bar are
    // spared measuring every line.
    for (size_t line = 0; Is(style::HScroll) && line < content.Lines().size(); ++line)
        longestLine = std::max(longestLine, WidthOf(Shown(content.LineText(line))));
    // The same position is asked for again because fewer or shorter lines may have put it out of
    // range; this also updates the scroll bars.
    ScrollTo(topLine, scrollX);
    window.Invalidate();
}

// Clamps the wanted position, stores it and tells the scroll bars, so callers may pass values out
// of range. With 10 lines of which 4 are visible, the topmost line is at most 6.
void EditControl::ScrollTo(int32_t line, int32_t x) {
    const auto lineCount = static_cast<int32_t>(content.Lines().size());
    const int32_t newTop = std::clamp(line, 0, std::max(0, lineCount - VisibleLines()));
    const int32_t width = longestLine + CaretWidth();
    // Without a horizontal scroll bar longestLine stays 0 and gives no upper bound, so x is merely
    // kept from going below 0.
    const int32_t newX = std::clamp(x, 0, Is(style::HScroll) ? std::max(0, width - Room()) : INT32_MAX);
    if (newTop != topLine || newX != scrollX) window.Invalidate();
    topLine = newTop;
    scrollX = newX;
    if (Is(style::VScroll)) window.SetScrollInfo(ScrollBarKind::Vertical, {0, lineCount - 1, VisibleLines(), topLine});
    if (Is(style::HScroll))
        window.SetScrollInfo(ScrollBarKind::Horizontal, {0, width - 1, std::max(1, Room()), scrollX});
}

// Scrolls no further than needed vertically: a caret above the view becomes the first line, one
// below it the last.
void EditControl::ShowCaretPlace() {
    int32_t line = topLine;
    const auto caretLine = static_cast<int32_t>(content.LineOf(content.Caret()));
    if (caretLine < line) line = caretLine;
    if (caretLine >= line + VisibleLines()) line = caretLine - VisibleLines() + 1;
    int32_t x = scrollX;
    if (!Wraps()) {
        const int32_t room = Room();
        // Adding scrollX and taking off the margin turns the place in the window into one within
        // the text, which can be compared with the scroll position.
        const int32_t caretX = PlaceOf(content.Caret()).x + scrollX - Margin();
        // A jump of a third shows what comes next.
        if (caretX < x) x = std::max(0, caretX - room / 3);
        // With room for 90 and x at 0, a caret at 100 gives 100 - 90 + 30 = 40. It then stands at
        // 60 in the view, with a third of the room free to its right.
        if (caretX > x + room) x = caretX - room + room / 3;
        // Once a single line fits again, for instance after deleting, it goes back to the left
        // edge instead of staying partly hidden.
        if (!IsMultiLine() && WidthOf(Shown(content.Text())) <= room) x = 0;
    }
    ScrollTo(line, x);
    Blink(true);
    window.Invalidate();
}

// To be called after each change of the text. The layout comes first because the caret's line is
// looked up in it.
void EditControl::Changed() {
    isModified = true;
    Relayout();
    ShowCaretPlace();
    Notify(edit::Updating);
    // The handler of the first notification may have destroyed the window, so its existence is
    // checked before the second.
    if (window.Exists()) Notify(edit::Changed);
}

// Typing and pasting both pass through here. The text is cut to one line if need be, changed to
// the wanted case, filtered for digits and shortened to the limit, in this order, so that units
// dropped earlier don't count against the limit.
void EditControl::Insert(std::u16string_view with, bool isTyping) {
    std::u16string text(with);
    if (!IsMultiLine()) text = text.substr(0, text.find_first_of(u"\r\n"));
    for (char16_t& unit : text) {
        if (Is(edit::UpperCase)) unit = ToUpper(unit);
        if (Is(edit::LowerCase)) unit = ToLower(unit);
    }
    if (Is(edit::Number)) std::erase_if(text, [](char16_t unit) { return !IsDigit(unit); });
    // The selection is about to be replaced and does not count. With a limit of 10, 8 units of
    // text and 3 of them selected, 5 are kept and 5 more fit.
    const size_t kept = content.Text().size() - (content.SelectionEnd() - content.SelectionStart());
    // The comparison keeps the unsigned subtraction from wrapping when the text is already longer
    // than the limit, as it can be after SetText.
    const size_t room = limit > kept ? limit - kept : 0;
    const bool isFull = text.size() > room;
    // Gives up one more unit when the cut would otherwise split a character of two units.
    if (isFull) text.resize(EditText::IsInside(text, room) ? room - 1 : room);
    if (!text.empty() || content.HasSelection()) {
        content.Replace(text, true, isTyping);
        Changed();
    }
    if (isFull && window.Exists()) Notify(edit::Full);
}

// Takes one UTF-16 unit of typed input. The commands among the control characters are sent as
// messages to the window, so they take the same way as when a program sends them.
void EditControl::Type(char16_t unit) {
    constexpr char16_t CtrlA = 1, CtrlC = 3, CtrlV = 22, CtrlX = 24, CtrlZ = 26;
    switch (unit) {
        case CtrlA: window.Send(edit::SetSelection, 0, -1); return;
        case CtrlC: window.Send(message::Copy); return;
        case CtrlV: window.Send(message::Paste); return;
        case CtrlX: window.Send(message::Cut); return;
        case CtrlZ: window.Send(edit::Undo); return;
        case u'\b': return Delete(false);
        case u'\r':
            if (IsMultiLine() && CanWrite()) Insert(u"\r\n", true);
            return;
        default: break;
    }
    // A character beyond 0xFFFF comes in two messages. For D83D and then DE00, the first call
    // stores D83D and returns; the second takes it out as `before` and inserts both at once. A
    // second half without a first is dropped.
    const char16_t before = std::exchange(firstHalf, unit >= 0xD800 && unit <= 0xDBFF ? unit : u'\0');
    if (firstHalf || !CanWrite()) return;
    const char16_t pair[] = {before, unit};
    if (unit >= 0xDC00 && unit <= 0xDFFF) {
        if (before) Insert({pair, 2}, true);
    } else if (unit >= u' ' && unit != 0x7F) {
        Insert({&unit, 1}, true);
    }
}

// Removes the selection, whatever the direction; without one, it first selects the neighbouring
// character, or with Control the neighbouring word, and then removes that.
void EditControl::Delete(bool forth) {
    if (!CanWrite()) return;
    if (!content.HasSelection()) {
        const size_t caret = content.Caret();
        const bool byWord = key::IsDown(key::Control);
        const size_t other = forth ? (byWord ? content.NextWord(caret) : content.Next(caret))
                                   : (byWord ? content.PreviousWord(caret) : content.Previous(caret));
        // At the start or end of the text there is nothing to remove, and returning here avoids a
        // notification without a change.
        if (other == caret) return;
        content.Select(other, caret);
    }
    content.Replace({}, true);
    Changed();
}

// Holding Shift extends the selection to the new place. This goes for the arrow keys and for a
// mouse press alike.
void EditControl::Move(size_t to) {
    content.MoveCaret(to, key::IsDown(key::Shift));
    ShowCaretPlace();
}

// Goes by way of the screen: it aims at the middle of the line wanted and lets IndexAt find the
// character nearest to the caret's x. Half a line is added so that the point falls well inside
// that line.
void EditControl::MoveLines(int32_t lines) {
    const Point place = PlaceOf(content.Caret());
    Move(IndexAt({place.x, place.y + lines * LineHeight() + LineHeight() / 2}));
}

void EditControl::Copy() const {
    if (!content.HasSelection() || Is(edit::Password)) return;
    // Another program may hold the clipboard; the user tries again then.
    static_cast<void>(SetClipboardText(content.Selected()));
}

// Lone line feeds become CR LF, the line break that typing Return inserts too. Single-line fields
// skip this, since Insert cuts their text at the first break.
void EditControl::Paste() {
    std::u16string text;
    if (!CanWrite() || !GetClipboardText(text)) return;
    for (size_t i = 0; IsMultiLine() && (i = text.find(u'\n', i)) != text.npos; ++i) {
        // For "a\nb" the feed is at 1: the return goes in there, i++ follows the feed to 2, and
        // the loop goes on at 3.
        if (i == 0 || text[i - 1] != u'\r') text.insert(i++, 1, u'\r');
    }
    Insert(text, false);
}

// Answers false for a key it does not use, which then reaches DefaultProc through Handle.
bool EditControl::PressKey(uint32_t pressed) {
    const bool control = key::IsDown(key::Control);
    const bool shift = key::IsDown(key::Shift);
    const size_t caret = content.Caret();
    const size_t line = content.LineOf(caret);
    // A plain arrow key ends a selection at its edge instead of moving on from the caret: with 3
    // to 7 selected, Left goes to 3 and Right to 7.
    const bool collapses = content.HasSelection() && !shift && !control;
    switch (pressed) {
        case key::Left:
            Move(control     ? content.PreviousWord(caret)
                 : collapses ? content.SelectionStart()
                             : content.Previous(caret));
            return true;
        case key::Right:
            Move(control ? content.NextWord(caret) : collapses ? content.SelectionEnd() : content.Next(caret));
            return true;
        case key::Home: Move(control ? 0 : content.Lines()[line].start); return true;
        case key::End: Move(control ? content.Text().size() : content.LastPlaceIn(line)); return true;
        case key::Up:
        case key::Down:
            if (IsMultiLine()) {
                MoveLines(pressed == key::Up ? -1 : 1);
            } else {
                Move(pressed == key::Up ? content.Previous(caret) : content.Next(caret));
            }
            return true;
        case key::PageUp:
        case key::PageDown: MoveLines(pressed == key::PageUp ? -VisibleLines() : VisibleLines()); return true;
        case key::Delete:
            if (shift) {
                window.Send(message::Cut);
            } else {
                Delete(true);
            }
            return true;
        case key::Insert:
            if (control) window.Send(message::Copy);
            if (shift) window.Send(message::Paste);
            return true;
        default: return false;
    }
}

// With `restart` the caret is shown at once and its timer set anew, so it stays visible while the
// user types or moves; without it, the caret's state flips. Without the focus the caret is hidden
// and the timer ends.
void EditControl::Blink(bool restart) {
    window.Invalidate(CaretRect(), false);
    if (!HasFocus()) {
        caretShown = false;
        window.KillTimer(CaretTimer);
        return;
    }
    caretShown = restart || !caretShown;
    if (restart) window.SetTimer(CaretTimer, GetDisplayMetrics().caretBlinkTime);
}

// Tells a dialog which keys the field wants for itself. Return is claimed by multi-line fields
// with WantReturn, and just for that key press; otherwise the dialog may use it. The message can
// be null when the question is a general one.
intptr_t EditControl::DialogCode(const Message* message) const {
    uint32_t code = dialog_code::WantChars | dialog_code::WantArrows | dialog_code::HasSelection;
    const bool isReturn = message && message->message == message::KeyDown && message->wParam == key::Return;
    if (IsMultiLine() && isReturn && Is(edit::WantReturn)) code |= dialog_code::WantAllKeys;
    return code;
}

// Answers true when the message is dealt with. Handle has set `result` to 0 beforehand, so cases
// that leave it alone answer 0.
bool EditControl::HandleText(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    const auto lineAt = [&](uintptr_t place) {
        const size_t index =
            static_cast<intptr_t>(place) == -1 ? content.Caret() : std::min<size_t>(place, content.Text().size());
        return content.LineOf(index);
    };
    switch (message) {
        case message::GetTextLength: result = static_cast<intptr_t>(content.Text().size()); return true;
        case message::GetText: {
            if (wParam == 0) return true;
            auto* const out = reinterpret_cast<char16_t*>(lParam);
            // wParam counts the terminating zero as well: with room for 5, "Hello" comes out as
            // "Hell" and a zero, and the answer is 4.
            const size_t length = content.Text().copy(out, wParam - 1);
            out[length] = u'\0';
            result = static_cast<intptr_t>(length);
            return true;
        }
        case message::SetText:
            content.Set(lParam ? std::u16string(reinterpret_cast<const char16_t*>(lParam)) : std::u16string());
            Changed();
            // Must follow Changed, which sets the flag: text put in by the program does not count
            // as the user's change.
            isModified = false;
            result = 1;
            return true;
        case edit::GetSelection: {
            const auto start = static_cast<uint32_t>(content.SelectionStart());
            const auto end = static_cast<uint32_t>(content.SelectionEnd());
            if (wParam) *reinterpret_cast<uint32_t*>(wParam) = start;
            if (lParam) *reinterpret_cast<uint32_t*>(lParam) = end;
            // The answer packs both ends into 16 bits each, which fails above 0xFFFF; -1 then
            // refers the caller to the full values written through the pointers.
            result =
                start > 0xFFFF || end > 0xFFFF ? -1 : Words(static_cast<int32_t>(start), static_cast<int32_t>(end));
            return true;
        }
        case edit::SetSelection: {
            const auto start = static_cast<int32_t>(wParam);
            const auto end = static_cast<int32_t>(lParam);
            // A negative start removes the selection and leaves the caret in place; a negative end
            // means the end of the text. So 0 and -1 select everything.
            if (start < 0) {
                content.Select(content.Caret(), content.Caret());
            } else {
                content.Select(static_cast<size_t>(start), end < 0 ? content.Text().size() : static_cast<size_t>(end));
            }
            if (start == 0 && end < 0) {
                Blink(true);
                window.Invalidate();  // all of it: what the user reads stays in sight
            } else {
                ShowCaretPlace();
            }
            return true;
        }
        case edit::ReplaceSelection: {
            const auto* const with = reinterpret_cast<const char16_t*>(lParam);
            // Goes straight to the content, without the case, digit and length rules of Insert and
            // without asking CanWrite. A null text deletes the selection.
            content.Replace(with ? with : u"", wParam != 0);
            Changed();
            return true;
        }
        case edit::LineCount: result = static_cast<intptr_t>(content.Lines().size()); return true;
        case edit::LineIndex: {
            const size_t line = static_cast<int32_t>(wParam) == -1 ? lineAt(content.Caret()) : wParam;
            result = line < content.Lines().size() ? static_cast<intptr_t>(content.Lines()[line].start) : -1;
            return true;
        }
        // wParam is the index of a character, not the number of a line; the answer is the length
        // of the line that holds it.
        case edit::LineLength: result = static_cast<intptr_t>(content.Lines()[lineAt(wParam)].length); return true;
        case edit::LineFromChar: result = static_cast<intptr_t>(lineAt(wParam)); return true;
        case edit::FirstVisibleLine: result = topLine; return true;
        case edit::LimitText: limit = wParam == 0 ? LargestLimit : wParam; return true;
        case edit::GetLimit: result = static_cast<intptr_t>(limit); return true;
        case edit::GetModified: result = isModified; return true;
        case edit::SetModified: isModified = wParam != 0; return true;
        case edit::CanUndo: result = content.CanUndo(); return true;
        case edit::EmptyUndo: content.ForgetUndo(); return true;
        case edit::Undo:
        case message::Undo:
            result = content.CanUndo() && CanWrite();
            if (result) {
                content.Undo();
                Changed();
            }
            return true;
        case edit::SetReadOnly:
            window.SetStyle(wParam ? Style() | edit::ReadOnly : Style() & ~edit::ReadOnly);
            window.Invalidate();
            result = 1;
            return true;
        case edit::SetPasswordChar:
            window.SetStyle(wParam ? Style() | edit::Password : Style() & ~edit::Password);
            passwordSign = static_cast<char16_t>(wParam);
            window.Invalidate();
            return true;
        case edit::ScrollCaret: return ShowCaretPlace(), true;
        case edit::Scroll: return ScrollTo(ScrolledTo(wParam, topLine, 1, VisibleLines()), scrollX), true;
        case edit::LineScroll: return ScrollTo(topLine + static_cast<int32_t>(lParam), scrollX), true;
        case message::Copy: return Copy(), true;
        case message::Cut: Copy(); [[fallthrough]];
        case message::Clear:
            // Copy refuses password fields, so Cut must leave their text alone too, or it would be
            // lost without a copy. As a selection exists here, the direction given to Delete has
            // no effect.
            if (content.HasSelection() && !(message == message::Cut && Is(edit::Password))) Delete(true);
            return true;
        case message::Paste: return Paste(), true;
        default: return false;
    }
}

bool EditControl::HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    switch (message) {
        case message::GetDialogCode: result = DialogCode(reinterpret_cast<const Message*>(lParam)); return true;
        case message::Char: return Type(static_cast<char16_t>(wParam)), true;
        case message::KeyDown: return PressKey(static_cast<uint32_t>(wParam));
        case message::LeftDown:
            window.Focus();
            // With the capture, the field goes on receiving mouse moves outside its window, so a
            // selection can be dragged past its edges.
            window.Capture();
            isDragging = true;
            Move(IndexAt(PointIn(lParam)));
            return true;
        case message::LeftDouble: {
            const auto [start, end] = content.WordAround(IndexAt(PointIn(lParam)));
            content.Select(start, end);
            ShowCaretPlace();
            return true;
        }
        case message::MouseMove:
            if (isDragging) {
                content.MoveCaret(IndexAt(PointIn(lParam)), true);
                ShowCaretPlace();
            }
            return true;
        case message::LeftUp:
            // isDragging is not cleared here; that is left to CaptureChanged.
            if (isDragging) ReleaseCapture();
            return true;
        case message::CaptureChanged: isDragging = false; return true;
        case message::MouseWheel: {
            if (!IsMultiLine()) return false;
            // The high word is signed and a notch counts 120: -240 gives -2 notches, which at 3
            // lines a notch moves the view 6 lines down.
            const int32_t notches = static_cast<int16_t>(HighWord(wParam)) / 120;
            ScrollTo(topLine - notches * GetDisplayMetrics().wheelLines, scrollX);
            return true;
        }
        case message::VScroll: return ScrollTo(ScrolledTo(wParam, topLine, 1, VisibleLines()), scrollX), true;
        case message::HScroll: return ScrollTo(topLine, ScrolledTo(wParam, scrollX, LineHeight(), Room())), true;
        case message::Timer:
            if (wParam == CaretTimer) Blink(false);
            return true;
        case message::SetFocus:
        case message::KillFocus: {
            const bool gets = message == message::SetFocus;
            if (gets) SetTextInput(window, true, CaretRect());
            // Blink asks HasFocus itself, so one call serves both for starting the caret and for
            // stopping it.
            Blink(true);
            window.Invalidate();
            DamageFrame(*FindWindow(window));
            Notify(gets ? edit::GotFocus : edit::LostFocus);
            return true;
        }
        default: return false;
    }
}

// Each stage is asked only if the one before did not take the message; what none of them knows
// goes to DefaultProc.
intptr_t EditControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) {
        // Another font changes line heights and widths, so the old layout no longer holds.
        if (message == message::SetFont) Relayout();
        return result;
    }
    if (HandleText(message, wParam, lParam, result) || HandleInput(message, wParam, lParam, result)) return result;
    switch (message) {
        case message::Create:
            // The window's title is the first text. Relayout is called rather than Changed, so
            // creation sends no notification and leaves the field unmodified.
            content.Set(reinterpret_cast<const WindowSpec*>(lParam)->title);
            Relayout();
            return 0;
        case message::Size: return Relayout(), 0;
        case message::Enable: return window.Invalidate(), 0;
        // Claims the erasing as done, because Paint fills the whole background itself.
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        default: return DefaultProc(window, message, wParam, lParam);
    }
}

void EditControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    canvas.Select(UsedFont());
    const bool isPlain = IsEnabled() && CanWrite();
    // Disabled and read-only fields take the colours of static text.
    FillBackground(canvas, isPlain ? message::ColorEdit : message::ColorStatic);
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    if (!IsEnabled()) canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::GrayText));
    canvas.ClipTo(window.ClientRect().Inset(1, 0));
    const int32_t lineHeight = LineHeight();
    // Read after the background and the grey of a disabled field have been dealt with, since this
    // is the colour each line and the caret go back to.
    const Color textColor = canvas.Value(CanvasValue::TextColor);
    const bool showsSelection = HasFocus() || Is(edit::NoHideSelection);
    // One line more than fits in full, for the part of a line that may show at the bottom.
    const auto last = std::min(content.Lines().size(), static_cast<size_t>(topLine + VisibleLines() + 1));
    for (auto line = static_cast<size_t>(topLine); line < last; ++line) {
        const auto [start, length] = content.Lines()[line];
        const Point place = PlaceOf(start);
        const std::u16string text = Shown(content.LineText(line));
        canvas.SetValue(CanvasValue::TextColor, textColor);
        canvas.TabbedText(place, text);
        // Cuts the selection down to this line: with 3 to 12 selected, a line from 5 to 9 gives 0
        // and 4, so all of it is marked. A line outside the selection gives two equal values and
        // is skipped.
        const size_t from = std::clamp(content.SelectionStart(), start, start + length) - start;
        const size_t to = std::clamp(content.SelectionEnd(), start, start + length) - start;
        if (from == to || !showsSelection) continue;
        const auto widthTo = [&](size_t end) { return WidthOf(std::u16string_view(text).substr(0, end)); };
        canvas.Save();
        const PixelRect mark{place.x + widthTo(from), place.y, place.x + widthTo(to), place.y + lineHeight};
        // The whole line is drawn a second time, clipped to the mark, so the letters stand exactly
        // where the first pass put them. Restore takes back the clip.
        canvas.ClipTo(mark);
        canvas.Fill(mark, GetSystemColor(SystemColor::Highlight));
        canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::HighlightText));
        canvas.TabbedText(place, text);
        canvas.Restore();
    }
    if (caretShown && HasFocus()) canvas.Fill(CaretRect(), textColor);
}

}  // namespace

// DoubleClicks is what makes the system send LeftDouble, by which a word is selected.
WindowClass EditClass() {
    return {.name = edit::Class,
            .style = class_style::DoubleClicks,
            .proc = ControlProc<EditControl>,
            .cursor = GetSystemCursor(SystemCursor::Text)};
}

}  // namespace platform
