/*
 * Bodies are made here from a data id or from a description, and shared ones are found again by
 * id. The table holds bare pointers and no references, so it keeps no body alive; a cache that
 * goes first clears the pointer back to it in each.
 */
#include "client/scene/body/VisualObjectCache.h"

VisualObjectCache::~VisualObjectCache() {
    for (const auto& node : shared)
        node.value->cache = nullptr;
}

RefHandle<VisualObject> VisualObjectCache::GetVisualObject(IBodyOwner* owner, DataID id, bool isShared) {
    if (VisualObject** const known = isShared ? shared.Find(id) : nullptr)
        return RefHandle<VisualObject>::Share(*known);
    auto made = RefHandle<VisualObject>::Adopt(new VisualObject(isShared ? nullptr : owner, surroundings));
    made->isShared = isShared;
    // Before the body enters the table, so one that failed to load is never handed out.
    if (!made->LoadFromDID(id)) return {};
    if (!isShared) return made;
    made->cache = this;
    shared.Insert(id, made.Get());
    shared.GrowIfCrowded();
    return made;
}

void VisualObjectCache::AnimateShared(float seconds) {
    for (const auto& node : shared) {
        const MotionSequencer* const sequencer = node.value->GetSequencer();
        if (sequencer && sequencer->Table()) node.value->Animate(seconds, true);
    }
}

RefHandle<VisualObject> VisualObjectCache::CreateVisualObject(IBodyOwner* owner, const VisualDesc& description) {
    auto made = RefHandle<VisualObject>::Adopt(new VisualObject(owner, surroundings));
    return made->ApplyDescription(description) ? made : RefHandle<VisualObject>();
}
