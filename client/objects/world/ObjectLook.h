#pragma once

// How an object is told to look: its description, and what lies over that for a while.

#include <memory>

#include "client/qualities/appearance/VisualDesc.h"

class WorldObject;

class ObjectLook {
public:
    explicit ObjectLook(WorldObject& seen) : object(seen) {}

    const VisualDesc& GetDesc() const { return desc; }
    // A visual description, or an entity, whose properties it takes as well. False for anything else.
    bool SetDescID(DataID source);
    bool SetDescFrom(const VisualDesc& look);
    bool MergeIntoDesc(const VisualDesc& look) { return desc.MergeFrom(look); }

    // These make the body anew.
    bool SetVisualDescID(DataID look);
    bool RefreshVisual(bool withEffects);
    void AddAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer);
    void RemoveAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer);

private:
    void TellChange() const;

    WorldObject& object;
    VisualDesc desc;
    std::unique_ptr<VisualDesc> appliedLayers;
};
