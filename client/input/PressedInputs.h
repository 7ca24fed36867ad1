#pragma once

// What is held down on the devices, and the action that its press chose: so a release ends what the press began,
// whatever became of Shift, Control and the key maps meanwhile.

#include "core/HashTable.h"

class PressedInputs {
public:
    struct Press {
        uint32_t modifiers = 0;  // bits as in KeyMapLayers
        uint32_t action = 0;     // 0 when the press did nothing; then its release does nothing
    };

    // The modifiers that are held now. Both keys of a pair have one bit, which the first release takes away.
    uint32_t Modifiers() const { return modifiers; }
    // Answers the modifiers, with those of the input itself.
    uint32_t HoldModifier(uint32_t inputCode) { return modifiers |= BitOfPair(inputCode); }

    // An axis is pressed again and again. What its first press was is answered, and remembered.
    Press Add(uint32_t device, uint32_t inputCode, const Press& press);
    bool Holds(uint32_t device, uint32_t inputCode) const { return inputs.Contains(KeyOf(device, inputCode)); }
    // False when it was not held.
    bool Take(uint32_t device, uint32_t inputCode, Press& out);
    // Some input of the device that acts, but for one: from now on it is held without doing anything. False when there
    // is none.
    bool TakeAction(uint32_t device, uint32_t exceptCode, uint32_t& inputCode, uint32_t& action);
    void Clear();

private:
    static uint32_t BitOfPair(uint32_t inputCode);
    // Devices of one kind have the same codes.
    static uint64_t KeyOf(uint32_t device, uint32_t inputCode) { return uint64_t{device} << 32 | inputCode; }

    HashTable64<Press> inputs{32};
    uint32_t modifiers = 0;
};
