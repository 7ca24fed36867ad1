/*
 * Remembers each held input under its device and code, together with the action its press chose,
 * and keeps the held modifiers as bits beside the table. Add records a press, Take ends it, and
 * TakeAction ends only the action while the input stays held.
 */
#include "client/input/PressedInputs.h"

#include "client/input/InputCodes.h"

uint32_t PressedInputs::BitOfPair(uint32_t inputCode) {
    switch (inputCode) {
        case input_code::LeftShift:
        case input_code::RightShift: return ModifierBitOf(input_code::LeftShift);
        case input_code::LeftControl:
        case input_code::RightControl: return ModifierBitOf(input_code::LeftControl);
        default: return 0;
    }
}

PressedInputs::Press PressedInputs::Add(uint32_t device, uint32_t inputCode, const Press& press) {
    const uint64_t key = KeyOf(device, inputCode);
    inputs.Insert(key, press);
    // Read back from the table, because a repeated press must answer the first one and not
    // `press`.
    return *inputs.Find(key);
}

bool PressedInputs::Take(uint32_t device, uint32_t inputCode, Press& out) {
    // The bit goes even when the input was not in the table.
    modifiers &= ~BitOfPair(inputCode);
    return inputs.Take(KeyOf(device, inputCode), out);
}

bool PressedInputs::TakeAction(uint32_t device, uint32_t exceptCode, uint32_t& inputCode, uint32_t& action) {
    for (auto& node : inputs) {
        const auto code = static_cast<uint32_t>(node.key);
        // The device is the upper half of the key: device 2 with code 0x8100041C is stored as
        // 0x000000028100041C.
        if (node.key >> 32 != device || node.value.action == 0 || code == exceptCode) continue;
        inputCode = code;
        // The entry stays with action 0, so repeated calls come to an end.
        action = std::exchange(node.value.action, 0);
        return true;
    }
    return false;
}

void PressedInputs::Clear() {
    inputs.Clear();
    modifiers = 0;
}
