#include "platform/win/MessageBox.h"

#include <cstdio>
#include <mutex>
#include <utility>

#include "platform/CodePage.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr int32_t IconId = 20;
constexpr int32_t TextId = 0xFFFF;

struct BoxButton {
    BoxAnswer answer;
    const char16_t* text;
};

struct ButtonSet {
    BoxButton buttons[3];
    size_t count;
    BoxAnswer onClose;  // Esc and the close button; None: they do nothing
};

constexpr ButtonSet ButtonSets[] = {
    {{{BoxAnswer::Ok, u"OK"}}, 1, BoxAnswer::Ok},
    {{{BoxAnswer::Ok, u"OK"}, {BoxAnswer::Cancel, u"Cancel"}}, 2, BoxAnswer::Cancel},
    {{{BoxAnswer::Abort, u"&Abort"}, {BoxAnswer::Retry, u"&Retry"}, {BoxAnswer::Ignore, u"&Ignore"}},
     3,
     BoxAnswer::None}};

struct Box {
    std::u16string text;
    std::u16string caption;
    const ButtonSet* set;
    size_t defaultButton;
    DrawHandle icon;
};

const ButtonSet& SetOf(uint32_t flags) {
    const uint32_t index = flags & message_box::ButtonMask;
    return ButtonSets[index < std::size(ButtonSets) ? index : 0];
}

DrawHandle IconOf(uint32_t flags) {
    switch (flags & message_box::IconMask) {
        case message_box::IconError: return GetSystemIcon(SystemIcon::Error);
        case message_box::IconQuestion: return GetSystemIcon(SystemIcon::Question);
        case message_box::IconWarning: return GetSystemIcon(SystemIcon::Warning);
        case message_box::IconInformation: return GetSystemIcon(SystemIcon::Information);
        default: return {};
    }
}

Window Add(Window box, const char* className, const std::u16string& text, uint32_t style, int32_t id,
           const PixelRect& place) {
    const Window control = CreateWindow({.className = className,
                                         .title = text,
                                         .style = style | style::Child | style::Visible,
                                         .x = place.left,
                                         .y = place.top,
                                         .width = place.Width(),
                                         .height = place.Height(),
                                         .parent = box,
                                         .id = id});
    control.Send(message::SetFont, Stock(StockObject::DialogFont).number);
    return control;
}

// The box is made to fit its text, which wraps at a width that is easy to read.
void LayOut(Window window, const Box& box) {
    const int32_t margin = theme::Scaled(18);
    const int32_t gap = theme::Scaled(8);
    const DisplayMetrics& metrics = GetDisplayMetrics();
    const Size screen = metrics.screen;
    const int32_t iconWidth = box.icon ? IconSize(box.icon).width + margin : 0;

    Canvas canvas;
    canvas.Select(Stock(StockObject::DialogFont));
    PixelRect text{0, 0, std::min(theme::Scaled(420), screen.width - 4 * margin - iconWidth), 0};
    canvas.DrawText(box.text, text, draw_text::Measure | draw_text::WordBreak | draw_text::NoPrefix);
    // What is too much for the screen scrolls, so that the buttons stay in sight.
    const int32_t mostHeight = screen.height * 2 / 3;
    const bool scrolls = text.Height() > mostHeight;
    if (scrolls) text = PixelRect::Of({}, {text.right + metrics.scrollBarWidth + theme::Scaled(12), mostHeight});
    const Size button{theme::Scaled(88), canvas.Metrics().height + theme::Scaled(14)};
    const auto count = static_cast<int32_t>(box.set->count);
    const int32_t buttonsWidth = count * button.width + (count - 1) * gap;
    const int32_t bodyHeight = std::max(text.Height(), box.icon ? IconSize(box.icon).height : 0);
    const int32_t captionWidth = canvas.TextExtent(box.caption).width + theme::Scaled(90);
    const int32_t width = std::max({iconWidth + text.Width(), buttonsWidth, captionWidth - 2 * margin}) + 2 * margin;
    const int32_t buttonTop = margin + bodyHeight + margin;
    const int32_t height = buttonTop + button.height + theme::Scaled(14);

    if (box.icon) {
        const Window icon =
            Add(window, static_text::Class, u"", static_text::Icon, IconId, PixelRect::Of({margin, margin}, {1, 1}));
        icon.Send(static_text::SetIcon, box.icon.number);
    }
    const Point textCorner{margin + iconWidth, margin + (bodyHeight - text.Height()) / 2};
    const PixelRect textPlace = PixelRect::Of(textCorner, {text.Width() + 2, text.Height()});
    if (scrolls) {
        constexpr uint32_t Field = edit::MultiLine | edit::ReadOnly | style::VScroll | style::Border | style::TabStop;
        Add(window, edit::Class, box.text, Field, TextId, textPlace);
    } else {
        Add(window, static_text::Class, box.text, static_text::NoPrefix, TextId, textPlace);
    }
    int32_t x = width - margin - buttonsWidth;
    for (size_t i = 0; i < box.set->count; ++i) {
        const BoxButton& entry = box.set->buttons[i];
        const uint32_t kind = i == box.defaultButton ? button::DefaultPush : button::Push;
        const Window control = Add(window, button::Class, entry.text, kind | style::TabStop,
                                   static_cast<int32_t>(entry.answer), PixelRect::Of({x, buttonTop}, button));
        if (i == box.defaultButton) {
            window.Send(dialog_message::SetDefaultId, static_cast<uintptr_t>(entry.answer));
            control.Focus();
        }
        x += button.width + gap;
    }
    const PixelRect before = window.ScreenRect();
    const Point middle{(before.left + before.right) / 2, (before.top + before.bottom) / 2};
    const Point corner{std::clamp(middle.x - width / 2, 0, std::max(0, screen.width - width)),
                       std::clamp(middle.y - height / 2, 0, std::max(0, screen.height - height))};
    window.Place(PixelRect::Of(corner, {width, height}));
}

intptr_t BoxProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    constexpr const char* Property = "box";
    if (message == message::InitDialog) window.SetProperty(Property, static_cast<uintptr_t>(lParam));
    const auto* const box = reinterpret_cast<const Box*>(window.Property(Property));
    if (!box) return 0;
    switch (message) {
        case message::InitDialog: LayOut(window, *box); return 0;
        case message::Command: {
            const auto id = static_cast<BoxAnswer>(LowWord(wParam));
            const auto isButton = [&](const BoxButton& entry) { return entry.answer == id; };
            const bool answers = std::any_of(box->set->buttons, box->set->buttons + box->set->count, isButton);
            const BoxAnswer answer = answers ? id : id == BoxAnswer::Cancel ? box->set->onClose : BoxAnswer::None;
            if (answer != BoxAnswer::None) EndDialog(window, static_cast<intptr_t>(answer));
            return 1;
        }
        case message::Copy:
            // The user sees at the next paste when the clipboard could not be had.
            static_cast<void>(SetClipboardText(box->caption + u"\r\n\r\n" + box->text));
            return 1;
        default: return 0;
    }
}

struct Answering {
    std::mutex mutex;
    BoxAnswerer answerer;
};

Answering& Answers() {
    static Answering* const answering = new Answering;
    return *answering;
}

}  // namespace

BoxAnswerer SetBoxAnswerer(BoxAnswerer answerer) {
    const std::lock_guard lock(Answers().mutex);
    return std::exchange(Answers().answerer, std::move(answerer));
}

BoxAnswer ShowMessageBox(std::u16string_view text, std::u16string_view caption, uint32_t flags, Window owner) {
    BoxAnswerer answerer;
    {
        const std::lock_guard lock(Answers().mutex);
        answerer = Answers().answerer;
    }
    if (answerer) {
        const BoxAnswer answer = answerer(text, caption, flags);
        if (answer != BoxAnswer::None) return answer;
    }
    Box box{std::u16string(text), std::u16string(caption), &SetOf(flags), 0, IconOf(flags)};
    if (flags & message_box::SecondButton) box.defaultButton = 1;
    if (flags & message_box::ThirdButton) box.defaultButton = 2;
    box.defaultButton = std::min(box.defaultButton, box.set->count - 1);
    DialogTemplate frame{.style = style::Popup | style::Caption | style::SystemMenu | dialog_style::ModalFrame,
                         .exStyle = flags & message_box::TopMost ? ex_style::TopMost : 0,
                         .place = {0, 0, 200, 80},
                         .title = box.caption};
    const intptr_t answer = RunDialog(frame, owner, BoxProc, reinterpret_cast<intptr_t>(&box));
    if (answer > 0) return static_cast<BoxAnswer>(answer);
    std::fprintf(stderr, "%s: %s\n", ToUtf8(caption).c_str(), ToUtf8(text).c_str());
    return BoxAnswer::None;
}

}  // namespace platform
