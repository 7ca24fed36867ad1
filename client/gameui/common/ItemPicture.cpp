/*
 * An icon gets a composite of layers only when the item has a world object and valid keys;
 * otherwise it gets the single picture.
 */
#include "client/gameui/common/ItemPicture.h"

#include "client/glue/calls/ItemCalls.h"
#include "client/objects/world/WorldObject.h"

void ShowItemPicture(UIElement& icon, const WeenieObject& item) {
    IconDesc layers;
    const WorldObject* const seen = item.GetWorldObject();
    if (seen && seen->GetDesc().CollectAppearanceKeys(layers) && layers.HasOnlyValidKeys()) {
        icon.SetCompositeImage(layers);
    } else {
        icon.SetImage(weenie_call::Icon(&item), image_mode::Blend);
    }
}
