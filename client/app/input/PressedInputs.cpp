/*
 * Keeps a table of held inputs beside one word of modifier bits. Add sets a bit before it stores
 * the word with the press. Take and LeaveToMessage clear the bit, while Forget drops the entry
 * alone.
 */
#include "client/app/input/PressedInputs.h"

#include "client/app/input/InputCodes.h"

namespace {

uint32_t BitOfPair(uint32_t inputCode) {
    switch (inputCode) {
        case input_code::LeftShift:
        case input_code::RightShift: return ModifierBitOf(input_code::LeftShift);
        case input_code::LeftControl:
        case input_code::RightControl: return ModifierBitOf(input_code::LeftControl);
        default: return 0;
    }
}

}  // namespace

uint32_t PressedInputs::Add(uint32_t inputCode, uint32_t device, bool endsByMessage) {
    modifiers |= BitOfPair(inputCode);
    inputs.Insert(inputCode, {modifiers, device, endsByMessage});
    return modifiers;
}

bool PressedInputs::FindKey(uint32_t& inputCode) const {
    for (const auto& node : inputs) {
        // Unsigned, so codes below Key wrap round to large numbers and are passed over as well.
        if (node.key - input_code::Key >= platform::device_offset::End) continue;
        inputCode = node.key;
        return true;
    }
    return false;
}

bool PressedInputs::Take(uint32_t inputCode) {
    modifiers &= ~BitOfPair(inputCode);
    return inputs.Erase(inputCode);
}

void PressedInputs::LeaveToMessage(uint32_t inputCode) {
    modifiers &= ~BitOfPair(inputCode);
    // The entry stays, so that the message can still find the press and its modifiers.
    if (Press* const press = inputs.Find(inputCode)) press->endsByMessage = true;
}

void PressedInputs::Clear() {
    inputs.Clear();
    modifiers = 0;
}
