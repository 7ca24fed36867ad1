#include "launcher/winlib/TInputBox.h"

#include <algorithm>

#include "platform/CodePage.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/DialogContent.h"

namespace launcher {

using platform::DrawHandle;
using platform::Widen;
using platform::Window;
namespace message = platform::message;

namespace {

constexpr int32_t MessageId = 101;
constexpr int32_t LabelId = 102;
constexpr int32_t EditId = 103;
constexpr int32_t CheckId = 104;
constexpr const char* InfoProperty = "~~INFO";

constexpr uint32_t BoxStyle = 0x90C00084;
const platform::DialogTemplate Frame{.style = BoxStyle, .place = {0, 0, 100, 100}};

int32_t EditWidth(const TInputBox& box, const platform::Canvas& measure) {
    int32_t width = measure.TextExtent(u"String used to find editbox size.").width;
    if (!(box.layout & TInputBox::ShortEdit)) width *= 2;
    if (box.layout & TInputBox::WideEdit) return width;
    const auto size = static_cast<int32_t>(std::min<size_t>(box.textSize, 10000));
    return std::min(width, measure.TextExtent(u"W").width * std::max(1, size + size / 10 - 1));
}

// From the top: message, label and field, check box, buttons.
platform::DialogContent ContentOf(const TInputBox& box, DrawHandle font) {
    using Kind = platform::DialogItem::Kind;
    constexpr int32_t LeastMessage = 30, LeastButton = 8;  // letters
    platform::Canvas measure;
    measure.Select(font);
    const int32_t letter = measure.TextExtent(u"W").width;

    platform::DialogContent content{.textWidth = box.layout & TInputBox::NarrowMessage ? 0 : LeastMessage * letter,
                                    .isCentered = true,
                                    .hasOwnWidths = (box.layout & TInputBox::OwnButtonWidths) != 0,
                                    .buttonWidth = box.layout & TInputBox::SmallButtons ? 0 : LeastButton * letter};
    if (!box.message.empty()) {
        content.rows.push_back({{.id = MessageId, .text = Widen(box.message), .style = platform::static_text::Center}});
    }
    std::vector<platform::DialogItem> field;
    if (!box.label.empty()) field.push_back({.id = LabelId, .text = Widen(box.label)});
    if (box.textSize > 0)
        field.push_back({.kind = Kind::Field, .id = EditId, .text = Widen(box.text), .width = EditWidth(box, measure)});
    if (!field.empty()) content.rows.push_back(std::move(field));
    if (!box.checkText.empty())
        content.rows.push_back({{.kind = Kind::Check, .id = CheckId, .text = Widen(box.checkText)}});
    for (const TInputBox::Button& button : box.buttons)
        content.buttons.push_back({button.id, Widen(button.text)});
    return content;
}

intptr_t BoxProc(Window box, uint32_t number, uintptr_t wParam, intptr_t lParam) {
    if (number == message::InitDialog) {
        auto& info = *reinterpret_cast<TInputBox*>(lParam);
        box.SetText(Widen(info.title));
        box.SetProperty(InfoProperty, static_cast<uintptr_t>(lParam));
        const bool isOnDesktop = (info.layout & TInputBox::OnDesktop) || !info.centerOn.Exists();
        platform::FillDialog(box, ContentOf(info, box.Font()), isOnDesktop ? Window{} : info.centerOn);
        box.Item(EditId).Send(platform::edit::LimitText, std::max<size_t>(info.textSize, 2) - 1);
        box.Item(CheckId).Send(platform::button::SetCheck, info.isChecked);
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
    if (const Window check = box.Item(CheckId)) info->isChecked = check.Send(platform::button::GetCheck) != 0;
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
