#pragma once

#include "client/input/DirectInputManager.h"

// What the player calls the key that he presses alone for an action. Empty where there is none.
inline wpstring KeyNameOf(uint32_t action) {
    DirectInputManager* const input = GetInputManager();
    DynArray<KeyBinding> keys;
    if (input) (void)input->GetBindings(action, keys);
    for (const KeyBinding& each : keys) {
        if (each.modifierCode == 0) return input->GetInputName(each.inputCode);
    }
    return {};
}
