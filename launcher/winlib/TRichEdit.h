#pragma once

#include "launcher/winlib/TControl.h"
#include "launcher/winlib/TPrintDC.h"
#include "platform/win/controls/RichEdit.h"

namespace launcher {

class TFile;

class TRichEdit : public TControl {
public:
    using Reader = std::function<ptrdiff_t(std::span<std::byte> room)>;
    using Writer = std::function<ptrdiff_t(std::span<const std::byte> bytes)>;

    TRichEdit(TWin* parent, int32_t id, TWinApp* app = nullptr);

    const char* GetClassName() const override { return platform::rich_edit::Class; }
    void SetLimit(size_t characters);
    void SetReadOnly(bool readOnly) { hwnd.Send(platform::edit::SetReadOnly, readOnly); }

    // False when reading failed or the text is damaged; what was shown before stays. With `selection` it takes the
    // place of what is selected.
    [[nodiscard]] bool StreamIn(TFile& file, bool rtf, bool selection = false);
    [[nodiscard]] bool StreamIn(Reader reader, bool rtf, bool selection = false);
    // `objects` keeps what is no text, where there is any.
    [[nodiscard]] bool StreamOut(TFile& file, bool rtf, bool objects = true);
    [[nodiscard]] bool StreamOut(Writer writer, bool rtf, bool objects = true);

    // Margins in twips. With `band` each page is measured first and drawn then. False when a page could not be made.
    [[nodiscard]] bool Print(TPrintDC& dc, int32_t left, int32_t top, int32_t right, int32_t bottom, bool band = false);
    [[nodiscard]] bool Print(TPrintDC& dc);  // an inch on each side
    virtual void OnPageHeader(TPrintDC& /*dc*/, int32_t /*page*/) {}
    virtual void OnPageFooter(TPrintDC& /*dc*/, int32_t /*page*/) {}
};

}  // namespace launcher
