/*
 * Holds styled text in a document, lays it out within margins and scrolls it, as a label or for
 * editing. New text first waits in a queue until its string tables are loaded, then goes into the
 * document at the caret. Changes only mark the layout as due; it is made in the next frame in
 * which the element is visible, or earlier by a method that needs the measures. The layout gives
 * the content size, which limits the scroll place and is shown to the scroll bars, whose messages
 * come back as scroll commands.
 */
#include "client/ui/elements/UIText.h"

#include <algorithm>
#include <string>

#include "client/data/Database.h"
#include "client/render/RenderDevice.h"
#include "client/render/StandInFont.h"
#include "client/services/CrashReporter.h"
#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "client/ui/elements/UIMenu.h"
#include "core/ids/Fonts.h"
#include "core/ids/Maps.h"

namespace {

const UIElementType text("text", NewElement<UIText>);

constexpr uint32_t TopMargin = UIName("top_margin"), BottomMargin = UIName("bottom_margin"),
                   LeftMargin = UIName("left_margin"), RightMargin = UIName("right_margin");
constexpr uint32_t MaxChars = UIName("max_chars"), TrimFromTop = UIName("trim_from_top");
constexpr uint32_t MaxTextWidth = UIName("max_width");  // of texts that are only measured
constexpr uint32_t Editable = UIName("editable"), OneLine = UIName("one_line"), Selectable = UIName("selectable");
constexpr uint32_t CenterVertically = UIName("center_vertically"), Center = UIName("center"),
                   RightJustify = UIName("right_justify");
constexpr uint32_t TextLocked = UIName("text_locked");  // is not drawn anew when it changes
constexpr uint32_t FontReset = UIName("font_reset");
// The content may be smaller than the element; whoever asked makes the element so.
constexpr uint32_t ResizeHeightToText = UIName("resizeheighttotext"), ResizeWidthToText = UIName("resizewidthtotext");
constexpr uint32_t EntryToken = UIName("entry"), FontId = UIName("font");

constexpr uint32_t DownloadDone = UIName("download_done");

// By their keys in the map of fonts: the interface's own, and those that have the characters of other scripts.
constexpr uint32_t FallbackFonts[] = {font::Fallback, font::SecondFallback};

// Without one in the data files, the program's own letters serve.
RefHandle<Font> GetDefaultFont() {
    if (RefHandle<Font> font = GetFontObject(MapDataID(font::Text, id_map::Fonts))) return font;
    // Made at the first need and kept, so the message is printed once however many texts ask.
    static const RefHandle<Font> standIn = [] {
        CrashReporter::DebugPrint("The interface has no font in the data files, and is written in the program's own");
        return MakeStandInFont();
    }();
    return standIn;
}

bool IsControl(char16_t character) {
    // A line break is the one control character that stays, because the layout needs it. Tabs
    // count as controls too.
    return character < u' ' && character != u'\n';
}

// Texts come from tables, players and servers. Fonts have no signs for control characters, and none for tabs.
std::u16string WithoutControls(std::u16string_view told) {
    std::u16string shown(told);
    // Has to come before the erasing, which would remove the tabs and turn "a, tab, b" into "ab".
    std::ranges::replace(shown, u'\t', u' ');
    std::erase_if(shown, IsControl);
    return shown;
}

std::string Numbered(const char* name, uint32_t index) {
    // Index 0 gives the bare name: "font" for 0, "font2" for 2.
    return index ? name + std::to_string(index) : name;
}

}  // namespace

// --- texts that wait ------------------------------------------------------------------------------------------------

class UIPendingText final : private RequestCallback {
public:
    UIPendingText(const StringInfo& told, uint32_t font, uint32_t color)
        : fontIndex(font), colorIndex(color), text(told) {
        text.CollectDataIDs(tables);
        Request(tables);
    }
    // The database holds a pointer to this object while a request runs, so the request must not
    // outlive it.
    ~UIPendingText() override { Cancel(); }

    bool IsReady() const { return isReady; }
    wpstring Render() const { return text.ToString(); }

    const uint32_t fontIndex, colorIndex;

private:
    static constexpr int MostRedirects = 8;

    void Request(const QualifiedDataIDSet& ids) {
        Database* const database = GetDatabase();
        // Without a database there is nothing to wait for, and the text counts as ready at once.
        isReady = !database || database->AllExist(ids);
        if (!isReady) request = database->RequestSet(request_kind::Ordinary, ids, this);
    }
    void Cancel() {
        if (request && GetDatabase()) GetDatabase()->CancelHandle(request);
        request = 0;
    }
    // A table may send on to another one. One that nobody has keeps no text waiting: it says then what is missing.
    void OnComplete(uint32_t, RequestStatus status, uint32_t) override {
        isReady = true;
        // A failed request leaves the text ready. So does the ninth completed one: redirects is
        // then 8, and tables that point at each other cannot keep a text waiting for ever.
        if (status != RequestStatus::Loaded || redirects++ == MostRedirects) return;
        QualifiedDataIDSet further;
        for (const QualifiedDataID& table : tables)
            text.CollectRedirects(further, table.id);
        // Drops the finished handle first, since Request stores a new one only when something is
        // missing. Request also sets isReady anew, so the text may have to wait again.
        Cancel();
        Request(further);
    }

    const StringInfo text;
    QualifiedDataIDSet tables;
    int redirects = 0;
    uint32_t request = 0;
    bool isReady = false;
};

bool UIText::AppendStyledText(const StringInfo& newText, uint32_t fontIndex, uint32_t colorIndex) {
    // Asked before ProcessPending, which may destroy the entry. True means that the new text's own
    // tables are there; it can still be held back by an earlier one that waits.
    const bool isReady =
        pending.emplace_back(std::make_unique<UIPendingText>(newText, fontIndex, colorIndex))->IsReady();
    ProcessPending();
    return isReady;
}

void UIText::ProcessPending() {
    // Leaves before the message at the end, so that DownloadDone is sent only when some text was
    // put in.
    if (pending.empty() || !pending.front()->IsReady()) return;
    // Only the front is taken, so texts appear in the order they were appended even when a later
    // one is ready first.
    while (!pending.empty() && pending.front()->IsReady()) {
        const std::unique_ptr<UIPendingText> next = std::move(pending.front());
        pending.erase(pending.begin());
        // This changes the element's style for good: text inserted later has it too, until another
        // font is applied.
        ApplyFontProperties(next->fontIndex, next->colorIndex);
        // A label grows at its end. In an editable text the new piece goes where the caret stands.
        if (!isEditable) caret = document.Length();
        InsertText(next->Render().AsView());
    }
    SendMessage(DownloadDone);
}

// --- characters -----------------------------------------------------------------------------------------------------

UIText::UIText(const UIElementDesc& elementDescription) : UIElement(elementDescription) {
    // There has to be a font from the start, because StyleFor uses it without a test.
    // ApplyFontProperties keeps this rule by never storing an empty one.
    style.font = GetDefaultFont();
}

UIText::~UIText() {
    if (IsActive()) StopInput();
}

// Just as it is, whatever it looks like.
StringInfo UIText::Literal(const wpstring& text) {
    StringInfo literal;
    literal.SetLiteral(text, true);
    return literal;
}

void UIText::Clear() {
    // Texts that still wait go too, or they would turn up later in the emptied element. The scroll
    // place stays and is limited by the next layout.
    pending.clear();
    document.Clear();
    selection = {};
    caret = 0;
    OnTextChanged();
}

void UIText::SetTextToken(uint32_t token) {
    StringInfo entry;
    entry.SetRaw(token, GetStringTableId());
    SetText(entry);
}

void UIText::SetStyledText(const StringInfo& newText, uint32_t fontIndex, uint32_t colorIndex) {
    // When the new text has to wait for its tables, the element stays empty until they come.
    Clear();
    AppendStyledText(newText, fontIndex, colorIndex);
}

void UIText::ApplyFontProperties(uint32_t fontIndex, uint32_t colorIndex) {
    // Font 2 with colour 1 reads "font2", "font2_outline" and "font_color1_red", "_green" and
    // "_blue".
    const std::string fontName = Numbered("font", fontIndex), colorName = Numbered("font_color", colorIndex);
    const DataID id = GetDataIdProperty(UIName(fontName));
    RefHandle<Font> font = id ? GetFontObject(id) : RefHandle<Font>();
    // Without a font, colour and outline are left as they were too, so the style never becomes a
    // mixture.
    if (!font) return;
    style.font = std::move(font);
    style.color = {GetFloatProperty(UIName(colorName + "_red")), GetFloatProperty(UIName(colorName + "_green")),
                   GetFloatProperty(UIName(colorName + "_blue")), 1};
    style.isOutlined = GetProperty(UIName(fontName + "_outline"));
}

// The first font that has all characters; the usual one when none does.
UITextStyle UIText::StyleFor(std::u16string_view newText) const {
    UITextStyle found = style;
    // One font is chosen for the whole piece: a single character that the usual font lacks moves
    // all of it to another font. Colour and outline stay.
    if (style.font->CanDisplay(newText)) return found;
    for (const uint32_t key : FallbackFonts) {
        const DataID id = MapDataID(key, id_map::Fonts);
        const RefHandle<Font> font = id ? GetFontObject(id) : RefHandle<Font>();
        if (!font || !font->CanDisplay(newText)) continue;
        found.font = font;
        break;
    }
    return found;
}

bool UIText::InsertText(std::u16string_view newText) {
    // Calls itself once at most, since the cleaned text has no control characters left.
    if (std::ranges::any_of(newText, IsControl)) return InsertText(WithoutControls(newText));
    // Also met by a text of nothing but control characters; the selection then stays as it is.
    if (newText.empty()) return false;
    // Comes before the insertion, because the new text takes the selection's place and erasing can
    // move the caret.
    if (isEditable) EraseSelection();
    selection = {};
    const uint32_t old = std::exchange(caret, document.Insert(caret, newText, StyleFor(newText)));
    OnTextChanged();
    if (isOneLine && isEditable) ScrollToCaret();  // of a label that is too long one sees the beginning
    // A caret that has not moved means that nothing went in. When the document trims from the top
    // this proves nothing, as cutting the beginning can bring the caret back to its old number.
    return caret != old || document.TrimsFromTop();
}

void UIText::EraseText(uint32_t begin, uint32_t end) {
    // An empty or reversed range, or one that reaches past the end, changes nothing.
    if (begin >= end || end > document.Length()) return;
    document.Erase(begin, end);
    // Erasing 3 to 7 takes a caret at 10 to 6, and one at 5 to 3. The inner minimum keeps the
    // unsigned subtraction from wrapping: with 0 to 5 erased and the caret at 3, 3 - 5 would be a
    // huge number.
    if (caret > begin) caret = std::max(begin, caret - std::min(caret, end - begin));
    OnTextChanged();
    if (isOneLine && isEditable) ScrollToCaret();
}

// What stands there takes the style of new text.
void UIText::RestyleText() {
    // The text has to be copied before the document is cleared. Pieces that had different styles
    // come back as one piece with one style.
    const wpstring old = GetText();
    document.Clear();
    document.Insert(0, old.AsView(), StyleFor(old.AsView()));
    OnTextChanged();
}

void UIText::OnTextChanged() {
    isLayoutDue = true;
    // A locked text still has its layout marked as due; only the drawing is not asked for.
    if (!GetProperty(TextLocked)) Invalidate();
}

void UIText::TruncateToFit(const StringInfo& suffix) {
    LayOutText();
    if (content.width <= GetWidth()) return;
    const wpstring ending = suffix.ToString();
    const UITextStyle endingStyle = StyleFor(ending.AsView());
    const auto endingLength = ending.Length();
    uint32_t length = document.Length();
    if (isOneLine) {  // is a sum; other texts are tried
        // With 60 pixels inside, an ending of 15 and characters of 10, the room is 45: four
        // characters fit and length is 4. An ending wider than the element makes the room
        // negative, and no character is kept.
        int32_t room = InnerWidth() - static_cast<int32_t>(endingStyle.font->TextWidth(ending.AsView()));
        for (length = 0; length < document.Length() && room >= document.AdvanceAt(length); length++)
            room -= document.AdvanceAt(length);
    }
    document.Erase(length, document.Length());
    document.Insert(length, ending.AsView(), endingStyle);
    // Takes away the character just before the ending until the text fits or only the ending is
    // left. The width is known only after a layout, so each pass makes one.
    for (document.LayOut(GetFormat()); length > 0 && document.Width() > InnerWidth(); document.LayOut(GetFormat())) {
        length--;
        document.Erase(length, length + 1);
    }
    caret = length + endingLength;
    selection = {};
    OnTextChanged();
}

// --- lines and the view ---------------------------------------------------------------------------------------------

UITextDocument::Format UIText::GetFormat() const {
    // The caret's width is kept free, so that it still has room behind a full line. LayOutText
    // adds it to the content again.
    return {InnerWidth() - CaretWidth(), isOneLine, isEditable ? static_cast<int32_t>(style.font->GlyphHeight()) : 0};
}

void UIText::UpdateMargins() {
    // The room must not be negative, as clamp needs a lower bound that is not above the upper one.
    // Hence the sizes are raised to 0 below.
    const auto margin = [this](uint32_t name, int32_t room) { return std::clamp(GetIntProperty(name), 0, room); };
    const int32_t width = std::max(GetWidth(), 0), height = std::max(GetHeight(), 0);
    margins.top = margin(TopMargin, height);
    // The second margin gets what the first has left: with height 20, top 15 and bottom 10, the
    // bottom becomes 5.
    margins.bottom = margin(BottomMargin, height - margins.top);
    margins.left = margin(LeftMargin, width);
    margins.right = margin(RightMargin, width - margins.left);
    OnTextChanged();
}

bool UIText::LayOutText() {
    if (!isLayoutDue) return false;
    // Cleared before the scroll bars are told, so that a call that comes back from them finds the
    // layout done and does not start another.
    isLayoutDue = false;
    document.LayOut(GetFormat());
    content = {document.Width() + CaretWidth() + margins.left + margins.right,
               document.Height() + margins.top + margins.bottom};
    if (!GetProperty(ResizeWidthToText)) content.width = std::max(content.width, GetWidth());
    if (!GetProperty(ResizeHeightToText)) content.height = std::max(content.height, GetHeight());
    // The order matters: the limits of the scroll place come from the new content size, and the
    // bars must be shown the limited place.
    ClampScroll();
    ShowScrollBars();
    return true;
}

platform::Size UIText::MeasureText(const StringInfo& newText) {
    const std::u16string told = WithoutControls(newText.ToString().AsView());
    if (told.empty()) return {};
    const RenderDevice* const device = RenderDevice::Get();
    const int32_t screenWidth = device ? static_cast<int32_t>(device->GetBackBufferWidth()) : GetWidth();
    const int32_t width = GetIntProperty(MaxTextWidth, screenWidth) - margins.left - margins.right;
    // A document of its own, so measuring leaves the element's text, caret and layout alone. The
    // caret's width is not counted.
    UITextDocument measured;
    measured.Insert(0, told, StyleFor(told));
    measured.LayOut({.width = width, .isOneLine = isOneLine});
    return {measured.Width() + margins.left + margins.right, measured.Height() + margins.top + margins.bottom};
}

int32_t UIText::Justified(int32_t room, int32_t width) const {
    switch (justification) {
        // In a room of 100, a line of 40 starts at 30 when centred and at 60 when on the right. A
        // line wider than the room gets a negative start and sticks out on the left.
        case Justification::Center: return room / 2 - width / 2;
        case Justification::Right: return room - width;
        default: return 0;
    }
}

platform::Point UIText::LinePlace(const UITextLine& line) const {
    // Of a text that is wider than its element the justified part is seen, unless one can scroll to the rest.
    const int32_t room =
        std::max(isEditable || controls.HasBar(UIAxis::Horizontal) ? document.Width() : 0, InnerWidth());
    return {margins.left + Justified(room, line.width) - scroll.x, margins.top + line.top - scroll.y};
}

void UIText::ClampScroll() {
    scroll.x = std::clamp(scroll.x, 0, std::max(content.width - GetWidth(), 0));
    // A centred text ignores the wanted place. With a text of 20 in a height of 100 the result is
    // 10 - 50 = -40, and LinePlace, which subtracts it, moves the lines down by 40.
    scroll.y = isCenteredVertically ? document.Height() / 2 - GetHeight() / 2
                                    : std::clamp(scroll.y, 0, std::max(content.height - GetHeight(), 0));
}

void UIText::ScrollTo(platform::Point wanted) {
    // The limits depend on the content size, which is out of date while a layout is due.
    LayOutText();
    const platform::Point old = std::exchange(scroll, wanted);
    ClampScroll();
    // At the end of the text a further step is cut back to the old place, and then neither drawing
    // nor bars are troubled.
    if (scroll == old) return;
    Invalidate();
    ShowScrollBars();
}

void UIText::ScrollToBottom() {
    // Needed first, or the height would be that of the text before the last change.
    LayOutText();
    SetScrollY(content.height);
}

void UIText::ShowScrollBars() const {
    controls.Show(UIAxis::Horizontal, {content.width, GetWidth(), scroll.x});
    controls.Show(UIAxis::Vertical, {content.height, GetHeight(), scroll.y});
}

void UIText::Scroll(const UIScrollControls::Command& command) {
    using Kind = UIScrollControls::Command::Kind;
    // OnElementMessage passes on whatever it hears, so None is the usual case. Letting go of the
    // thumb moves nothing here.
    if (command.kind == Kind::None || command.kind == Kind::Release) return;
    LayOutText();
    const bool isVertical = command.axis == UIAxis::Vertical;
    int32_t& place = isVertical ? scroll.y : scroll.x;
    if (command.kind == Kind::Position) {
        const int32_t hidden = isVertical ? content.height - GetHeight() : content.width - GetWidth();
        // The reverse of what Show calculates: position 0.5 with 300 hidden pixels gives 150.
        place = static_cast<int32_t>(command.position * static_cast<float>(hidden));
        // Not done through ScrollTo, which would tell the bars their place while the player is
        // moving one.
        ClampScroll();
        Invalidate();
        return;
    }
    // The line at the upper edge of the view sets the step, so lines of different heights are
    // passed one by one. Lines are counted from below the top margin, which is therefore
    // subtracted.
    const UITextLine& top = document.Lines()[document.LineAtHeight(scroll.y - margins.top)];
    const int32_t line = isVertical ? top.height : top.width, page = isVertical ? GetHeight() : GetWidth();
    const int32_t step = command.kind == Kind::Line ? line : page;
    // Works on a copy, because ScrollTo compares with the old place and would see no change
    // otherwise.
    platform::Point wanted = scroll;
    (isVertical ? wanted.y : wanted.x) += command.isForward ? step : -step;
    ScrollTo(wanted);
}

// --- properties -----------------------------------------------------------------------------------------------------

void UIText::SetSize(int32_t width, int32_t height) {
    const platform::Size old = Area().Extent();
    UIElement::SetSize(width, height);
    // The margins are limited by the size and have to be worked out again. An unchanged size costs
    // no layout.
    if (Area().Extent() != old) UpdateMargins();
}

void UIText::SetPlaced() {
    ShowScrollBars();
    UIElement::SetPlaced();
}

bool UIText::SetIdProperty(uint32_t name, uint32_t value) {
    const bool isChanged = UIElement::SetIdProperty(name, value);
    if (isChanged) controls.OnIdProperty(name, value);
    return isChanged;
}

bool UIText::SetIntProperty(uint32_t name, int32_t value) {
    const bool isMargin = name == TopMargin || name == BottomMargin || name == LeftMargin || name == RightMargin;
    // A margin of -1 is not stored, and the earlier value stays in force.
    if (isMargin && value == -1) return false;
    const bool isChanged = UIElement::SetIntProperty(name, value);
    if (isChanged && isMargin) UpdateMargins();
    // The document keeps limit and trimming together, so each is set along with the present value
    // of the other.
    if (name == MaxChars) document.SetLimit(static_cast<uint32_t>(value), document.TrimsFromTop());
    return isChanged;
}

bool UIText::SetBoolProperty(uint32_t name, bool value) {
    const bool isChanged = UIElement::SetBoolProperty(name, value);
    if (name == FontReset) {  // even when it was set before
        ApplyFontProperties(0, 0);
        RestyleText();
    }
    if (!isChanged) return false;
    if (name == Editable) {
        isEditable = value;
        // An element that is not active takes no input now; only the flag is kept.
        if (IsActive()) value ? StartInput() : StopInput();
    } else if (name == OneLine) {
        isOneLine = value;
    } else if (name == Selectable) {
        isSelectable = value;
        selection = {};
        EndMouseSelection();
    } else if (name == CenterVertically) {
        isCenteredVertically = value;
    } else if (name == Center) {
        justification = Justification::Center;
    } else if (name == RightJustify) {
        justification = Justification::Right;
    } else if (name == TrimFromTop) {
        document.SetLimit(document.Limit(), value);
    } else if (name != TextLocked && name != ResizeHeightToText && name != ResizeWidthToText) {
        // Names that mean nothing to the text end here and cause no new layout.
        return true;
    }
    // Reached by text_locked as well: once it is switched off, what changed in the meantime is
    // drawn.
    OnTextChanged();
    return true;
}

bool UIText::SetTokenProperty(uint32_t name, uint32_t value) {
    const bool isChanged = UIElement::SetTokenProperty(name, value);
    // Done for an unchanged token too, which brings its text back when another one was set in
    // between.
    if (name == EntryToken) SetTextToken(value);
    return isChanged;
}

bool UIText::SetDataIdProperty(uint32_t name, DataID value) {
    const bool isChanged = UIElement::SetDataIdProperty(name, value);
    if (isChanged && name == FontId) {
        ApplyFontProperties(0, 0);
        RestyleText();
    }
    return isChanged;
}

void UIText::CopyPropertiesTo(UIElement& target) const {
    UIElement::CopyPropertiesTo(target);
    UIText* const other = target.AsText();
    // Compared after the properties are copied, as the target may have got the same text through
    // them. Equal text is not set again.
    if (other && other->GetText() != GetText()) other->SetTextString(GetText());
}

// --- messages -------------------------------------------------------------------------------------------------------

void UIText::OnMessage(uint32_t message, uintptr_t data) {
    UIElement::OnMessage(message, data);
    if (message == ui_notice::CursorMoved && isMouseHeld) {
        MoveCaretToCursor();
    } else if (message == ui_notice::Frame) {
        // Comes before the layout, so that a text whose tables have just arrived is laid out in
        // the same frame. Hidden elements keep their layout due until they are seen.
        ProcessPending();
        // Before anything is drawn: the scroll bars change with it.
        if (isLayoutDue && IsVisibleInTree()) LayOutText();
        if (isEditable && IsActive()) BlinkCaret();
    }
}

void UIText::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    UIElement::OnElementMessage(elementId, sender, message, data);
    // The type is checked before the cast below, since any element could send this message.
    if (message == ui_menu::DisplaySelection && sender && sender->GetTypeId() == ui_menu::Type) {
        UIElement* const chosen = static_cast<UIMenu*>(sender)->GetSelectedItem();
        // A menu without a chosen item, or with one that is not a text, leaves the present text as
        // it is.
        if (const UIText* const entry = chosen ? chosen->AsText() : nullptr) SetTextString(entry->GetText());
        return;
    }
    Scroll(controls.Read(elementId, sender, message));
}
