#include "client/scene/body/VisualObjectCache.h"

VisualObjectCache::~VisualObjectCache() {
    for (const auto& node : shared)
        node.value->cache = nullptr;
}

RefHandle<VisualObject> VisualObjectCache::GetVisualObject(IBodyOwner* owner, DataID id, bool isShared) {
    if (VisualObject** const known = isShared ? shared.Find(id) : nullptr)
        return RefHandle<VisualObject>::Share(*known);
    RefHandle<VisualObject> made = RefHandle<VisualObject>::Adopt(new VisualObject);
    if (!made->root.LoadSetupDID(id)) return {};
    made->dataId = id;
    made->isShared = isShared;
    made->owner = isShared ? nullptr : owner;
    if (isShared) {
        made->cache = this;
        shared.Insert(id, made.Get());
    }
    return made;
}

RefHandle<VisualObject> VisualObjectCache::CreateVisualObject(IBodyOwner* owner, const VisualDesc& description) {
    const AppearanceSet* const part = description.RootPart();
    return part ? GetVisualObject(owner, part->dataA, false) : RefHandle<VisualObject>();
}
