#pragma once

// Text on the screen: labels, logs that scroll, and entries that the player writes in.
//
// A text is told as a reference into string tables, and those may still be on their way. Such a text waits, and all
// that come after it wait behind it, so that the order stays. The characters and their lines are a UITextDocument; this
// class has the view of them, the caret and the selection.
//
// What stands in the properties "font", "font_color_red" and so on is taken over when "font" changes or "font_reset" is
// set; further fonts and colours have a number: "font2", "font_color3_red".

#include <memory>

#include "client/data/RequestCallback.h"
#include "client/input/InputListener.h"
#include "client/ui/elements/UIScrollControls.h"
#include "client/ui/elements/UITextDocument.h"

class UIPendingText;

class UIText final : public UIElement, private InputListener {
public:
    // Whether a character may be typed.
    using CharacterFilter = bool (*)(char16_t character);

    explicit UIText(const UIElementDesc& elementDescription);
    ~UIText() override;

    UIText* AsText() override { return this; }

    // --- its characters ---
    // What still waits for its tables is dropped, too.
    void Clear();
    void SetText(const StringInfo& text) override { SetStyledText(text, 0, 0); }
    void SetTextString(const wpstring& text) { SetStyledText(text, 0, 0); }
    // By its token in the layout's string table.
    void SetTextToken(uint32_t token);
    void SetStyledText(const StringInfo& text, uint32_t fontIndex, uint32_t colorIndex);
    void SetStyledText(const wpstring& text, uint32_t fontIndex, uint32_t colorIndex) {
        SetStyledText(Literal(text), fontIndex, colorIndex);
    }
    // At the end or, in a text entry, at the caret. True when the text was there already and did not have to wait.
    bool AppendText(const StringInfo& text, uint32_t fontIndex = 0) { return AppendStyledText(text, fontIndex, 0); }
    bool AppendTextString(const wpstring& text) { return AppendStyledText(Literal(text), 0, 0); }
    bool AppendStyledText(const StringInfo& text, uint32_t fontIndex, uint32_t colorIndex);
    wpstring GetText() const { return document.GetText(); }
    uint32_t GetTextLength() const { return document.Length(); }
    // Cuts what is wider than the element, and ends it with the suffix.
    void TruncateToFit(const StringInfo& suffix);
    // For the texts that come from now on. What the properties do not tell stays as it is.
    void ApplyFontProperties(uint32_t fontIndex, uint32_t colorIndex);

    // --- lines ---
    // False when nothing had changed. The content's size then is that in which all of it is seen.
    bool LayOutText();
    platform::Size GetContentSize() const { return content; }
    uint32_t GetLineCount() const { return static_cast<uint32_t>(document.Lines().size()); }
    // The element stays as it is.
    platform::Size MeasureText(const StringInfo& text) override;

    // --- the view ---
    void SetScrollY(int32_t pixels) { ScrollTo({scroll.x, pixels}); }
    int32_t GetScrollY() const { return scroll.y; }
    void PageUp() { SetScrollY(scroll.y - GetHeight()); }
    void PageDown() { SetScrollY(scroll.y + GetHeight()); }
    void ScrollToTop() { SetScrollY(0); }
    void ScrollToBottom();

    // --- the selection and the caret ---
    void SelectAll();
    void ClearSelection();
    wpstring GetSelectedText() const;
    uint32_t GetCaret() const { return caret; }
    void MoveCaretToEnd();
    void SetCharacterFilter(CharacterFilter newFilter) { filter = newFilter; }
    static bool DigitFilter(char16_t character) { return character >= u'0' && character <= u'9'; }

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void SetSize(int32_t width, int32_t height) override;
    void SetPlaced() override;
    bool SetIdProperty(uint32_t name, uint32_t value) override;
    bool SetIntProperty(uint32_t name, int32_t value) override;
    bool SetBoolProperty(uint32_t name, bool value) override;
    bool SetTokenProperty(uint32_t name, uint32_t value) override;
    bool SetDataIdProperty(uint32_t name, DataID value) override;
    void CopyPropertiesTo(UIElement& target) const override;
    void OnDrawStart() override;
    void DrawOverlay(const UIDrawPart& part) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    bool Activate() override;
    bool Deactivate() override;
    bool IsForClicks() const override { return isEditable || UIElement::IsForClicks(); }
    bool OnActionPress(uint32_t action) override { return IsForText(action) || UIElement::OnActionPress(action); }
    bool OnActionRelease(uint32_t action) override { return IsForText(action) || UIElement::OnActionRelease(action); }
    // While it is active.
    void OnInput(uint32_t action, float value, uint32_t time, uint32_t inputCode, uint32_t device) override;
    bool OnTextInput(char16_t character, uint16_t virtualKey) override;

private:
    enum class Justification : uint8_t { Left, Center, Right };
    enum class CaretMove : uint8_t {
        TextStart,
        TextEnd,
        LineStart,
        LineEnd,
        PageUp,
        PageDown,
        WordBefore,
        WordAfter,
        Before,
        After,
        LineAbove,
        LineBelow,
    };
    struct Selection {
        bool isActive = false;
        uint32_t anchor = 0;
        uint32_t end = 0;

        uint32_t First() const { return std::min(anchor, end); }
        uint32_t Last() const { return std::max(anchor, end); }  // the first character behind it
        bool IsEmpty() const { return !isActive || anchor == end; }
    };

    static StringInfo Literal(const wpstring& text);

    void ProcessPending();
    // False when there was no room.
    bool InsertText(std::u16string_view text);
    void EraseText(uint32_t begin, uint32_t end);
    void RestyleText();
    UITextStyle StyleFor(std::u16string_view text) const;
    void OnTextChanged();

    UITextDocument::Format GetFormat() const;
    void UpdateMargins();
    int32_t InnerWidth() const { return GetWidth() - margins.left - margins.right; }
    int32_t Justified(int32_t room, int32_t width) const;
    // Of a line's first character, from the element's corner.
    platform::Point LinePlace(const UITextLine& line) const;
    void ScrollTo(platform::Point wanted);
    void ClampScroll();
    void ShowScrollBars() const;
    void Scroll(const UIScrollControls::Command& command);

    void DrawLine(SurfaceRect& target, const UITextLine& line, platform::Point place, bool isOutline) const;
    platform::PixelRect PartOf(const UITextLine& line, uint32_t begin, uint32_t end) const;
    int32_t CaretWidth() const { return isEditable ? 1 : 0; }
    // From the element's corner.
    platform::PixelRect CaretRect() const;
    void BlinkCaret();
    void PlaceInputMethod();

    uint32_t IndexAt(platform::Point place) const;
    uint32_t IndexInLine(uint32_t lineIndex, int32_t x) const;
    uint32_t TargetOf(CaretMove move);
    void MoveCaret(uint32_t index);
    void MoveCaretToCursor();
    void ScrollToCaret();
    void DropSelection();
    void EndMouseSelection();

    bool IsForText(uint32_t action) const;
    void StartInput();
    void StopInput();
    bool OnKey(uint16_t virtualKey);
    bool OnCharacter(char16_t character);
    bool EraseSelection();
    void PasteText();

    UITextDocument document;
    std::vector<std::unique_ptr<UIPendingText>> pending;
    UITextStyle style;  // of the next text
    platform::Size content;
    platform::Point scroll;
    platform::PixelRect margins;  // as far as they fit into the element
    Justification justification = Justification::Left;
    bool isLayoutDue = true;
    UIScrollControls controls{*this};

    uint32_t caret = 0;
    Selection selection;
    bool isMouseHeld = false;
    bool isCaretVisible = true;
    double caretMoveTime = -1, caretBlinkTime = -1;
    platform::PixelRect toldField;  // to the input method
    CharacterFilter filter = nullptr;

    bool isEditable = false;
    bool isOneLine = false;
    bool isSelectable = false;
    bool isCenteredVertically = false;
};
