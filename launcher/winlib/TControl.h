#pragma once

// Objects for the controls of a dialog. One is bound to the control of its id when the dialog has it, else it creates
// its own.

#include "launcher/winlib/TWin.h"

namespace launcher {

class TControl : public TWin {
public:
    TControl(TWin* parent, int32_t id, TWinApp* app = nullptr);

    // platform::NoColor: the colour that the parent gives.
    void SetTextColor(platform::Color color) { textColor = color; }
    virtual void SetId(int32_t id);
    // Lines or pages; above 0 towards the start.
    virtual void Scroll(int32_t count, bool byPage);

    const char* GetClassName() const override { return "CONTROL"; }
    intptr_t Create() override;
    void SyncFont() override;
    bool OnGetFont(platform::DrawHandle&) override { return false; }
    bool OnPaint(uintptr_t) override { return false; }
    bool OnEraseBackground(TDC&) override { return false; }
    bool OnReflectedCtlColor(uint32_t message, TColorRecord& colors) override;
    bool OnReflectedOwnerDraw(uint32_t message, intptr_t data) override;

    virtual bool OnMeasureItem(platform::MeasureItemInfo& /*info*/) { return false; }
    virtual bool OnDrawItem(const platform::DrawItemInfo& info);
    virtual bool OnDeleteItem(const platform::DeleteItemInfo& /*info*/) { return false; }
    virtual bool OnCompareItem(intptr_t /*data*/) { return false; }

protected:
    // What is being drawn, for Draw.
    struct Item {
        uint32_t state = 0;  // platform::item_state
        platform::PixelRect rect;
        int32_t id = -1;
        uintptr_t data = 0;
    };
    Item item;

private:
    platform::Color textColor = platform::NoColor;
};

// A picture that the control shows: a bitmap and an icon, set when the window is there.
class TImageControl : public TControl {
public:
    using TControl::TControl;

    void SetBitmap(const TBitmap& bitmap);
    void SetIcon(const TIcon& icon);
    void SyncFont() override;

private:
    virtual uint32_t SetImageMessage() const = 0;
    void ShowImage(platform::ImageKind kind, platform::DrawHandle image);

    TBitmap bitmap;
    TIcon icon;
};

class TStatic : public TImageControl {
public:
    using TImageControl::TImageControl;
    const char* GetClassName() const override { return platform::static_text::Class; }

private:
    uint32_t SetImageMessage() const override { return platform::static_text::SetImage; }
};

class TBtn : public TImageControl {
public:
    using TImageControl::TImageControl;
    const char* GetClassName() const override { return platform::button::Class; }
    bool OnReflectedCommand(uint32_t code) override { return code == platform::button::Clicked && OnClicked(); }
    virtual bool OnClicked() { return false; }

private:
    uint32_t SetImageMessage() const override { return platform::button::SetImage; }
};

class TGroupBox : public TBtn {
public:
    TGroupBox(TWin* parent, int32_t id, TWinApp* app = nullptr);
};

class TProgressBar : public TControl {
public:
    using TControl::TControl;
    const char* GetClassName() const override { return platform::progress_bar::Class; }
    void SyncFont() override;

    bool SetRange(uint16_t low, uint16_t high);
    void SetStep(uint16_t step);
    void SetPosition(uint16_t position);
    uint16_t Position() const { return position; }

private:
    uint16_t low = 0;
    uint16_t high = 100;
    uint16_t step = 10;
    uint16_t position = 0;
};

}  // namespace launcher
