/*
 * Stacks key maps as hash tables, one for each installed map, and searches them from the newest
 * down. Every binding carries its layer's modifier mask and its place in the key map, which the
 * table itself does not keep in order.
 */
#include "client/input/KeyMapLayers.h"

#include <map>

#include "client/input/InputCodes.h"

void KeyMapLayers::InstallKeyMap(const KeyMap& keyMap, uint32_t modifierBits) {
    // An empty key map adds a layer too, so each install is matched by one Pop.
    Layer& layer = *layers.emplace_back(std::make_unique<Layer>(32));
    for (const KeyMapping& mapping : keyMap.Mappings()) {
        if (!layer.Contains(mapping.inputCode))
            layer.Insert(mapping.inputCode, {modifierBits, mapping.action, layer.Count()});
    }
}

bool KeyMapLayers::Pop() {
    if (layers.empty()) return false;
    layers.pop_back();
    return true;
}

uint32_t KeyMapLayers::LookUpBinding(uint32_t inputCode, uint32_t heldModifiers) const {
    for (size_t i = layers.size(); i-- > 0;) {
        if (const auto* found = layers[i]->FindMasked(inputCode, heldModifiers)) return found->value.action;
    }
    return 0;
}

uint32_t KeyMapLayers::GetBindings(uint32_t action, DynArray<KeyBinding>& out) const {
    uint32_t count = 0;
    for (const auto& layer : layers) {
        // Sorts one layer's matches by place, to list them in key map order.
        std::map<uint32_t, KeyBinding> listed;
        for (const auto& node : *layer) {
            if (node.value.action == action) listed[node.value.place] = {node.key, ModifierCodeOf(node.value.mask)};
        }
        for (const auto& [place, binding] : listed)
            out.AddUnique(binding);
        count += static_cast<uint32_t>(listed.size());
    }
    return count;
}
