/*
 * Writes a camera into properties and reads it back. Both ways run through one list of ids and
 * fields, so they cannot drift apart; previous, target and isOrthographic are not in it.
 */
#include "client/render/frame/CameraView.h"

#include "core/ids/Properties.h"

namespace {

template <class AnyCamera, class Use>
bool ForEachProperty(AnyCamera& camera, Use&& use) {
    return use(property::CameraPlace, camera.current) && use(property::CameraView, camera.fieldOfView) &&
           use(property::CameraHeight, camera.orthographicHeight) && use(property::CameraNear, camera.nearDistance) &&
           use(property::CameraFar, camera.farDistance);
}

}  // namespace

bool CameraView::Describe(PropertyCollection& out) const {
    return ForEachProperty(*this, [&out](uint32_t id, const auto& field) {
        BaseProperty property;
        // A failure ends the chain, but what was set before it stays in out.
        if (!property.InitFromName(id) || !property.Value().Set(field)) return false;
        out.Set(property);
        return true;
    });
}

bool CameraView::ReadFrom(const PropertyCollection& properties) {
    return ForEachProperty(*this, [&properties](uint32_t id, auto& field) {
        const BaseProperty* const property = properties.Find(id);
        // Fields read before a failure keep their new values.
        return !property || property->Value().Get(field);
    });
}
