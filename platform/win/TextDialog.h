#pragma once

// Dialogs that are all text: a long one to read or to write, under a label if need be, and a row of buttons below it.
// DialogContent.h lays them out.

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/win/DialogContent.h"

namespace platform {

struct TextDialog {
    static constexpr int32_t CloseId = 2;  // Esc and the close button
    static constexpr int32_t TimeoutId = -1;

    std::u16string title{};
    std::u16string label{};
    std::u16string text{};  // lines end with line feeds
    int32_t textId = 0;
    bool isEditable = false;
    std::vector<DialogButton> buttons{};  // the first is the default one
    uint32_t timeout = 0;                 // milliseconds; 0: none
    // Hears of buttons, of closing and of the timeout. The dialog stays until this ends it with EndDialog.
    std::function<void(Window dialog, int32_t id)> onCommand{};
};

// Runs the dialog above all windows, and answers what EndDialog told; -1 when it could not be shown.
intptr_t RunTextDialog(const TextDialog& dialog, Window owner = {});

}  // namespace platform
