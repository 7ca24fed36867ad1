/*
 * Keeps a scene id and a camera name for the element and copies them into the SceneView of its
 * root layer. Either can be set before there is a view: the id then waits in sceneId, the name
 * among the text properties, and AttachToLayer hands both on. LoadScene and UnloadScene act on the
 * scenes of UIManager by that same id, and do nothing while it is 0.
 */
#include "client/ui/elements/UIViewport.h"

#include "client/data/EnumNames.h"
#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "core/ids/Enumerations.h"

namespace {

const UIElementType viewport("viewport", NewElement<UIViewport>);

constexpr uint32_t Scene = UIName("uiscene"), CameraName = UIName("camera");

}  // namespace

UIViewport::UIViewport(const UIElementDesc& description) : UIElement(description) {
    UIElement::SetBoolProperty(ui_property::Viewport, true);
}

void UIViewport::AttachToLayer(UILayer* newLayer) {
    UIElement::AttachToLayer(newLayer);
    if (View()) View()->sceneId = sceneId;
    ApplyCamera();
}

bool UIViewport::SetDataIdProperty(uint32_t name, DataID value) {
    const bool hasChanged = UIElement::SetDataIdProperty(name, value);
    if (name != Scene) return hasChanged;
    sceneId = value;
    if (View()) View()->sceneId = sceneId;
    return hasChanged;
}

bool UIViewport::SetTextProperty(uint32_t name, const PString& value) {
    const bool hasChanged = UIElement::SetTextProperty(name, value);
    if (name == CameraName) ApplyCamera();
    return hasChanged;
}

void UIViewport::ApplyCamera() {
    const PString name = GetTextProperty(CameraName);
    uint32_t camera = 0;
    // A name that cannot be turned into a value leaves the view's camera as it was.
    if (View() && !name.IsEmpty() && EnumNameToValue(enumeration::SceneElements, name, camera))
        View()->cameraId = camera;
}

void UIViewport::LoadScene() const {
    if (sceneId) (void)UIManager::Get()->Scenes().SceneFor(sceneId);
}

void UIViewport::UnloadScene() const {
    if (sceneId) (void)UIManager::Get()->Scenes().Remove(sceneId);
}
