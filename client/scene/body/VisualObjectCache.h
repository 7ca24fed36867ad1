#pragma once

// Makes bodies, and knows those that are shared. What a body needs from above it is handed in here.

#include "client/scene/body/VisualObject.h"
#include "core/HashTable.h"

class VisualObjectCache {
public:
    explicit VisualObjectCache(MotionControllerMaker newMaker = {}) : makeController(std::move(newMaker)) {}
    VisualObjectCache(const VisualObjectCache&) = delete;
    VisualObjectCache& operator=(const VisualObjectCache&) = delete;
    // Bodies may live on.
    ~VisualObjectCache();

    // Of a setup or a visual description; null for anything else, and for what cannot be had. A shared body has no owner.
    RefHandle<VisualObject> GetVisualObject(IBodyOwner* owner, DataID id, bool isShared);
    // Null when something of it cannot be had.
    RefHandle<VisualObject> CreateVisualObject(IBodyOwner* owner, const VisualDesc& description);

    uint32_t SharedCount() const { return shared.Count(); }

private:
    friend class VisualObject;

    MotionControllerMaker makeController;
    HashTable<DataID, VisualObject*> shared{32};
};
