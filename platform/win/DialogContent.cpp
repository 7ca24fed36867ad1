/*
 * Turns a DialogContent into real controls and gives the dialog its size and place. A Layout lives
 * for one FillDialog call: it measures buttons and rows, takes height from the texts while the
 * whole is too high, and makes the controls once no size changes any more. The shared width grows
 * through the measuring steps and the placing steps divide it, so their order matters. Measures
 * are pixels in the dialog's own font, which must be set beforehand. CenteredOver also works by
 * itself and keeps a window of a given size within its monitor.
 */
#include "platform/win/DialogContent.h"

#include <algorithm>
#include <numeric>

#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/FontObject.h"
#include "platform/win/Screen.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

using Kind = DialogItem::Kind;

// A page of 35 lines is made this high and scrolls; one of 6 lines is 6 lines high and gets no
// scroll bar.
constexpr int32_t MostPageLines = 20;
// Notes start at this height whatever text they hold, and lose lines only when the dialog is too
// high.
constexpr int32_t NotesLines = 7;
constexpr int32_t LeastLines = 3;  // of a text that scrolls

// An item with its measured size. The pointer leads into the caller's DialogContent, which must
// stay in place and unchanged while the Layout works.
struct Sized {
    const DialogItem* item;
    Size size;
    bool scrolls = false;

    bool IsWide() const { return item->kind == Kind::Page || item->kind == Kind::Notes; }
    // What ShrinkHighest may cut, since the rest can be reached by scrolling. Pictures, fields and
    // checks keep their height.
    bool IsText() const { return IsWide() || item->kind == Kind::Text; }
};

// Edit fields want both characters at the end of a line.
std::u16string FieldText(const std::u16string& text) {
    std::u16string lines;
    for (const char16_t unit : text) {
        // A carriage return is added only where none stands already, so "a\nb" becomes "a\r\nb"
        // and "a\r\nb" stays as it is.
        if (unit == u'\n' && !lines.ends_with(u'\r')) lines += u'\r';
        lines += unit;
    }
    return lines;
}

// Without a visible window to go by, the topmost window's place decides. The constructor and
// CenteredOver both ask here, so the size limit and the final place refer to the same monitor.
PixelRect MonitorOf(Window over) {
    Screen& screen = Screen::Get();
    return screen.MonitorAt(over.IsVisible() ? over.TopLevel().ScreenRect() : screen.TopmostPlace());
}

class Layout {
public:
    Layout(Window window, const DialogContent& wanted, Window centerOn)
        : dialog(window), content(wanted), over(centerOn) {
        // The font must be selected before the metrics are read, as line, margin and gap follow
        // from its height. With a line of 16 and Scaled(2) being 2, margin is 18 and gap is 10.
        canvas.Select(dialog.Font());
        line = canvas.Metrics().height;
        margin = line + theme::Scaled(2);
        gap = line * 2 / 3;
        const PixelRect monitor = MonitorOf(over);
        room = {monitor.Width() - 2 * margin - theme::Scaled(8),
                (monitor.Height() - theme::CaptionHeight()) * 4 / 5};  // more would hide all that it is about
    }

    void Make() {
        SizeButtons();
        SizeRows();
        int32_t height = Height();
        // Each round makes one text lower than it was, so the loop ends either when the dialog
        // fits or when all texts are at their least. In the second case the dialog stays higher
        // than room.
        while (height > room.height && ShrinkHighest(height - room.height))
            height = Height();

        int32_t y = margin;
        for (const std::vector<Sized>& row : rows) {
            PlaceRow(row, y);
            y += HeightOf(row) + gap;
        }
        // This half line, the button height and three quarters of a margin below are also what
        // Height adds up; a change here needs the same change there.
        PlaceButtons(y + line / 2);
        const Size client{width + 2 * margin, height};
        const Size outer = OuterSize(client, dialog.Style(), dialog.ExStyle());
        dialog.Place(PixelRect::Of(CenteredOver(over, outer), outer));
    }

private:
    // The rectangle carries the width to wrap at into DrawText and brings the text's extent back.
    Size Measure(const std::u16string& text, int32_t at, uint32_t more = 0) {
        PixelRect area{0, 0, at, 0};
        canvas.DrawText(text, area, draw_text::Measure | draw_text::WordBreak | more);
        return area.Extent();
    }
    static int32_t FieldMargin() { return theme::Scaled(8) + 2 * theme::FieldFrame(); }
    int32_t PageHeight(int32_t lines) const { return lines * line + 2 * theme::FieldFrame() + 2; }
    int32_t ButtonHeight() const { return line + theme::Scaled(14); }
    int32_t WidthOf(const std::vector<Sized>& row) const {
        // The size is unsigned, so an empty row must not reach the subtraction. Three items of 50
        // with a gap of 10 make 170.
        int32_t sum = row.empty() ? 0 : static_cast<int32_t>(row.size() - 1) * gap;
        for (const Sized& each : row)
            sum += each.size.width;
        return sum;
    }
    static int32_t HeightOf(const std::vector<Sized>& row) {
        int32_t highest = 0;
        for (const Sized& each : row)
            highest = std::max(highest, each.size.height);
        return highest;
    }
    int32_t Height() const {
        int32_t sum = margin + line / 2 + ButtonHeight() + margin * 3 / 4;
        for (const std::vector<Sized>& row : rows)
            sum += HeightOf(row) + gap;
        return sum;
    }

    // Must run before SizeRows, which starts from the width set here. Without buttons the width is
    // 0 and the division below is not reached, as there is nothing to loop over.
    void SizeButtons() {
        for (const DialogButton& button : content.buttons) {
            const int32_t caption = Measure(button.caption, room.width).width + theme::Scaled(24);
            buttonWidths.push_back(std::max(caption, content.buttonWidth));
        }
        const auto count = static_cast<int32_t>(buttonWidths.size());
        const int32_t widest = count ? *std::max_element(buttonWidths.begin(), buttonWidths.end()) : 0;
        const int32_t free = room.width - (count - 1) * gap;
        // Equal widths are used if they fit, else the buttons' own, else all are capped. With a
        // gap of 10 and captions of 80, 100 and 120, a room of 400 leaves 380 and all get 120; a
        // room of 350 leaves 330, too little for 360 but enough for 300, so each keeps its own.
        if (!content.hasOwnWidths && count * widest <= free) {
            std::fill(buttonWidths.begin(), buttonWidths.end(), widest);
        } else if (Sum(buttonWidths) > free) {
            for (int32_t& each : buttonWidths)
                each = std::min(each, free / count);
        }
        width = Sum(buttonWidths) + std::max(0, count - 1) * gap;
    }
    static int32_t Sum(const std::vector<int32_t>& values) { return std::accumulate(values.begin(), values.end(), 0); }

    // First what has a width of its own, then the texts that wrap beside it, then what takes all that there is.
    void SizeRows() {
        for (const std::vector<DialogItem>& items : content.rows) {
            std::vector<Sized>& row = rows.emplace_back();
            for (const DialogItem& item : items)
                row.push_back({&item, OwnSize(item)});
            width = std::max(width, WidthOf(row));
        }
        // Fixed here for all texts, so that a row that turns out wider later does not change where
        // others wrap.
        const int32_t wrapsAt = std::min(std::max(width, content.textWidth), room.width);
        for (std::vector<Sized>& row : rows) {
            // Taken before the loop gives texts their size. With a picture of 32 and a gap of 10
            // it is 42, so in a room of 600 the text may take 558, or wrapsAt if that is less.
            const int32_t beside = WidthOf(row);
            for (Sized& each : row) {
                // The measurement must treat marked letters as the control will, or the text could
                // need more space than it gets.
                const uint32_t marks = each.item->style & static_text::NoPrefix ? draw_text::NoPrefix : 0;
                if (each.item->kind == Kind::Text)
                    each.size = Measure(each.item->text, std::clamp(room.width - beside, 1, wrapsAt), marks);
            }
            width = std::max(width, WidthOf(row));
        }
        // The caption may widen the dialog, but not beyond wrapsAt. The addition leaves space
        // beside the text in the title bar.
        const int32_t title = canvas.TextExtent(dialog.Text()).width + theme::Scaled(90);
        width = std::max(width, std::min(title, wrapsAt));
        for (std::vector<Sized>& row : rows) {
            for (Sized& each : row) {
                if (!each.IsWide()) continue;
                // After the first wide item this changes nothing more, so all pages and notes get
                // the same width.
                width = std::max(width, wrapsAt);
                const bool isPage = each.item->kind == Kind::Page;
                const int32_t needed =
                    isPage ? Measure(each.item->text, width - FieldMargin(), draw_text::NoPrefix).height / line : 0;
                each.scrolls = !isPage || needed > MostPageLines;
                each.size = {width, PageHeight(!isPage ? NotesLines : std::min(needed, MostPageLines))};
            }
        }
    }

    Size OwnSize(const DialogItem& item) {
        switch (item.kind) {
            case Kind::Picture: return IconSize(item.picture);
            // The cap leaves a third of the room for what stands beside the field, such as its
            // label.
            case Kind::Field: return {std::min(item.width, room.width * 2 / 3), line + FieldMargin()};
            case Kind::Check: {
                const int32_t box = theme::Scaled(26);
                const Size text = Measure(item.text, room.width - box);
                return {text.width + box + theme::FieldFrame(), text.height + theme::Scaled(4)};
            }
            default: return {};
        }
    }

    // False when no text can give way any more.
    bool ShrinkHighest(int32_t excess) {
        Sized* highest = nullptr;
        for (std::vector<Sized>& row : rows) {
            for (Sized& each : row) {
                if (each.IsText() && (!highest || each.size.height > highest->size.height)) highest = &each;
            }
        }
        if (!highest || highest->size.height <= PageHeight(LeastLines)) return false;
        // The target is what remains after the excess, less the frame, rounded down to whole
        // lines. With a line of 16, a frame of 4, a height of 400 and an excess of 90, wanted is
        // 306, which gives 19 lines and a height of 308.
        const int32_t wanted = highest->size.height - excess - PageHeight(0);
        highest->size.height = PageHeight(std::max(LeastLines, wanted / line));
        // PlaceItem makes a read-only edit control of a Text marked like this, because a static
        // one could not scroll.
        highest->scrolls = true;
        return true;
    }

    Window Add(const char* className, const std::u16string& text, uint32_t style, int32_t id, const PixelRect& place) {
        const Window control = CreateWindow({.className = className,
                                             .title = text,
                                             .style = style | style::Child | style::Visible,
                                             .x = place.left,
                                             .y = place.top,
                                             .width = place.Width(),
                                             .height = place.Height(),
                                             .parent = dialog,
                                             .id = id});
        control.Send(message::SetFont, dialog.Font().number);
        return control;
    }

    void PlaceRow(const std::vector<Sized>& row, int32_t top) {
        int32_t x = margin + (content.isCentered ? (width - WidthOf(row)) / 2 : 0);
        const int32_t height = HeightOf(row);
        for (const Sized& each : row) {
            const bool isPicture = each.item->kind == Kind::Picture;
            // Pictures stay at the top of the row; the others are centred on its height, so a
            // label of 16 beside a field of 24 starts 4 lower.
            const Point corner{x, top + (isPicture ? 0 : (height - each.size.height) / 2)};
            PlaceItem(each, PixelRect::Of(corner, each.size));
            x += each.size.width + gap;
        }
    }

    void PlaceItem(const Sized& sized, const PixelRect& place) {
        const DialogItem& item = *sized.item;
        constexpr uint32_t Lines = edit::MultiLine | edit::AutoVScroll;
        constexpr uint32_t Scrolling = Lines | style::VScroll | style::Border | style::TabStop;
        Window control;
        switch (item.kind) {
            case Kind::Picture:
                control = Add(static_text::Class, {}, static_text::Icon | item.style, item.id, place);
                control.Send(static_text::SetIcon, item.picture.number);
                return;
            case Kind::Check:
                Add(button::Class, item.text, button::AutoCheckBox | button::MultiLine | style::TabStop | item.style,
                    item.id, place);
                return;
            case Kind::Text:
                if (!sized.scrolls) {
                    Add(static_text::Class, item.text, item.style, item.id, place);
                    return;
                }
                [[fallthrough]];
            case Kind::Page:
                // item.style is left out here, since a Text that falls through carries bits meant
                // for a static control. Without scrolling the control has neither border nor tab
                // stop and looks like plain text.
                Add(edit::Class, FieldText(item.text), (sized.scrolls ? Scrolling : Lines) | edit::ReadOnly, item.id,
                    place);
                return;
            case Kind::Notes:
                control = Add(edit::Class, FieldText(item.text), Scrolling | edit::WantReturn, item.id, place);
                break;
            case Kind::Field:
                control = Add(edit::Class, item.text, edit::AutoHScroll | style::Border | style::TabStop | item.style,
                              item.id, place);
                break;
        }
        // Just Notes and Field get this far. The first of them takes the focus and has its whole
        // text selected; later ones find focus set and leave it alone.
        if (dialog.Holds(focus)) return;
        focus = control;
        control.Focus();
        control.Send(edit::SetSelection, 0, -1);
    }

    void PlaceButtons(int32_t top) {
        const auto count = static_cast<int32_t>(buttonWidths.size());
        const int32_t free = width - Sum(buttonWidths);
        // The free space, margins included, is shared evenly before, between and after the
        // buttons. For a width of 400, a margin of 18 and two buttons of 100 it is 236 / 3 = 78,
        // so they start at 78 and 256.
        int32_t between = (free + 2 * margin) / (count + 1);
        int32_t x = between;
        // Too tight for that: the outer buttons move to the margins and the rest is shared between
        // them. Three buttons of 120 in a width of 380 leave 20, so they start at 18, 148 and 278.
        if (between < margin) {
            between = free / std::max(1, count - 1);
            x = margin;
        }
        for (size_t i = 0; i < content.buttons.size(); ++i) {
            const auto& [id, caption, isEnabled] = content.buttons[i];
            const bool isDefault = i == content.defaultButton;
            const uint32_t style = (isDefault ? button::DefaultPush : button::Push) | (isEnabled ? 0 : style::Disabled);
            const Window control = Add(button::Class, caption, style | style::TabStop, id,
                                       PixelRect::Of({x, top}, {buttonWidths[i], ButtonHeight()}));
            if (isDefault) dialog.Send(dialog_message::SetDefaultId, static_cast<uintptr_t>(id));
            // The rows are placed before the buttons, so focus is already set here if the dialog
            // has something to write in. A defaultButton beyond the list gives no button this
            // role.
            if (isDefault && !focus) control.Focus();
            x += buttonWidths[i] + between;
        }
    }

    const Window dialog;
    const DialogContent& content;
    const Window over;
    Canvas canvas;
    int32_t line = 0;  // its height
    int32_t margin = 0;
    int32_t gap = 0;
    Size room;
    int32_t width = 0;  // between the margins
    std::vector<std::vector<Sized>> rows;
    std::vector<int32_t> buttonWidths;
    Window focus;
};

}  // namespace

void FillDialog(Window dialog, const DialogContent& content, Window over) {
    Layout(dialog, content, over).Make();
}

Point CenteredOver(Window over, Size size) {
    const PixelRect monitor = MonitorOf(over);
    const PixelRect around = over.IsVisible() ? over.TopLevel().ScreenRect() : monitor;
    const int32_t top = monitor.top + theme::CaptionHeight();
    const Point middle{around.left + (around.Width() - size.width) / 2,
                       around.top + (around.Height() - size.height) / 2};
    // The inner max keeps the upper limit from falling below the lower one, which std::clamp does
    // not allow. A window wider than the monitor thus starts at its left edge, and one that is too
    // high keeps its title in sight.
    return {std::clamp(middle.x, monitor.left, std::max(monitor.left, monitor.right - size.width)),
            std::clamp(middle.y, top, std::max(top, monitor.bottom - size.height))};
}

bool CanShowDialogs() {
    // The stock font is permanent and DeleteObject refuses it, so the lookup needs no test for
    // null.
    return Screen::Get().IsOpen() && FindObject<FontObject>(Stock(StockObject::DialogFont))->CanWrite();
}

}  // namespace platform
