// What the player does with a text: the caret, the selection, keys and the clipboard.

#include "client/input/DirectInputManager.h"
#include "client/input/ImeSupport.h"
#include "client/services/ClipboardText.h"
#include "client/ui/UIManager.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "platform/win/Keys.h"

namespace {

namespace key = platform::key;

constexpr uint32_t Activated = UIName("activated"), Deactivated = UIName("deactivated");
constexpr uint32_t CharacterInput = UIName("character_input"), KeyInput = UIName("key_input");
// A property of the element, unlike the names above, which are sent as messages.
constexpr uint32_t NoInputMethod = UIName("no_IME");

// StartInput and StopInput pass the same set, so that all that was asked for is given up again.
constexpr uint32_t Interests = input_interest::Actions | input_interest::Text;

// What Control and a letter write.
constexpr char16_t Everything = 1, Copy = 3, Paste = 22, Cut = 24;
constexpr char16_t Backspace = 8, Tabulator = 9, LineFeed = 10, Return = 13, FirstPrinted = 32, Rubout = 127;

constexpr double SteadyTime = 1.5, BlinkTime = 1;  // of the caret, in seconds

// An input method moves the caret by keys of its own.
bool IsShiftHeld() {
    // Without the second test, a caret moved by the input method while Shift is down would stretch
    // a selection in MoveCaret.
    return key::IsDown(key::Shift) && !ImeSupport::IsComposing();
}

// Control characters lie below the blank (32), except for 127, which needs a test of its own.
bool IsPrinted(char16_t character) {
    return character >= FirstPrinted && character != Rubout;
}

}  // namespace

// --- where the caret is ---------------------------------------------------------------------------------------------

uint32_t UIText::IndexAt(platform::Point place) const {
    // Takes the margin off and adds the scroll, as heights of lines are told from the top of the
    // text and not of the element.
    return IndexInLine(document.LineAtHeight(place.y - margins.top + scroll.y), place.x);
}

// Nearest to the place, which is told from the element's corner. Behind the last character of a line begins the next
// one.
uint32_t UIText::IndexInLine(uint32_t lineIndex, int32_t x) const {
    const UITextLine& line = document.Lines()[lineIndex];
    const uint32_t last = lineIndex + 1 == document.Lines().size() ? line.end : line.end - 1;
    uint32_t index = line.start;
    // A character is passed once the place lies beyond its middle. With two advances of 8 and x at
    // 11, the first is passed (4 < 11) and leaves 3, the second is not (4 < 3 fails), so the caret
    // goes between them.
    for (x -= LinePlace(line).x; index < last && document.AdvanceAt(index) / 2 < x; index++)
        x -= document.AdvanceAt(index);
    return index;
}

// Only finds the index, apart from the page moves, which also turn the page. The result may lie
// one behind the end of the text; MoveCaret cuts it down. The layout comes first because the
// answers depend on where lines begin.
uint32_t UIText::TargetOf(CaretMove move) {
    LayOutText();
    const std::vector<UITextLine>& lines = document.Lines();
    const uint32_t line = document.LineOf(caret), length = document.Length();
    const bool isLastLine = line + 1 == lines.size();
    switch (move) {
        case CaretMove::TextStart: return 0;
        case CaretMove::TextEnd: return length;
        case CaretMove::LineStart: return lines[line].start;
        // One before the next line's start is still in this line: if the next starts at 20, the
        // caret goes to 19, since 20 would show it a line lower.
        case CaretMove::LineEnd: return isLastLine ? length : lines[line + 1].start - 1;
        // Who looks through the talk above his line writes on where he was.
        case CaretMove::PageUp: PageUp(); return isOneLine ? caret : IndexAt({});
        // The order matters: the index at the element's corner is read after the page has turned.
        // In an editable text of several lines, a caret left behind would make ScrollToCaret go
        // back to it.
        case CaretMove::PageDown: PageDown(); return isOneLine ? caret : IndexAt({});
        case CaretMove::WordBefore: return document.WordBefore(caret);
        case CaretMove::WordAfter: return document.WordAfter(caret);
        // Without the test, the unsigned index would wrap at 0 and MoveCaret would cut it down to
        // the end of the text.
        case CaretMove::Before: return caret > 0 ? caret - 1 : 0;
        case CaretMove::After: return caret + 1;
        // The column is taken from where the caret is now and is not remembered, so passing
        // through a short line loses the earlier one.
        case CaretMove::LineAbove: return line == 0 ? caret : IndexInLine(line - 1, CaretRect().left);
        case CaretMove::LineBelow: return isLastLine ? caret : IndexInLine(line + 1, CaretRect().left);
    }
    return caret;
}

// Every index is accepted and limited to the length. While the mouse or Shift is held, the caret
// drags the selection's end along; otherwise moving it drops the selection.
void UIText::MoveCaret(uint32_t index) {
    index = std::min(index, document.Length());
    if (isSelectable && (isMouseHeld || IsShiftHeld())) {
        // The anchor is the caret's old place, so this has to happen before the caret is changed.
        // The end may come to lie before the start: from 5 back to 2 gives {true, 5, 2}, which is
        // why others ask for First() and Last().
        if (!selection.isActive) selection = {true, caret, caret};
        selection.end = index;
        Invalidate();
    } else {
        DropSelection();
    }
    caret = index;
    caretMoveTime = GameClock::GameTime();
    isCaretVisible = true;
    if (isEditable && IsActive()) Invalidate();
    if (isEditable || isMouseHeld) ScrollToCaret();
}

// The cursor's place is told from the screen, while IndexAt wants it from the element's corner.
// The lines must be up to date before they are searched.
void UIText::MoveCaretToCursor() {
    LayOutText();
    MoveCaret(IndexAt(UIManager::Get()->GetCursorPlace() - GetScreenPlace()));
}

void UIText::MoveCaretToEnd() {
    // Set directly and not through MoveCaret, so the selection and the blinking stay as they are.
    caret = document.Length();
    if (isOneLine) ScrollToCaret();
    Invalidate();
}

void UIText::ScrollToCaret() {
    LayOutText();
    const platform::PixelRect place = CaretRect();
    const int32_t right = GetWidth() - margins.right, bottom = GetHeight() - margins.bottom;
    platform::Point wanted = scroll;
    // The scroll changes by just as much as the caret sticks out over the margins; if it is within
    // them, nothing is added. With a width of 200, a right margin of 4 and the caret's right side
    // at 210, the text moves by 14.
    wanted.x += std::max(place.right - right, 0);
    wanted.y += std::max(place.bottom - bottom, 0);
    wanted.x -= std::max(margins.left - place.left, 0);
    wanted.y -= std::max(margins.top - place.top, 0);
    ScrollTo(wanted);
}

void UIText::BlinkCaret() {
    const double now = GameClock::GameTime();
    const bool wasVisible = isCaretVisible;
    // For 1.5 seconds after a move or a typed character the caret stays visible. The time of the
    // last blink is not touched meanwhile, so it is more than a second old by then and the caret
    // goes out at once; from there it changes once a second.
    if (now - caretMoveTime < SteadyTime) {
        isCaretVisible = true;
    } else if (now - caretBlinkTime >= BlinkTime) {
        isCaretVisible = !isCaretVisible;
        caretBlinkTime = now;
    }
    if (isCaretVisible != wasVisible) InvalidateRect(CaretRect());
    // Asked each time, since the caret's place on the screen also changes when the text scrolls or
    // the element moves. Nothing is told unless the place differs.
    PlaceInputMethod();
}

// Its suggestions stand beside the caret.
void UIText::PlaceInputMethod() {
    const platform::PixelRect field = CaretRect() + GetScreenPlace();
    if (field == toldField || GetProperty(NoInputMethod)) return;
    toldField = field;
    ImeSupport::AttachToField(field);
}

// --- the selection --------------------------------------------------------------------------------------------------

void UIText::SelectAll() {
    if (!isSelectable) return;
    selection = {true, 0, document.Length()};
    Invalidate();
}

void UIText::ClearSelection() {
    selection = {};
    Invalidate();
}

void UIText::DropSelection() {
    if (selection.isActive) ClearSelection();
}

wpstring UIText::GetSelectedText() const {
    return selection.IsEmpty() ? wpstring() : document.GetText(selection.First(), selection.Last());
}

bool UIText::EraseSelection() {
    // The selection is taken away before the text changes, so its indices never refer to
    // characters that are gone. False tells callers that nothing was erased, and they may then
    // erase a single character.
    const Selection old = std::exchange(selection, {});
    if (old.IsEmpty()) return false;
    EraseText(old.First(), old.Last());
    return true;
}

// --- the mouse ------------------------------------------------------------------------------------------------------

void UIText::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing() || !IsMouseOverTop()) return;
    if (ui_action::IsWheel(action)) return void(controls.ForwardWheel(action, isHandled));
    if (action != action::CLICK_LEFT || (!isEditable && !isSelectable)) return;
    if (isEditable) Activate();
    // Comes before isMouseHeld is set: the press itself thus drops an old selection, unless Shift
    // is held, and only later moves of the cursor stretch a new one.
    MoveCaretToCursor();
    // A further press while the button counts as held must not start listening a second time.
    if (!isSelectable || isMouseHeld) return;
    isMouseHeld = true;
    ListenToMessage(ui_notice::CursorMoved);
}

void UIText::OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMouseRelease(x, y, action, isHandled);
    if (!isMouseHeld || action != action::CLICK_LEFT) return;
    // Still counted as held, so that the selection reaches to where the button was let go.
    MoveCaretToCursor();
    EndMouseSelection();
    // A click without dragging leaves an active selection of no characters. Kept, it would serve
    // as the anchor for a later move with Shift, even after the caret has gone elsewhere by
    // typing.
    if (selection.IsEmpty()) selection = {};
}

void UIText::EndMouseSelection() {
    // Does nothing when the mouse is not held, so it may be called more than once.
    if (std::exchange(isMouseHeld, false)) StopListeningToMessage(ui_notice::CursorMoved);
}

// --- the keyboard ---------------------------------------------------------------------------------------------------

bool UIText::Activate() {
    // False also when the text is active already; input starts only after the base class has
    // agreed.
    if (!isEditable || IsActive() || !UIElement::Activate()) return false;
    StartInput();
    SendMessage(Activated);
    Invalidate();
    return true;
}

bool UIText::Deactivate() {
    // Has to be asked before the base class changes it, as only a text that was active has input
    // to stop.
    const bool wasActive = IsActive();
    if (!UIElement::Deactivate()) return false;
    if (!wasActive || !isEditable) return true;
    StopInput();
    SendMessage(Deactivated);
    Invalidate();
    return true;
}

void UIText::StartInput() {
    caretMoveTime = GameClock::GameTime();
    // Forgets the place told last, so that PlaceInputMethod tells it anew even if the caret has
    // not moved since.
    toldField = {};
    DirectInputManager* const input = GetInputManager();
    if (!input) return;
    input->AddListener(*this, Interests);
    input->SetTextFocus(this);
}

void UIText::StopInput() {
    DirectInputManager* const input = GetInputManager();
    if (!input) return;
    input->RemoveListener(*this, Interests);
    // Another entry may have taken the focus in the meantime and must keep it.
    if (input->GetTextFocus() == this) input->SetTextFocus(nullptr);
}

// These move the caret (OnInput) or begin a line (OnCharacter), and nothing else. In an entry of one line, those for
// several are of no use and may lead on to other elements.
bool UIText::IsForText(uint32_t action) const {
    const bool isForLines = action == action::UP || action == action::DOWN || action == action::ACCEPT;
    return isEditable && (action == action::LEFT || action == action::RIGHT || (isForLines && !isOneLine));
}

// Some keys are bound to actions, as the player likes.
void UIText::OnInput(uint32_t action, float value, uint32_t, uint32_t, uint32_t) {
    constexpr struct {
        uint32_t action;
        uint32_t key;
    } Bindings[] = {
        {action::LEFT, key::Left}, {action::RIGHT, key::Right},    {action::UP, key::Up},
        {action::DOWN, key::Down}, {action::PAGE_UP, key::PageUp}, {action::PAGE_DOWN, key::PageDown},
        {action::HOME, key::Home}, {action::END, key::End},
    };
    // Actions are turned into the keys they stand for, so that OnKey holds the only table of
    // moves. A value of 0 moves nothing.
    for (const auto& binding : Bindings) {
        if (binding.action == action && value != 0) OnKey(static_cast<uint16_t>(binding.key));
    }
}

bool UIText::OnTextInput(char16_t character, uint16_t virtualKey) {
    if (virtualKey) return OnKey(virtualKey);
    // The message follows the handling, so a listener finds the changed text; it is sent for
    // refused characters too.
    const bool isTaken = OnCharacter(character);
    SendMessage(CharacterInput, character);
    return isTaken;
}

bool UIText::OnKey(uint16_t virtualKey) {
    constexpr struct {
        uint32_t key;
        CaretMove move, moveWithControl;
    } Moves[] = {
        {key::Left, CaretMove::Before, CaretMove::WordBefore},
        {key::Right, CaretMove::After, CaretMove::WordAfter},
        {key::Up, CaretMove::LineAbove, CaretMove::LineAbove},
        {key::Down, CaretMove::LineBelow, CaretMove::LineBelow},
        {key::PageUp, CaretMove::PageUp, CaretMove::PageUp},
        {key::PageDown, CaretMove::PageDown, CaretMove::PageDown},
        {key::Home, CaretMove::LineStart, CaretMove::TextStart},
        {key::End, CaretMove::LineEnd, CaretMove::TextEnd},
    };
    // Keys without a move and other than Delete are announced by KeyInput and reported as not
    // taken.
    for (const auto& each : Moves) {
        if (each.key != virtualKey) continue;
        MoveCaret(TargetOf(key::IsDown(key::Control) ? each.moveWithControl : each.move));
        return true;
    }
    if (virtualKey == key::Delete) {
        if (!EraseSelection()) EraseText(caret, caret + 1);
        return true;
    }
    SendMessage(KeyInput, virtualKey);
    return false;
}

bool UIText::OnCharacter(char16_t character) {
    caretMoveTime = GameClock::GameTime();
    // Cases that change the text break, to scroll to the caret at the end; the others return at
    // once. False means the character was not taken.
    switch (character) {
        case Cut:
        case Copy:
            if (selection.IsEmpty() || !CopyTextToClipboard(GetSelectedText())) return false;
            // Cut erases only after the copy has succeeded, so that a clipboard that fails costs
            // no text.
            return character == Copy || EraseSelection();
        case ::Paste: PasteText(); return true;
        case Everything: SelectAll(); return true;
        case Backspace:
            if (!EraseSelection() && caret > 0) EraseText(caret - 1, caret);
            break;
        // Arrow keys do not lead out of a text.
        case Tabulator: return UIManager::Get()->ActivateNeighbour(!key::IsDown(key::Shift));
        case LineFeed:
        case Return:
            // In an entry of one line the key is not taken and stays free for others.
            if (isOneLine || !InsertText(u"\n")) return false;
            break;
        default:
            if (!IsPrinted(character) || (filter && !filter(character)) || !InsertText({&character, 1})) return false;
    }
    ScrollToCaret();
    return true;
}

// As if it were typed, except that an entry of one line takes line ends for blanks.
void UIText::PasteText() {
    wpstring pasted;
    // The clipboard is read before the selection is erased; if that fails, the text stays whole.
    if (!PasteTextFromClipboard(pasted)) return;
    std::u16string typed;
    for (const char16_t each : pasted.AsView()) {
        // Line ends pass without asking the filter, which judges only the other characters.
        if (each == LineFeed) {
            typed += isOneLine ? u' ' : each;
        } else if (!filter || filter(each)) {
            typed += each;
        }
    }
    EraseSelection();
    InsertText(typed);
    ScrollToCaret();
}
