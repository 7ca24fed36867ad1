/*
 * Puts one figure into the scene of a viewport and keeps bare pointers to it. Stand hands the
 * element, and the figure within it, to the scene, so these pointers hold only as long as the
 * scene does, and Hide clears them together. Pointing takes two steps: Point requests a pick, and
 * FindPointed reads the result once the scene has finished picking.
 */
#include "client/gameui/common/ShownFigure.h"

#include <algorithm>

#include "client/render/frame/UIScene.h"
#include "client/ui/UIManager.h"
#include "core/ids/Motions.h"

bool ShownFigure::Stand(UIViewport* in, const VisualDesc& look) {
    // The old element has to leave through the old scene, so this comes before scene is set anew.
    if (element) scene->RemoveElement(*element);
    element = nullptr;
    figure = nullptr;
    viewport = in;
    scene = in ? UIManager::Get()->Scenes().SceneFor(in->GetSceneId()) : nullptr;
    if (!scene) return false;
    SceneInstanceIds& ids = UIManager::Get()->Scenes().Makers().ids;
    id = ids.Take();
    std::unique_ptr<SceneFigure> made = figures.CreateModel(look, id);
    // Without a model no element takes over the id, so it goes back here.
    if (!made) return ids.GiveBack(id), false;
    figure = made.get();
    (void)figure->Play(motion::Shown);
    auto own = std::make_unique<ModelElement>(std::move(made), id, ids);
    element = own.get();
    scene->AddElement(std::move(own));
    return true;
}

void ShownFigure::Hide() {
    if (viewport) viewport->UnloadScene();
    viewport = nullptr;
    scene = nullptr;
    element = nullptr;
    figure = nullptr;
}

void ShownFigure::SetLook(const VisualDesc& look) {
    if (figure) (void)figure->SetLook(look);
}

void ShownFigure::SetFrame(const Frame& place) {
    if (element) element->SetFrame(place);
}

CameraElement* ShownFigure::Camera() const {
    return viewport ? dynamic_cast<CameraElement*>(Find(viewport->GetCamera())) : nullptr;
}

UISceneElement* ShownFigure::Find(uint32_t name) const {
    return scene ? scene->FindById(name) : nullptr;
}

void ShownFigure::Point(platform::Point at) {
    if (scene) scene->RequestPick({at.x, at.y, at.x + 1, at.y + 1}, 1);
}

// What stands before him is in the way.
bool ShownFigure::FindPointed(uint32_t& part) const {
    if (!scene || scene->IsPicking()) return false;
    const std::vector<PickEntry>& met = scene->PickResults();
    part = !met.empty() && InstanceID{met.front().id} == id ? met.front().part : 0;
    return true;
}
