#pragma once

// Makes bodies, and knows those that are shared.

#include "client/scene/body/VisualObject.h"
#include "core/HashTable.h"

class VisualObjectCache {
public:
    VisualObjectCache() = default;
    VisualObjectCache(const VisualObjectCache&) = delete;
    VisualObjectCache& operator=(const VisualObjectCache&) = delete;
    // Bodies may live on.
    ~VisualObjectCache();

    // Of a setup or a visual description; null for anything else, and when something of it cannot be had. A shared body
    // has no owner.
    RefHandle<VisualObject> GetVisualObject(IBodyOwner* owner, DataID id, bool isShared);
    RefHandle<VisualObject> CreateVisualObject(IBodyOwner* owner, const VisualDesc& description);

    uint32_t SharedCount() const { return shared.Count(); }
    // Once a frame: no owner would do it. All who share a body move alike.
    void AnimateShared(float seconds);

    // Of the bodies that are made from now on.
    BodySurroundings surroundings;

private:
    friend class VisualObject;
    HashTable<DataID, VisualObject*> shared{32};
};
