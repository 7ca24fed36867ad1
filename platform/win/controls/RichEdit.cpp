/*
 * Implements an edit control for formatted text as a window procedure: Handle offers each message
 * to the font, text, stream and input handlers in turn, and the first that accepts it ends the
 * search. Typing, pasting and deleting meet in Replace, which keeps one earlier state for Undo,
 * while SetWhole puts in a new document and forgets that state. Both set laidWidth to -1 and call
 * Relayout, because caret, mouse and painting code read positions from the finished layout.
 * Positions are indexes of UTF-16 units in a text whose line breaks are single line feeds; breaks
 * are converted where text enters or leaves. Printing keeps a layout of its own beside the one for
 * the screen.
 */
#include "platform/win/controls/RichEdit.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/CodePage.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Control.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/Theme.h"
#include "platform/win/controls/RichLayout.h"
#include "platform/win/controls/Rtf.h"

namespace platform {

namespace {

using namespace rich_edit;

constexpr size_t UsualLimit = 32767;
// Positions in a text held to this limit still fit the int32_t fields of a TextRange.
constexpr size_t LargestLimit = 0x7FFFFFFE;
// 64 << 20 is 67,108,864 bytes; ReadStream counts a stream that reaches this size as failed.
constexpr size_t LargestStream = 64 << 20;
constexpr uintptr_t CaretTimer = 1;

// Lines end with a line feed here, and with two characters outside.
std::u16string FromOutside(std::u16string_view text) {
    std::u16string inner;
    inner.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        // Only the carriage return of a pair is skipped, so its line feed is copied on the next
        // turn: "a\r\nb" becomes "a\nb". A lone carriage return becomes a line feed below.
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') continue;
        inner += text[i] == u'\r' ? u'\n' : text[i];
    }
    return inner;
}

// The result can be longer than the input, so lengths and indexes counted outside differ from
// those used here: "a\nb" has three units inside and four outside. A line separator, 0x2028, also
// leaves as a full line break and would come back as a line feed.
std::u16string ToOutside(std::u16string_view text) {
    std::u16string outer;
    outer.reserve(text.size() + text.size() / 32);
    for (const char16_t unit : text) {
        if (unit == u'\n' || unit == 0x2028) {
            outer += u"\r\n";
        } else {
            outer += unit;
        }
    }
    return outer;
}

// True for the second unit of a surrogate pair. A caret or selection edge in front of such a unit
// would cut a character in two, so movement and deletion test for it.
bool IsHalf(char16_t unit) {
    return unit >= 0xDC00 && unit <= 0xDFFF;
}

class RichEditControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    // Each of these handlers returns whether it took the message; result counts only when it did.
    bool HandleText(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleStreams(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result);

    bool Is(uint32_t bits) const { return Style() & bits; }
    bool CanWrite() const { return !Is(edit::ReadOnly); }
    static int32_t Margin() { return theme::Scaled(12); }
    // Only the sides are inset. The margins above and below belong to TextHeight and scroll away
    // with the text.
    PixelRect Room() const { return window.ClientRect().Inset(Margin(), 0); }
    int32_t PageHeight() const { return std::max(1, window.ClientRect().Height()); }
    int32_t TextHeight() const { return layout.Height() + 2 * Margin(); }
    int32_t LineStep() const { return theme::Scaled(3 * 18); }

    size_t Length() const { return text.Text().size(); }
    // The anchor stays where a selection began and the caret is its moving end, so either may come
    // first; code that needs the order asks here.
    size_t SelectionStart() const { return std::min(anchor, caret); }
    size_t SelectionEnd() const { return std::max(anchor, caret); }
    std::u16string_view Selected() const {
        return std::u16string_view(text.Text()).substr(SelectionStart(), SelectionEnd() - SelectionStart());
    }
    // Turns a position from outside into a valid index. A negative one means the end of the text:
    // with a length of 10, both -1 and 25 give 10.
    size_t Bound(int64_t place) const {
        return place < 0 ? Length() : static_cast<size_t>(std::min(place, static_cast<int64_t>(Length())));
    }

    void Relayout();
    void LayOnce();
    void ScrollTo(int32_t y);
    void Select(size_t from, size_t to);
    void MoveCaret(size_t to);
    void ShowCaret();
    PixelRect CaretRect() const;
    size_t IndexAt(Point client) const;

    void SetWhole(RichText with);
    void Replace(const RichText& with);
    void Write(std::u16string_view with);
    void Undo();
    void Copy() const;
    bool PressKey(uint32_t pressed);
    bool ScrollByKey(uint32_t pressed);
    bool Type(char16_t unit);

    intptr_t ReadStream(uint32_t format, TextSource& source);
    intptr_t WriteStream(uint32_t format, TextSink& sink) const;
    size_t PrintPage(PageRange& page, bool draws);
    void Paint(uintptr_t given);

    RichText text;
    RichLayout layout;
    // The width of the present layout. -1 matches no real width, since LayOnce uses at least 1,
    // and so forces a new layout after a change of text or font.
    int32_t laidWidth = -1;
    // Set while Relayout runs, to turn away the nested call made when the scroll bar changes the
    // window's size.
    bool isLaying = false;
    // How many pixels of the text, its top margin included, lie above the view; ScrollTo keeps it
    // in range.
    int32_t scrollY = 0;
    size_t anchor = 0;
    size_t caret = 0;
    size_t limit = UsualLimit;
    bool isModified = false;
    bool isDragging = false;
    bool caretShown = false;
    // The first unit of a surrogate pair, kept by Type until the second arrives in its own
    // message; zero when none is waiting.
    char16_t firstHalf = 0;
    Color backColor = NoColor;

    // A whole copy of the text and the caret that went with it. There is one such state, so each
    // Replace overwrites the one before.
    struct Earlier {
        RichText text;
        size_t place;
    };
    std::optional<Earlier> undo;

    // The layout for a printer, valid for one width and resolution, and the page last measured,
    // which DisplayBand draws from.
    struct Print {
        RichLayout layout;
        int32_t width = -1;
        double dotsPerInch = 0;
        PageRange measured;
    };
    std::unique_ptr<Print> print;  // the pages, while they are printed
};

// Layout

void RichEditControl::LayOnce() {
    const int32_t width = std::max(1, Room().Width());
    // The new width is stored even as it is compared, so a second call at the same width costs
    // nothing.
    if (std::exchange(laidWidth, width) == width) return;
    layout.Lay(text, width, UsedFont(), 96 * GetDisplayMetrics().scale);
}

// The bar comes and goes with the need for it, and takes its width from the text.
void RichEditControl::Relayout() {
    if (isLaying) return;  // the bar's coming changes the size
    isLaying = true;
    LayOnce();
    const bool needsBar = Is(edit::MultiLine) && TextHeight() > PageHeight();
    if (needsBar != Is(style::VScroll)) {
        window.ShowScrollBar(ScrollBarKind::Vertical, needsBar);
        // The bar has changed the client width, so the lines may break elsewhere. The need for the
        // bar is not judged again; otherwise a text that fits just without it could switch it on
        // and off without end.
        LayOnce();
    }
    isLaying = false;
    // The text may have become shorter, so the old position is clamped again and the bar gets its
    // new range.
    ScrollTo(scrollY);
    window.Invalidate();
}

void RichEditControl::ScrollTo(int32_t y) {
    const int32_t height = TextHeight();
    // With a text height of 1000 and a page of 300, y ends up between 0 and 700. A text shorter
    // than the page stays at 0.
    const int32_t to = std::clamp(y, 0, std::max(0, height - PageHeight()));
    if (std::exchange(scrollY, to) != to) window.Invalidate();
    // Sent even when the position has not moved, since the text or page height may have. The range
    // is inclusive, hence the height less one.
    window.SetScrollInfo(ScrollBarKind::Vertical, {0, std::max(0, height - 1), PageHeight(), scrollY});
}

// Client coordinates become layout coordinates by taking off the margin and adding the scroll
// position. A hit between the halves of a surrogate pair moves to just after the pair.
size_t RichEditControl::IndexAt(Point client) const {
    const size_t index = layout.IndexAt(text, {client.x - Margin(), client.y - Margin() + scrollY});
    return index < Length() && IsHalf(text.Text()[index]) ? index + 1 : index;
}

PixelRect RichEditControl::CaretRect() const {
    const size_t line = layout.LineOf(caret);
    const RichLine& place = layout.Lines()[line];
    return PixelRect::Of({Margin() + layout.PlaceOf(text, line, caret), Margin() + place.top - scrollY},
                         {theme::Hairline(), place.height});
}

// Scrolls just far enough to keep the caret's line a margin away from the edges: with a page of
// 300, a margin of 12 and a caret bottom at 310, the view moves by 22. The caret starts out
// visible, so it can be seen while it moves, and blinks from then on. A read-only text scrolls
// too, but shows no caret.
void RichEditControl::ShowCaret() {
    const PixelRect place = CaretRect();
    if (place.top < Margin()) ScrollTo(scrollY + place.top - Margin());
    if (place.bottom > PageHeight() - Margin()) ScrollTo(scrollY + place.bottom - PageHeight() + Margin());
    caretShown = HasFocus() && CanWrite();
    if (caretShown) window.SetTimer(CaretTimer, GetDisplayMetrics().caretBlinkTime);
    window.Invalidate();
}

void RichEditControl::Select(size_t from, size_t to) {
    anchor = std::min(from, Length());
    caret = std::min(to, Length());
    window.Invalidate();
}

// With Shift held the anchor stays and the selection grows or shrinks; without it both ends meet
// at the new place.
void RichEditControl::MoveCaret(size_t to) {
    Select(key::IsDown(key::Shift) ? anchor : to, to);
    ShowCaret();
}

// Text

void RichEditControl::SetWhole(RichText with) {
    text = with.Text().size() > limit ? with.Part(0, limit) : std::move(with);
    // The saved state belongs to the former document and must not return in this one.
    undo.reset();
    anchor = caret = 0;
    laidWidth = -1;
    isModified = false;
    Relayout();
    Notify(edit::Changed);
}

// Puts the given text in place of the selection, or at the caret if nothing is selected; an empty
// text deletes. What exceeds the limit is cut off: with a limit of 100, a length of 98 and 3 units
// selected, 95 are kept and 5 may enter, so of 8 new units 5 go in and edit::Full is sent.
void RichEditControl::Replace(const RichText& with) {
    const size_t start = SelectionStart();
    const size_t kept = Length() - (SelectionEnd() - start);
    // The limit can be lower than the present length, where a plain subtraction would wrap around.
    // Room is then zero, and the selection goes without anything replacing it.
    const size_t room = limit > kept ? limit - kept : 0;
    const bool isFull = with.Text().size() > room;
    // Must come before the text changes; the caret is saved with it so that Undo can return there.
    undo = {text, caret};
    text.Replace(start, SelectionEnd(), isFull ? with.Part(0, room) : with);
    anchor = caret = start + std::min(room, with.Text().size());
    laidWidth = -1;
    isModified = true;
    Relayout();
    ShowCaret();
    Notify(edit::Changed);
    // The receiver of the first notice may have destroyed the window.
    if (isFull && window.Exists()) Notify(edit::Full);
}

// As the text around it looks.
void RichEditControl::Write(std::u16string_view with) {
    const size_t place = SelectionStart();
    CharacterLook look = text.LookAt(place);
    RichText piece;
    // A face is an index into the table of one RichText, so the name has to be entered in the new
    // piece and the index taken from there.
    look.face = piece.AddFace(text.Faces()[look.face]);
    piece.LookLast(text.ParagraphLooks()[text.Paragraphs()[text.ParagraphAt(place)].look]);
    piece.Append(FromOutside(with), look);
    Replace(piece);
}

// Swaps the present state with the saved one instead of dropping it, so a second Undo brings back
// what the first took away.
void RichEditControl::Undo() {
    if (!undo || !CanWrite()) return;
    std::swap(text, undo->text);
    std::swap(caret, undo->place);
    anchor = caret = std::min(caret, Length());
    laidWidth = -1;
    Relayout();
    ShowCaret();
    Notify(edit::Changed);
}

void RichEditControl::Copy() const {
    // Another program may hold the clipboard; the user tries again then.
    if (anchor != caret) static_cast<void>(SetClipboardText(ToOutside(Selected())));
}

// Answers the messages that read or change text, selection, limit and flags. The text length and
// text messages speak of the outside form, while GetLength and the selection messages use inner
// positions, so the two kinds of number must not be mixed.
bool RichEditControl::HandleText(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    result = 0;
    switch (message) {
        case message::SetText:
            SetWhole(RichText(FromOutside(lParam ? reinterpret_cast<const char16_t*>(lParam) : u"")));
            result = 1;
            return true;
        case message::GetTextLength: result = static_cast<intptr_t>(ToOutside(text.Text()).size()); return true;
        case message::GetText: {
            if (wParam == 0) return true;
            auto* const out = reinterpret_cast<char16_t*>(lParam);
            // wParam counts the terminator too. For "ab\ncd" and a wParam of 5, the four units
            // "ab\r\n" are copied, the zero goes fifth and the result is 4.
            const size_t length = ToOutside(text.Text()).copy(out, wParam - 1);
            out[length] = u'\0';
            result = static_cast<intptr_t>(length);
            return true;
        }
        case GetLength: result = static_cast<intptr_t>(Length()); return true;
        case rich_edit::GetSelection:
            *reinterpret_cast<TextRange*>(lParam) = {static_cast<int32_t>(SelectionStart()),
                                                     static_cast<int32_t>(SelectionEnd())};
            return true;
        case rich_edit::SetSelection: {
            const auto& range = *reinterpret_cast<const TextRange*>(lParam);
            // A negative start means the beginning here, so it is raised to 0 before Bound would
            // take it for the end. The range 0 to -1 selects everything.
            Select(Bound(std::max(0, range.start)), Bound(range.end));
            return true;
        }
        case edit::GetSelection:
            if (wParam) *reinterpret_cast<uint32_t*>(wParam) = static_cast<uint32_t>(SelectionStart());
            if (lParam) *reinterpret_cast<uint32_t*>(lParam) = static_cast<uint32_t>(SelectionEnd());
            return true;
        case edit::SetSelection:
            // A negative start drops the selection and leaves the caret where it is.
            if (static_cast<int32_t>(wParam) < 0) {
                Select(caret, caret);
            } else {
                Select(Bound(static_cast<int32_t>(wParam)), Bound(static_cast<int32_t>(lParam)));
            }
            return true;
        case edit::ReplaceSelection: Write(lParam ? reinterpret_cast<const char16_t*>(lParam) : u""); return true;
        // The two limit messages carry their value in different parameters; this one moves it over
        // and shares the rest.
        case edit::LimitText: lParam = static_cast<intptr_t>(wParam); [[fallthrough]];
        case rich_edit::LimitText:
            limit = lParam <= 0 ? UsualLimit : std::min(static_cast<size_t>(lParam), LargestLimit);
            return true;
        case edit::GetLimit: result = static_cast<intptr_t>(limit); return true;
        case edit::LineCount: result = static_cast<intptr_t>(layout.Lines().size()); return true;
        case edit::GetModified: result = isModified; return true;
        case edit::SetModified: isModified = wParam != 0; return true;
        case edit::CanUndo: result = undo.has_value(); return true;
        case edit::EmptyUndo: undo.reset(); return true;
        case edit::Undo:
        case message::Undo:
            result = undo.has_value() && CanWrite();
            Undo();
            return true;
        case edit::SetReadOnly:
            window.SetStyle(wParam ? Style() | edit::ReadOnly : Style() & ~edit::ReadOnly);
            window.Invalidate();
            result = 1;
            return true;
        case edit::ScrollCaret: return ShowCaret(), true;
        case edit::LineScroll: return ScrollTo(scrollY + static_cast<int32_t>(lParam) * theme::Scaled(18)), true;
        case message::Copy: return Copy(), true;
        // A read-only text is still copied; the test for writing below stops only the deletion.
        case message::Cut: Copy(); [[fallthrough]];
        case message::Clear:
            if (CanWrite() && anchor != caret) Replace(RichText());
            return true;
        case message::Paste: {
            std::u16string pasted;
            if (CanWrite() && GetClipboardText(pasted)) Write(pasted);
            return true;
        }
        default: return false;
    }
}

// Streams and pages

intptr_t RichEditControl::ReadStream(uint32_t format, TextSource& source) {
    std::string file;
    std::byte piece[4096];
    ptrdiff_t got = 0;
    while (file.size() < LargestStream && (got = source.read(piece)) > 0)
        file.append(reinterpret_cast<const char*>(piece), std::min(static_cast<size_t>(got), sizeof piece));
    RichText read;
    // At the size limit the loop ends with the last count still positive, so the size is tested as
    // well as the count.
    source.hasFailed = got < 0 || file.size() >= LargestStream;
    if (!source.hasFailed && (format & FormatMask) == rich_edit::Rtf) {
        source.hasFailed = !ReadRtf(file, read);
    } else if (!source.hasFailed) {
        read = RichText(FromOutside(Widen(file)));
    }
    if (source.hasFailed) return 0;
    // Taken now, because SetWhole below is given the contents of read.
    const auto length = static_cast<intptr_t>(read.Text().size());
    if (format & SelectionOnly) {
        Replace(read);
    } else {
        SetWhole(std::move(read));
    }
    return length;
}

// Returns how many bytes the sink took, not how many there were. If it takes two pieces of 4096
// out of 10,000 bytes and then refuses, the result is 8192.
intptr_t RichEditControl::WriteStream(uint32_t format, TextSink& sink) const {
    const bool isPart = format & SelectionOnly;
    const RichText part = isPart ? text.Part(SelectionStart(), SelectionEnd()) : text;
    const uint32_t kind = format & FormatMask;
    const bool isRich = kind == rich_edit::Rtf || kind == RtfWithoutObjects;
    const std::string file = isRich ? WriteRtf(part) : Narrow(ToOutside(part.Text()));
    std::span<const std::byte> rest = std::as_bytes(std::span(file));
    while (!rest.empty()) {
        const ptrdiff_t taken = sink.write(rest.subspan(0, std::min<size_t>(rest.size(), 4096)));
        sink.hasFailed = taken <= 0;
        if (sink.hasFailed) break;
        // A sink may take less than it was offered; the next piece starts where it stopped.
        rest = rest.subspan(std::min(static_cast<size_t>(taken), rest.size()));
    }
    return static_cast<intptr_t>(file.size() - rest.size());
}

// The text is laid out once for all pages of one width.
size_t RichEditControl::PrintPage(PageRange& page, bool draws) {
    const auto pixels = [&](int32_t twips) {
        // A twip is 1/1440 of an inch, so 720 twips at 600 dots per inch make 300 pixels.
        return static_cast<int32_t>(std::lround(twips * page.dotsPerInch / TwipsPerInch));
    };
    const PixelRect area{pixels(page.area.left), pixels(page.area.top), pixels(page.area.right),
                         pixels(page.area.bottom)};
    if (!print) print = std::make_unique<Print>();
    if (print->width != area.Width() || print->dotsPerInch != page.dotsPerInch) {
        print->layout.Lay(text, std::max(1, area.Width()), UsedFont(), page.dotsPerInch);
        print->width = area.Width();
        print->dotsPerInch = page.dotsPerInch;
    }
    print->measured = page;
    const std::vector<RichLine>& lines = print->layout.Lines();
    const size_t end = Bound(page.range.end);
    // A start inside a line is moved back to that line's beginning.
    const size_t first = print->layout.LineOf(Bound(std::max(0, page.range.start)));
    size_t last = first;
    while (last < lines.size() && (last == first || lines[last].start < end) &&
           (last == first || lines[last].top + lines[last].height - lines[first].top <= area.Height())) {
        ++last;
    }
    if (draws && page.canvas) {
        page.canvas->Save();
        page.canvas->ClipTo(area);
        print->layout.Draw(*page.canvas, text, area.Corner(), first, last, Rgb(0, 0, 0));
        page.canvas->Restore();
    }
    return last < lines.size() ? std::min(end, lines[last].start) : end;
}

bool RichEditControl::HandleStreams(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    const auto format = static_cast<uint32_t>(wParam);
    switch (message) {
        case StreamIn: result = ReadStream(format, *reinterpret_cast<TextSource*>(lParam)); return true;
        case StreamOut: result = WriteStream(format, *reinterpret_cast<TextSink*>(lParam)); return true;
        case FormatRange:
            // A null range ends the printing and frees its layout.
            if (lParam == 0) print = nullptr;
            result = lParam ? static_cast<intptr_t>(PrintPage(*reinterpret_cast<PageRange*>(lParam), wParam != 0)) : 0;
            return true;
        case DisplayBand: {
            result = print != nullptr;
            if (!print || !print->measured.canvas) return true;
            // Draws the page measured last once more, clipped to the band. A canvas must have come
            // with that page, as tested above.
            PageRange page = print->measured;
            Canvas& canvas = *page.canvas;
            const PixelRect& band = *reinterpret_cast<const PixelRect*>(lParam);
            const auto pixels = [&](int32_t twips) {
                return static_cast<int32_t>(std::lround(twips * page.dotsPerInch / TwipsPerInch));
            };
            canvas.Save();
            canvas.ClipTo(PixelRect{pixels(band.left), pixels(band.top), pixels(band.right), pixels(band.bottom)});
            PrintPage(page, true);
            canvas.Restore();
            return true;
        }
        case SetBackColor:
            // A nonzero wParam goes back to the system's window colour, for which NoColor stands;
            // the former colour is returned.
            result = static_cast<intptr_t>(std::exchange(backColor, wParam ? NoColor : static_cast<Color>(lParam)));
            window.Invalidate();
            return true;
        default: return false;
    }
}

// Input

// A text that is only read is moved by the keys; there is no caret to be moved.
bool RichEditControl::ScrollByKey(uint32_t pressed) {
    // A page leaves one step of the old view visible: a height of 300 with a step of 54 moves 246.
    // In a very low window it still moves by a full step.
    const int32_t page = std::max(LineStep(), PageHeight() - LineStep());
    switch (pressed) {
        case key::Up: ScrollTo(scrollY - LineStep()); return true;
        case key::Down: ScrollTo(scrollY + LineStep()); return true;
        case key::PageUp: ScrollTo(scrollY - page); return true;
        case key::PageDown:
        case key::Space: ScrollTo(scrollY + page); return true;
        case key::Home: ScrollTo(0); return true;
        case key::End: ScrollTo(TextHeight()); return true;
        default: return false;
    }
}

bool RichEditControl::PressKey(uint32_t pressed) {
    if (!CanWrite()) return ScrollByKey(pressed);
    const std::u16string& units = text.Text();
    // Both lambdas step over a surrogate pair as one character and stop at the ends of the text.
    const auto previous = [&] { return caret == 0 ? 0 : caret - (caret > 1 && IsHalf(units[caret - 1]) ? 2 : 1); };
    const auto next = [&] {
        return std::min(Length(), caret + (caret + 1 < Length() && IsHalf(units[caret + 1]) ? 2 : 1));
    };
    const bool control = key::IsDown(key::Control);
    const RichLine& line = layout.Lines()[layout.LineOf(caret)];
    // Aims from the middle of the caret's line, so a move by one line height lands inside the
    // neighbouring line and not on its edge. The target may lie outside the view, as IndexAt works
    // from layout positions. No column is remembered: each move starts from the caret's present x.
    const auto moveBy = [&](int32_t pixels) {
        const PixelRect place = CaretRect();
        MoveCaret(IndexAt({place.left, (place.top + place.bottom) / 2 + pixels}));
    };
    switch (pressed) {
        case key::Left: return MoveCaret(previous()), true;
        case key::Right: return MoveCaret(next()), true;
        case key::Up: return moveBy(-line.height), true;
        case key::Down: return moveBy(line.height), true;
        case key::PageUp: return moveBy(-PageHeight() + line.height), true;
        case key::PageDown: return moveBy(PageHeight() - line.height), true;
        case key::Home: return MoveCaret(control ? 0 : line.start), true;
        case key::End: {
            const bool endsWithBreak = line.end > line.start && line.end < Length();
            return MoveCaret(control ? Length() : line.end - endsWithBreak), true;
        }
        case key::Delete:
            // With no selection the next character is selected first and then deleted. At the end
            // of the text nothing gets selected, so there is no change and no notice.
            if (anchor == caret) Select(caret, next());
            if (anchor != caret) Replace(RichText());
            return true;
        default: return false;
    }
}

// Ctrl with a letter arrives as that letter's place in the alphabet, so Ctrl+V is 22. Selecting
// all and copying are handled before the test for writing, so they work in a read-only text; cut
// and paste go through their messages, which make that test themselves.
bool RichEditControl::Type(char16_t unit) {
    constexpr char16_t CtrlA = 1, CtrlC = 3, CtrlV = 22, CtrlX = 24, CtrlZ = 26;
    switch (unit) {
        case CtrlA: return Select(0, Length()), true;
        case CtrlC: return Copy(), true;
        case CtrlV: return window.Send(message::Paste), true;
        case CtrlX: return window.Send(message::Cut), true;
        case CtrlZ: return Undo(), true;
        default: break;
    }
    if (!CanWrite()) return false;
    if (unit == u'\b') {
        if (anchor == caret && caret > 0) {
            // One more unit is taken when the caret stands behind a surrogate pair, so that
            // Backspace removes the whole character.
            const size_t half = caret > 1 && IsHalf(text.Text()[caret - 1]);
            Select(caret - 1 - half, caret);
        }
        if (anchor != caret) Replace(RichText());
        return true;
    }
    if (unit == u'\r') return Write(u"\n"), true;
    // A character beyond 0xFFFF comes in two messages. For 0xD83D and 0xDE00 the first is stored
    // and nothing is written; the second finds it in before, and both go in together as one edit.
    // A half without its partner is dropped.
    const char16_t before = std::exchange(firstHalf, unit >= 0xD800 && unit <= 0xDBFF ? unit : u'\0');
    if (firstHalf || unit < u' ' || unit == 0x7F) return true;
    const char16_t pair[] = {before, unit};
    const bool isPair = before && IsHalf(unit);
    if (isPair || !IsHalf(unit)) Write({isPair ? pair : pair + 1, isPair ? size_t{2} : size_t{1}});
    return true;
}

bool RichEditControl::HandleInput(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    result = 0;
    switch (message) {
        case message::GetDialogCode: {
            const auto* const asked = reinterpret_cast<const Message*>(lParam);
            const bool isEnter = asked && asked->message == message::KeyDown && asked->wParam == key::Return;
            result = dialog_code::WantArrows | dialog_code::WantChars;
            // Enter is claimed only from a writable control with the WantReturn style; otherwise a
            // dialog may use it for its default button.
            if (isEnter && CanWrite() && Is(edit::WantReturn)) result |= dialog_code::WantAllKeys;
            return true;
        }
        case message::KeyDown: return PressKey(static_cast<uint32_t>(wParam));
        case message::Char: return Type(static_cast<char16_t>(wParam));
        case message::LeftDown: {
            const size_t place = IndexAt(PointIn(lParam));
            window.Focus();
            window.Capture();
            isDragging = true;
            Select(key::IsDown(key::Shift) ? anchor : place, place);
            if (CanWrite()) ShowCaret();
            return true;
        }
        case message::LeftDouble: {
            const std::u16string& units = text.Text();
            // Whatever is above a space counts as part of a word, punctuation included: a double
            // click on the "b" of "ab, cd" selects "ab,".
            const auto isInWord = [&](size_t at) { return at < Length() && units[at] > u' ' && units[at] != 0x2028; };
            size_t start = IndexAt(PointIn(lParam)), end = start;
            while (start > 0 && isInWord(start - 1))
                --start;
            while (isInWord(end))
                ++end;
            return Select(start, end), true;
        }
        case message::MouseMove:
            if (!isDragging) return true;
            // Beyond the upper or lower edge the text scrolls by as many pixels as the mouse is
            // outside. This comes before the selection, so that IndexAt uses the new scroll
            // position.
            if (PointIn(lParam).y < 0) ScrollTo(scrollY + PointIn(lParam).y);
            if (PointIn(lParam).y > PageHeight()) ScrollTo(scrollY + PointIn(lParam).y - PageHeight());
            return Select(anchor, IndexAt(PointIn(lParam))), true;
        case message::LeftUp:
            // Releasing the capture brings CaptureChanged, which ends the drag, just as when
            // another window takes the capture.
            if (isDragging) ReleaseCapture();
            return true;
        case message::CaptureChanged: isDragging = false; return true;
        case message::MouseWheel: {
            // The upper word is signed, hence the cast; a notch is 120. Turning towards the user
            // gives -120, which moves the text down by one step.
            const int32_t notches = static_cast<int16_t>(HighWord(wParam)) / 120;
            return ScrollTo(scrollY - notches * LineStep()), true;
        }
        case message::VScroll:
            return ScrollTo(ScrolledTo(wParam, scrollY, LineStep(), PageHeight() - LineStep())), true;
        case message::Timer:
            if (wParam != CaretTimer) return true;
            // Each tick flips the caret, and a lost focus turns it off. The timer is stopped here,
            // at the first tick without focus.
            caretShown = HasFocus() && CanWrite() && !caretShown;
            window.Invalidate(CaretRect());
            if (!HasFocus()) window.KillTimer(CaretTimer);
            return true;
        case message::SetFocus:
        case message::KillFocus: {
            const bool gets = message == message::SetFocus;
            if (gets && CanWrite()) SetTextInput(window, true, CaretRect());
            caretShown = gets && CanWrite();
            if (caretShown) window.SetTimer(CaretTimer, GetDisplayMetrics().caretBlinkTime);
            window.Invalidate();
            DamageFrame(*FindWindow(window));
            Notify(gets ? edit::GotFocus : edit::LostFocus);
            return true;
        }
        default: return false;
    }
}

intptr_t RichEditControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) {
        if (message == message::SetFont) {
            // The width is the same but the font is not, so LayOnce must not take the old layout
            // as current.
            laidWidth = -1;
            Relayout();
        }
        return result;
    }
    if (HandleText(message, wParam, lParam, result) || HandleStreams(message, wParam, lParam, result) ||
        HandleInput(message, wParam, lParam, result)) {
        return result;
    }
    switch (message) {
        case message::Create:
            // Set directly instead of through SetWhole, so the owner gets no Changed notice while
            // the window is still being created.
            text = RichText(FromOutside(reinterpret_cast<const WindowSpec*>(lParam)->title));
            Relayout();
            return 0;
        case message::Size: return Relayout(), 0;
        case message::Enable: return window.Invalidate(), 0;
        // Claims the background as erased; Paint fills the damaged part itself, which avoids
        // flicker.
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        default: return DefaultProc(window, message, wParam, lParam);
    }
}

void RichEditControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    const PixelRect damage = canvas.Damage();
    canvas.Fill(damage, backColor == NoColor ? GetSystemColor(SystemColor::Window) : backColor);
    // The damaged area's top in layout coordinates. Only lines from there to the area's bottom are
    // drawn, so the cost depends on the damage and not on the length of the text.
    const int32_t top = damage.top + scrollY - Margin();
    const size_t first = layout.LineAt(top);
    size_t last = first;
    while (last < layout.Lines().size() && layout.Lines()[last].top < top + damage.Height())
        ++last;
    if (last == first) return;
    const Color ink = GetSystemColor(IsEnabled() ? SystemColor::WindowText : SystemColor::GrayText);
    layout.Draw(canvas, text, {Margin(), Margin() + layout.Lines()[first].top - scrollY}, first, last, ink,
                {SelectionStart(), SelectionEnd(), HasFocus() || Is(edit::NoHideSelection)});
    if (caretShown) canvas.Fill(CaretRect(), ink);
}

// Without the DoubleClicks style the window would get no LeftDouble messages and words could not
// be selected by double click.
WindowClass RichEditClass(const char* name) {
    return {.name = name,
            .style = class_style::DoubleClicks,
            .proc = ControlProc<RichEditControl>,
            .cursor = GetSystemCursor(SystemCursor::Text)};
}

}  // namespace

// Registers the same control under two class names, so windows created with either behave alike.
void UseRichEdit() {
    RegisterClass(RichEditClass(rich_edit::Class));  // once; later calls change nothing
    RegisterClass(RichEditClass(OldClass));
}

}  // namespace platform
