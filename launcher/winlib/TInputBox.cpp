#include "launcher/winlib/TInputBox.h"

#include <algorithm>

#include "launcher/winlib/Helpers.h"
#include "platform/CodePage.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"

namespace launcher {

using platform::PixelRect;
using platform::Point;
using platform::Size;
using platform::Window;
namespace edit = platform::edit;
namespace message = platform::message;
namespace style = platform::style;

namespace {

constexpr int32_t MessageId = 101;
constexpr int32_t LabelId = 102;
constexpr int32_t EditId = 103;
constexpr int32_t CheckId = 104;
constexpr const char* InfoProperty = "~~INFO";

constexpr uint32_t BoxStyle = 0x90C00084;
const platform::DialogTemplate Frame{.style = BoxStyle, .place = {0, 0, 100, 100}};

struct Layout {
    Window box;
    TInputBox& info;
    platform::Canvas measure;
    Size unit;  // of a "W"

    Layout(Window window, TInputBox& input) : box(window), info(input) {
        measure.Select(box.Font());
        unit = measure.TextExtent(u"W");
    }

    Size ExtentOf(Window control) {
        PixelRect rect;
        measure.DrawText(control.Text(), rect, platform::draw_text::Measure | platform::draw_text::SingleLine);
        return rect.Extent();
    }

    Size MessageSize() {
        constexpr int32_t LeastWidth = 30;  // units
        PixelRect rect{0, 0, info.layout & TInputBox::NarrowMessage ? unit.width : LeastWidth * unit.width, 0};
        measure.DrawText(box.Item(MessageId).Text(), rect,
                         platform::draw_text::Measure | platform::draw_text::WordBreak);
        return rect.Extent();
    }

    int32_t EditWidth() {
        int32_t width = measure.TextExtent(u"String used to find editbox size.").width;
        if (!(info.layout & TInputBox::ShortEdit)) width *= 2;
        if (info.layout & TInputBox::WideEdit) return width;
        const auto size = static_cast<int32_t>(std::min<size_t>(info.textSize, 10000));
        return std::min(width, unit.width * std::max(1, size + size / 10 - 1));
    }

    std::vector<Size> ButtonSizes() {
        std::vector<Size> sizes;
        Size largest;
        for (const TInputBox::Button& button : info.buttons) {
            Size size = ExtentOf(box.Item(button.id));
            size = {size.width + unit.width, size.height + 7};
            if (!(info.layout & TInputBox::SmallButtons)) {
                size = {std::max(size.width, 8 * unit.width), std::max(size.height, unit.height)};
            }
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
            sizes.push_back(size);
        }
        for (Size& size : sizes) {
            if (!(info.layout & TInputBox::OwnButtonWidths)) size.width = largest.width;
        }
        return sizes;
    }

    // From the top: message, label and field, check box, buttons; half a line between them.
    void Place() {
        const int32_t gap = unit.height / 2;
        const bool hasEdit = info.textSize > 0;
        const bool hasCheck = !info.checkText.empty();
        const Size text = MessageSize();
        const int32_t labelWidth = info.label.empty() ? 0 : ExtentOf(box.Item(LabelId)).width + unit.width;
        const int32_t editWidth = hasEdit ? EditWidth() : 0;
        const int32_t editHeight = unit.height + 8;
        const int32_t checkWidth = hasCheck ? ExtentOf(box.Item(CheckId)).width + 3 * unit.width : 0;
        const std::vector<Size> buttons = ButtonSizes();
        int32_t buttonsWidth = 0;
        for (const Size& size : buttons)
            buttonsWidth += size.width + unit.width;

        const int32_t inner = std::max({text.width, labelWidth + editWidth, checkWidth, buttonsWidth});
        const int32_t width = inner + 2 * unit.width;
        int32_t y = gap;
        const auto put = [&](int32_t id, int32_t x, Size size) { box.Item(id).Place(PixelRect::Of({x, y}, size)); };
        put(MessageId, (width - text.width) / 2, text);
        y += text.height + gap;
        if (hasEdit || labelWidth > 0) {
            const int32_t x = (width - labelWidth - editWidth) / 2;
            put(EditId, x + labelWidth, {editWidth, editHeight});
            y += 4;  // the label stands on the field's line
            put(LabelId, x, {labelWidth, unit.height});
            y += editHeight - 4 + gap;
        }
        if (hasCheck) {
            put(CheckId, (width - checkWidth) / 2, {checkWidth, unit.height + 4});
            y += unit.height + 4 + gap;
        }
        int32_t highest = 0;
        int32_t used = 0;
        for (const Size& size : buttons)
            used += size.width;
        const int32_t between = (width - used) / static_cast<int32_t>(buttons.size() + 1);
        int32_t x = between;
        for (size_t i = 0; i < buttons.size(); ++i) {
            put(info.buttons[i].id, x, buttons[i]);
            x += buttons[i].width + between;
            highest = std::max(highest, buttons[i].height);
        }
        PlaceBox({width, y + highest + gap});
    }

    void PlaceBox(Size client) {
        const Size size = platform::OuterSize(client, box.Style(), box.ExStyle());
        const PixelRect desktop = DesktopRect();
        const bool onDesktop = (info.layout & TInputBox::OnDesktop) || !info.centerOn.Exists();
        const PixelRect around = onDesktop ? desktop : info.centerOn.ScreenRect();
        const Point middle{around.left + (around.Width() - size.width) / 2,
                           around.top + (around.Height() - size.height) / 2};
        box.Place(PixelRect::Of(
            {std::min(middle.x, desktop.right - size.width), std::min(middle.y, desktop.bottom - size.height)}, size));
    }
};

void AddControl(Window box, const char* className, int32_t id, const std::string& text, uint32_t kind, bool isShown) {
    const bool hasEdge = id == EditId;
    const Window control = platform::CreateWindow({.className = className,
                                                   .title = platform::Widen(text),
                                                   .style = style::Child | kind | (isShown ? style::Visible : 0),
                                                   .exStyle = hasEdge ? platform::ex_style::ClientEdge : 0,
                                                   .parent = box,
                                                   .id = id});
    control.Send(message::SetFont, box.Font().number);
}

void MakeControls(Window box, const TInputBox& info) {
    using namespace platform;
    AddControl(box, static_text::Class, MessageId, info.message, static_text::Center, !info.message.empty());
    AddControl(box, static_text::Class, LabelId, info.label, 0, !info.label.empty());
    AddControl(box, edit::Class, EditId, info.text, style::TabStop | edit::AutoHScroll, info.textSize > 0);
    box.Item(EditId).Send(edit::LimitText, std::max<size_t>(info.textSize, 2) - 1);
    AddControl(box, button::Class, CheckId, info.checkText, style::TabStop | button::AutoCheckBox,
               !info.checkText.empty());
    box.Item(CheckId).Send(button::SetCheck, info.isChecked);
    for (const TInputBox::Button& entry : info.buttons) {
        const bool isFirst = &entry == &info.buttons.front();
        AddControl(box, button::Class, entry.id, entry.text,
                   style::TabStop | (isFirst ? button::DefaultPush : button::Push), true);
        if (isFirst) box.Send(dialog_message::SetDefaultId, static_cast<uintptr_t>(entry.id));
    }
}

intptr_t BoxProc(Window box, uint32_t number, uintptr_t wParam, intptr_t lParam) {
    if (number == message::InitDialog) {
        auto& info = *reinterpret_cast<TInputBox*>(lParam);
        box.SetText(platform::Widen(info.title));
        MakeControls(box, info);
        box.SetProperty(InfoProperty, static_cast<uintptr_t>(lParam));
        Layout(box, info).Place();
        box.Send(message::NextDialogControl, platform::NextTabItem(box, {}).Number(), 1);  // with its text selected
        return 0;
    }
    auto* const info = reinterpret_cast<TInputBox*>(box.Property(InfoProperty));
    const auto id = static_cast<int32_t>(platform::LowWord(wParam));
    // Only a button or Esc ends the box; the field tells of each letter.
    constexpr int32_t EscId = 2;
    const auto isThis = [&](const TInputBox::Button& entry) { return entry.id == id; };
    const bool ends = info && (id == EscId || std::any_of(info->buttons.begin(), info->buttons.end(), isThis));
    if (number != message::Command || !ends || platform::HighWord(wParam) != platform::button::Clicked) return 0;
    if (info->textSize > 0) info->text = platform::Narrow(box.Item(EditId).Text());
    info->isChecked = box.Item(CheckId).Send(platform::button::GetCheck) != 0;
    platform::EndDialog(box, id);
    return 1;
}

}  // namespace

int32_t TInputBox::Run(Window owner) {
    if (buttons.empty()) buttons.push_back({1, "&Ok"});
    return static_cast<int32_t>(
        std::max<intptr_t>(0, platform::RunDialog(Frame, owner, BoxProc, reinterpret_cast<intptr_t>(this))));
}

}  // namespace launcher
