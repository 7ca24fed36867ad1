#pragma once

// A text that knows whether it was read: how far up and down it has been seen.

#include "launcher/winlib/TRichEdit.h"

namespace launcher {

// After each key, scroll and movement of the mouse the parent gets a command with the view's id and the notice 0.
class LTrackingRichEdit : public TRichEdit {
public:
    using TRichEdit::TRichEdit;

    void OnSetup() override;
    bool HandleMessage(TWinMessage& message) override;

    // 0 without a scroll bar.
    virtual int32_t GetScrollMin() const;
    virtual int32_t GetScrollMax() const;
    virtual int32_t GetScrollPosition() const;
    // Also when all of the text fits the view.
    virtual bool IsEndSeen() const;

private:
    bool HasScrollBar() const { return (hwnd.Style() & platform::style::VScroll) != 0; }
    platform::ScrollInfo Info() const;

    int32_t lowestSeen = 0;
    int32_t highestSeen = 0;
};

}  // namespace launcher
