#pragma once

// What icons say of that for which they stand, so that they can be dragged from one window to another.

#include "client/ui/UIElement.h"
#include "core/InstanceID.h"

// Of what an icon is a shortcut.
namespace shortcut_kind {
constexpr uint32_t None = 0;
constexpr uint32_t Ability = 0x40000001;
constexpr uint32_t Item = 0x40000002;
constexpr uint32_t Alias = 0x40000003;  // a line for the chat
constexpr uint32_t Old = 0x40000004;    // is removed wherever it is met
constexpr uint32_t Recipe = 0x40000006;
}  // namespace shortcut_kind

namespace shortcut_property {
constexpr uint32_t Kind = UIName("Token_ShortcutType");
constexpr uint32_t Data = UIName("Token_ShortcutData");
// Of what does not lie in a container, but is to be had from the window that knows the number.
constexpr uint32_t Source = UIName("SourceContext");
}  // namespace shortcut_property

// Another one each time.
inline uint32_t NewDragSource() {
    static uint32_t last = 0;
    return ++last;
}

// The player's coins, which lie in no place of their own.
constexpr UIName CoinsField("CoinsField");

struct DraggedItem {
    InstanceID item = InstanceID::Null;
    InstanceID container = InstanceID::Null;  // in which it lies
    uint32_t place = 0;                       // there
    bool isWorn = false;

    static bool IsItem(const UIElement& icon) {
        return static_cast<uint32_t>(icon.GetIntProperty(shortcut_property::Kind)) == shortcut_kind::Item;
    }
    static bool IsItemOrCoins(const UIElement& icon) { return icon.GetId() == CoinsField || IsItem(icon); }
    // Without an item it has the null id.
    static DraggedItem Of(const UIElement& icon);
    void WriteTo(UIElement& icon) const;
};

// What the data of "stop_drag_item" say was taken; null when it was refused.
inline UIElement* AcceptedDrop(uintptr_t data) {
    const auto* const drop = reinterpret_cast<const UIDropRecord*>(data);
    return drop && drop->isAccepted ? drop->element : nullptr;
}
