/*
 * Holds an object's description and has its body rebuilt from it. Applied layers are merged into
 * desc, but also kept by themselves, so that they can be laid over a new description when desc is
 * replaced. The body is made from a merged temporary, and the owner hears of changes last.
 */
#include "client/objects/world/ObjectLook.h"

#include "client/data/FetchData.h"
#include "client/data/properties/EntityDesc.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/appearance/AppliedAppearanceKey.h"

void ObjectLook::TellChange() const {
    if (object.GetOwner()) object.GetOwner()->OnVisualDescChange();
}

// An entity is first resolved to its visual description. If that fails, look is 0 or of another
// type, and desc stays as it was. Otherwise desc holds nothing but the parent; no body is made and
// the owner is not told.
bool ObjectLook::SetDescID(DataID source) {
    DataID look = source;
    if (TypeOfDataID(source) == EntityDesc::Type) {
        const auto entity = FetchData<EntityDesc>(source);
        look = entity ? entity->ResolveVisualDesc() : 0;
        if (look) (void)object.ApplyDescGroups(entity->properties);
    }
    if (TypeOfDataID(look) != VisualDesc::Type) return false;
    desc.Clear();
    desc.parent = look;
    return true;
}

bool ObjectLook::SetDescFrom(const VisualDesc& look) {
    desc = look;
    const bool isWhole = !appliedLayers || desc.MergeFrom(*appliedLayers);
    TellChange();
    return isWhole;
}

// What was put on it for a while stays.
bool ObjectLook::SetVisualDescID(DataID look) {
    const auto source = TypeOfDataID(look) == VisualDesc::Type ? FetchData<VisualDesc>(look) : RefHandle<VisualDesc>();
    if (!source) return false;
    AppearanceApplications worn;
    // Read before the assignment below overwrites desc, and put back after the layers are merged.
    const bool isWearing = desc.GetPartEntries(VisualDesc::BuiltInPart, worn);
    desc = *source;
    if (appliedLayers) (void)desc.MergeFrom(*appliedLayers);
    if (isWearing) (void)desc.SetPartEntries(VisualDesc::BuiltInPart, worn);
    (void)RefreshVisual(true);
    TellChange();
    return true;
}

bool ObjectLook::RefreshVisual(bool withEffects) {
    VisualDesc whole;
    return !object.HasNoVisual() && !desc.IsEmpty() && desc.Merge(whole) && object.UpdateBody(whole, withEffects);
}

void ObjectLook::AddAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer) {
    if (!appliedLayers) appliedLayers = std::make_unique<VisualDesc>();
    if (!appliedLayers->SetPartEntry(VisualDesc::BuiltInPart, table, layer)) return;
    (void)desc.MergeFrom(*appliedLayers);
    (void)RefreshVisual(false);
    TellChange();
}

void ObjectLook::RemoveAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer) {
    const AppliedAppearanceKey gone(layer.key, AppliedAppearanceKey::Removed);
    // The layer was merged into both: left in desc it would still show, left in appliedLayers the
    // next SetDescFrom would bring it back.
    for (VisualDesc* const each : {appliedLayers.get(), &desc}) {
        if (each) (void)each->SetPartEntryInherited(VisualDesc::BuiltInPart, table, gone);
    }
    (void)RefreshVisual(false);
    TellChange();
}
