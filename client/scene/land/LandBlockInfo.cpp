/*
 * Packs a block's description, lists the data objects it refers to, and copies a few named
 * properties into plain fields. The class runs ApplyProperties from PostLoad, so those fields are
 * derived from the collection and Serialize leaves them out.
 */
#include "client/scene/land/LandBlockInfo.h"

#include "client/data/properties/ColorValue.h"
#include "core/PackFields.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"

static const DataClass landBlockInfo(LandBlockInfo::Type, NewDataObject<LandBlockInfo>);

bool LandBlockInfo::ApplyProperties(const PropertyCollection& from) {
    const PropertyGroup* const group = from.FindGroup(property_group::LandBlocks);
    bool isWhole = true;
    // Without the group there is nothing to read: the fields keep what they held, and that still
    // counts as whole.
    if (!group) return isWhole;
    for (const BaseProperty& property : group->properties) {
        const BasePropertyValue& value = property.Value();
        // &= has no short circuit, so a value that cannot be read does not stop the later ones
        // from being taken.
        switch (property.GetName()) {
            case property::EnvironmentKind: isWhole &= value.Get(environmentKind); break;
            case property::ViewMode: isWhole &= value.Get(viewMode); break;
            case property::FogColor: isWhole &= GetColor(value, fogColor); break;
            case property::FogStart: isWhole &= value.Get(fogStart); break;
            case property::ViewDistance: isWhole &= value.Get(viewDistance); break;
            case property::AmbientColor: isWhole &= GetColor(value, ambientColor); break;
            default: break;
        }
    }
    return isWhole;
}

bool LandBlockInfo::Serialize(PackCursor& cursor) {
    constexpr uint32_t HasExtraWord = 1;
    // Counts only when packing. When unpacking, PackField replaces it with the stored flags, and
    // without the bit extraWord stays as it was.
    uint32_t flags = extraWord ? HasExtraWord : 0;
    if (!PackField(cursor, flags) || !DataObject::Serialize(cursor)) return false;
    if (flags & HasExtraWord && !PackField(cursor, extraWord)) return false;
    return PackFields(cursor, cellTableCount, lightInfoId, entities, properties, cellIds);
}

void LandBlockInfo::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    entities.CollectDependencies(requestKind, out);
    properties.CollectDataIDs(out);
    out.Add(lightInfoId, data_type::LightInfo);
}

void LandBlockInfo::CollectCellDependencies(QualifiedDataIDSet& out) const {
    for (const DataID id : cellIds)
        out.Add(id, data_type::WorldCell);
}

void LandBlockInfo::Reset() {
    extraWord = cellTableCount = lightInfoId = 0;
    entities.Reset();
    properties.Clear();
    cellIds.clear();
    // These must agree with the initial values in the class, or a reused object would differ from
    // a new one.
    environmentKind = EnumValue{0x80000005};
    viewMode = EnumValue{NoViewDistance};
    fogColor = {};
    fogStart = viewDistance = 0;
    ambientColor = {0, 0, 0, 1};
}
