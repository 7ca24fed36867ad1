#pragma once

#include "launcher/winlib/TControl.h"

namespace launcher {

// A drop-down list. Owner-drawn items get the colours of the list; what they show is drawn by DrawItemText.
class TComboBox : public TControl {
public:
    using TControl::TControl;
    const char* GetClassName() const override { return platform::combo_box::Class; }

    int32_t AddString(std::string_view text);
    int32_t AddString(std::u16string_view text);
    int32_t InsertString(int32_t index, std::string_view text);
    int32_t DeleteString(int32_t index);
    int32_t FindString(int32_t after, std::string_view beginning) const;
    void ResetContent();
    int32_t GetCount() const;   // 0 without a window
    int32_t GetCurSel() const;  // -1 without a window or selection
    int32_t SetCurSel(int32_t index);
    int32_t GetLBTextLen(int32_t index) const;
    // Cuts at size - 1 and always ends the text.
    int32_t GetLBText(int32_t index, size_t size, char* buffer) const;
    uintptr_t GetItemData(int32_t index) const;
    bool SetItemData(int32_t index, uintptr_t data);
    int32_t FindItemData(uintptr_t data) const;
    int32_t GetItemHeight(int32_t index) const;  // -1: the closed field
    int32_t SetItemHeight(int32_t index, int32_t height);

    void Draw(TDC& dc) override;
    virtual void DrawItemText(TDC& /*dc*/) {}

private:
    intptr_t Ask(uint32_t message, intptr_t first = 0, intptr_t second = 0, intptr_t missing = -1) const;
};

}  // namespace launcher
