#include "launcher/app/pages/Dialogs.h"

#include "launcher/app/pages/LPhase.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"

namespace launcher {

namespace {

namespace style = platform::style;
namespace button = platform::button;
using platform::ControlTemplate;
using platform::PixelRect;

constexpr uint32_t Shown = style::Visible, Stop = style::Visible | style::TabStop;

// All pages are as large as their place in the window, in the dialog's own units.
constexpr int32_t Width = 184, Height = 252;
constexpr uint32_t PageStyle = style::Child | platform::dialog_style::Control;

ControlTemplate Label(int32_t id, PixelRect place, std::u16string text = {}) {
    return {platform::static_text::Class, id, Shown, place, std::move(text)};
}
ControlTemplate Button(int32_t id, PixelRect place, std::u16string text, uint32_t more = 0) {
    return {button::Class, id, Stop | more, place, std::move(text)};
}
ControlTemplate Field(int32_t id, int32_t top, uint32_t more = 0) {
    return {platform::edit::Class,
            id,
            Stop | style::Border | platform::edit::AutoHScroll | more,
            {0, top, Width, top + 16}};
}
ControlTemplate Heading(std::u16string text) {
    return Label(LPhase::Heading, {0, 0, Width, 18}, std::move(text));
}

void AddPage(platform::Resources& resources, int32_t id, std::vector<ControlTemplate> controls) {
    resources.AddDialog(id, {.style = PageStyle,
                             .exStyle = platform::ex_style::ControlParent,
                             .place = {0, 0, Width, Height},
                             .controls = std::move(controls)});
}

void AddMainWindow(platform::Resources& resources) {
    using namespace main_window;
    constexpr int32_t Margin = 12, Bottom = Margin + Height, NewsWidth = 256, Left = Margin + NewsWidth + 14;
    constexpr int32_t Right = Left + Width, ButtonTop = Bottom + 12, ButtonBottom = ButtonTop + 17;
    const ControlTemplate news{platform::static_text::Class, News, 0, {Margin, Margin, Margin + NewsWidth, Bottom}};
    const ControlTemplate phase{platform::static_text::Class, Phase, 0, {Left, Margin, Right, Bottom}};
    resources.AddDialog(
        Dialog,
        {.style = style::Overlapped & ~(style::ThickFrame | style::MaximizeBox),
         .place = {0, 0, Right + Margin, ButtonBottom + Margin},
         .title = u"Launcher",
         .controls = {news, phase, Button(Support, {Margin, ButtonTop, Margin + 64, ButtonBottom}, u"&Support"),
                      Button(Quit, {Right - 136, ButtonTop, Right - 72, ButtonBottom}, u"&Quit"),
                      Button(Next, {Right - 64, ButtonTop, Right, ButtonBottom}, u"&Next", button::DefaultPush)}});
}

}  // namespace

void AddDialogs(platform::Resources& resources) {
    AddMainWindow(resources);
    constexpr uint32_t List = Stop | platform::combo_box::DropDownList | platform::combo_box::HasStrings;
    {
        using namespace login_page;
        AddPage(resources, Dialog,
                {Heading(u"Welcome"),
                 Label(-1, {0, 30, Width, 40}, u"&User name"),
                 Field(UserName, 41),
                 Label(-1, {0, 65, Width, 75}, u"&Password"),
                 Field(Password, 76, platform::edit::Password),
                 Label(-1, {0, 100, Width, 110}, u"&Continent"),
                 {platform::combo_box::Class, Continents, List, {0, 111, Width, 180}},
                 {platform::combo_box::Class,
                  DataCenters,
                  (List & ~style::Visible) | style::Disabled,
                  {0, 111, Width, 180}},
                 Button(Next, {0, 138, Width, 156}, u"&Log In"),
                 Label(Status, {0, 161, Width, 171}),
                 Button(NewPlayer, {0, 186, Width, 202}, u"I'&m a New Player"),
                 Button(Forgot, {0, 207, Width, 223}, u"I &Forgot My Password"),
                 Button(Maintain, {0, 228, Width, 244}, u"Maintain My &Account")});
    }
    {
        using namespace patch_page;
        AddPage(resources, Dialog,
                {Heading(u"Getting Ready"),
                 {button::Class, Group, Shown | button::GroupBox, {0, 30, Width, 112}},
                 Label(Status, {10, 46, Width - 10, 56}),
                 {platform::progress_bar::Class, Bar, Shown, {10, 62, Width - 10, 72}},
                 Label(-1, {10, 80, 54, 90}, u"Downloaded:"),
                 Label(Downloaded, {56, 80, Width - 10, 90}),
                 Label(-1, {10, 94, 54, 104}, u"Time left:"),
                 Label(TimeLeft, {56, 94, Width - 10, 104})});
    }
    {
        using namespace licence_page;
        AddPage(resources, Dialog,
                {Heading(u"Agreement"),
                 Button(Accept, {0, Height - 12, Width, Height}, u"I accept the a&greement.", button::AutoCheckBox)});
    }
    {
        using namespace select_page;
        AddPage(resources, Dialog,
                {Heading(u"Worlds"), Label(Hint, {0, 24, Width, 34}),
                 Button(Shortcut, {0, Height - 17, Width, Height}, u"Create &Desktop Shortcut")});
    }
}

}  // namespace launcher
