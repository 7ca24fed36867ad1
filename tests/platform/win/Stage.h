#pragma once

// Windows without a desktop, and a player who works them by script.

#include <gtest/gtest.h>
#include <string_view>

#include "platform/CodePage.h"
#include "platform/win/Controls.h"
#include "platform/win/Dialog.h"
#include "platform/win/Display.h"
#include "platform/win/Script.h"

namespace platform {

inline const bool stageIsSet = UsePictureDisplay({1024, 768});

// Handles everything that waits.
inline void Settle(Window dialog = {}) {
    Message message;
    while (PeekMessage(message)) {
        if (IsDialogMessage(dialog, message)) continue;
        TranslateMessage(message);
        DispatchMessage(message);
    }
}

inline void Play(Window dialog, std::string_view script) {
    ASSERT_TRUE(StartScript(script));
    while (IsScriptRunning())
        Settle(dialog);
    Settle(dialog);
}

inline std::string TextOf(Window dialog, int32_t id) {
    return ToUtf8(dialog.Item(id).Text());
}

}  // namespace platform
