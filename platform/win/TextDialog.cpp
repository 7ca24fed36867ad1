#include "platform/win/TextDialog.h"

#include <algorithm>

#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/Display.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr int32_t LabelId = 0xFFFF;
constexpr uintptr_t TimeoutTimer = 1;

// Edit fields want both characters at the end of a line.
std::u16string FieldText(const std::u16string& text) {
    std::u16string lines;
    for (const char16_t unit : text) {
        if (unit == u'\n') lines += u'\r';
        lines += unit;
    }
    return lines;
}

class Layout {
public:
    Layout(Window window, const TextDialog& dialog) : window(window), dialog(dialog) {
        canvas.Select(Stock(StockObject::DialogFont));
        letter = canvas.TextExtent(u"W");
        buttonSize.height = letter.height + theme::Scaled(10);
        for (const auto& [id, caption, isEnabled] : dialog.buttons)
            buttonSize.width = std::max(buttonSize.width, canvas.TextExtent(caption).width + theme::Scaled(20));
        constexpr int32_t Letters = 60;
        const Size screen = GetDisplayMetrics().screen;
        width = std::clamp(Letters * letter.width, RowWidth(), std::max(RowWidth(), screen.width - 2 * Margin()));
    }

    void Make() {
        int32_t y = letter.height;
        if (!dialog.label.empty()) {
            const int32_t height = Measure(dialog.label, width);
            Add(static_text::Class, dialog.label, static_text::NoPrefix, LabelId, {0, y, width, y + height});
            y += height + letter.height / 2;
        }
        y = MakeField(y) + letter.height;
        MakeButtons(y);
        PlaceDialog({width + 2 * Margin(), y + buttonSize.height + letter.height});
    }

private:
    int32_t Margin() const { return 2 * letter.width; }
    int32_t RowWidth() const { return static_cast<int32_t>(dialog.buttons.size()) * (buttonSize.width + letter.width); }

    int32_t Measure(const std::u16string& text, int32_t lineWidth) {
        PixelRect area{0, 0, lineWidth, 0};
        canvas.DrawText(text, area, draw_text::Measure | draw_text::WordBreak | draw_text::NoPrefix);
        return area.Height();
    }

    // Places count from the left margin.
    Window Add(const char* className, const std::u16string& text, uint32_t style, int32_t id, const PixelRect& place) {
        const Window control = CreateWindow({.className = className,
                                             .title = text,
                                             .style = style | style::Child | style::Visible,
                                             .x = Margin() + place.left,
                                             .y = place.top,
                                             .width = place.Width(),
                                             .height = place.Height(),
                                             .parent = window,
                                             .id = id});
        control.Send(message::SetFont, Stock(StockObject::DialogFont).number);
        return control;
    }

    // Answers its lower end.
    int32_t MakeField(int32_t top) {
        constexpr int32_t MostLines = 20, LinesToWrite = 7;
        const int32_t frame = theme::Scaled(12);
        const int32_t needed = Measure(dialog.text, width - frame);
        const bool scrolls = dialog.isEditable || needed > MostLines * letter.height;
        const int32_t height = !scrolls ? needed : letter.height * (dialog.isEditable ? LinesToWrite : MostLines);
        const PixelRect place{0, top, width, top + height + frame};
        uint32_t style = edit::MultiLine | edit::AutoVScroll;
        if (scrolls) style |= style::Border | style::VScroll | style::TabStop;
        style |= dialog.isEditable ? edit::WantReturn : edit::ReadOnly;
        const Window field = Add(edit::Class, FieldText(dialog.text), style, dialog.textId, place);
        if (dialog.isEditable) field.Focus();
        return place.bottom;
    }

    void MakeButtons(int32_t top) {
        const auto count = static_cast<int32_t>(dialog.buttons.size());
        const int32_t gap = (width - count * buttonSize.width) / (count + 1);
        int32_t x = gap;
        for (const auto& [id, caption, isEnabled] : dialog.buttons) {
            const bool isDefault = id == dialog.buttons.front().id;
            const uint32_t style = (isDefault ? button::DefaultPush : button::Push) | (isEnabled ? 0 : style::Disabled);
            const Window control =
                Add(button::Class, caption, style | style::TabStop, id, PixelRect::Of({x, top}, buttonSize));
            if (isDefault) window.Send(dialog_message::SetDefaultId, static_cast<uintptr_t>(id));
            if (isDefault && !dialog.isEditable) control.Focus();
            x += buttonSize.width + gap;
        }
    }

    void PlaceDialog(Size size) {
        const Size screen = GetDisplayMetrics().screen;
        const Point corner{std::max(0, (screen.width - size.width) / 2),
                           std::max(0, (screen.height - size.height) / 2)};
        window.Place(PixelRect::Of(corner, size));
    }

    const Window window;
    const TextDialog& dialog;
    Canvas canvas;
    Size letter;
    Size buttonSize;
    int32_t width;
};

intptr_t TextDialogProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    constexpr const char* Property = "text dialog";
    if (message == message::InitDialog) window.SetProperty(Property, static_cast<uintptr_t>(lParam));
    const auto* const dialog = reinterpret_cast<const TextDialog*>(window.Property(Property));
    if (!dialog) return 0;
    switch (message) {
        case message::InitDialog:
            Layout(window, *dialog).Make();
            if (dialog->timeout) window.SetTimer(TimeoutTimer, dialog->timeout);
            return 0;
        case message::Activate:
            // Whoever turns to another window wants to see it.
            if (static_cast<ActivateKind>(LowWord(wParam)) == ActivateKind::Inactive) {
                window.Place({}, place::NoMove | place::NoSize | place::NoActivate, OrderNotTopMost);
            }
            return 0;
        case message::Command:
            if (HighWord(wParam) == button::Clicked) dialog->onCommand(window, LowWord(wParam));
            return 1;
        case message::Timer:
            window.KillTimer(TimeoutTimer);
            dialog->onCommand(window, TextDialog::TimeoutId);
            return 1;
        default: return 0;
    }
}

}  // namespace

intptr_t RunTextDialog(const TextDialog& dialog, Window owner) {
    const DialogTemplate frame{
        .style = style::Popup | style::Caption | style::SystemMenu | style::MinimizeBox | dialog_style::ModalFrame,
        .exStyle = ex_style::TopMost,
        .title = dialog.title};
    return RunDialog(frame, owner, TextDialogProc, reinterpret_cast<intptr_t>(&dialog));
}

}  // namespace platform
