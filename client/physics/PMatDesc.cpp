/*
 * Registers the material's data class under its type and copies properties.
 */
#include "client/physics/PMatDesc.h"

static const DataClass physicalMaterial(PMatDesc::Type, NewDataObject<PMatDesc>);

bool PMatDesc::CopyTo(DataObject& target) const {
    static_cast<PMatDesc&>(target).properties = properties;
    return true;
}
