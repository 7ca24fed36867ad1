#pragma once

#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "client/ui/UITexts.h"

// As the player's language calls it, else as the keyboard does. Empty for what he does not have.
inline wpstring NameOfKey(uint32_t inputCode) {
    DirectInputManager* const input = GetInputManager();
    const wpstring printed = input && inputCode ? input->GetInputName(inputCode) : wpstring();
    const StringInfo own = InterfaceText(InputNameByCode(inputCode).Text());
    return printed.IsEmpty() || !own.IsValid() ? printed : own.ToString();
}

// What the player calls the key that he presses alone for an action. Empty where there is none.
inline wpstring KeyNameOf(uint32_t action) {
    const DirectInputManager* const input = GetInputManager();
    DynArray<KeyBinding> keys;
    if (input) (void)input->GetBindings(action, keys);
    for (const KeyBinding& each : keys) {
        if (each.modifierCode == 0) return NameOfKey(each.inputCode);
    }
    return {};
}
