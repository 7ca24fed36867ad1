#include "client/gameui/things/PlayerFigure.h"

#include "client/gameui/common/Player.h"
#include "client/objects/world/WorldObject.h"
#include "client/ui/UIManager.h"
#include "core/ids/IntProperties.h"
#include "core/ids/Motions.h"

void PlayerFigure::ShowIn(UIViewport* itsViewport, View itsView) {
    Hide();
    viewport = itsViewport;
    view = itsView;
    Build();
}

void PlayerFigure::Hide() {
    if (viewport) viewport->UnloadScene();
    viewport = nullptr;
    scene = nullptr;
    model = nullptr;
    figure = nullptr;
}

void PlayerFigure::Build() {
    scene = viewport ? UIManager::Get()->Scenes().SceneFor(viewport->GetSceneId()) : nullptr;
    const WeenieObject* const weenie = PlayerWeenie();
    const WorldObject* const seen = weenie ? weenie->GetWorldObject() : nullptr;
    if (!scene || !seen) return;
    SceneInstanceIds& ids = UIManager::Get()->Scenes().Makers().ids;
    const InstanceID id = ids.Take();
    std::unique_ptr<SceneFigure> made = figures.CreateModel(seen->GetDesc(), id);
    if (!made) return ids.GiveBack(id);
    figure = made.get();
    (void)figure->Play(motion::Shown);
    auto element = std::make_unique<ModelElement>(std::move(made), id, ids);
    model = element.get();
    scene->AddElement(std::move(element));
    Fit();
}

// Horns and the like do not count.
void PlayerFigure::Fit() {
    auto* const camera =
        scene && viewport ? dynamic_cast<CameraElement*>(scene->FindById(viewport->GetCamera())) : nullptr;
    const WeenieObject* const weenie = PlayerWeenie();
    if (!camera || !figure || !weenie) return;
    constexpr int32_t HornedRace = 4;
    const int32_t race = weenie->GetInt(int_property::Race);
    const float height = figure->GetHeight() * (race == HornedRace ? 0.75f : race > 0 ? 0.9f : 1);
    camera->camera.isOrthographic = true;
    camera->camera.orthographicHeight = height * view.shown;
    Frame place;
    place.origin.z = -height * view.middle;
    model->SetFrame(place);
}

// What cannot be had, he does without.
void PlayerFigure::SetLook(const VisualDesc& look) {
    if (!figure) return Build();
    (void)figure->SetLook(look);
    Fit();
}
