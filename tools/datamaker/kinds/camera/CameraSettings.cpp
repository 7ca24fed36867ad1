// What the camera does when something happens. Members go by the names that the record gives them:
//
//     shakes [ 1 ]  colors [ 1 ]  color [ E6EEFF 0.7 ]  amplitude [ 0.3 ]  duration [ 1.5 ]  fade_out [ 1 ]

#include "client/scene/camera/CameraSettings.h"

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/RecordText.h"
#include "tools/datamaker/kinds/materials/MaterialText.h"

static const RecordKind<CameraSettings> cameraSettings([](DataMaker& maker, PFileNode& document,
                                                          CameraSettings& settings) {
    const RecordText text([&maker](std::string_view name) { return maker.IdOf(name); });
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (!node->ValueIs("color")) {
            text.ReadMember(*node, settings);
        } else if (!ReadColor(*node, settings.color)) {
            return false;
        }
    }
    return true;
});
