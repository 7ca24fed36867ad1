/*
 * Shows a book, or a text without pages, in a popup window. OnBookOpened opens the window, finds
 * its parts and has LayOut pour the text into one tall column, filled up with line feeds so that a
 * paragraph starts on a new page; a second column carries the headers, a line for each page. GoTo
 * then turns pages by scrolling both columns. Buttons, slider and clicks on the picture come
 * through OnElementMessage and end in GoTo, Copy or closing. Closing destroys the window, so the
 * parts have to be found again for the next book.
 */
#include "client/gameui/things/BookPanel.h"

#include <algorithm>
#include <cmath>

#include "client/data/text/StringTableMetaLanguage.h"
#include "client/services/ClipboardText.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIScrollControls.h"
#include "core/ids/Layouts.h"

namespace {

using View = std::u16string_view;

constexpr UIName Window("Book"), Title("Panel_Title_Book"), Body("BookClientAreaText"),
    BookHeader("BookClientAreaTextHeader"), Slider("BookSliderBar"), BookPageNumber("PageNumberText");
constexpr uint32_t BookArea = UIName("BookClientArea"), Bottom = UIName("BookBottom"),
                   Picture = UIName("BookForeground"), BookCloseButton = UIName("BookCloseButton"),
                   CopyButton = UIName("BookCopyButton"), BackButton = UIName("BookSliderLeft"),
                   ForthButton = UIName("BookSliderRight"), LinesOnPage = UIName("lines_per_page");

constexpr uint32_t MostPages = 1000;

constexpr View ParagraphEnd = u"<BR>", HeaderBegin = u"<H>", HeaderEnd = u"</H>";

struct Paragraph {
    View header;  // without one it is empty
    View words;
};

Paragraph ReadParagraph(View marked) {
    // Header marks around "Day 1", then a line feed and "We left." give the header "Day 1" and the
    // words "We left." What stands before the header is dropped; if its end mark is missing, the
    // whole stays in words. Both views point into marked.
    Paragraph paragraph{{}, marked};
    const size_t begin = marked.find(HeaderBegin);
    const size_t end = begin == View::npos ? begin : marked.find(HeaderEnd, begin);
    if (end != View::npos) {
        const size_t first = begin + HeaderBegin.size();
        paragraph.header = StringTableMetaLanguage::TrimmedEnd(marked.substr(first, end - first));
        paragraph.words = marked.substr(end + HeaderEnd.size());
        if (paragraph.words.starts_with(u'\n')) paragraph.words.remove_prefix(1);
    }
    paragraph.words = StringTableMetaLanguage::TrimmedEnd(paragraph.words);
    return paragraph;
}

void Replace(std::u16string& text, View mark, View with) {
    // Goes on behind what it put in, so a replacement that contains the mark is not replaced
    // again. The mark must not be empty, or the loop would not end.
    for (size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + with.size()))
        text.replace(at, mark.size(), with);
}

void Append(UIText& column, View words, uint32_t lineFeeds) {
    column.AppendTextString(wpstring(std::u16string(words).append(lineFeeds, u'\n')));
}

}  // namespace

BookPanel::BookPanel(UIController& parent) : UIPanelController(parent) {
    for (const uint32_t button : {BookCloseButton, CopyButton, BackButton, ForthButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    ListenToElement(Slider, ui_scroll::NewPosition);
    ListenToElement(Picture, ui_message::MousePressTop);
    ListenToPlayer(game_event::BookOpened);
    UIPanelController::SetActive(false);
}

void BookPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (!on) return DestroyElement(window);
    if (!window) window = FindElement(layout::Popups, Window);
    if (window) window->SetVisible(IsShown());
}

bool BookPanel::FindParts() {
    if (!window) return false;
    const auto needText = [this](UIName name) {
        UIElement* const found = window->NeedDescendant(name);
        return found ? found->AsText() : nullptr;
    };
    title = needText(Title);
    body = needText(Body);
    header = needText(BookHeader);
    slider = window->NeedDescendant(Slider);
    pageNumber = window->NeedDescendant(BookPageNumber);
    return title && body && header && slider && pageNumber;
}

void BookPanel::OnBookOpened(WeenieObject&, bool hasPages, uint32_t state, const StringInfo& itsTitle,
                             const StringInfo& itsText, uint32_t picture) {
    SetActive(true);
    if (!FindParts()) return SetActive(false);
    isPaged = hasPages;
    text = itsText.ToString();
    title->SetText(itsTitle);
    if (UIElement* const area = window->FindDescendantById(BookArea)) area->SetState(state);
    body->SetState(state);
    header->SetState(state);
    if (UIElement* const bottom = window->FindDescendantById(Bottom)) bottom->SetVisible(isPaged);
    if (UIElement* const shown = window->FindDescendantById(Picture)) {
        shown->ReleaseImage();
        if (picture) shown->SetImage(picture, image_mode::Blend);
    }
    body->Clear();
    header->Clear();
    // GoTo clamps to it and needs at least 1, even if LayOut is not run; that one would divide by
    // 0 without lines.
    pageCount = 1;
    const int32_t lines = body->GetIntProperty(LinesOnPage);
    if (lines > 0) LayOut(text.AsView(), static_cast<uint32_t>(lines));
    GoTo(1);
}

// --- pages ----------------------------------------------------------------------------------------------------------

// What stands behind the last end of a paragraph belongs to none.
void BookPanel::LayOut(View marked, uint32_t linesOnPage) {
    uint32_t pages = 0;
    for (size_t end = marked.find(ParagraphEnd); end != View::npos && pages < MostPages;
         end = marked.find(ParagraphEnd)) {
        const Paragraph paragraph = ReadParagraph(marked.substr(0, end));
        marked.remove_prefix(end + ParagraphEnd.size());
        if (!paragraph.header.empty()) Append(*body, {}, 1);  // below it
        Append(*body, paragraph.words, 1);
        (void)body->LayOutText();
        const uint32_t lines = body->GetLineCount(), before = pages;
        // With 10 lines on a page, 13 lines make (13 + 9) / 10 = 2 pages, and 7 line feeds fill up
        // the second. If the next paragraph brings the count to 25, that makes 3 pages and 5 more
        // line feeds.
        pages = (lines + linesOnPage - 1) / linesOnPage;
        Append(*body, {}, pages * linesOnPage - lines);
        // A line feed for each page the paragraph takes: over 2 pages its header stands on the
        // first, and the second has an empty one.
        Append(*header, FitHeader(paragraph.header), std::max(pages - before, 1u));
    }
    header->AppendTextString(u".");  // so that the last line can be scrolled to
    // A single long paragraph can go past the limit, and a text without a paragraph end gives 0
    // pages.
    pageCount = std::clamp(pages, 1u, MostPages);
}

std::u16string BookPanel::FitHeader(View words) const {
    constexpr int32_t Margin = 19;
    const int32_t room = header->GetWidth() - Margin;
    const auto cut = [words](size_t length) { return std::u16string(words.substr(0, length)) + u' '; };
    const auto fits = [&](size_t length) {
        return header->MeasureText(LiteralText(wpstring(cut(length)))).width <= room;
    };
    if (room <= 0 || fits(words.size())) return std::u16string(words);
    size_t shortest = 0, tooLong = words.size();  // each letter takes its room, so halves will do
    // shortest fits, or is 0, and tooLong does not fit. Of 10 letters with room for 6: 5 fits, 7
    // does not, 6 fits, and the search ends at 6.
    while (shortest + 1 < tooLong) {
        const size_t middle = (shortest + tooLong) / 2;
        (fits(middle) ? shortest : tooLong) = middle;
    }
    return cut(shortest);
}

void BookPanel::GoTo(uint32_t newPage) {
    // Callers may ask for one too few or too many: back from page 1 asks for 0 and stays on 1.
    page = std::clamp(newPage, 1u, pageCount);
    const uint32_t turned = page - 1;
    if (isPaged) {
        StringInfo number = InterfaceText("ID_Book_PageNumberText");
        number.SetVariableUInt(StringHash("LAST"), pageCount);
        number.SetVariableUInt(StringHash("CURRENT"), page);
        pageNumber->SetText(number);
        const float place = pageCount > 1 ? static_cast<float>(turned) / static_cast<float>(pageCount - 1) : 0;
        slider->SetFloatProperty(ui_scroll::Position[0], place);
    }
    for (UIText* const column : {static_cast<UIText*>(body), static_cast<UIText*>(header)})
        column->SetScrollY(column->GetHeight() * static_cast<int32_t>(turned));
}

// --- the mouse ------------------------------------------------------------------------------------------------------

void BookPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t data) {
    if (elementId == BookCloseButton) return SetActive(false);
    if (!IsShown() || !window || ui_action::IsWheel(data)) return;
    switch (elementId) {
        case Picture: return page < pageCount ? GoTo(page + 1) : SetActive(false);
        case CopyButton:
            if (isPaged) Copy();
            return;
        case BackButton:
            if (isPaged) GoTo(page - 1);
            return;
        case ForthButton:
            if (isPaged) GoTo(page + 1);
            return;
        default: {
            // The way back from GoTo: 0.5 of 5 pages is place 2, so page 3. The ceiling of place -
            // 0.5 rounds to the nearest page with halves going down: 2.5 gives 2, 2.6 gives 3,
            // before the 1 is added.
            const float place = slider->GetFloatProperty(ui_scroll::Position[0]) * static_cast<float>(pageCount - 1);
            return GoTo(static_cast<uint32_t>(std::max(std::ceil(place - 0.5f), 0.0f)) + 1);
        }
    }
}

void BookPanel::Copy() const {
    constexpr View ContentsBegin = u"<T>";
    std::u16string words(title->GetText().AsView());
    if (!words.empty()) words += u"\n\n";
    // Taken from text rather than from the body, which has the filling line feeds and lacks the
    // headers.
    words += text.AsView();
    // Where this mark occurs, what stands before it is cut off, the title put in above included.
    if (const size_t begin = words.find(ContentsBegin); begin != words.npos)
        words.erase(0, begin + ContentsBegin.size());
    Replace(words, HeaderBegin, {});
    Replace(words, HeaderEnd, u"\n");
    Replace(words, ParagraphEnd, u"\n\n\n");
    (void)CopyTextToClipboard(wpstring(words));
}
