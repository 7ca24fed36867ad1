/*
 * Ties objects to dialog controls and keeps their settings on the object, so that they can be
 * given before there is a window. The picture and progress setters store a value first and send it
 * only if a window exists; SyncFont later sends the stored values again. Messages that the parent
 * reflects back arrive in the OnReflected methods, and a draw request goes on through OnDrawItem
 * to the virtual Draw.
 */
#include "launcher/winlib/TControl.h"

#include "launcher/winlib/TWinApp.h"
#include "platform/win/Keys.h"

namespace launcher {

namespace message = platform::message;
namespace style = platform::style;

TControl::TControl(TWin* parent, int32_t id, TWinApp* app) : TWin(parent, app) {
    params.style = style::Child | style::Visible | style::ClipSiblings;
    params.id = id;
    BindToDialogItem();
}

intptr_t TControl::Create() {
    // The constructor has tried this already, but the dialog may have got its window since then.
    // Only when there is still no control to bind to is a window created.
    if (!BindToDialogItem()) return TWin::Create();
    Setup();
    return 1;
}

void TControl::SetId(int32_t id) {
    params.id = id;
    if (Is(Attached)) hwnd.SetId(id);
}

void TControl::Scroll(int32_t count, bool byPage) {
    namespace key = platform::key;
    // Scrolling is done by sending key presses, so the control moves as it would for the keyboard.
    // A count of -3 without byPage sends Down three times; 0 sends nothing.
    const uint32_t pressed = count < 0 ? (byPage ? key::PageDown : key::Down) : (byPage ? key::PageUp : key::Up);
    for (int32_t i = std::abs(count); i > 0; --i)
        hwnd.Send(message::KeyDown, pressed);
}

void TControl::SyncFont() {
    TWin::SyncFont();
    const platform::DrawHandle kept{hwnd.Property("~~WM_FONT")};  // given before there was an object
    if (kept) params.font = TGdiObject(kept);
}

bool TControl::OnReflectedCtlColor(uint32_t number, TColorRecord& colors) {
    // The base fills the record first, so a colour set on this control replaces the one put there.
    const bool answers = TWin::OnReflectedCtlColor(number, colors);
    if (textColor != platform::NoColor) {
        colors.flags |= TColorRecord::TextColor;
        colors.textColor = textColor;
    }
    return answers;
}

bool TControl::OnReflectedOwnerDraw(uint32_t number, intptr_t data) {
    switch (number) {
        case message::DrawItem: return OnDrawItem(*reinterpret_cast<const platform::DrawItemInfo*>(data));
        case message::MeasureItem: return OnMeasureItem(*reinterpret_cast<platform::MeasureItemInfo*>(data));
        case message::DeleteItem: return OnDeleteItem(*reinterpret_cast<const platform::DeleteItemInfo*>(data));
        case message::CompareItem: return OnCompareItem(data);
        default: return false;
    }
}

bool TControl::OnDrawItem(const platform::DrawItemInfo& info) {
    item = {info.state, info.rect, info.itemId, info.itemData};
    // An itemId of -1 means that there is no item to draw, as in an empty list. The state is then
    // made from the focus and selection bits of the action.
    if (info.itemId == -1) item.state = info.action & (platform::item_state::Focus | platform::item_state::Selected);
    // The canvas belongs to the message. This TDC puts back the colours, modes and objects that
    // Draw changes through it when it goes out of scope.
    TDC dc(*info.canvas, info.rect.Extent());
    dc.SetBkMode(platform::Transparent);
    Draw(dc);
    return true;
}

void TImageControl::ShowImage(platform::ImageKind kind, platform::DrawHandle image) {
    // An empty image sends nothing, so SyncFont can pass both members even if only one was set.
    if (hwnd && image) hwnd.Send(SetImageMessage(), static_cast<uintptr_t>(kind), static_cast<intptr_t>(image.number));
}

void TImageControl::SetBitmap(const TBitmap& wanted) {
    bitmap = wanted;
    ShowImage(platform::ImageKind::Bitmap, bitmap.Handle());
}

void TImageControl::SetIcon(const TIcon& wanted) {
    icon = wanted;
    ShowImage(platform::ImageKind::Icon, icon.Handle());
}

void TImageControl::SyncFont() {
    TControl::SyncFont();
    ShowImage(platform::ImageKind::Bitmap, bitmap.Handle());
    ShowImage(platform::ImageKind::Icon, icon.Handle());
}

TGroupBox::TGroupBox(TWin* parent, int32_t id, TWinApp* app) : TBtn(parent, id, app) {
    params.style |= platform::button::GroupBox;
    params.exStyle |= platform::ex_style::Transparent;
}

void TProgressBar::SyncFont() {
    TControl::SyncFont();
    // The range goes out before the position, which is counted within it.
    SetRange(low, high);
    SetStep(step);
    SetPosition(position);
}

bool TProgressBar::SetRange(uint16_t from, uint16_t to) {
    low = from;
    high = to;
    return !hwnd || hwnd.Send(platform::progress_bar::SetRange, 0, platform::Words(low, high)) != 0;
}

void TProgressBar::SetStep(uint16_t wanted) {
    step = wanted;
    if (hwnd) hwnd.Send(platform::progress_bar::SetStep, step);
}

void TProgressBar::SetPosition(uint16_t wanted) {
    position = wanted;
    if (hwnd) hwnd.Send(platform::progress_bar::SetPosition, position);
}

}  // namespace launcher
