/*
 * Registers the camera settings as a data class, and packs, unpacks and copies them.
 */
#include "client/scene/camera/CameraSettings.h"

static const DataClass cameraSettings(CameraSettings::Type, NewDataObject<CameraSettings>);

bool CameraSettings::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Reset();
    return DataObject::Serialize(cursor) && PackPresent<uint64_t>(cursor, Fields(), CameraSettingsFields());
}

bool CameraSettings::CopyTo(DataObject& target) const {
    if (target.GetType() != Type) return false;
    // Assigns the fields alone; the target keeps its own DataObject part.
    static_cast<CameraSettings&>(target).Fields() = *this;
    return true;
}
