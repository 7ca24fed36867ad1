/*
 * Carries an item's data from one window to another in the properties of its icon: Of reads back
 * the same five that WriteTo sets.
 */
#include "client/gameui/common/DraggedItem.h"

namespace {

constexpr uint32_t From = UIName("FromID"), OldPlace = UIName("Token_OldIndex"), Equipped = UIName("Equipped");

}  // namespace

DraggedItem DraggedItem::Of(const UIElement& icon) {
    // Another kind may keep something else in Data, so nothing is read as an item.
    if (!IsItem(icon)) return {};
    return {.item = InstanceID{icon.GetInt64Property(shortcut_property::Data)},
            .container = InstanceID{icon.GetInt64Property(From)},
            .place = static_cast<uint32_t>(icon.GetIntProperty(OldPlace)),
            .isWorn = icon.GetProperty(Equipped)};
}

void DraggedItem::WriteTo(UIElement& icon) const {
    // Without this kind Of would give back nothing.
    icon.SetIntProperty(shortcut_property::Kind, static_cast<int32_t>(shortcut_kind::Item));
    icon.SetInt64Property(shortcut_property::Data, static_cast<uint64_t>(item));
    icon.SetInt64Property(From, static_cast<uint64_t>(container));
    icon.SetIntProperty(OldPlace, static_cast<int32_t>(place));
    icon.SetBoolProperty(Equipped, isWorn);
}
