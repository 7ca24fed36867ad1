#pragma once

// What a dialog holds, said and not measured. Its rows stand one below the other and the items of a row side by side;
// the buttons spread over a row of their own at the bottom. Everything is as large as what it shows, but no dialog
// leaves its monitor: long texts wrap, then scroll, and long captions end in "…".

#include <cstdint>
#include <string>
#include <vector>

#include "platform/win/Window.h"

namespace platform {

struct DialogItem {
    enum class Kind : uint8_t {
        Picture,
        Text,
        Page,   // a long text that can be selected and copied; as wide as the dialog
        Notes,  // several lines to be written; as wide as the dialog
        Field,  // one line to be written
        Check,
    };

    Kind kind = Kind::Text;
    int32_t id = -1;
    std::u16string text{};  // lines end with line feeds
    uint32_t style = 0;     // further bits for the control
    int32_t width = 0;      // of a field, in pixels
    DrawHandle picture{};
};

struct DialogButton {
    int32_t id;
    std::u16string caption;
    bool isEnabled = true;
};

struct DialogContent {
    std::vector<std::vector<DialogItem>> rows{};
    std::vector<DialogButton> buttons{};
    size_t defaultButton = 0;
    int32_t textWidth = 0;      // where texts wrap, unless something else makes the dialog wider
    bool isCentered = false;    // each row by itself; else they begin at the left
    bool hasOwnWidths = false;  // of the buttons; else all are as wide as the widest
    int32_t buttonWidth = 0;    // the least
};

// For message::InitDialog, which then answers 0: makes the controls, sizes the dialog and places it in the middle of a
// window; without one in the middle of the monitor that the user looks at. What can be written gets the focus with its
// text selected, else the default button.
void FillDialog(Window dialog, const DialogContent& content, Window over = {});

// Where a window of that size stands in the middle of another, within its monitor and with room for its title.
Point CenteredOver(Window over, Size size);

// False where nobody could read one: without a display, or without any font.
bool CanShowDialogs();

}  // namespace platform
