/*
 * Shows a message beside the sign of its severity, in a box that fits the text. The constructor
 * ties the members to the template's controls by id and fetches the icon; OnSetup then measures
 * text, icon and button and places everything from these sizes. Template and captions are found by
 * the numbers under which AddResources stores them.
 */
#include "launcher/app/LMessageBox.h"

#include <algorithm>

#include "launcher/winlib/Helpers.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Display.h"
#include "platform/win/Theme.h"

namespace launcher {

using platform::PixelRect;
using platform::Point;
using platform::Size;
namespace style = platform::style;
namespace theme = platform::theme;

namespace {

constexpr int32_t BoxTemplate = 143;
constexpr int32_t OkId = 1;
constexpr int32_t SignId = 144;
constexpr int32_t TextId = 146;
constexpr uint16_t FirstCaption = 148;  // of the severities, in their order

// Indexed by Severity, like the captions: Warning is 1 and takes the second sign and text 148 + 1.
// A new severity needs its entry in both, at the same place.
constexpr platform::SystemIcon Signs[] = {platform::SystemIcon::Error, platform::SystemIcon::Warning,
                                          platform::SystemIcon::Information};

}  // namespace

void LMessageBox::AddResources(platform::Resources& resources) {
    // OnSetup replaces these places; of the sizes only the button's is kept, which the layout
    // reads back from the control.
    resources.AddDialog(
        BoxTemplate, {.style = style::Popup | style::Caption | style::SystemMenu | platform::dialog_style::ModalFrame,
                      .place = {0, 0, 200, 80},
                      .title = u"Launcher Message Box",
                      .controls = {{platform::static_text::Class,
                                    SignId,
                                    style::Visible | platform::static_text::OwnerDraw,
                                    {12, 12, 33, 32}},
                                   {platform::static_text::Class,
                                    TextId,
                                    style::Visible | platform::static_text::NoPrefix,
                                    {45, 12, 190, 32},
                                    u"Error Message"},
                                   {platform::button::Class,
                                    OkId,
                                    style::Visible | style::TabStop | platform::button::DefaultPush,
                                    {130, 55, 186, 71},
                                    u"OK"}}});
    resources.AddText(FirstCaption, u"Failure");
    resources.AddText(FirstCaption + 1, u"Warning");
    resources.AddText(FirstCaption + 2, u"Info");
}

LMessageBox::LMessageBox(TWin* parent, Severity severity, std::u16string_view message, int32_t stringId, TWinApp* app)
    : TDlg(parent, BoxTemplate, app),
      stringId(stringId),
      severity(severity),
      text(message),
      ok(this, OkId, app),
      sign(this, SignId, app),
      skin(picture::BoxGround, App().Module()) {
    sign.icon = platform::GetSystemIcon(Signs[static_cast<size_t>(severity)]);
    skin.SetLayout(TBitmapSkin::Layout::Stretched);
    skin.Attach(*this);
}

void LMessageBox::Sign::Draw(TDC& dc) {
    // Drawn from the corner, since OnSetup makes the control exactly as large as the icon.
    dc->DrawIcon({}, icon);
}

// The box is as large as what it says.
void LMessageBox::OnSetup() {
    const std::u16string* const caption = App().Module().Text(FirstCaption + static_cast<uint16_t>(severity));
    // Without a caption text the template's title stays.
    if (caption) SetText(*caption);
    const TIcon icon(App().Module(), picture::LauncherIcon);
    // 1 sets the large icon, 0 the small one.
    for (const uintptr_t size : {1, 0})
        hwnd.Send(platform::message::SetIcon, size, static_cast<intptr_t>(icon.Handle().number));

    const platform::Window words = hwnd.Item(TextId);
    words.SetText(text);
    const PixelRect screen = DesktopRect();
    // Text wraps at 560 scaled units or half the screen, whichever is less: on a screen 1000 wide
    // at normal scale that is 500.
    PixelRect measured{0, 0, std::min(theme::Scaled(560), screen.Width() / 2), 0};
    platform::Canvas measure;
    // Measured in the control's own font and with the same treatment of ampersands, or the lines
    // would break elsewhere than in the control.
    measure.Select(words.Font());
    measure.DrawText(text, measured,
                     platform::draw_text::Measure | platform::draw_text::WordBreak | platform::draw_text::NoPrefix);

    const Size signSize = platform::IconSize(sign.icon);
    const Size button = ok.Hwnd().PlaceRect().Extent();
    const int32_t margin = theme::Scaled(20);
    const int32_t height = std::max(signSize.height, measured.Height());
    const int32_t textLeft = margin + signSize.width + margin;
    // A short text must not push the button out to the left. With margin 20, sign 32 and text 30
    // the text ends at 102, but a button of 84 needs 104, so 104 is the right edge.
    const int32_t right = std::max(textLeft + measured.Width(), margin + button.width);
    // A text lower than the sign is centred beside it: 16 against 32 starts 8 below the margin. A
    // higher one starts at the margin.
    const int32_t textTop = margin + (measured.Height() < signSize.height ? (height - measured.Height()) / 2 : 0);
    const int32_t buttonTop = margin + height + margin;
    sign.Hwnd().Place(PixelRect::Of({margin, margin}, signSize));
    words.Place({textLeft, textTop, right, textTop + measured.Height()});
    ok.Hwnd().Place(PixelRect::Of({right - button.width, buttonTop}, button));

    // The sums so far are for the inside; the window is placed by its outer size.
    const Size outer = ComputeWindowSize(right + margin, buttonTop + button.height + margin);
    const platform::Window owner = hwnd.Parent();
    const PixelRect around = owner ? owner.ScreenRect() : screen;
    // A third of the spare height goes above the box: 300 high over an owner of 600, it starts 100
    // down. A box higher than its owner starts at the owner's top.
    const Point wanted{around.left + (around.Width() - outer.width) / 2,
                       around.top + std::max(0, around.Height() - outer.height) / 3};
    hwnd.Place(platform::MoveIntoSight(PixelRect::Of(wanted, outer)));
}

bool LMessageBox::OnClipboardCommand(uint32_t message) {
    // Another program may hold the clipboard; the user tries again then.
    return message == platform::message::Copy && platform::SetClipboardText(text);
}

}  // namespace launcher
