#pragma once

// The key maps that are in force. They lie one above the other: the newest is asked first, and each of its bindings
// counts only while the modifiers of its layer are held.

#include <memory>
#include <vector>

#include "client/input/KeyMap.h"
#include "core/HashTable.h"

// How a player is told a binding.
struct KeyBinding {
    uint32_t inputCode = 0;
    uint32_t modifierCode = 0;  // 0 for none
    bool operator==(const KeyBinding&) const = default;
};

class KeyMapLayers {
public:
    // Of two bindings of a code the first counts.
    void InstallKeyMap(const KeyMap& keyMap, uint32_t modifierBits);
    // False when there is none.
    bool Pop();
    uint32_t Count() const { return static_cast<uint32_t>(layers.size()); }

    // The action; 0 when there is none.
    uint32_t LookUpBinding(uint32_t inputCode, uint32_t heldModifiers) const;
    // From the oldest layer up, in the order of its key map. Answers how many there are, those that are listed already
    // among them.
    uint32_t GetBindings(uint32_t action, DynArray<KeyBinding>& out) const;

private:
    struct Binding {
        uint32_t mask = 0;  // of the modifiers
        uint32_t action = 0;
        uint32_t place = 0;  // in its key map
    };
    using Layer = HashTable<uint32_t, Binding>;

    std::vector<std::unique_ptr<Layer>> layers;  // the newest last
};
