#pragma once

// What is held down, and with which modifiers it was pressed: so a release finds the binding that the press found,
// whatever became of Shift and Control meanwhile.

#include "core/HashTable.h"

class PressedInputs {
public:
    struct Press {
        uint32_t modifiers = 0;  // bits as in KeyMapLayers
        uint32_t device = 0;
        bool endsByMessage = false;  // the window tells its end, not the device
    };

    // The modifiers that are held now. Both keys of a pair have one bit, which the first release takes away.
    uint32_t Modifiers() const { return modifiers; }

    // Answers the modifiers, a modifier's own bit included. The first press of an input is the one that is remembered.
    uint32_t Add(uint32_t inputCode, uint32_t device, bool endsByMessage = false);
    // Null for an input that is not held.
    const Press* Find(uint32_t inputCode) const { return inputs.Find(inputCode); }
    // Some key of a keyboard; false when none is held.
    bool FindKey(uint32_t& inputCode) const;

    // False when it was not held.
    bool Take(uint32_t inputCode);
    // The device has let go, and so has a modifier; the message is still to come.
    void LeaveToMessage(uint32_t inputCode);
    // A modifier goes on being held.
    void Forget(uint32_t inputCode) { inputs.Erase(inputCode); }
    void Clear();

private:
    HashTable<uint32_t, Press> inputs{32};
    uint32_t modifiers = 0;
};
