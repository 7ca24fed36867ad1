#pragma once

// The launcher's own message box. Its text can be copied by Ctrl+C.

#include "launcher/app/LBitmapButton.h"
#include "launcher/winlib/TBitmapSkin.h"
#include "launcher/winlib/TDlg.h"

namespace launcher {

class LMessageBox : public TDlg {
public:
    enum class Severity : uint8_t { Failure = 0, Warning = 1, Information = 2 };

    // `stringId` tells which of the program's texts it is; 0 when it is none. Create shows it until it is answered.
    LMessageBox(TWin* parent, Severity severity, std::u16string_view text, int32_t stringId = 0,
                TWinApp* app = nullptr);

    int32_t StringId() const { return stringId; }

    const char* GetClassName() const override { return "LMessageBox"; }
    void OnSetup() override;
    bool OnClipboardCommand(uint32_t message) override;

    // The template, and the captions.
    static void AddResources(platform::Resources& resources);

private:
    struct Sign : TStatic {
        using TStatic::TStatic;
        void Draw(TDC& dc) override;
        platform::DrawHandle icon;
    };

    const int32_t stringId;
    const Severity severity;
    const std::u16string text;
    LBitmapButton ok;
    Sign sign;
    TTintedBitmapSkin skin;
};

}  // namespace launcher
