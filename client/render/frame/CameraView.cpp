#include "client/render/frame/CameraView.h"

namespace {

template <class AnyCamera, class Use>
bool ForEachProperty(AnyCamera& camera, Use&& use) {
    return use(0x4000001E, camera.current) && use(0x4000001F, camera.fieldOfView) &&
           use(0x40000020, camera.orthographicHeight) && use(0x40000021, camera.nearDistance) &&
           use(0x40000022, camera.farDistance);
}

}  // namespace

bool CameraView::Describe(PropertyCollection& out) const {
    return ForEachProperty(*this, [&out](uint32_t id, const auto& field) {
        BaseProperty property;
        if (!property.InitFromName(id) || !property.Value().Set(field)) return false;
        out.Set(property);
        return true;
    });
}

bool CameraView::ReadFrom(const PropertyCollection& properties) {
    return ForEachProperty(*this, [&properties](uint32_t id, auto& field) {
        const BaseProperty* const property = properties.Find(id);
        return !property || property->Value().Get(field);
    });
}
