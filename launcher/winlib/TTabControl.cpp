#include "launcher/winlib/TTabControl.h"

namespace launcher {

namespace tab_control = platform::tab_control;

TTabControl::TTabControl(TWin* parent, int32_t id, TWinApp* app) : TControl(parent, id, app) {
    platform::UseListControls();
    params.style |= platform::style::TabStop;
    params.font = TGdiObject(platform::CreateFont(platform::GetSystemFont(platform::SystemFont::Status)), true);
}

void TTabControl::SyncFont() {
    TControl::SyncFont();
    SetImages(images);
    if (extraBytes != tab_control::UsualExtraBytes) hwnd.Send(tab_control::SetExtraBytes, extraBytes);
}

void TTabControl::SetImages(const TGdiObject& list) {
    images = list;
    hwnd.Send(tab_control::SetImages, 0, static_cast<intptr_t>(list.Handle().number));
}

int32_t TTabControl::InsertTab(int32_t index, std::u16string_view text, uintptr_t data, int32_t image) {
    const tab_control::Item item{std::u16string(text), image, data};
    return static_cast<int32_t>(
        hwnd.Send(tab_control::InsertItem, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(&item)));
}

uintptr_t TTabControl::DataOf(int32_t index) const {
    tab_control::Item item;
    hwnd.Send(tab_control::GetItem, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(&item));
    return item.data;
}

platform::PixelRect TTabControl::PageRect() const {
    platform::PixelRect rect = hwnd.ClientRect();
    hwnd.Send(tab_control::AdjustRect, 0, reinterpret_cast<intptr_t>(&rect));
    return rect + hwnd.PlaceRect().Corner();
}

}  // namespace launcher
