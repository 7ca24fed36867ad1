#pragma once

#include "launcher/winlib/TControl.h"
#include "platform/win/controls/ListControls.h"

namespace launcher {

// The parent hears of a change of tabs by its OnNotifyDefault, as platform::tab_control::SelectionChanged.
class TTabControl : public TControl {
public:
    TTabControl(TWin* parent, int32_t id, TWinApp* app = nullptr);

    const char* GetClassName() const override { return platform::tab_control::Class; }
    void SyncFont() override;

    void SetImages(const TGdiObject& list);
    // Before the control is made.
    void SetExtraBytes(uint32_t bytes) { extraBytes = bytes; }

    int32_t InsertTab(int32_t index, std::u16string_view text, uintptr_t data = 0,
                      int32_t image = platform::tab_control::Item::NoImage);
    void DeleteAllTabs() { hwnd.Send(platform::tab_control::DeleteAll); }
    int32_t Count() const { return static_cast<int32_t>(hwnd.Send(platform::tab_control::GetCount)); }
    int32_t Selected() const { return static_cast<int32_t>(hwnd.Send(platform::tab_control::GetSelected)); }
    void Select(int32_t index) { hwnd.Send(platform::tab_control::SetSelected, static_cast<uintptr_t>(index)); }
    uintptr_t DataOf(int32_t index) const;  // 0 when there is no such tab
    // The room below the tabs, as the parent sees it.
    platform::PixelRect PageRect() const;

private:
    TGdiObject images;
    uint32_t extraBytes = platform::tab_control::UsualExtraBytes;
};

}  // namespace launcher
