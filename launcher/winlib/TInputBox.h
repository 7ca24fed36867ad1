#pragma once

// A modal box with a message and, as wanted, a labelled edit field, a check box and up to three buttons. It is as large
// as its content.

#include <cstdint>
#include <string>
#include <vector>

#include "platform/win/Window.h"

namespace launcher {

struct TInputBox {
    enum Layout : uint32_t {
        ShortEdit = 0x1,        // else twice as wide
        OwnButtonWidths = 0x2,  // else all as wide as the widest
        WideEdit = 0x4,         // may be wider than the text that it can hold
        SmallButtons = 0x10,
        OnDesktop = 0x20,  // in its middle, not in that of `centerOn`
        NarrowMessage = 0x40,
    };
    struct Button {
        int32_t id;
        std::string text;
    };

    std::string message{};
    std::string title{};
    std::string label{};
    std::string checkText{};
    std::vector<Button> buttons{};  // without any: one with the id 1 and the text "&Ok"
    bool isChecked = false;         // in and out
    std::string text{};             // of the edit field, in and out
    size_t textSize = 0;            // its room with the ending zero; 0 for no field
    uint32_t layout = 0;
    platform::Window centerOn{};

    // The id of the button that ended the box; 0 when there could be none.
    int32_t Run(platform::Window owner);
};

}  // namespace launcher
